// The message filter of root windows: it closes popups, keeps modal dialogs modal, and lets the control translate the
// keys of all windows inside.

#include "common/zri/app/input_messages.h"
#include "common/zri/app/window_relations.h"
#include "common/zri/windows/nc_scrollbars.h"
#include "common/zri/windows/root_window.h"
#include "common/zri/zri_signals_batch.h"
#include "common/zri/zritem.h"

namespace ZRILibrary {

namespace {

enum class Verdict {
    Pass,
    ForPopup, // the popup's own filter translates the key
    Consume,
};

bool takes_input(HWND window)
{
    return IsWindowVisible(window) && IsWindowEnabled(window);
}

bool is_escape(const MSG& message)
{
    return message.message == WM_KEYDOWN && message.wParam == VK_ESCAPE;
}

bool focused_window_takes_key(const MSG& message)
{
    const HWND focused = GetFocus();
    return message.message == WM_KEYDOWN &&
           window_takes_key(IsWindowVisible(focused) ? focused : message.hwnd, message);
}

// The message is for this root window, or for a dialog or popup directly inside it.
bool is_addressed_to(HWND root, const MSG& message)
{
    const HWND nearest = find_root_window(message.hwnd);
    return nearest == root || find_root_window(GetParent(nearest)) == root;
}

ItemPtr shown_popup(const ZriControlBase& control)
{
    const ItemPtr popup = control.get_popup_item();
    return popup && popup->window_control && IsWindowVisible(popup->hwnd) ? popup : nullptr;
}

// Returns whether the popup had an owner to close it. The slot's result does not tell: a combo box returns 1.
bool ask_to_close(const ItemPtr& popup)
{
    const ControlPtr control = popup->window_control;
    SignalBatch signal(control.get(), L"popup_close");
    const bool connected = signal.has_connected_slot();
    signal.send();
    return connected;
}

// A click beside a modal dialog closes a menu or a list that is open on top of it.
void close_popup_above(const ItemPtr& dialog)
{
    ItemPtr popup = dialog;
    while (popup && is_modal_dialog_window(popup->hwnd))
        popup = shown_popup(*popup->window_control);
    if (popup)
        ask_to_close(popup);
}

// The window lies in the popup, or in one that the popup has opened.
bool belongs_to(ItemPtr popup, HWND window)
{
    while (popup && !is_same_or_child(popup->hwnd, window))
        popup = shown_popup(*popup->window_control);
    return popup != nullptr;
}

Verdict filter_for_modal_dialog(const ItemPtr& dialog, const MSG& message)
{
    // A button was held when the dialog opened. Its release is swallowed, so the capture would stay for ever.
    if (is_mouse_message(message.message) && GetCapture() == message.hwnd)
        ReleaseCapture();
    if (message.message == WM_LBUTTONDOWN)
        close_popup_above(dialog);
    return is_mouse_message(message.message) || message.message == WM_KEYDOWN ? Verdict::Consume : Verdict::Pass;
}

// The click that closes a popup does nothing else; a right click goes on, to open a context menu of its own.
Verdict filter_for_plain_popup(const ItemPtr& popup, const MSG& message)
{
    const bool click = message.message == WM_LBUTTONDOWN || message.message == WM_MBUTTONDBLCLK;
    if (!click && message.message != WM_RBUTTONDOWN && message.message != WM_KEYDOWN)
        return Verdict::Pass;
    return ask_to_close(popup) && click ? Verdict::Consume : Verdict::Pass;
}

Verdict filter_for_popup(const ItemPtr& popup, const MSG& message)
{
    if (!popup || !is_popup_window(popup->hwnd))
        return Verdict::Pass;
    if (belongs_to(popup, message.hwnd))
        return Verdict::ForPopup;
    return is_modal_dialog_window(popup->hwnd) ? filter_for_modal_dialog(popup, message)
                                               : filter_for_plain_popup(popup, message);
}

} // namespace

BOOL ZriRootWindowBaseImpl::PreTranslateMessage(MSG* message)
{
    const bool isKey = message->message == WM_KEYDOWN || message->message == WM_KEYUP;
    if (!isKey && !is_mouse_message(message->message))
        return FALSE;
    const ControlPtr self = safe_shared_from_this();
    const HWND window = get_hwnd();
    release_nc_scrollbars(*this, *message);
    if (!takes_input(window) || !windows_share_root_owner(window, message->hwnd))
        return FALSE;

    const bool keyIsTaken = focused_window_takes_key(*message);
    const ItemPtr popup = shown_popup(*this);
    if (popup && is_escape(*message) && !keyIsTaken) {
        ask_to_close(popup);
        return TRUE;
    }
    if (!is_addressed_to(window, *message))
        return FALSE;

    const Verdict verdict = filter_for_popup(popup, *message);
    if (verdict == Verdict::Consume)
        return TRUE;
    if (!isKey || !takes_input(window))
        return FALSE;
    if (verdict == Verdict::Pass && !keyIsTaken && windows_share_root(window, message->hwnd) && translate_key(message))
        return TRUE;
    invalidate();
    update_window();
    return FALSE;
}

} // namespace ZRILibrary
