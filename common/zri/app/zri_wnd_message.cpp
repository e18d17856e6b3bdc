#include "common/zri/app/zri_wnd_message.h"

#include "common/zri/app/window_relations.h"
#include "common/zri/signals/zri_message_windows.h"
#include "common/zri/zri_signals_utils.h"
#include "platform/process.h"

namespace ZRILibrary {

namespace {

constexpr UINT_PTR HoverTimer = 0xFF00;
constexpr UINT HoverPeriod = 200;

struct HoverCheck {
    POINT cursor;
    bool outside = true; // the pointer is outside all of the library's windows
};

BOOL CheckHover(HWND window, LPARAM parameter)
{
    HoverCheck& check = *reinterpret_cast<HoverCheck*>(parameter);
    if (!IsWindowEnabled(window) || !IsWindowVisible(window))
        return TRUE;
    if (!is_zri_window(window)) {
        EnumChildWindows(window, CheckHover, parameter);
        return TRUE;
    }
    RECT place{};
    GetWindowRect(window, &place);
    if (PtInRect(&place, check.cursor))
        check.outside = false;
    else
        SendMessageW(window, WM_ZRI_HOVER_CHECK, 0, 1);
    return TRUE;
}

// Notifies the root windows that contain the focused window.
BOOL BroadcastFocus(HWND window, LPARAM parameter)
{
    const HWND focused = reinterpret_cast<HWND>(parameter);
    if (is_same_or_child(window, focused) && is_root_window(window))
        SendMessageW(window, WM_ZRI_FOCUS_CHANGED, WPARAM(parameter), 0);
    if (!GetParent(window))
        EnumChildWindows(window, BroadcastFocus, parameter);
    return TRUE;
}

} // namespace

BOOL CWndMessage::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                                       DWORD map)
{
    MessageMap handlers(*this, message, result);
    handlers.On(WM_TIMER, [&] { OnTimer(wParam); });
    handlers.On(WM_ZRI_FOCUS_CHANGED, [&] { EnumThreadWindows(GetCurrentThreadId(), BroadcastFocus, LPARAM(wParam)); });
    handlers.On(WM_ZRI_POST_QUIT, [&] { PostQuitMessage(int(wParam)); });
    handlers.On(WM_ZRI_MESSAGE, [&] {
        if (lParam == ZRM_BACKGROUND_WINDOW)
            set_background_message_window(reinterpret_cast<HWND>(wParam));
    });
    return handlers.Handled() || CWndMessageBase::ProcessWindowMessage(window, message, wParam, lParam, result, map);
}

LONG CWndMessage::CallSignal(zri::signals::SignalBatchPtr batch)
{
    return zri::signals::CallSignal(std::move(batch));
}

void CWndMessage::StartHoverTimer()
{
    if (!m_hoverTimer)
        m_hoverTimer = SetTimer(GetWindowHandle(), HoverTimer, HoverPeriod, nullptr);
}

void CWndMessage::OnTimer(UINT_PTR timer)
{
    if (timer != m_hoverTimer || GetCapture())
        return;
    HoverCheck check{};
    GetCursorPos(&check.cursor);
    if (check.cursor.x != m_lastCursor.x || check.cursor.y != m_lastCursor.y) {
        m_lastCursor = check.cursor;
        EnumThreadWindows(GetCurrentThreadId(), CheckHover, reinterpret_cast<LPARAM>(&check));
    }
    if (check.outside && KillTimer(GetWindowHandle(), m_hoverTimer))
        m_hoverTimer = 0;
}

} // namespace ZRILibrary
