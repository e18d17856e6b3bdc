#include "platform/messagemap.h"

#include "platform/window.h"

namespace {

bool AsksForColors(UINT message)
{
    return message >= WM_CTLCOLORMSGBOX && message <= WM_CTLCOLORSTATIC;
}

// The control that a notification comes from; null for every other message.
HWND SenderOf(UINT message, WPARAM wParam, LPARAM lParam)
{
    switch (message) {
    case WM_NOTIFY:
        return reinterpret_cast<const NMHDR*>(lParam)->hwndFrom;
    case WM_PARENTNOTIFY:
        return LOWORD(wParam) == WM_CREATE || LOWORD(wParam) == WM_DESTROY ? reinterpret_cast<HWND>(lParam) : nullptr;
    case WM_COMMAND:
    case WM_VKEYTOITEM:
    case WM_CHARTOITEM:
    case WM_HSCROLL:
    case WM_VSCROLL:
        return reinterpret_cast<HWND>(lParam);
    default:
        return AsksForColors(message) ? reinterpret_cast<HWND>(lParam) : nullptr;
    }
}

} // namespace

BOOL ReflectNotification(UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result)
{
    const HWND sender = SenderOf(message, wParam, lParam);
    if (!IsWindow(sender))
        return FALSE;
    result = SendMessageW(sender, OCM_BASE + message, wParam, lParam);
    return result || !AsksForColors(message);
}

BOOL HandleReflectedByDefault(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result)
{
    if (message < OCM_BASE || !SenderOf(message - OCM_BASE, wParam, lParam))
        return FALSE;
    result = DefWindowProcW(window, message - OCM_BASE, wParam, lParam);
    return TRUE;
}
