// The hovered items of a control, with the cursor and the tooltip that go with them.

#include "common/zri/app/window_relations.h"
#include "common/zri/controlcore/item_routing.h"
#include "common/zri/zri_control.h"
#include "common/zri/zri_signals_batch.h"
#include "common/zri/zri_utils.h"

#include <algorithm>

namespace ZRILibrary {

namespace {

bool needs_tooltip(const ItemPtr& item, HWND window)
{
    return item->has_class(ItemClass::text) && (item->get_flags() & item_flag_text_tooltip) &&
           item->get_width() < get_text_extent(item->props.font, item->props.text, window).cx;
}

void update_tooltip(HWND window, const std::vector<ItemPtr>& hovered)
{
    const HWND root = find_root_window(window);
    if (!root)
        return;
    const auto cut = std::ranges::find_if(hovered, [&](const ItemPtr& item) { return needs_tooltip(item, window); });
    const std::wstring text = cut != hovered.end() ? (*cut)->props.text : std::wstring();
    zri::signals::raise_at_window<int64_t, std::wstring>(root, L"set_tooltip_text", reinterpret_cast<int64_t>(window),
                                                         text);
}

// A windowless control gets no message once the pointer has left its item.
void leave_hosted_controls(const std::vector<ItemPtr>& items)
{
    for (const ItemPtr& item : items)
        if (const ControlPtr hosted = item->window_control; hosted && !hosted->is_window())
            hosted->mouse_leave_all_hovered();
}

void leave_items(ZriControlBase& control, const std::vector<ItemPtr>& items)
{
    dispatch_to_controls(control, items, &ZriControlBase::fire_onhoverleave);
    leave_hosted_controls(items);
}

} // namespace

void ZriControlBase::update_hover(int x, int y, bool setCursor)
{
    const std::vector<ItemPtr> hits = hit_test_items(x, y, is_enabled_and_visible);
    const auto [left, entered] = item_list_difference(lock_items(get_items_ptr()->get_item_refs()), hits);
    // Stored first, for a slot that ends the hover or replaces the items.
    get_items_ptr()->set_item_refs({hits.begin(), hits.end()});

    leave_items(*this, left);
    if (!left.empty() || !entered.empty()) {
        if (setCursor)
            set_cursor(std::ranges::any_of(hits, has_active_text) ? m_cursors.hand : m_cursors.arrow, true);
        update_tooltip(get_hwnd(), hits);
    }
    dispatch_to_controls(*this, entered, &ZriControlBase::fire_onhover);

    // An item that lost its own hover look has also lost the one that it had from an item around it.
    for (const ItemPtr& item : lock_items(get_items_ptr()->get_item_refs()))
        if (item->hover_item)
            apply_hover_state_item(item, true);
}

void ZriControlBase::mouse_leave_all_hovered()
{
    const std::vector<ItemPtr> hovered = lock_items(get_items_ptr()->get_item_refs());
    get_items_ptr()->set_item_refs({});
    if (m_cursors.current == m_cursors.hand)
        set_cursor(m_cursors.arrow, false);
    // The tooltip covers the whole window, and the pointer may come back where there is no item.
    if (std::ranges::any_of(hovered, [&](const ItemPtr& item) { return needs_tooltip(item, get_hwnd()); }))
        update_tooltip(get_hwnd(), {});
    leave_items(*this, hovered);
    if (const ItemListPtr bars = get_scrollbar_layer())
        leave_hosted_controls(std::vector(bars->items()));
}

void ZriControlBase::reset_focus_and_hover()
{
    clear_focus(false);
    mouse_leave_all_hovered();
}

void Cursors::load_standard()
{
    hand = LoadCursorW(nullptr, IDC_HAND);
    arrow = LoadCursorW(nullptr, IDC_ARROW);
    not_allowed = LoadCursorW(nullptr, IDC_NO);
    size_all = LoadCursorW(nullptr, IDC_SIZEALL);
}

HCURSOR ZriControlBase::set_cursor(HCURSOR cursor, bool apply)
{
    const HCURSOR previous = std::exchange(m_cursors.current, cursor);
    if (apply && cursor != previous)
        apply_cursor();
    return previous;
}

HCURSOR ZriControlBase::set_default_cursor(HCURSOR cursor)
{
    return std::exchange(m_cursors.arrow, cursor);
}

void ZriControlBase::set_hand_cursor()
{
    set_cursor(m_cursors.hand, true);
}

void ZriControlBase::set_arrow_cursor()
{
    set_cursor(m_cursors.arrow, true);
}

void ZriControlBase::set_no_cursor()
{
    set_cursor(m_cursors.not_allowed, true);
}

void ZriControlBase::set_size_all_cursor()
{
    set_cursor(m_cursors.size_all, true);
}

bool ZriControlBase::apply_cursor()
{
    if (m_cursors.current)
        SetCursor(m_cursors.current);
    return m_cursors.current != nullptr;
}

} // namespace ZRILibrary
