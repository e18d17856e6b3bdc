// The message filter of root windows: it applies the rule of the popups, and lets the control translate the keys of all
// windows inside.

#include "common/zri/app/input_messages.h"
#include "common/zri/app/window_relations.h"
#include "common/zri/controlcore/open_popups.h"
#include "common/zri/windows/root_window.h"

namespace ZRILibrary {

namespace {

bool takes_input(HWND window)
{
    return IsWindowVisible(window) && IsWindowEnabled(window);
}

bool focused_window_takes_key(const MSG& message)
{
    const HWND focused = GetFocus();
    return message.message == WM_KEYDOWN &&
           window_takes_key(IsWindowVisible(focused) ? focused : message.hwnd, message);
}

} // namespace

BOOL ZriRootWindowBaseImpl::PreTranslateMessage(MSG* message)
{
    if (message->message == WM_CLOSE)
        return filter_close_request(message->hwnd);
    const bool isKey = message->message == WM_KEYDOWN || message->message == WM_KEYUP;
    if (!isKey && !is_mouse_message(client_message(message->message))) // the scroll bars of a window lie in its frame
        return FALSE;
    const ControlPtr self = safe_shared_from_this();
    const HWND window = get_hwnd();
    // Every root window is asked, the newest first. Only the nearest one answers, so that order does not matter.
    if (!takes_input(window) || find_root_window(message->hwnd) != window)
        return FALSE;

    const bool keyIsTaken = focused_window_takes_key(*message);
    if (filter_popup_input(*message, keyIsTaken))
        return TRUE;
    if (!isKey || !takes_input(window))
        return FALSE;
    if (!keyIsTaken && is_same_or_child(window, message->hwnd) && translate_key(message))
        return TRUE;
    invalidate();
    update_window();
    return FALSE;
}

} // namespace ZRILibrary
