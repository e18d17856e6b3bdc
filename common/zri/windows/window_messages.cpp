// The messages of ZriWindowBaseImpl, and the start of an item drag.

#include "common/zri/app/input_messages.h"
#include "common/zri/app/window_relations.h"
#include "common/zri/controlcore/item_routing.h"
#include "common/zri/controlcore/open_popups.h"
#include "common/zri/signals/zri_messages.h"
#include "common/zri/windows/nc_scrollbars.h"
#include "common/zri/zri_signals_batch.h"
#include "common/zri/zri_utils.h"
#include "common/zri/zri_window_base.h"
#include "platform/windowpainting.h"

namespace ZRILibrary {

namespace {

void track_mouse_leave(HWND window)
{
    TRACKMOUSEEVENT track{sizeof(TRACKMOUSEEVENT), TME_QUERY, window, 0};
    if (TrackMouseEvent(&track) && track.hwndTrack == window && track.dwFlags == TME_LEAVE)
        return;
    track = {sizeof(TRACKMOUSEEVENT), TME_LEAVE, window, 0};
    TrackMouseEvent(&track);
}

// The controls that the items host, and their scroll bars, lose their hover when the cursor is not on them.
void check_hosted_hover(const ItemListPtr& items, POINT cursor, bool notifyWindows)
{
    if (!items)
        return;
    items->for_each([&](const ItemPtr& item) {
        if (item->has_window() && !item->has_children()) {
            if (notifyWindows)
                SendMessageW(item->hwnd, WM_ZRI_HOVER_CHECK, 0, 1);
        } else if (const ControlPtr control = item->window_control) {
            if (!PtInRect(&item->rect(), cursor))
                control->mouse_leave_all_hovered();
            check_hosted_hover(control->get_scrollbar_layer(), cursor, notifyWindows);
        }
    });
}

void check_hover(ZriControlBase& control, bool notifyWindows)
{
    RECT place{};
    GetWindowRect(control.get_hwnd(), &place);
    if (!PtInRect(&place, get_cursor_pos(nullptr)))
        control.mouse_leave_all_hovered();
    const POINT cursor = get_cursor_pos(control.get_hwnd());
    check_hosted_hover(control.get_scrollbar_layer(), cursor, notifyWindows);
    check_hosted_hover(control.get_items(), cursor, notifyWindows);
}

// The items that a context menu at a screen point is for. The menu key sends (-1, -1).
std::vector<ItemPtr> context_menu_items(ZriControlBase& control, POINT point)
{
    if (point.x == -1 && point.y == -1) {
        const ItemPtr focused = control.get_focus_item();
        return focused ? std::vector{focused} : std::vector<ItemPtr>();
    }
    ScreenToClient(control.get_hwnd(), &point);
    return control.hit_test_items(point.x, point.y, is_enabled_and_visible);
}

void route_context_menu(ZriControlBase& control, HWND clicked, POINT point)
{
    if (clicked != control.get_hwnd()) {
        if (const ItemPtr item = find_item_of_window(control, clicked))
            control.fire_oncontextmenu(item);
    } else if (const std::vector<ItemPtr> items = context_menu_items(control, point); !items.empty()) {
        dispatch_to_controls(control, items, &ZriControlBase::fire_oncontextmenu);
    } else {
        zri::signals::emit_signal(&control, L"oncontextmenu");
    }
}

// Returns false when the item no longer belongs to the control.
bool record_item_place(ZriDragInfo& drag, const ZriControlBase& owner)
{
    const std::vector<ItemPtr> ancestors = owner.get_items()->ancestors(drag.item);
    drag.parent = ancestors.empty() ? nullptr : ancestors.back();
    drag.list = drag.parent ? drag.parent->children : owner.get_items();
    drag.index = drag.list->index_of(drag.item);
    drag.item_position = {drag.item->layout.rect.left, drag.item->layout.rect.top};
    return drag.index >= 0;
}

uint8_t held_drag_keys()
{
    return (is_key_held(VK_CONTROL) ? ZriDragInfo::ControlKey : 0) |
           (is_key_held(VK_SHIFT) ? ZriDragInfo::ShiftKey : 0);
}

} // namespace

BOOL ZriWindowBaseImpl::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                                             DWORD map)
{
    if (map)
        return FALSE;
    MessageMap handlers(*this, message, result);
    handlers.Chain([&] { return paints_items() && process_paint_message(window, message, wParam, result); });
    handlers.Chain([&] { return process_nc_scrollbar_message(*this, window, message, wParam, lParam, result); });
    handlers.Chain([&] { return process_library_message(message, wParam, lParam, result); });
    if (handlers.Handled())
        return TRUE;

    const POINT point = point_from_lparam(lParam);
    watch_pointer(message, point);
    handlers.On(WM_SETFOCUS, [&] { OnSetFocus(reinterpret_cast<HWND>(wParam)); });
    handlers.On(WM_CONTEXTMENU, [&] { route_context_menu(*this, reinterpret_cast<HWND>(wParam), point); });
    handlers.On(WM_ENABLE, [&] { OnEnable(wParam != 0); });
    handlers.On(WM_CTLCOLORSTATIC, [] { return reinterpret_cast<LRESULT>(GetStockObject(WHITE_BRUSH)); });
    return handlers.Handled() || ZriControl::ProcessWindowMessage(window, message, wParam, lParam, result, map) ||
           ReflectNotification(message, wParam, lParam, result);
}

bool ZriWindowBaseImpl::process_paint_message(HWND window, UINT message, WPARAM wParam, LRESULT& result)
{
    if (message == WM_PRINT) {
        OnPrint(reinterpret_cast<HDC>(wParam));
        result = 0;
        return true;
    }
    return PaintBuffered(window, message, wParam, result, [&](HDC deviceContext, const RECT&) {
        if (message == WM_PAINT)
            DoPaint(deviceContext);
        else
            paint_items(deviceContext);
    });
}

bool ZriWindowBaseImpl::process_library_message(UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result)
{
    MessageMap handlers(*this, message, result);
    handlers.On(WM_ZRI_SIGNAL, [&] { return OnZriSignal(lParam); });
    handlers.On(WM_ZRI_QUERY_WINDOW, [] { return 1; });
    handlers.On(WM_ZRI_UPDATE_POPUP, [&] { update_popup_position(); });
    handlers.On(WM_ZRI_HOVER_CHECK, [&] { check_hover(*this, lParam != 0); });
    handlers.On(WM_ZRI_FRAME_CHANGED, [&] { recalculate_frame(get_hwnd()); });
    handlers.On(WM_ZRI_GET_POPUP_WINDOW, [&] {
        const ItemPtr popup = get_popup_item();
        return reinterpret_cast<LRESULT>(popup ? popup->hwnd : nullptr);
    });
    handlers.If(message == WM_ZRI_MESSAGE && lParam == ZRM_GET_CONTROL,
                [&] { return reinterpret_cast<LRESULT>(static_cast<ZriControlBase*>(this)); });
    handlers.If(message == WM_ZRI_MESSAGE && lParam == ZRM_GET_SCROLL_OFFSET && wParam, [&] {
        *reinterpret_cast<POINT*>(wParam) = get_scroll_offset();
        return 1;
    });
    return handlers.Handled();
}

// The control's own handlers get these messages afterwards.
void ZriWindowBaseImpl::watch_pointer(UINT message, POINT point)
{
    if (message == WM_MOUSEMOVE)
        OnMouseMove(point);
    else if (message == WM_MOUSELEAVE)
        mouse_leave_all_hovered();
    else if (message == WM_LBUTTONDOWN || message == WM_LBUTTONUP || message == WM_CAPTURECHANGED)
        m_drag = {}; // not reset(): an item that is being dragged is the root window's to put back
}

void ZriWindowBaseImpl::OnSetFocus(HWND previous)
{
    if (const ItemPtr popup = find_blocking_popup(get_hwnd())) {
        SetFocus(is_same_or_child(popup->hwnd, previous) ? previous : popup->hwnd);
        return;
    }
    invalidate();
    SetMsgHandled(FALSE);
}

void ZriWindowBaseImpl::OnEnable(bool enabled)
{
    if (!enabled)
        mouse_leave_all_hovered(); // a disabled window gets no WM_MOUSELEAVE
    apply_disabled_state_to_list(get_items_ptr(), !enabled);
    apply_disabled_state_to_list(get_scrollbar_layer().get(), !enabled);
    update_scrollbars();
    invalidate();
    SetMsgHandled(FALSE); // a system control below changes its look too
}

// --- The start of a drag

void ZriWindowBaseImpl::OnMouseMove(POINT point)
{
    track_mouse_leave(get_hwnd());
    const bool isPressed = get_drag_state().tracking && GetKeyState(VK_LBUTTON) < 0; // the release may go elsewhere
    if (!isPressed || m_drag.has_item() || pointer_state().pressed_items.empty())
        return;
    const int result =
        dispatch_to_controls(*this, lock_items(pointer_state().pressed_items),
                             [&](ZriControlBase& owner, const ItemPtr& item) { return try_drag(owner, item, point); });
    if (result & EventDragStarted)
        pointer_state().pressed_items.clear(); // the release is no click
}

int ZriWindowBaseImpl::try_drag(ZriControlBase& owner, const ItemPtr& item, POINT point)
{
    int result = 0;
    m_drag.item = item;
    if (owner.can_drag_item(m_drag) && record_item_place(m_drag, owner)) {
        if (m_drag.countdown > 0) {
            --m_drag.countdown;
            const POINT offset = get_scroll_offset();
            m_drag.grab_offset = {point.x + offset.x - item->rect().left, point.y + offset.y - item->rect().top};
            result = EventHandled;
        } else if (hand_drag_to_root(owner)) {
            return EventHandled | EventDragStarted;
        }
    }
    m_drag.clear_item();
    return result;
}

bool ZriWindowBaseImpl::hand_drag_to_root(ZriControlBase& owner)
{
    m_drag.source_window = get_hwnd();
    m_drag.source_control = owner.weak_from_this();
    m_drag.keys = held_drag_keys();
    if (!(owner.on_drag_begin(m_drag) & EventDragStarted))
        return false;
    apply_item_state(m_drag.item);

    ZriDragInfo begun = m_drag; // the member is cleared when the root window takes the capture
    const HWND root = find_root_window(get_hwnd());
    const bool taken = root && zri::signals::raise_at_window<uint64_t>(root, L"StartDnd", uintptr_t(get_hwnd())) == 0 &&
                       drag_in_progress(root);
    m_drag.taken_out = false; // only one record may put the item back
    if (!taken)
        begun.reset();
    return taken;
}

} // namespace ZRILibrary
