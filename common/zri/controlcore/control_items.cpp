// A control's work on its own items: initialisation, lookup, texts and states.

#include "common/errorhandling/log.h"
#include "common/zri/zri_control.h"
#include "common/zri/zri_control_slots.h"
#include "common/zri/zri_utils.h"

#include <optional>

namespace ZRILibrary {

namespace {

// A path reaches into hosted windows, which paint their items themselves.
void invalidate_window_around(const ZriControlBase& control, const ItemPtr& item)
{
    if (const ItemPtr host = control.get_items_ptr()->find_ancestor(item, &ZRItem::has_window))
        InvalidateRect(host->hwnd, nullptr, TRUE);
}

void move_item_to_window(const ZRItem& item, HWND window, const DelegatePtr& delegate)
{
    if (item.has_window())
        SetParent(item.hwnd, window);
    else if (const ControlPtr control = item.window_control)
        control->move_to_window(window, delegate);
    else
        for_each_child(item, [&](const ItemPtr& child) { move_item_to_window(*child, window, delegate); });
}

} // namespace

void ZriControlBase::set_items(ItemListPtr items)
{
    m_items = items ? std::move(items) : ZRItemList::make_shared();
}

ItemPtr ZriControlBase::find_item_by_path(const std::wstring& path, bool logFailure) const
{
    ItemPtr item = m_items->find_by_path(path);
    if (!item && logFailure)
        LOG(WARN, L"find_item_by_path failed - '" << path << L"'");
    return item;
}

ControlPtr ZriControlBase::get_item_control(const std::wstring& path, bool logFailure) const
{
    const ItemPtr item = find_item_by_path(path, logFailure);
    return item ? item->window_control : nullptr;
}

void ZriControlBase::init_items(const ItemListPtr& list)
{
    if (list)
        list->for_each([this](const ItemPtr& item) { init_item(item); });
}

void ZriControlBase::init_item(const ItemPtr& item)
{
    if (item->get_class() == ItemClass::window_slot || item->data_required)
        on_create_item_window(item);
    if (item->get_flags() != 0)
        fire_onflagschange(item, 0);

    if (item->window_control)
        init_item_window(item, get_hwnd(), get_delegate());
    else
        init_items(ItemListPtr(item->children)); // a copy: a slot may replace the list

    if (!item->props.text.empty() && item->has_window())
        SetWindowTextW(item->hwnd, item->props.text.c_str());

    // The loader has only stored these bits. Setting them again applies their looks and raises their signals.
    for (const uint8_t state : {ZRItemState::pressed, ZRItemState::disable}) {
        if (item->test_state(state)) {
            item->set_raw_state(state, false);
            set_item_state(item, state, true);
        }
    }
    item->set_visible(item->is_visible());
}

bool ZriControlBase::init_item_window(const ItemPtr& item, HWND parent, const DelegatePtr& delegate)
{
    const ControlPtr control = item ? item->window_control : nullptr;
    if (!control || control->is_initialized())
        return false;
    control->set_hwnd(parent);
    control->set_delegate(delegate);
    control->set_host_item(item);
    const bool initialized = control->on_init();
    if (control->is_window())
        item->hwnd = control->get_hwnd();
    return initialized;
}

void ZriControlBase::adopt_item(const ItemPtr& item)
{
    move_item_to_window(*item, get_hwnd(), get_delegate());
    item->set_visible(item->is_visible()); // a drag has hidden its windows
}

void ZriControlBase::move_to_window(HWND window, const DelegatePtr& delegate)
{
    set_hwnd(window);
    set_delegate(delegate);
    for (const ItemListPtr& list : {get_items(), get_scrollbar_layer()})
        if (list)
            list->for_each([&](const ItemPtr& item) { move_item_to_window(*item, window, delegate); });
}

HWND ZriControlBase::get_measuring_window() const
{
    const HWND window = get_hwnd();
    return window ? window : m_loadContext.hostWindow;
}

void ZriControlBase::set_item_text(const ItemPtr& item, const std::wstring& text, bool resize, HWND window)
{
    if (!item) {
        LOG(WARN, L"\n\nset_item_text: item is null, text = '" << text << L"'");
        return;
    }
    const bool calculatedWidth = std::exchange(item->calc_width, item->calc_width || resize);
    const bool calculatedHeight = std::exchange(item->calc_height, item->calc_height || resize);
    set_zri_item_text(item, text, window ? window : get_measuring_window());
    item->calc_width = calculatedWidth;
    item->calc_height = calculatedHeight;
}

void ZriControlBase::set_item_text_at(const std::wstring& path, const std::wstring& text, bool resize)
{
    set_item_text(find_item_by_path(path), text, resize);
}

void ZriControlBase::set_item_text_by_path(const ItemListPtr& list, const std::wstring& name, const std::wstring& text)
{
    if (list)
        set_item_text(list->find_item(name), text);
}

void ZriControlBase::fit_item_to_content(const ItemPtr& item, bool recursive)
{
    update_item_size(item, get_measuring_window(), recursive);
}

bool ZriControlBase::set_item_state(const ItemPtr& item, uint8_t state, bool on, bool silent, bool animated)
{
    if (!item)
        return false;
    const ControlPtr self = weak_from_this().lock(); // a slot may release the control
    std::optional<AnimationSuspendScope> atOnce;
    if (!animated)
        atOnce.emplace(item);
    const bool changed = get_items()->set_item_state(item, state, on, silent ? nullptr : this);
    invalidate();
    if (is_initialized())
        invalidate_window_around(*this, item);
    return changed;
}

bool ZriControlBase::set_item_state_by_path(const std::wstring& path, uint8_t state, bool on, bool silent,
                                            bool animated)
{
    return set_item_state(find_item_by_path(path), state, on, silent, animated);
}

bool ZriControlBase::set_item_visible_state(const ItemPtr& item, bool visible)
{
    return set_item_state(item, ZRItemState::visible, visible);
}

bool ZriControlBase::set_item_visible_by_path(const std::wstring& path, bool visible)
{
    return set_item_visible_state(find_item_by_path(path), visible);
}

void ZriControlBase::set_item_checked(const ItemPtr& item, bool checked, bool animated)
{
    const ControlPtr self = weak_from_this().lock();
    set_item_pressed(get_items().get(), item, checked, animated, this);
    invalidate();
    invalidate_window_around(*this, item);
}

void ZriControlBase::add_sub_item(const ItemPtr& item)
{
    append_passive_copy(*m_items, item);
    layout_items();
    invalidate();
}

void ZriControlBase::clear_sub_items()
{
    get_items()->clear();
    layout_items();
    invalidate();
}

} // namespace ZRILibrary
