#include "common/zri/items/item_list.h"

#include "common/zri/items/item_measuring.h"
#include "common/zri/items/item_scopes.h"
#include "common/zri/layouts/layout.h"
#include "platform/window.h"

namespace ZRILibrary {

namespace {

RECT rect_from_record(const LayoutItem& record, const ZRItem& item)
{
    const SIZE size = rect_size(record.rect);
    return resized_rect(record.rect, {size.cx == unset_size ? item.get_width() : size.cx,
                                      size.cy == unset_size ? item.get_height() : size.cy});
}

uint16_t groups_animated_on_resize(const LayoutList& layout)
{
    return layout.animation_trigger() & animate_on_resize ? uint16_t(layout.animation_type()) : 0;
}

} // namespace

ItemListPtr ZRItemList::make_shared()
{
    return std::make_shared<ZRItemList>();
}

ZRItemList::ZRItemList() : ZRItemList(nullptr)
{
}

ZRItemList::ZRItemList(LayoutListPtr layout) : m_layout(layout ? std::move(layout) : create_initial_layout())
{
    m_background.color = GetSysColor(COLOR_WINDOW);
}

ZRItemList::~ZRItemList()
{
    clear();
}

int ZRItemList::index_of(const ItemPtr& item) const
{
    if (!item || item->m_listCount == 0)
        return -1;
    const auto found = std::ranges::find(m_items, item);
    return found == end() ? -1 : int(found - begin());
}

int ZRItemList::index_of_name(std::wstring_view name) const
{
    const auto found = std::ranges::find(m_items, name, &ZRItem::name);
    return found == end() ? -1 : int(found - begin());
}

ItemPtr ZRItemList::add(ItemPtr item)
{
    return insert(std::move(item), -1);
}

ItemPtr ZRItemList::insert(ItemPtr item, int index)
{
    if (!item || index_of(item) >= 0)
        return nullptr;
    m_items.insert(size_t(index) < size() ? begin() + index : end(), item);
    ++item->m_listCount;
    return item;
}

ItemPtr ZRItemList::add_new_item(std::wstring name)
{
    return add(ZRItem::make_named(std::move(name)));
}

ItemPtr ZRItemList::insert_clone(const ItemPtr& source)
{
    return add(clone_item(source));
}

ItemPtr ZRItemList::remove_index(size_t index)
{
    if (index >= size())
        return nullptr;
    ItemPtr item = std::move(m_items[index]);
    m_items.erase(begin() + ptrdiff_t(index));
    --item->m_listCount;
    return item;
}

ItemPtr ZRItemList::remove_by_name(std::wstring_view name)
{
    return remove_index(size_t(index_of_name(name)));
}

ItemPtr ZRItemList::replace(const ItemPtr& oldItem, ItemPtr newItem)
{
    const int index = index_of(oldItem);
    if (index < 0)
        return nullptr;
    ItemPtr removed = remove_index(size_t(index));
    insert(std::move(newItem), index);
    return removed;
}

std::vector<ItemPtr> ZRItemList::take_all()
{
    for (const ItemPtr& item : m_items)
        --item->m_listCount;
    return std::exchange(m_items, {});
}

HRESULT ZRItemList::remove_at(size_t index)
{
    return remove_index(index) ? S_OK : S_FALSE;
}

HRESULT ZRItemList::remove(const ItemPtr& item)
{
    const ItemLocation location = locate(item);
    return location ? location.list->remove_at(size_t(location.index)) : E_FAIL;
}

// The items die after they have left the list: a control that is freed with its item may look at the list.
void ZRItemList::clear()
{
    m_itemRefs.clear();
    take_all();
}

size_t ZRItemList::for_each(const std::function<void(const ItemPtr&)>& callback) const
{
    const std::vector<ItemPtr> snapshot = m_items;
    for (const ItemPtr& item : snapshot)
        callback(item);
    return snapshot.size();
}

bool ZRItemList::any_of(const ItemPredicate& callback) const
{
    const std::vector<ItemPtr> snapshot = m_items;
    return std::ranges::any_of(snapshot, std::cref(callback));
}

bool ZRItemList::any_of_with_list(const ItemListPredicate& callback)
{
    return any_of([&](const ItemPtr& item) { return callback(item, *this); });
}

void ZRItemList::copy_into(ZRItemList& target) const
{
    target.m_background = m_background;
    if (target.empty())
        target.m_items.reserve(size());
    for (size_t index = 0, count = size(); index < count; ++index) // the target may be this list
        target.insert_clone(at(index));
}

ItemListPtr ZRItemList::clone() const
{
    ItemListPtr copy = std::make_shared<ZRItemList>(m_layout->clone_list());
    copy_into(*copy);
    return copy;
}

void ZRItemList::set_layout(LayoutListPtr layout)
{
    if (layout)
        m_layout = std::move(layout);
}

std::vector<LayoutItem> ZRItemList::make_records() const
{
    std::vector<LayoutItem> records;
    records.reserve(size());
    for (const ItemPtr& item : m_items)
        records.push_back(make_layout_item(*item));
    return records;
}

RECT ZRItemList::run_layout(std::vector<LayoutItem>& records, const RECT& rect, const ZRItemLayout& owner) const
{
    const RECT& designed = IsRectEmpty(&m_background.rect) ? owner.rect : m_background.rect;
    return m_layout->arrange(records, {.rect = rect, .designed = designed});
}

RECT ZRItemList::arrange(const RECT& rect, const ZRItemLayout& owner)
{
    std::vector<LayoutItem> records = make_records();
    const RECT extent = run_layout(records, rect, owner);
    m_rect = extent;
    apply_rects(records);
    return extent;
}

RECT ZRItemList::measure(const RECT& rect, const ZRItemLayout& owner) const
{
    std::vector<LayoutItem> records = make_records();
    return inflated_rect(run_layout(records, rect, owner), m_layout->margins_rect());
}

void ZRItemList::apply_rects(const std::vector<LayoutItem>& records)
{
    const LayoutUpdateScope animated(*this, groups_animated_on_resize(*m_layout), m_layout->animation_recursive());
    // The count is checked at every step: a window that is moved may run slots that change the list.
    for (size_t index = 0; index < records.size() && records.size() == size(); ++index) {
        const ItemPtr item = m_items[index];
        item->set_rect(rect_from_record(records[index], *item), true);
    }
}

RECT ZRItemList::get_content_rect() const
{
    const RECT content = inflated_rect(m_rect, m_layout->margins_rect());
    const SIZE background = rect_size(m_background.rect);
    return resized_rect(content, {background.cx ? background.cx : rect_width(content),
                                  background.cy ? background.cy : rect_height(content)});
}

} // namespace ZRILibrary
