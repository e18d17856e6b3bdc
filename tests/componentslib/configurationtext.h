#pragma once
// Configurations that are written as text in the tests.

#include "common/datalayer/nodefiles.h"

// The top nodes of "<nr>...</nr>".
inline std::vector<HVNodePtr> ParseNodes(std::string_view nodes)
{
    const std::string document = "<nr>" + std::string(nodes) + "</nr>";
    return ReadAllNodes(MemoryNodeReader(XmlSerialization, 0, document).GetDeserializer());
}

inline HVNodePtr ParseNode(std::string_view node)
{
    return ParseNodes(node).at(0);
}
