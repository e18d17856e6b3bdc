// Where a control's popup goes. A popup window stands on the screen; a dialog is a child of a root window.

#include "common/zri/app/window_relations.h"
#include "common/zri/controlcore/item_routing.h"
#include "common/zri/controlcore/open_popups.h"
#include "common/zri/items/item_list.h"
#include "common/zri/zri_control.h"
#include "common/zri/zri_signals_batch.h"

namespace ZRILibrary {

namespace {

struct Placement {
    HWND reference = nullptr; // `point` lies in its client area
    POINT point{};
    LONG width = 0; // above 0: replaces the popup's width
};

// A rectangle as it is seen in the client area of a window.
struct Anchor {
    HWND window = nullptr;
    RECT rect{};
};

POINT to_screen(const Placement& placement)
{
    POINT point = placement.point;
    ClientToScreen(placement.reference, &point);
    return point;
}

RECT unscrolled(const RECT& rect, POINT offset)
{
    return shifted_rect(rect, -int64_t(offset.x), -int64_t(offset.y));
}

POINT scroll_position(HWND window)
{
    const ZriControlBase* const control = control_of_window(window);
    return control ? control->get_scroll_offset() : POINT{};
}

// The item may lie in a hosted window, and in windowless controls that are scrolled.
Anchor anchor_of_item(const ZriControlBase& control, const ItemPtr& item)
{
    Anchor anchor{control.get_hwnd(), item->rect()};
    if (!control.is_window())
        anchor.rect = unscrolled(anchor.rect, control.get_scroll_offset());
    for (const ItemPtr& ancestor : control.get_items()->ancestors(item)) {
        if (ancestor->has_window())
            anchor = {ancestor->hwnd, item->rect()};
        else if (ancestor->window_control)
            anchor.rect = unscrolled(anchor.rect, ancestor->window_control->get_scroll_offset());
    }
    anchor.rect = unscrolled(anchor.rect, scroll_position(anchor.window));
    return anchor;
}

Anchor anchor_of_control(const ZriControlBase& control)
{
    const HWND window = control.get_hwnd();
    if (control.is_window())
        return {window, control.get_client_rect()};
    const ZriControlBase* const host = control_of_window(window);
    if (const ItemPtr item = control.get_host_item(); item && host)
        return anchor_of_item(*host, item);
    return {window, unscrolled(control.get_rect(), scroll_position(window))};
}

// Moves the popup left, and above `anchor`, when it would leave the monitor's work area.
Placement place_next_to_target(Placement placement, const ZRItem& popup, const RECT& anchor)
{
    const RECT monitor = get_monitor_rect(placement.reference, true);
    const POINT onScreen = to_screen(placement);
    const LONG width = placement.width > 0 ? placement.width : popup.get_width();
    if (width != unset_size && onScreen.x + width > monitor.right)
        placement.point.x -= onScreen.x + width - monitor.right;
    else if (onScreen.x < monitor.left)
        placement.point.x = anchor.left;

    const LONG height = popup.get_height();
    if (height != unset_size && onScreen.y + height > monitor.bottom && height < onScreen.y)
        placement.point.y = anchor.top - height;
    return placement;
}

Placement place_below_target(const ZRItem& popup, const Anchor& target)
{
    Placement placement{target.window, {target.rect.left, target.rect.bottom}};
    if (popup.layout.flags & layout_flag::right) {
        if (popup.layout.flags & layout_flag::left)
            placement.width = rect_width(target.rect);
        else
            placement.point.x = target.rect.right - popup.get_width();
    }
    return place_next_to_target(placement, popup, target.rect);
}

Placement place_at_point(const ZRItem& popup, HWND window, POINT point)
{
    if (has_popup_window_style(popup.hwnd))
        return place_next_to_target({window, point}, popup, rect_at(point, {}));

    const HWND parent = GetParent(popup.hwnd);
    RECT room{};
    RECT client{};
    if (!GetClientRect(parent, &room) || !GetClientRect(popup.hwnd, &client))
        return {window, point};
    MapWindowPoints(window, parent, &point, 1);
    return {parent,
            {std::min(std::max(point.x, 0), room.right - client.right),
             std::min(std::max(point.y, 0), room.bottom - client.bottom)}};
}

Placement place_in_middle(const ZRItem& popup)
{
    const HWND parent = GetParent(popup.hwnd);
    RECT room{};
    GetWindowRect(parent, &room);
    return {parent, {rect_width(room) / 2 - popup.get_width() / 2, rect_height(room) / 2 - popup.get_height() / 2}};
}

Placement place_by_layout_flags(const ItemPtr& popup, const Anchor& control)
{
    ZRItemLayout container;
    container.rect = control.rect;
    ZRItemList alone;
    alone.add(popup);
    alone.arrange(control.rect, container);
    return {control.window, popup->get_pos()};
}

Placement place_below_control(const ZRItem& popup, const Anchor& control)
{
    Placement placement{control.window, {control.rect.left, control.rect.bottom}};
    if (popup.layout.flags & layout_flag::right)
        placement.width = rect_width(control.rect);
    else if (popup.get_width() > rect_width(control.rect))
        placement.point.x = control.rect.right - popup.get_width();
    return place_next_to_target(placement, popup, control.rect);
}

Placement find_placement(const ZriControlBase& control, const PopupState& state)
{
    const ZRItem& popup = *state.item;
    if (const ItemPtr target = state.target.lock())
        return place_below_target(popup, anchor_of_item(control, target));
    if (state.position)
        return place_at_point(popup, control.get_hwnd(), *state.position);
    if (state.is_dialog)
        return place_in_middle(popup);
    if (popup.layout.flags != 0 && control.is_window())
        return place_by_layout_flags(state.item, anchor_of_control(control));
    return place_below_control(popup, anchor_of_control(control));
}

void apply_placement(ZRItem& popup, const Placement& placement)
{
    if (placement.width > 0) {
        popup.set_width(placement.width, false);
        if (const ItemListPtr& list = popup.children)
            list->set_rect(resized_rect(list->get_rect(), {placement.width, rect_height(list->get_rect())}));
    }
    POINT point = placement.point;
    const bool isChild = windows_share_root(placement.reference, popup.hwnd) && GetParent(popup.hwnd);
    MapWindowPoints(placement.reference, isChild ? GetParent(popup.hwnd) : nullptr, &point, 1);
    popup.move_to(point.x, point.y, true);
    if (popup.get_layout_height() == unset_size && popup.has_children())
        popup.set_height(rect_height(popup.children->get_content_rect()), true);
}

// Moves the open popup, if there is one, to its new position.
void follow_position(ZriControlBase& control)
{
    const ItemPtr popup = control.ZriControlBase::get_popup_item();
    if (!popup)
        return;
    const HWND parent = GetParent(popup->hwnd);
    const bool isOwnWindow = control.is_window() && parent == control.get_hwnd();
    control.update_popup_position();
    // A root window refreshes what lies behind its own dialog; it does not know when another control's has moved.
    if (parent && !isOwnWindow)
        zri::signals::raise_at_window(parent, L"update_wnd_back");
}

} // namespace

void ZriControlBase::update_popup_position()
{
    const PopupState state = m_popup; // moving the window may close the popup
    const ItemPtr& popup = state.item;
    if (!popup)
        return;
    if (popup->hwnd && !popup->has_window()) {
        m_popup = {};
        return;
    }
    apply_placement(*popup, find_placement(*this, state));
    if (!find_blocking_popup(popup->hwnd))
        SetWindowPos(popup->hwnd, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
    RedrawWindow(popup->hwnd, nullptr, nullptr, RDW_INVALIDATE | RDW_UPDATENOW);
    if (const ControlPtr control = popup->window_control)
        control->update_popup_position();
}

void ZriControlBase::set_popup_pos(int32_t x, int32_t y)
{
    m_popup.position.reset();
    if (x != -1 || y != -1)
        m_popup.position = POINT{limit_coordinate(x), limit_coordinate(y)};
    follow_position(*this);
}

void ZriControlBase::move_popup(int32_t screenX, int32_t screenY)
{
    POINT point{limit_coordinate(screenX), limit_coordinate(screenY)};
    ScreenToClient(get_hwnd(), &point);
    m_popup.position = point; // not by set_popup_pos, for which (-1, -1) is no place
    follow_position(*this);
}

} // namespace ZRILibrary
