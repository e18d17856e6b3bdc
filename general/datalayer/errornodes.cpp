#include "general/datalayer/errornodes.h"

#include "common/errorhandling/errortext.h"
#include "platform/text.h"

#include <algorithm>

namespace {

std::vector<std::wstring> ComparedAttributes(const HVNodePtr& node, uint32_t flags)
{
    std::vector<std::wstring> names = node.GetAttributeNames();
    if (flags & CompareWithoutHashAttributes)
        std::erase_if(names, [](const std::wstring& name) { return name.starts_with(L'#'); });
    return names;
}

bool IsText(uint16_t type)
{
    return type == HVValueType::Utf8String || type == HVValueType::Utf16String;
}

} // namespace

HVNodePtr ErrorToNode(const HRES& error, WStringRef name)
{
    HVNodePtr node = make_node(name, L"ErrorInfo");
    node.SetLongAttribute(L"ErrorCode", error.GetCode());
    if (error.Failed()) {
        // Set the thread's error object and consume it again, or it would appear in the text of a later failure.
        ReportHRX(error);
        node.SetStringAttribute(L"ErrorSerialized", GetThreadErrorText(error.GetCode()));
    }
    return node;
}

std::wstring GetThreadErrorText(HRESULT code)
{
    return ErrorText(code, GetErrorInfo(), nullptr, 0).Format();
}

bool NodesEqual(const HVNodePtr& first, const HVNodePtr& second, uint32_t flags)
{
    const NodeNameKind kind = flags & CompareOwnNames ? NodeNameKind::OwnName : NodeNameKind::FullPath;
    if (!(flags & CompareWithoutTopName) && first.GetName(kind) != second.GetName(kind))
        return false;
    if (!(flags & CompareWithoutAttributes) && !NodeAttributesEqual(first, second, flags))
        return false;
    return (flags & CompareWithoutChildren) || NodeChildrenEqual(first, second, flags);
}

bool NodeChildrenEqual(const HVNodePtr& first, const HVNodePtr& second, uint32_t flags)
{
    const std::vector<HVNodePtr> children = first.GetChildren();
    const std::vector<HVNodePtr> others = second.GetChildren();
    if (children.size() != others.size())
        return false;
    for (size_t i = 0; i < children.size(); ++i) {
        HVNodePtr partner = others[i];
        if (!(flags & CompareByPosition)) {
            const std::wstring name = children[i].GetName();
            if (flags & CompareAnyChildOrder)
                partner = second.GetChild(name);
            else if (partner.GetName() != name)
                return false;
        }
        if (!partner || !NodesEqual(children[i], partner, flags | CompareOwnNames))
            return false;
    }
    return true;
}

bool NodeAttributesEqual(const HVNodePtr& first, const HVNodePtr& second, uint32_t flags)
{
    const std::vector<std::wstring> names = ComparedAttributes(first, flags);
    return names.size() == ComparedAttributes(second, flags).size() &&
           std::all_of(names.begin(), names.end(),
                       [&](const std::wstring& name) { return NodeAttributeEqual(first, second, name, flags); });
}

bool NodeAttributeEqual(const HVNodePtr& first, const HVNodePtr& second, WStringRef name, uint32_t flags)
{
    std::vector<std::byte> bytes;
    std::vector<std::byte> otherBytes;
    uint16_t type = HVValueType::Empty;
    uint16_t otherType = HVValueType::Empty;
    const bool found = first.GetRawAttribute(name, bytes, &type);
    if (found != second.GetRawAttribute(name, otherBytes, &otherType))
        return false;
    if (!found)
        return true;
    if ((flags & CompareTextsNoCase) && IsText(type) && IsText(otherType))
        return EqualNoCase(first.GetStringAttribute(name), second.GetStringAttribute(name));
    return AttributeValuesEqual(type, bytes, otherType, otherBytes);
}
