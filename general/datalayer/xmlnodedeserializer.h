#pragma once
// Reads nodes from the XML documents that xmlnodeserializer.h writes, and from those that people write by hand.
//
// Safe for untrusted documents: the worst outcome is a failed read. A document that is nested deeper than 1000 levels,
// or that needs too much memory, is rejected with HVNODE_E_XML_FORMAT.

#include "general/datalayer/hvnode.h"

enum NodeReadOptions : uint32_t {
    ReadWithoutTypes = 0x200, // every value stays text
    ReadTypesStrictly = 0x400 // a value that does not convert to its type fails the read, instead of staying text
};

// Callback that supplies the text in chunks while the deserializer is created. A chunk must stay valid until the next
// call. The chunk returned with the end flag is used too.
using NodeTextReadFn = HRESULT (*)(const void** text, uint32_t* size, BOOL* end, void* context);

// Not thread-safe.
class IHVNodeDeserializer : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{E67AF07A-C070-4B4C-8AF8-A8F0C9D295DF}"_guid;

    // Returns up to `count` of the next top-level nodes; the caller owns a reference to each. Fewer than `count` means
    // the end of the document. A failure returns no nodes, and the next call fails in the same way.
    virtual HRESULT ReadNodes(IHVNode** nodes, uint32_t count, uint32_t* read) = 0;

protected:
    ~IHVNodeDeserializer() = default;
};

// Fetches and parses the whole text at once. The serialization type is XmlSerialization; any other gives a null
// deserializer.
HRESULT CreateXMLNodeDeserializer(int32_t serializationType, uint32_t options, NodeTextReadFn reader, void* context,
                                  IHVNodeDeserializer** deserializer) noexcept;

// Like ReadNodes, but returns E_POINTER for a null deserializer.
HRESULT XMLNodeBatchCall(IHVNodeDeserializer* deserializer, IHVNode** nodes, uint32_t count, uint32_t* read) noexcept;
