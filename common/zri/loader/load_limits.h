#pragma once
// Keeps a bad layout from exhausting the stack, the memory or the user's patience.
//
// Templates multiply: ten small nodes can describe a billion items, or themselves. So there is a limit on the items
// that one load creates, with the loads that its templates and controls start, and one on how deep they nest. The work
// for one item is limited by the size of its document (markup/documents.cpp). When a limit is passed, that item and
// every later one throws HRX until the outermost load has ended.

#include "general/datalayer/hvnodeptr.h"

namespace ZRILibrary {

// One load. The outermost scope of a thread starts to count anew.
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

// The loading of one item from its node, inside a LoadScope. Throws when a limit is passed, and when the node is being
// loaded already.
class ItemLoadScope {
public:
    explicit ItemLoadScope(const HVNodePtr& node);
    ~ItemLoadScope();
    ItemLoadScope(const ItemLoadScope&) = delete;
    ItemLoadScope& operator=(const ItemLoadScope&) = delete;
};

void count_loaded_control();                                       // counts as ten items
void limit_item_depth(size_t depth, const std::wstring& itemName); // throws when it is deeper than nodes may nest
bool is_load_limit_passed();

} // namespace ZRILibrary
