#pragma once
// Traverses a node tree and passes it to a sink, with every value as UTF-8 text. Each node is locked while it is
// written, so the sink sees a consistent state. To avoid a deadlock, the sink must not call code that waits for a node.

#include "general/datalayer/hvnodeimpl.h"

class INodeTreeSink {
public:
    virtual void BeginNode(std::wstring_view name, std::wstring_view type) = 0;
    // `text` has the type Utf8String or a list of that; `storedType` is the type that the node has for the attribute.
    virtual void AddAttribute(std::wstring_view name, uint16_t textType, ValueBlob text, uint16_t storedType) = 0;
    virtual void EndNode() = 0;

protected:
    ~INodeTreeSink() = default;
};

class CNodeTreeWriter {
public:
    // Attributes come first, sorted by name, then the children to the given depth. With `fullPath` the node is named by
    // its path. Throws HVNODE_E_XML_FORMAT for a tree too deep to be read back.
    void WriteNode(INodeTreeSink& sink, IHVNode* node, int32_t depth, bool fullPath);

private:
    void WriteNode(INodeTreeSink& sink, CHVNodeImpl& node, int32_t depth, bool fullPath, int32_t level);
    void WriteAttributes(INodeTreeSink& sink, const CHVNodeImpl& node);

    std::vector<std::byte> m_conversion; // reused for every value
};
