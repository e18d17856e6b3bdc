#pragma once
// Keeps a bad document from exhausting the stack, the memory or the user's patience.
//
// Templates multiply: ten small nodes can describe a billion items, or themselves. So everything that one load does,
// with the loads that its templates and controls start, draws on one budget of the thread: reading files, copying
// nodes, creating, searching and measuring items, making connections and decoding images. When a limit is passed, that
// step and every later one throws HRX until the outermost load has ended. What follows a load, such as creating the
// windows of its controls and painting, is not counted.

#include "general/datalayer/hvnodeptr.h"

#include <cstdint>

namespace ZRILibrary {

// The costs follow the measured time and memory of each step, so that a load ends within seconds and below 1 GB
// whatever it spends the budget on. The dearest unit is a character of an item's text, with 8 bytes. A control costs as
// much as 50 items because of its window: that of a text box takes 200 KB. The budget suffices for about 50,000
// ordinary items.
namespace LoadCost {
constexpr int64_t character = 1;
constexpr int64_t pixel = 1;
constexpr int64_t searched_item = 2;
constexpr int64_t attribute = 50;
constexpr int64_t measured_item = 50;
constexpr int64_t node = 100;
constexpr int64_t item = 1'000;
constexpr int64_t connection = 1'000;
constexpr int64_t file = 2'000;
constexpr int64_t control = 50'000;
constexpr int64_t budget = 100'000'000;
} // namespace LoadCost

// One load. The outermost scope of a thread starts a new budget.
class LoadScope {
public:
    LoadScope();
    ~LoadScope();
    LoadScope(const LoadScope&) = delete;
    LoadScope& operator=(const LoadScope&) = delete;

    bool is_outermost() const { return m_outermost; }

private:
    bool m_outermost;
};

// The loading of one item from its node. Throws when the node is being loaded already, or is nested too deeply.
class ItemLoadScope {
public:
    explicit ItemLoadScope(const HVNodePtr& node);
    ~ItemLoadScope();
    ItemLoadScope(const ItemLoadScope&) = delete;
    ItemLoadScope& operator=(const ItemLoadScope&) = delete;

    int64_t loaded_items() const; // since this scope was opened

private:
    int64_t m_itemsBefore;
};

// These need an open LoadScope.
void limit_item_depth(size_t depth, const std::wstring& itemName); // throws when it is deeper than nodes may nest
void spend_load_budget(int64_t cost);
void spend_load_budget_on_search();                    // a search through all items loaded so far
void spend_load_budget_on_copy(const HVNodePtr& node); // a deep copy of the node
bool is_load_limit_passed();

} // namespace ZRILibrary
