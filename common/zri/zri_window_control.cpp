#include "common/zri/zri_window_control.h"

#include "common/zri/app/input_messages.h"
#include "common/zri/controlcore/item_routing.h"
#include "common/zri/signals/zri_message_windows.h"
#include "common/zri/signals/zri_messages.h"

namespace ZRILibrary {

BOOL ZriControlWindow::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                                            DWORD map)
{
    if (ZriWindowBaseImpl::ProcessWindowMessage(window, message, wParam, lParam, result, map))
        return TRUE;
    if (message == WM_SETFOCUS && !map)
        SendMessageW(get_ui_message_window(), WM_ZRI_FOCUS_CHANGED, reinterpret_cast<WPARAM>(window), LPARAM(wParam));
    return FALSE;
}

ZriRootControl::ZriRootControl()
{
    pointer_state().enabled = true;
}

BOOL ZriRootControl::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                                          DWORD map)
{
    // The window hit-tests these items too and hands their events to this control. A second test would double them.
    if (!map && is_mouse_message(message) && !is_wheel_message(message))
        return route_item_message(*this, message, wParam, lParam, result);
    return ZriControl::ProcessWindowMessage(window, message, wParam, lParam, result, map);
}

} // namespace ZRILibrary
