#include "common/zri/items/item_lookup.h"

#include "common/helpers/strings.h"
#include "common/zri/items/item_iterator.h"

namespace ZRILibrary {

namespace {

using Reach = item_iterator::Reach;

bool accepts(const ItemPredicate& predicate, const ItemPtr& item)
{
    return !predicate || predicate(item);
}

// Returns the first item in pre-order that passes `test`, which also gets the item's list and its index there.
template <class List, class Test>
ItemPtr find_in_tree(List& list, const Test& test, const ItemPredicate& descend = {})
{
    int index = 0;
    for (const ItemPtr& item : list) {
        if (test(item, list, index++))
            return item;
        if (item->children && accepts(descend, item))
            if (ItemPtr found = find_in_tree<List>(*item->children, test, descend))
                return found;
    }
    return nullptr;
}

bool state_matches(const ZRItem& item, uint32_t flags)
{
    const auto meets = [&](uint32_t flag, bool condition) { return condition || !(flags & flag); };
    return meets(FindFlag::focusable, item.is_enabled() && item.is_active()) &&
           meets(FindFlag::visible, item.is_visible()) && meets(FindFlag::enabled, item.is_enabled()) &&
           (!(flags & FindFlag::with_window) || item.has_window());
}

// Leaves the iterator at the match.
ItemPtr find_cyclic(item_iterator& iterator, const find_item_params& params, uint32_t flags,
                    const ItemPredicate& predicate)
{
    iterator.seek(params.item, Reach::drawn_items);
    while (iterator.step(flags) && iterator.item() != params.item)
        if (item_matches(iterator.item(), flags, params, predicate))
            return iterator.item();
    return nullptr;
}

ItemLocation location_of(const item_iterator& iterator, ZRItemList& root)
{
    const ItemPtr parent = iterator.parent();
    return {parent ? parent->children.get() : &root, int(iterator.index())};
}

ItemPtr store_result(find_item_params& params, const ItemPtr& found, const ItemLocation& location)
{
    params.found = location ? found : nullptr;
    params.list = location.list;
    params.index = location.index;
    return params.found;
}

} // namespace

bool item_matches(const ItemPtr& item, uint32_t flags, const find_item_params& params, const ItemPredicate& predicate)
{
    if (!item || !state_matches(*item, flags))
        return false;
    if ((flags & FindFlag::by_class) && !item->has_class(params.class_mask))
        return false;
    if ((flags & FindFlag::by_window) && item->hwnd != params.window)
        return false;
    if ((flags & FindFlag::by_name) && item->name != params.name)
        return false;
    if ((flags & FindFlag::cyclic) && item == params.item)
        return false;
    return accepts(predicate, item);
}

bool is_enabled_and_visible(const ItemPtr& item)
{
    return item && item->is_enabled() && item->is_visible();
}

bool has_window_control(const ItemPtr& item)
{
    return item && item->window_control;
}

bool has_active_text(const ItemPtr& item)
{
    return item && item->is_active() && !item->props.text.empty() && item->get_class() != ItemClass::picture;
}

ItemPredicate has_name(std::wstring name)
{
    return [name = std::move(name)](const ItemPtr& item) { return item && item->name == name; };
}

ItemPredicate responds_to_key(uint8_t key)
{
    return [key](const ItemPtr& item) { return is_enabled_and_visible(item) && item->key == key; };
}

ItemPtr ZRItemList::search(find_item_params& params, uint32_t extraFlags, const ItemPredicate& predicate)
{
    const uint32_t flags = params.flags | extraFlags;
    if (flags & FindFlag::parent) {
        const ItemPtr parent = find_parent(params.item);
        return store_result(params, parent, locate(parent));
    }
    if (flags & (FindFlag::locate | FindFlag::holding_list))
        return store_result(params, params.item, locate(params.item));
    if (flags & FindFlag::cyclic) {
        item_iterator iterator(*this);
        const ItemPtr found = find_cyclic(iterator, params, flags, predicate);
        return store_result(params, found, found ? location_of(iterator, *this) : ItemLocation());
    }
    ItemLocation location;
    const ItemPtr found = find_in_tree(*this, [&](const ItemPtr& item, ZRItemList& list, int index) {
        if (item_matches(item, flags, params, predicate))
            location = {&list, index};
        return bool(location);
    });
    return store_result(params, found, location);
}

ItemPtr ZRItemList::find_by_name(std::wstring_view name) const
{
    return at(size_t(index_of_name(name)));
}

ItemPtr ZRItemList::find_first(const ItemPredicate& predicate) const
{
    const auto found = std::ranges::find_if(m_items, [&](const ItemPtr& item) { return accepts(predicate, item); });
    return found == end() ? nullptr : *found;
}

ItemPtr ZRItemList::find_item(std::wstring_view name, uint32_t flags) const
{
    if (flags & FindFlag::cyclic) {
        item_iterator iterator(*this);
        return find_cyclic(iterator, {.name = std::wstring(name)}, flags | FindFlag::by_name, {});
    }
    return find_in_tree(*this, [&](const ItemPtr& item, const ZRItemList&, int) {
        return item->name == name && state_matches(*item, flags);
    });
}

ItemPtr ZRItemList::find_by_path(std::wstring_view path, uint32_t flags) const
{
    ItemPtr current;
    for (const std::wstring& part : SplitString(path, L"/\\", SplitSkipEmpty)) {
        if (part == L"..") {
            current = find_parent(current);
            continue;
        }
        const ZRItemList* const list = current ? current->children.get() : this;
        current = list ? list->find_item(part, flags | FindFlag::descend) : nullptr;
        if (!current)
            break;
    }
    return current;
}

ItemPtr ZRItemList::find_if(const ItemPredicate& predicate) const
{
    return collect_first(predicate);
}

ItemPtr ZRItemList::find_if(const ItemListPredicate& predicate)
{
    return find_in_tree(*this, [&](const ItemPtr& item, ZRItemList& list, int) { return predicate(item, list); });
}

std::vector<ItemPtr> ZRItemList::collect(const ItemPredicate& predicate, const ItemPredicate& descend) const
{
    std::vector<ItemPtr> accepted;
    const auto take = [&](const ItemPtr& item, const ZRItemList&, int) {
        if (accepts(predicate, item))
            accepted.push_back(item);
        return false;
    };
    find_in_tree(*this, take, descend);
    return accepted;
}

ItemPtr ZRItemList::collect_first(const ItemPredicate& predicate, const ItemPredicate& descend) const
{
    const auto test = [&](const ItemPtr& item, const ZRItemList&, int) { return accepts(predicate, item); };
    return find_in_tree(*this, test, descend);
}

ItemPtr ZRItemList::find_parent(const ItemPtr& item) const
{
    item_iterator iterator(*this);
    return iterator.seek(item, Reach::drawn_items) ? iterator.parent() : nullptr;
}

ItemLocation ZRItemList::locate(const ItemPtr& item)
{
    item_iterator iterator(*this);
    return iterator.seek(item, Reach::drawn_items) ? location_of(iterator, *this) : ItemLocation();
}

ItemPtr ZRItemList::find_relative(const ItemPtr& item, uint32_t flags)
{
    find_item_params params{.item = item};
    return search(params, flags);
}

ItemPtr ZRItemList::find_next(const ItemPtr& start, uint32_t flags, const ItemPredicate& predicate)
{
    find_item_params params{.item = start};
    return search(params, flags | FindFlag::cyclic | FindFlag::descend, predicate);
}

bool ZRItemList::contains(const ItemPtr& item) const
{
    return item_iterator(*this).seek(item, Reach::whole_tree);
}

std::vector<ItemPtr> ZRItemList::ancestors(const ItemPtr& item) const
{
    item_iterator iterator(*this);
    iterator.seek(item, Reach::whole_tree);
    std::vector<ItemPtr> chain;
    for (size_t level = 0; level + 1 < iterator.depth(); ++level)
        chain.push_back(iterator.item_at(level));
    return chain;
}

ItemPtr ZRItemList::find_top_level(const ItemPtr& item) const
{
    item_iterator iterator(*this);
    return iterator.seek(item, Reach::whole_tree) ? iterator.item_at(0) : nullptr;
}

ItemPtr ZRItemList::find_ancestor(const ItemPtr& item, const ItemPredicate& predicate) const
{
    const std::vector<ItemPtr> chain = ancestors(item);
    const auto found =
        std::find_if(chain.rbegin(), chain.rend(), [&](const ItemPtr& outer) { return accepts(predicate, outer); });
    return found == chain.rend() ? nullptr : *found;
}

ControlPtr ZRItemList::find_enclosing_control(const ItemPtr& item) const
{
    const ItemPtr host = find_ancestor(item, has_window_control);
    return host ? host->window_control : nullptr;
}

std::vector<ItemPtr> ZRItemList::other_group_members(const ItemPtr& item) const
{
    if (!item->groupid)
        return {};
    const ItemPtr host = find_ancestor(item, has_window_control);
    return (host ? *host->children : *this).collect([&](const ItemPtr& other) {
        return other != item && other->groupid == item->groupid;
    });
}

} // namespace ZRILibrary
