#pragma once
// A position in an item tree, with the way that leads there from the root list, and the steps of the cyclic search.
// It is internal to the searches of ZRItemList. The tree must not change while an iterator is in use.

#include "common/zri/items/item_list.h"

namespace ZRILibrary {

class item_iterator {
public:
    enum class Reach { drawn_items, whole_tree }; // whose children a search enters

    explicit item_iterator(const ZRItemList& root) : m_root(root) {}

    // Moves to the item. Returns false, and is at no item, when it is not in the tree.
    bool seek(const ItemPtr& item, Reach reach);
    // Moves to the next item of the walk that the FindFlag bits describe: pre-order, or its exact reverse. At no item
    // it starts the walk. Returns false at the end of a walk that does not wrap, and when it would wrap a second time.
    bool step(uint32_t flags);

    size_t depth() const { return m_path.size(); } // 0 at no item, 1 at a direct item of the root
    const ItemPtr& item_at(size_t level) const { return m_path[level].list->items()[m_path[level].index]; }
    const ItemPtr& item() const { return item_at(depth() - 1); }
    ItemPtr parent() const { return depth() > 1 ? item_at(depth() - 2) : nullptr; }
    size_t index() const { return m_path.back().index; }

private:
    struct Position {
        const ZRItemList* list;
        size_t index;
    };

    bool seek_in(const ZRItemList& list, const ItemPtr& item, Reach reach);
    bool start(uint32_t flags);
    bool wrap(uint32_t flags);
    bool step_forward(uint32_t flags);
    bool step_back(uint32_t flags);
    void enter_last_descendant(uint32_t flags);

    const ZRItemList& m_root;
    std::vector<Position> m_path;
    bool m_hasStarted = false; // the walk has been at its first item
};

} // namespace ZRILibrary
