#pragma once
// An ordered list of items with its layout and background: the items of a control, or the children of an item.
//
//     const ItemListPtr rows = ZRItemList::make_shared();
//     rows->insert_clone(rowTemplate)->name = L"first";
//     rows->arrange(clientRect, ownerBlock);
//     const ItemPtr title = rows->find_by_path(L"first/title");
//
// A list never holds an empty pointer, nor one item twice. "Not found" is an empty pointer or -1; nothing throws.

#include "common/zri/graphics/fonts.h"
#include "common/zri/graphics/image_holder.h"
#include "common/zri/items/item_lookup.h"
#include "common/zri/zritem.h"

#include <vector>

namespace ZRILibrary {

class ZRItemList {
public:
    static ItemListPtr make_shared();

    ZRItemList(); // lays out by the absolute, size, move and align rules
    explicit ZRItemList(LayoutListPtr layout);
    ~ZRItemList();
    ZRItemList(const ZRItemList&) = delete;
    ZRItemList& operator=(const ZRItemList&) = delete;

    // The items themselves. A loop whose body may change the list (any slot may) uses for_each or copies items().
    const std::vector<ItemPtr>& items() const { return m_items; }
    auto begin() const { return m_items.begin(); }
    auto end() const { return m_items.end(); }
    size_t size() const { return m_items.size(); }
    bool empty() const { return m_items.empty(); }
    ItemPtr at(size_t index) const { return index < size() ? m_items[index] : nullptr; }
    ItemPtr front() const { return at(0); }
    ItemPtr back() const { return at(size() - 1); }
    int index_of(const ItemPtr& item) const;
    int index_of_name(std::wstring_view name) const;

    // These return the item, or an empty pointer when it is refused because it is in the list already.
    ItemPtr add(ItemPtr item);
    ItemPtr insert(ItemPtr item, int index); // appends when the index is outside the list
    ItemPtr add_new_item(std::wstring name = {});
    ItemPtr insert_clone(const ItemPtr& source); // appends a deep copy

    // These return the item that left the list.
    ItemPtr remove_index(size_t index);
    ItemPtr remove_by_name(std::wstring_view name);
    ItemPtr take_front() { return remove_index(0); }
    ItemPtr replace(const ItemPtr& oldItem, ItemPtr newItem);
    std::vector<ItemPtr> take_all();
    HRESULT remove_at(size_t index);     // S_FALSE when the index is outside the list
    HRESULT remove(const ItemPtr& item); // from wherever `locate` finds it; E_FAIL when it does not
    void clear();

    // The callbacks run over a copy of the list, so they may change it. for_each returns the number of items.
    size_t for_each(const std::function<void(const ItemPtr&)>& callback) const;
    bool any_of(const ItemPredicate& callback) const;
    bool any_of_with_list(const ItemListPredicate& callback);

    void copy_into(ZRItemList& target) const; // the background, and a clone of every item
    ItemListPtr clone() const;                // the same into a new list with a clone of the layout

    // Searches among the direct items.
    ItemPtr find_by_name(std::wstring_view name) const;
    ItemPtr find_first(const ItemPredicate& predicate) const;

    // Searches of the whole tree, depth first, a parent before its children.
    ItemPtr search(find_item_params& params, uint32_t extraFlags = 0, const ItemPredicate& predicate = {});
    ItemPtr find_item(std::wstring_view name, uint32_t flags = 0) const; // `flags`: further conditions
    // Each part of "a/b" or "a\b" is sought anywhere below the previous one; ".." is the parent.
    ItemPtr find_by_path(std::wstring_view path, uint32_t flags = 0) const;
    ItemPtr find_if(const ItemPredicate& predicate) const;
    ItemPtr find_if(const ItemListPredicate& predicate);
    // The children of an item are entered when `descend` accepts it.
    std::vector<ItemPtr> collect(const ItemPredicate& predicate, const ItemPredicate& descend = {}) const;
    ItemPtr collect_first(const ItemPredicate& predicate, const ItemPredicate& descend = {}) const;

    // Relations of an item. These four see only what lies below drawn items, not the items of hosted controls.
    ItemPtr find_parent(const ItemPtr& item) const; // empty for a direct item
    ItemLocation locate(const ItemPtr& item);
    ItemPtr find_relative(const ItemPtr& item, uint32_t flags);
    // The next match after `start` (from the beginning for an empty one), never `start` itself. Descends and wraps.
    ItemPtr find_next(const ItemPtr& start, uint32_t flags, const ItemPredicate& predicate = {});

    // Relations of an item anywhere in the tree.
    bool contains(const ItemPtr& item) const;
    std::vector<ItemPtr> ancestors(const ItemPtr& item) const; // outermost first, without the item
    ItemPtr find_top_level(const ItemPtr& item) const;         // the direct item that is or contains it
    ItemPtr find_ancestor(const ItemPtr& item, const ItemPredicate& predicate) const; // the innermost accepted one
    ControlPtr find_enclosing_control(const ItemPtr& item) const; // of the innermost ancestor that has one
    // The radio buttons that are released when the item is pressed, whoever presses it: all others with its group id in
    // its control, or in this tree when no control lies between.
    std::vector<ItemPtr> other_group_members(const ItemPtr& item) const;

    // ZRILibrary::set_item_state (zri_statemgmt.h) with this list as the tree of the radio groups.
    bool set_item_state(const ItemPtr& item, uint8_t bits, bool on, ZriControlBase* listener = nullptr);
    bool set_item_state(const std::wstring& name, uint8_t bits, bool on, ZriControlBase* listener = nullptr);
    void reset_child_state(std::wstring_view name); // restores the loaded look of the first item of that name

    // Lays the items out in `rect` and returns their extent. `owner` is the layout block of what holds the list: its
    // rectangle is the designed size against which resize rules work, unless the list has a background rectangle.
    RECT arrange(const RECT& rect, const ZRItemLayout& owner);
    // Places nothing. Returns the extent grown by the layout's margins.
    RECT measure(const RECT& rect, const ZRItemLayout& owner) const;
    // One record for each item, else nothing happens. A width or height of -1 keeps the item's own.
    void apply_rects(const std::vector<LayoutItem>& records);
    // The list rectangle grown by the layout's margins; a background rectangle overrides its width and height.
    RECT get_content_rect() const;

    const LayoutListPtr& get_layout() const { return m_layout; } // never empty
    void set_layout(LayoutListPtr layout);                       // an empty pointer is ignored
    const Background& get_background() const { return m_background; }
    void set_background(const Background& background) { m_background = background; }
    const RECT& get_rect() const { return m_rect; } // the extent of the items after the last `arrange`
    void set_rect(const RECT& rect) { m_rect = rect; }
    POINT get_list_offset() const { return m_offset; } // the negated scroll offset
    void set_list_offset(POINT offset) { m_offset = offset; }
    const std::vector<ItemWeakPtr>& get_item_refs() const { return m_itemRefs; } // the hovered items
    void set_item_refs(std::vector<ItemWeakPtr> refs) { m_itemRefs = std::move(refs); }

private:
    std::vector<LayoutItem> make_records() const;
    RECT run_layout(std::vector<LayoutItem>& records, const RECT& rect, const ZRItemLayout& owner) const;

    // The thread's fonts and images stay cached while any list lives.
    ThreadCacheScope m_fonts;
    ThreadObjectRegistry m_images;
    std::vector<ItemPtr> m_items;
    LayoutListPtr m_layout;
    Background m_background;
    std::vector<ItemWeakPtr> m_itemRefs;
    POINT m_offset{};
    RECT m_rect{};
};

// Calls `visit` for the direct children of an item, by index and without copying the list. The list and the visited
// child stay alive even if the call removes them.
template <class Visit>
void for_each_child(const ZRItem& item, Visit&& visit)
{
    if (const ItemListPtr children = item.children)
        for (size_t index = 0; const ItemPtr child = children->at(index); ++index)
            visit(child);
}

} // namespace ZRILibrary
