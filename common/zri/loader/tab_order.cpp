#include "common/zri/loader/tab_order.h"

#include "common/zri/loader/load_limits.h"
#include "common/zri/markup/attributes.h"

namespace ZRILibrary {

namespace {

std::wstring resolve(std::span<const std::wstring> base, const std::wstring& path)
{
    return path.starts_with(L'/') ? path : join_strings(base, L"/") + L'/' + path;
}

void add_pair(std::vector<TabOrderPair>& order, std::wstring item, std::wstring next)
{
    spend_load_budget(LoadCost::node + LoadCost::character * (std::ssize(item) + std::ssize(next)));
    order.push_back({std::move(item), std::move(next)});
}

} // namespace

void add_next_item_pair(std::vector<TabOrderPair>& order, std::span<const std::wstring> itemPath, const HVNodePtr& node)
{
    const std::wstring next = get_string_attribute(node, L"next_item");
    if (next.empty())
        return;
    const auto parentPath = itemPath.empty() ? itemPath : itemPath.first(itemPath.size() - 1);
    add_pair(order, join_strings(itemPath, L"/"), resolve(parentPath, next));
}

void add_tab_pairs(std::vector<TabOrderPair>& order, const HVNodePtr& tabs)
{
    for (const std::wstring& name : tabs.GetAttributeNames())
        add_pair(order, name, get_string_attribute(tabs, name));
    for (const HVNodePtr& child : tabs.GetChildren()) {
        spend_load_budget(LoadCost::node);
        std::wstring source = get_string_attribute(child, L"source");
        std::wstring target = get_string_attribute(child, L"target");
        if (!source.empty() && !target.empty())
            add_pair(order, std::move(source), std::move(target));
    }
}

void add_nested_tab_order(std::vector<TabOrderPair>& order, std::span<const std::wstring> itemPath,
                          const std::vector<TabOrderPair>& nested)
{
    for (const TabOrderPair& pair : nested)
        add_pair(order, resolve(itemPath, pair.item), resolve(itemPath, pair.next));
}

} // namespace ZRILibrary
