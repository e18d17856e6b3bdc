#include "common/zri/markup/layout_nodes.h"

#include "common/errorhandling/errortext.h"
#include "common/helpers/strings.h"

#include <algorithm>

namespace ZRILibrary {

namespace {

constexpr std::wstring_view EventNames[] = {L"onclick",        L"onload",        L"onhover",       L"ondisable",
                                            L"onclickrevoked", L"onbeforeclick", L"ondblclick",    L"ontimer",
                                            L"onhoverleave",   L"onfinishanim",  L"onflagschange", L"onstatechange"};
constexpr std::wstring_view ReservedNames[] = {L"layout",        L"items",   L"connections",
                                               L"control.props", L"control", L"customdata"};

// Each part becomes a level of nodes, and walks through nodes recurse.
constexpr size_t MaximumNameParts = 64;

bool has_child_that(const HVNodePtr& node, bool (*test)(const HVNodePtr&))
{
    const uint32_t count = node ? node.GetChildCount() : 0;
    for (uint32_t index = 0; index < count; ++index) {
        if (test(node.GetChildByIndex(index, true)))
            return true;
    }
    return false;
}

// Empty when the name has no dot.
std::wstring_view first_dotted_part(std::wstring_view name)
{
    name.remove_prefix(std::min(name.find_first_not_of(L'.'), name.size()));
    const size_t dot = name.find(L'.');
    return dot == name.npos ? std::wstring_view() : name.substr(0, dot);
}

void move_dotted_attribute(HVNodePtr& node, const std::wstring& name)
{
    const std::vector<std::wstring> parts = SplitString(name, L".", SplitSkipEmpty);
    if (parts.size() < 2)
        return;
    if (parts.size() > MaximumNameParts)
        HRX hr = SetErrorInfoFromHResultWithText(E_FAIL, L"\n\nan attribute name has too many parts");
    HVNodePtr target = node;
    for (size_t i = 0; i + 1 < parts.size(); ++i)
        target = get_or_create_child(target, parts[i]);
    std::vector<std::byte> scratch;
    HVNodePtr::CopyAttributeIfChanged(node, name, target, parts.back(), scratch);
    node.RemoveAttribute(name);
}

} // namespace

bool is_action_node(const HVNodePtr& node)
{
    return node && (node.HasAttribute(L"action") || node.GetType() == L"action");
}

bool is_event_name(std::wstring_view name)
{
    return std::ranges::find(EventNames, name) != std::end(EventNames);
}

bool is_item_child_name(std::wstring_view name)
{
    return !is_event_name(name) && std::ranges::find(ReservedNames, name) == std::end(ReservedNames);
}

bool is_item_node(const HVNodePtr& node)
{
    return node && is_item_child_name(node.GetName()) && !is_action_node(node);
}

bool has_item_children(const HVNodePtr& node)
{
    return has_child_that(node, is_item_node);
}

bool has_action_children(const HVNodePtr& node)
{
    return has_child_that(node, is_action_node);
}

bool has_connection_actions(const HVNodePtr& node)
{
    if (node && node.GetChildCount() == 1 && node.GetChild(L"params"))
        return false;
    return has_action_children(node);
}

HVNodePtr get_items_node(const HVNodePtr& node)
{
    const HVNodePtr items = node ? node.GetChild(L"items") : nullptr;
    const HVNodePtr& holder = items ? items : node;
    return has_item_children(holder) ? holder : nullptr;
}

HVNodePtr get_or_create_child(HVNodePtr parent, WStringRef name)
{
    HVNodePtr child = parent.GetChild(name);
    if (!child) {
        child = make_node(name);
        parent.AddChild(child);
    }
    return child;
}

void merge_node(const HVNodePtr& source, HVNodePtr target)
{
    CopyAttributes(source, target);
    if (const std::wstring type = source.GetType(); !type.empty())
        target.SetType(type);
    source.ForEachChild(
        [&](const HVNodePtr& child) { merge_node(child, get_or_create_child(target, child.GetName())); });
}

void expand_dotted_attributes(HVNodePtr node, const std::function<bool(std::wstring_view)>& accept)
{
    for (const std::wstring& name : node.GetAttributeNames()) {
        const std::wstring_view firstPart = first_dotted_part(name);
        if (!firstPart.empty() && accept(firstPart))
            move_dotted_attribute(node, name);
    }
}

HVNodePtr get_expanded_child(const HVNodePtr& node, const std::wstring& name)
{
    if (!node)
        return {};
    expand_dotted_attributes(node, [&name](std::wstring_view firstPart) { return firstPart == name; });
    return node.GetChild(name);
}

} // namespace ZRILibrary
