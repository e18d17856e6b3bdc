#pragma once
// Reads nodes from the XML documents that xmlnodeserializer.h writes, and from those that people write by hand.
//
// The documents come from strangers too: nothing in them can do worse than fail the read. A document that is nested
// deeper than 1000 levels, or that would take an unreasonable amount of memory, is refused as HVNODE_E_XML_FORMAT.

#include "general/datalayer/hvnode.h"

enum NodeReadOptions : uint32_t {
    ReadWithoutTypes = 0x200, // every value stays text
    ReadTypesStrictly = 0x400 // a value that does not convert to its type fails the read, instead of staying text
};

// Hands out the text piece by piece during the creation; each piece need only last until the next call. The piece that
// comes with the end flag counts too.
using NodeTextReadFn = HRESULT (*)(const void** text, uint32_t* size, BOOL* end, void* context);

// One thread at a time.
class IHVNodeDeserializer : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{E67AF07A-C070-4B4C-8AF8-A8F0C9D295DF}"_guid;

    // Gives out up to `count` of the next top-level nodes, each with a reference for the caller. Fewer than asked for
    // means that the document is at its end. A failure gives out nothing, and comes again on the next call.
    virtual HRESULT ReadNodes(IHVNode** nodes, uint32_t count, uint32_t* read) = 0;

protected:
    ~IHVNodeDeserializer() = default;
};

// Fetches and parses the whole text at once. The serialization type is XmlSerialization; any other gives a null
// deserializer.
HRESULT CreateXMLNodeDeserializer(int32_t serializationType, uint32_t options, NodeTextReadFn reader, void* context,
                                  IHVNodeDeserializer** deserializer) noexcept;

// The call for holders of a possibly null deserializer, which gives E_POINTER.
HRESULT XMLNodeBatchCall(IHVNodeDeserializer* deserializer, IHVNode** nodes, uint32_t count, uint32_t* read) noexcept;
