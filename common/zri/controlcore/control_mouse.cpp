// A control's message map, and how it turns mouse messages into item events.

#include "common/zri/app/input_messages.h"
#include "common/zri/app/window_relations.h"
#include "common/zri/controlcore/drag_info.h"
#include "common/zri/controlcore/item_routing.h"
#include "common/zri/signals/zri_messages.h"
#include "common/zri/zri_control.h"
#include "common/zri/zri_utils.h"

namespace ZRILibrary {

namespace {

std::vector<ItemPtr> usable_items_at(ZriControlBase& control, POINT point)
{
    return control.hit_test_items(point.x, point.y, is_enabled_and_visible);
}

void end_button_drag(ButtonDrag& drag)
{
    drag.tracking = drag.right_drag = false;
}

void stretch_right_drag(const ZriControlBase& control, RECT& rect, POINT point)
{
    constexpr LONG outline = 3;
    rect.right = point.x;
    rect.bottom = point.y;
    const RECT area{rect.left, rect.top, rect.right + outline, rect.bottom + outline};
    InvalidateRect(control.get_hwnd(), &area, TRUE);
}

// This and the button handlers return the combined result of their item events.
int OnMouseMove(ZriControlBase& control, POINT point)
{
    PointerState& pointer = control.pointer_state();
    const bool hasMoved = point.x != pointer.last_position.x || point.y != pointer.last_position.y;
    // The moves of a dragged thumb have been routed to its bar.
    if (!control.accepts_mouse_input() || !hasMoved || control.is_scrollbar_dragging())
        return 0;
    pointer.last_position = point;
    if (!pointer.hover_tracking_off)
        control.update_hover(point.x, point.y, true);
    if (pointer.drag.right_drag)
        stretch_right_drag(control, pointer.drag.right_rect, point);
    if (!pointer.drag.tracking) {
        pointer.drag.start = {};
        return 0;
    }
    pointer.drag.current = point;
    return dispatch_to_controls(control, lock_items(pointer.pressed_items), [&](ZriControlBase& owner, const ItemPtr&) {
        return owner.on_drag_move(point.x, point.y);
    });
}

// Returns false when a slot that the old focus has run has put the focus elsewhere.
bool take_focus(HWND window, HWND root)
{
    if (SendMessageW(root, WM_ZRI_MESSAGE, reinterpret_cast<WPARAM>(window), ZRM_CLEAR_FOCUS))
        return false;
    SetFocus(window);
    return true;
}

int on_button_down(ZriControlBase& control, WPARAM keys, POINT point)
{
    const HWND window = control.get_hwnd();
    const HWND root = find_root_window(window);
    if (!control.accepts_mouse_input() || drag_in_progress(root))
        return 0;
    ReleaseCapture(); // ends an earlier press
    ButtonDrag& press = control.pointer_state().drag;
    press = {.tracking = (keys & MK_LBUTTON) != 0,
             .right_drag = (keys & MK_RBUTTON) != 0,
             .start = point,
             .current = point,
             .right_rect = {point.x, point.y, point.x, point.y}};
    control.set_capture();

    const bool hasFocus = take_focus(window, root);
    int result = 0;
    if (press.is_held()) {
        result = control.dispatch_mouse_button(point, press.right_drag ? MouseButton::Right : MouseButton::Left,
                                               ButtonAction::Down);
        control.update_hover(point.x, point.y, true);
        control.invalidate();
    }
    // A system control below would take the capture and the focus again.
    return press.is_held() && hasFocus ? result : result | EventHandled;
}

int on_button_up(ZriControlBase& control, MouseButton button, POINT point)
{
    if (drag_in_progress(find_root_window(control.get_hwnd())))
        return 0;
    ButtonDrag& drag = control.pointer_state().drag;
    int result = 0;
    if (control.accepts_mouse_input()) {
        if (drag.tracking || drag.right_drag) {
            result = control.dispatch_mouse_button(point, button, ButtonAction::Up);
            control.update_hover(point.x, point.y, true);
        }
        if (control.is_window())
            ReleaseCapture();
    }
    end_button_drag(drag);
    return result;
}

int on_button_dblclk(ZriControlBase& control, WPARAM keys, POINT point)
{
    if (!control.accepts_mouse_input())
        return 0;
    const bool secondClick = control.pointer_state().last_button_result & EventNoDoubleClick;
    return control.dispatch_mouse_button(point, keys & MK_RBUTTON ? MouseButton::Right : MouseButton::Left,
                                         secondClick ? ButtonAction::Up : ButtonAction::DoubleClick);
}

int OnCaptureChanged(ZriControlBase& control)
{
    if (!control.accepts_mouse_input())
        return 0;
    PointerState& pointer = control.pointer_state();
    std::vector<ItemPtr> revoked = lock_items(pointer.pressed_items);
    // A dragged thumb is always under the pointer, and would never be released.
    if (!pointer.hover_tracking_off)
        revoked = item_list_difference(revoked, usable_items_at(control, pointer.drag.current)).first;
    end_button_drag(pointer.drag);
    return dispatch_to_controls(control, revoked, &ZriControlBase::fire_onclickrevoked);
}

bool can_scroll(const ZriControlBase& control, int bar)
{
    const SIZE client = control.GetClientSize();
    const SIZE total = control.GetTotalSize();
    return bar == SB_VERT ? client.cy < total.cy : client.cx < total.cx;
}

// Returns false when the control is to scroll itself, or to leave the wheel to its host.
bool OnMouseWheel(const ZriControlBase& control, UINT message, WPARAM wParam, LPARAM lParam)
{
    const HWND window = control.get_hwnd();
    const int bar = message == WM_MOUSEWHEEL ? SB_VERT : SB_HORZ;
    const bool onlySideways = !can_scroll(control, SB_VERT) && can_scroll(control, SB_HORZ);
    if (bar == SB_VERT && (onlySideways || (wParam & MK_SHIFT))) {
        SendMessageW(window, WM_MOUSEHWHEEL, MAKEWPARAM(LOWORD(wParam), uintptr_t(-int16_t(HIWORD(wParam)))), lParam);
        return true;
    }
    if (!control.is_window() || can_scroll(control, bar))
        return false;
    if (!is_root_window(window))
        SendMessageW(GetParent(window), message, wParam, lParam);
    return true;
}

bool OnSetCursor(ZriControlBase& control, HWND under)
{
    if (under != control.get_hwnd())
        return false;
    const RECT client = control.get_client_rect();
    return (!control.is_window() || PtInRect(&client, get_cursor_pos(under))) && control.apply_cursor();
}

// Identifiers below those of the timer service are no hosted control's.
bool is_foreign_timer(ZriControlBase& control, UINT_PTR id)
{
    const DelegatePtr timers = control.get_delegate();
    return timers && id < timers->first_timer_id();
}

ItemEventHandler button_event(MouseButton button, ButtonAction action)
{
    const bool right = button == MouseButton::Right;
    switch (action) {
    case ButtonAction::Down:
        return right ? &ZriControlBase::fire_onbeforerightclick : &ZriControlBase::fire_onbeforeclick;
    case ButtonAction::Up:
        return right ? &ZriControlBase::fire_onrightclick : &ZriControlBase::fire_onclick;
    default:
        return right ? nullptr : &ZriControlBase::fire_ondblclick;
    }
}

} // namespace

BOOL ZriControlBase::ProcessWindowMessage(HWND, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result, DWORD map)
{
    if (map != 0)
        return FALSE;
    const ControlPtr keepAlive = weak_from_this().lock();
    const POINT point = point_from_lparam(lParam);
    const auto conclude = [&](int eventResult) { SetMsgHandled(eventResult & EventHandled); };

    MessageMap handlers(*this, message, result);
    handlers.Chain([&] { return route_item_message(*this, message, wParam, lParam, result); });
    handlers.On(WM_MOUSEMOVE, [&] { conclude(OnMouseMove(*this, point)); });
    handlers.If(is_wheel_message(message), [&] { SetMsgHandled(OnMouseWheel(*this, message, wParam, lParam)); });
    handlers.On(WM_SETCURSOR, [&] {
        SetMsgHandled(OnSetCursor(*this, reinterpret_cast<HWND>(wParam)));
        return TRUE;
    });
    handlers.If(message == WM_LBUTTONDOWN || message == WM_RBUTTONDOWN,
                [&] { conclude(on_button_down(*this, wParam, point)); });
    handlers.On(WM_LBUTTONUP, [&] { conclude(on_button_up(*this, MouseButton::Left, point)); });
    handlers.On(WM_RBUTTONUP, [&] { conclude(on_button_up(*this, MouseButton::Right, point)); });
    handlers.If(message == WM_LBUTTONDBLCLK || message == WM_RBUTTONDBLCLK,
                [&] { conclude(on_button_dblclk(*this, wParam, point)); });
    handlers.On(WM_CAPTURECHANGED, [&] { conclude(OnCaptureChanged(*this)); });
    handlers.On(WM_TIMER, [&] { SetMsgHandled(is_foreign_timer(*this, wParam)); });
    return handlers.Handled() || ProcessScrollMessage(message, wParam, lParam, result);
}

std::vector<ItemPtr> ZriControlBase::hit_test_items(int x, int y, const ItemPredicate& test)
{
    return items_at_point(*this, {x, y}, test);
}

ItemPtr ZriControlBase::hit_test_item(int x, int y, const ItemPredicate& test)
{
    const std::vector<ItemPtr> hits = hit_test_items(x, y, test);
    return hits.empty() ? nullptr : hits.front();
}

int ZriControlBase::dispatch_mouse_button(POINT point, MouseButton button, ButtonAction action)
{
    const std::vector<ItemPtr> hits = usable_items_at(*this, point);
    const std::vector<ItemPtr> pressed = lock_items(m_pointer.pressed_items);
    if (!hits.empty()) {
        const POINT corner = hits.front()->get_pos();
        const POINT offset = get_scroll_offset();
        m_pointer.pressed_item_position = corner;
        m_pointer.offset_in_item = {point.x - corner.x + offset.x, point.y - corner.y + offset.y};
    }

    const bool onPressedItem = !hits.empty() && !pressed.empty() && hits.front() == pressed.front();
    const bool revoked = action == ButtonAction::Up ? !onPressedItem : action != ButtonAction::Down && hits.empty();
    if (action == ButtonAction::Down)
        m_pointer.pressed_items.assign(hits.begin(), hits.end());
    int result = 0;
    if (revoked)
        result = dispatch_to_controls(*this, pressed, &ZriControlBase::fire_onclickrevoked);
    else if (const ItemEventHandler event = button_event(button, action))
        result = dispatch_to_controls(*this, hits, event);

    m_pointer.last_button_result = result;
    invalidate();
    return result;
}

void ZriControlBase::reset_geometry()
{
    m_pointer.drag = {};
    m_pointer.offset_in_item = m_pointer.pressed_item_position = m_pointer.last_position = {};
    reset_focus_and_hover();
}

} // namespace ZRILibrary
