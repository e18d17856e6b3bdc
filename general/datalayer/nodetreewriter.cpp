#include "general/datalayer/nodetreewriter.h"

#include "common/errorhandling/results.h"

void CNodeTreeWriter::WriteNode(INodeTreeSink& sink, IHVNode* node, int32_t depth, bool fullPath)
{
    HVNodeImplPtr implementation;
    HRX hr = CComponentPtr<IHVNode>(node).QueryInterface(implementation);
    WriteNode(sink, *implementation, depth, fullPath, 1);
}

void CNodeTreeWriter::WriteNode(INodeTreeSink& sink, CHVNodeImpl& node, int32_t depth, bool fullPath, int32_t level)
{
    if (level > MaximumNodeLevels)
        ThrowHR(HVNODE_E_XML_FORMAT);
    const auto lock = node.Lock();
    // The path of an unnamed node ends in a backslash, and could not be read back.
    if (fullPath && !node.Name().empty())
        sink.BeginNode(node.FullPath(), node.Type());
    else
        sink.BeginNode(node.Name(), node.Type());
    WriteAttributes(sink, node);
    if (depth != 0) {
        const int32_t childDepth = depth == AllNodeLevels ? depth : depth - 1;
        for (const HVNodeImplPtr& child : node.Children())
            WriteNode(sink, *child, childDepth, false, level + 1);
    }
    sink.EndNode();
}

void CNodeTreeWriter::WriteAttributes(INodeTreeSink& sink, const CHVNodeImpl& node)
{
    for (const Attribute& attribute : node.Attributes()) {
        uint16_t type = attribute.StoredType();
        ValueBlob value = attribute.Value();
        const bool list = (type & HVValueType::ListFlag) != 0;
        const uint16_t textType = list ? HVValueType::ListOf(HVValueType::Utf8String) : HVValueType::Utf8String;
        ConvertValueInPlace(type, value.data, value.size, textType, m_conversion);
        sink.AddAttribute(attribute.Name(), textType, value, attribute.Type());
    }
}
