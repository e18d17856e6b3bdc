#include "platform/user/moveloop.h"

namespace User {

namespace {

void FollowPointer(const Window& window, POINT grip, POINT pointer)
{
    SetWindowPos(window.handle, nullptr, pointer.x - grip.x, pointer.y - grip.y, 0, 0,
                 SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

} // namespace

void MoveByPointer(const WindowPtr& window)
{
    if (window->native && window->native->StartSystemMove())
        return;
    POINT pointer{};
    if (!GetCursorPos(&pointer))
        return;
    const POINT grip = {pointer.x - window->rect.left, pointer.y - window->rect.top};
    SetCapture(window->handle);
    MSG message;
    while (GetCapture() == window->handle) {
        if (GetMessageW(&message, nullptr, 0, 0) <= 0) {
            ReleaseCapture();
            PostQuitMessage(int(message.wParam));
        } else if (message.message == WM_MOUSEMOVE && message.hwnd == window->handle) {
            FollowPointer(*window, grip, message.pt);
        } else if (message.message == WM_LBUTTONUP) {
            ReleaseCapture();
        } else {
            TranslateMessage(&message);
            DispatchMessageW(&message);
        }
    }
}

} // namespace User
