#include "common/zri/loader/tab_order.h"

#include "common/zri/markup/attributes.h"

namespace ZRILibrary {

namespace {

std::wstring resolve(std::span<const std::wstring> base, const std::wstring& path)
{
    return path.starts_with(L'/') ? path : join_strings(base, L"/") + L'/' + path;
}

} // namespace

void add_next_item_pair(std::vector<TabOrderPair>& order, std::span<const std::wstring> itemPath, const HVNodePtr& node)
{
    const std::wstring next = get_string_attribute(node, L"next_item");
    if (next.empty())
        return;
    const auto parentPath = itemPath.empty() ? itemPath : itemPath.first(itemPath.size() - 1);
    order.push_back({join_strings(itemPath, L"/"), resolve(parentPath, next)});
}

void add_tab_pairs(std::vector<TabOrderPair>& order, const HVNodePtr& tabs)
{
    for (const std::wstring& name : tabs.GetAttributeNames())
        order.push_back({name, get_string_attribute(tabs, name)});
    for (const HVNodePtr& child : tabs.GetChildren()) {
        std::wstring source = get_string_attribute(child, L"source");
        std::wstring target = get_string_attribute(child, L"target");
        if (!source.empty() && !target.empty())
            order.push_back({std::move(source), std::move(target)});
    }
}

void add_nested_tab_order(std::vector<TabOrderPair>& order, std::span<const std::wstring> itemPath,
                          const std::vector<TabOrderPair>& nested)
{
    for (const TabOrderPair& pair : nested)
        order.push_back({resolve(itemPath, pair.item), resolve(itemPath, pair.next)});
}

} // namespace ZRILibrary
