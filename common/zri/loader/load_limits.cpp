#include "common/zri/loader/load_limits.h"

#include "common/errorhandling/errortext.h"

#include <algorithm>
#include <vector>

namespace ZRILibrary {

namespace {

constexpr size_t MaximumNesting = 100;
constexpr size_t MaximumItems = 10'000;
constexpr size_t ItemsPerControl = 10; // a control has a window or a load context of its own

struct LoadState {
    bool isLoading = false;
    size_t items = 0;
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

void count_items(size_t count)
{
    state.items += count;
    if (state.items > MaximumItems)
        state.failure = L"\n\nthe layout is too large";
    throw_if_failed();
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

ItemLoadScope::ItemLoadScope(const HVNodePtr& node)
{
    if (state.openNodes.size() >= MaximumNesting || std::ranges::count(state.openNodes, node.Get()) != 0)
        fail_as_too_deep(node.GetFullPath());
    count_items(1);
    state.openNodes.push_back(node.Get());
}

ItemLoadScope::~ItemLoadScope()
{
    state.openNodes.pop_back();
}

void count_loaded_control()
{
    count_items(ItemsPerControl);
}

void limit_item_depth(size_t depth, const std::wstring& itemName)
{
    if (depth >= MaximumNesting)
        fail_as_too_deep(itemName);
    throw_if_failed();
}

bool is_load_limit_passed()
{
    return !state.failure.empty();
}

} // namespace ZRILibrary
