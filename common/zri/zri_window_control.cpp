#include "common/zri/zri_window_control.h"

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

} // namespace ZRILibrary
