#pragma once
// Writes nodes as an XML document:
//
//     <nr><n n="Box" t="Crate"><a n="Count" t="4" v="3"/><a n="Tags" t="257"><v v="a"/><v v="b"/></a></n></nr>
//
// The caller adds nodes and then calls Finish, which passes the whole document to the writer callback in one call.
// Nothing is written before that. Not thread-safe.

#include "general/datalayer/hvnode.h"

constexpr int32_t XmlSerialization = 1; // the only serialization type; any other gives a null serializer

enum NodeWriteOptions : uint32_t {
    WriteFullPathNames = 0x1,  // for the nodes passed to AddNode
    WriteIndented = 0x100,     // a line for every element, ended by CR LF
    WriteWithoutTypes = 0x200, // no value types: everything is read back as text
    WriteByteOrderMark = 0x400,
};

// Called once for each Finish. A failure becomes the result of Finish, which may then be called again.
using NodeTextWriteFn = HRESULT (*)(const void* text, uint32_t size, void* context);

class IHVNodeSerializer : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{09AB0740-1C2D-4A6F-A4C1-537B0086C046}"_guid;

    // `depth` levels of descendants are written: 0 the nodes alone, AllNodeLevels everything.
    virtual HRESULT AddNode(IHVNode* const* nodes, uint32_t count, int32_t depth) = 0;
    virtual HRESULT Finish() = 0;

protected:
    ~IHVNodeSerializer() = default;
};

HRESULT CreateXMLNodeSerializer(int32_t serializationType, uint32_t options, NodeTextWriteFn writer, void* context,
                                IHVNodeSerializer** serializer) noexcept;

// Like the serializer's methods, but return E_POINTER for a null serializer.
HRESULT XMLNodeBatchCall(IHVNodeSerializer* serializer, IHVNode* const* nodes, uint32_t count, int32_t depth) noexcept;
HRESULT XMLNodeSerializerFinish(IHVNodeSerializer* serializer) noexcept;
