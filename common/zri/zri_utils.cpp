#include "common/zri/zri_utils.h"

#include "common/errorhandling/errorhandling.h"
#include "common/zri/items/hosted_control.h"
#include "platform/window.h"

namespace ZRILibrary {

namespace {

bool check_pointers(const ItemPtr& a, const ItemPtr& b, const wchar_t* operation)
{
    if (!a || !b)
        LOG(ERR, operation << L" failed: ZRI: invalid pointer");
    return a && b;
}

void merge_layout(const ZRItemLayout& from, ZRItemLayout& to)
{
    const SIZE size = rect_size(from.rect);
    to.rect =
        resized_rect(to.rect, {size.cx ? size.cx : rect_width(to.rect), size.cy ? size.cy : rect_height(to.rect)});
    if (from.row_span != 1 || from.col_span != 1) {
        to.row_span = from.row_span;
        to.col_span = from.col_span;
    }
    if (from.hstretch || from.vstretch) {
        to.hstretch = from.hstretch;
        to.vstretch = from.vstretch;
    }
    if (!from.margins.is_empty())
        to.margins = from.margins;
    if (from.flags)
        to.flags = from.flags;
}

void merge_settings(const ZRItem& from, ZRItem& to)
{
    for (const uint8_t bit : {ZRItemState::visible, ZRItemState::disable, ZRItemState::pressed})
        to.set_raw_state(bit, from.test_state(bit));
    to.active |= from.active;
    to.calc_width |= from.calc_width;
    to.calc_height |= from.calc_height;
    if (from.key != no_key)
        to.key = from.key;
    if (!from.customdata.empty())
        to.customdata = from.customdata;
    if (from.data)
        to.data = from.data.Clone();
}

bool come_from_different_documents(ZriControlBase& a, ZriControlBase& b)
{
    const std::wstring first = hosted::document_path(a);
    const std::wstring second = hosted::document_path(b);
    return !first.empty() && !second.empty() && first != second;
}

void merge_control(const ControlPtr& from, const ItemPtr& item)
{
    ControlPtr& to = item->window_control;
    if (!from)
        return;
    if (to && !come_from_different_documents(*from, *to))
        hosted::set_properties(*to, hosted::get_control_props(*from));
    else if (hosted::get_items(*from)->contains(item))
        LOG(ERR, L"ZRI: the item '" << item->name << L"' cannot host the control that it lies in");
    else
        to = from;
}

void merge_state_item(const ItemPtr& from, ItemPtr& to)
{
    if (from)
        swap_states(ensure_state_item(to), from, from->copy_options);
}

} // namespace

void swap_props(ZRItemProps& a, ZRItemProps& b, uint16_t mask)
{
    ZRItemProps spare;
    b.assign(spare, mask);
    a.assign(b, mask);
    spare.assign(a, mask);
}

void swap_states(const ItemPtr& a, const ItemPtr& b, uint16_t mask)
{
    if (!check_pointers(a, b, L"ZRILibrary::swap_states"))
        return;
    swap_props(a->loaded_props, b->loaded_props, mask);
    swap_props(a->props, b->props, mask);
}

void swap_items(ItemPtr& a, ItemPtr& b, bool copy)
{
    if (!check_pointers(a, b, L"ZRILibrary::swap_items"))
        return;
    if (!copy)
        return a.swap(b);
    const ItemPtr spare = clone_item(b);
    a->copy_to(b);
    spare->copy_to(a);
}

void apply_item_template(const ItemPtr& itemTemplate, const ItemPtr& item)
{
    if (!itemTemplate || !item)
        return;
    itemTemplate->loaded_props.assign(item->loaded_props, itemTemplate->copy_options);
    itemTemplate->props.assign(item->props, itemTemplate->copy_options);
    merge_layout(itemTemplate->layout, item->layout);
    merge_settings(*itemTemplate, *item);
    merge_control(itemTemplate->window_control, item);
    merge_state_item(itemTemplate->pressed_item, item->pressed_item);
    merge_state_item(itemTemplate->hover_item, item->hover_item);
    merge_state_item(itemTemplate->disabled_item, item->disabled_item);
}

void copy_loaded_props(const ItemPtr& item, uint16_t mask, const ItemPtr& source)
{
    if (item)
        (source ? source : item)->loaded_props.assign(item->props, mask);
}

void show_items_where(ZRItemList* list, const ItemPredicate& predicate, bool hideOthers, ZriControlBase* listener)
{
    if (!list)
        return;
    list->for_each([&](const ItemPtr& item) {
        const bool matches = predicate(item);
        if (matches || hideOthers)
            set_item_state(item, ZRItemState::visible, nullptr, matches, listener);
    });
}

void show_item_in_list(ZRItemList* list, const std::wstring& name, bool hideOthers)
{
    show_items_where(list, has_name(name), hideOthers, nullptr);
}

void show_sub_items_where(const ItemPtr& item, const ItemPredicate& predicate, bool hideOthers,
                          ZriControlBase* listener)
{
    if (item)
        show_items_where(item->children.get(), predicate, hideOthers, listener);
}

void show_sub_item(const ItemPtr& item, const std::wstring& name, bool hideOthers, ZriControlBase* listener)
{
    show_sub_items_where(item, has_name(name), hideOthers, listener);
}

int set_zri_item_text(const ItemPtr& item, const std::wstring& text, HWND window)
{
    if (!item) {
        LOG(DBG, L"\n\nset_zri_item_text: item is null, text = '" << text << L"'");
        return 0;
    }
    item->set_text(text);
    if (window) {
        update_item_size(item, window, true);
        item->fit_to_text(window);
    }
    if (const ControlPtr control = item->window_control)
        return hosted::set_window_text(*control, text);
    return item->has_window() && SetWindowTextW(item->hwnd, text.c_str());
}

void reset_layout_rects(const ItemPtr& item)
{
    if (!item)
        return;
    item->set_layout_rect(item->rect());
    for_each_child(*item, reset_layout_rects);
}

void offset_items(size_t first, size_t last, LONG dx, LONG dy, ZRItemList* list)
{
    if (!list || last >= list->size())
        return;
    for (size_t index = first; index <= last && index < list->size(); ++index) {
        const ItemPtr item = list->at(index);
        item->offset(dx, dy, true);
        item->set_layout_rect(shifted_rect(item->layout.rect, dx, dy));
    }
}

void set_item_image(const ItemPtr& item, const std::wstring& imageName)
{
    if (!item)
        return;
    item->props.image = item->loaded_props.image = ThreadObjectRegistry().get(imageName);
    item->set_text(imageName);
}

void set_child_image(ZRItemList* list, const std::wstring& childName, const std::wstring& imageName)
{
    if (list)
        set_item_image(list->find_item(childName), imageName);
}

void set_item_image_from(const ItemPtr& item, ImageHolder&& image, bool force)
{
    if (!item)
        return;
    ZRItemProps& loaded = item->loaded_props;
    if (loaded.image) {
        if (!image.is_empty())
            *loaded.image = std::move(image);
        return;
    }
    const ThreadObjectRegistry registry;
    const std::wstring& key = loaded.text.empty() ? item->name : loaded.text;
    if (const ImagePtr* const registered = force ? nullptr : registry.find(key))
        loaded.image = *registered;
    else if (!image.is_empty())
        loaded.image = registry.insert(key, std::make_shared<ImageHolder>(std::move(image)));
    copy_loaded_props(item, CopyOption::full);
}

std::wstring get_item_path(const ZRItemList* list, const ItemPtr& item)
{
    if (!list || !item)
        return {};
    std::wstring path;
    for (const ItemPtr& ancestor : list->ancestors(item))
        path += ancestor->name + L'/';
    return path + item->name;
}

FontDescription get_item_font(const ItemPtr& item)
{
    return describe_font(item ? item->props.font : nullptr);
}

std::vector<ItemPtr> lock_items(const std::vector<ItemWeakPtr>& references)
{
    std::vector<ItemPtr> items;
    for (const ItemWeakPtr& reference : references)
        if (ItemPtr item = reference.lock())
            items.push_back(std::move(item));
    return items;
}

} // namespace ZRILibrary
