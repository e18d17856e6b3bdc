#pragma once
// The property that every document must have: either it is rejected with an HRX, or its nodes are unchanged after being
// written and read again.

#include "common/datalayer/nodefiles.h"
#include "general/datalayer/errornodes.h"

inline std::vector<HVNodePtr> ReadDocument(std::string_view document, uint32_t options)
{
    return ReadAllNodes(MemoryNodeReader(XmlSerialization, options, document).GetDeserializer());
}

inline std::string WriteDocument(const std::vector<HVNodePtr>& nodes)
{
    std::string document;
    CComponentPtr<IHVNodeSerializer> serializer;
    const NodeTextWriteFn writer = [](const void* text, uint32_t size, void* context) {
        static_cast<std::string*>(context)->assign(static_cast<const char*>(text), size);
        return S_OK;
    };
    HRX hr = CreateXMLNodeSerializer(XmlSerialization, WriteFullPathNames, writer, &document, &serializer);
    for (const HVNodePtr& node : nodes) {
        IHVNode* const raw = node.Get();
        hr = XMLNodeBatchCall(serializer.Get(), &raw, 1, AllNodeLevels);
    }
    hr = XMLNodeSerializerFinish(serializer.Get());
    return document;
}

// An unnamed node gets a new generated name each time it is read.
inline void NameAll(HVNodePtr& node)
{
    if (node.GetName().empty())
        node.SetName(NodeNameKind::OwnName, nullptr);
    node.ForEachChild(&NameAll);
}

// The first byte chooses how strictly the rest is read.
inline bool ReadsAndRereadsTheSame(std::string_view input)
{
    std::vector<HVNodePtr> nodes;
    try {
        nodes = ReadDocument(input.substr(1), input.at(0) % 2 ? uint32_t(ReadTypesStrictly) : 0);
    } catch (const HRX&) {
        return true;
    }
    for (HVNodePtr& node : nodes)
        NameAll(node);
    const std::vector<HVNodePtr> again = ReadDocument(WriteDocument(nodes), ReadTypesStrictly);
    bool same = again.size() == nodes.size();
    for (size_t i = 0; same && i < nodes.size(); ++i)
        same = NodesEqual(nodes[i], again[i], 0);
    return same;
}
