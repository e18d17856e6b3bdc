#include "common/zri/loader/load_limits.h"

#include "common/errorhandling/errortext.h"

#include <algorithm>
#include <vector>

namespace ZRILibrary {

namespace {

constexpr size_t MaximumNesting = 100;

struct LoadState {
    bool isLoading = false;
    int64_t spent = 0;
    int64_t items = 0;
    std::vector<IHVNode*> openNodes;
    std::wstring failure; // the text of the limit that was passed
};
thread_local LoadState state;

void throw_if_failed()
{
    if (is_load_limit_passed())
        HRX hr = SetErrorInfoFromHResultWithText(E_FAIL, state.failure.c_str());
}

void fail_as_too_deep(const std::wstring& name)
{
    state.failure = L"\n\nload_external_item failed\n'" + name + L"' is circular or too deep";
}

} // namespace

LoadScope::LoadScope() : m_outermost(!state.isLoading)
{
    state.isLoading = true;
}

LoadScope::~LoadScope()
{
    if (m_outermost)
        state = {};
}

ItemLoadScope::ItemLoadScope(const HVNodePtr& node) : m_itemsBefore(state.items++)
{
    if (state.openNodes.size() >= MaximumNesting || std::ranges::count(state.openNodes, node.Get()) != 0)
        fail_as_too_deep(node.GetFullPath());
    spend_load_budget(LoadCost::item + LoadCost::node * node.GetChildCount());
    state.openNodes.push_back(node.Get());
}

ItemLoadScope::~ItemLoadScope()
{
    state.openNodes.pop_back();
}

int64_t ItemLoadScope::loaded_items() const
{
    return state.items - m_itemsBefore;
}

void limit_item_depth(size_t depth, const std::wstring& itemName)
{
    if (depth >= MaximumNesting)
        fail_as_too_deep(itemName);
    throw_if_failed();
}

void spend_load_budget(int64_t cost)
{
    state.spent += cost;
    if (state.spent > LoadCost::budget)
        state.failure = L"\n\nthe layout is too large";
    throw_if_failed();
}

void spend_load_budget_on_search()
{
    spend_load_budget(LoadCost::searched_item * state.items);
}

void spend_load_budget_on_copy(const HVNodePtr& node)
{
    spend_load_budget(LoadCost::node);
    node.ForEachChild(spend_load_budget_on_copy);
}

bool is_load_limit_passed()
{
    return !state.failure.empty();
}

} // namespace ZRILibrary
