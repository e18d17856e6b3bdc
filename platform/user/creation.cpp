// Window creation and destruction.

#include "platform/user/classes.h"
#include "platform/user/dispatch.h"
#include "platform/user/focus.h"
#include "platform/user/geometry.h"
#include "platform/user/windowtable.h"

#include <algorithm>
#include <utility>

namespace User {

namespace {

// By default, children and popups start empty, and a main window is centred with three quarters of the screen's size.
RECT StartPlace(const CREATESTRUCTW& wish, bool onScreen)
{
    int x = wish.x == CW_USEDEFAULT ? 0 : wish.x;
    int y = wish.x == CW_USEDEFAULT || wish.y == CW_USEDEFAULT ? 0 : wish.y;
    const SIZE size = LimitWindowSize({wish.cx, wish.cy});
    int width = wish.cx == CW_USEDEFAULT ? 0 : size.cx;
    int height = wish.cx == CW_USEDEFAULT || wish.cy == CW_USEDEFAULT ? 0 : size.cy;
    MONITORINFO monitor{.cbSize = sizeof(MONITORINFO), .rcMonitor = {}, .rcWork = {}, .dwFlags = 0};
    if (onScreen && !(wish.style & WS_POPUP) &&
        GetMonitorInfoW(MonitorFromPoint({}, MONITOR_DEFAULTTOPRIMARY), &monitor)) {
        const RECT& work = monitor.rcWork;
        if (wish.cx == CW_USEDEFAULT) {
            width = (work.right - work.left) * 3 / 4;
            height = (work.bottom - work.top) * 3 / 4;
        }
        if (wish.x == CW_USEDEFAULT) {
            const POINT corner = CenteredIn(work, {width, height});
            x = corner.x;
            y = corner.y;
        }
    }
    return {x, y, x + width, y + height};
}

// Links the window to its parent or owner. Returns false and sets the last error if that window is invalid or is being
// destroyed.
bool Attach(Window& window, const CREATESTRUCTW& wish)
{
    window.messageOnly = wish.hwndParent == HWND_MESSAGE;
    if (window.messageOnly)
        return true;
    const WindowPtr parent = wish.hwndParent ? FindOwnWindow(wish.hwndParent) : nullptr;
    if (!parent && wish.hwndParent)
        return false;
    const bool child = wish.style & WS_CHILD;
    if (child ? !parent || parent->destroying : parent && parent->Root().destroying)
        return FailWith(ERROR_INVALID_WINDOW_HANDLE);
    if (child) {
        window.parent = parent;
        window.messageOnly = parent->messageOnly;
    } else if (parent) {
        window.owner = FindWindowObject(parent->Root().handle);
    }
    return true;
}

// Returns null and sets the last error on failure.
WindowPtr MakeWindow(const WindowClassPtr& windowClass, const CREATESTRUCTW& wish)
{
    const auto window = std::make_shared<Window>();
    if (!Attach(*window, wish))
        return nullptr;
    if (!window->messageOnly && !StartHost()) {
        FailWith(ERROR_REQUIRES_INTERACTIVE_WINDOWSTATION);
        return nullptr;
    }
    window->windowClass = windowClass;
    window->queue = MessageQueue::Current().shared_from_this();
    window->procedure = windowClass->procedure;
    window->style = wish.style & ~WS_VISIBLE;
    window->extendedStyle = wish.dwExStyle;
    window->id = reinterpret_cast<UINT_PTR>(wish.hMenu);
    window->text = wish.lpszName ? wish.lpszName : L"";
    window->extra.resize((size_t(std::max(windowClass->extraBytes, 0)) + sizeof(LONG_PTR) - 1) / sizeof(LONG_PTR));
    window->rect = StartPlace(wish, !window->parent && !window->messageOnly);
    return window;
}

// Removes the window without sending messages: its creation failed, or it has already received WM_NCDESTROY.
void Discard(const WindowPtr& window)
{
    if (window->IsShown())
        ShowAgain(*window);
    RemoveWindow(*window);
    window->queue->ForgetWindow(window->handle);
    window->native.reset();
    window->pixels.reset();
}

// Sends the creation messages. The window may destroy itself while handling any of them.
bool Introduce(const WindowPtr& window, CREATESTRUCTW& wish)
{
    const LPARAM parameter = reinterpret_cast<LPARAM>(&wish);
    if (!CallWindow(window, WM_NCCREATE, 0, parameter))
        return false;
    LayOutNewWindow(window);
    if (CallWindow(window, WM_CREATE, 0, parameter) == -1)
        return false;
    if (!IsWindow(window->handle) || window->messageOnly)
        return true;
    SendSize(window);
    SendMove(window);
    return true;
}

// Sends WM_DESTROY to the window before its children, and WM_NCDESTROY to the children first.
void DestroyTree(const WindowPtr& window)
{
    CallWindow(window, WM_DESTROY, 0, 0);
    for (const WindowPtr& child : ChildrenOf(*window))
        if (!std::exchange(child->destroying, true))
            DestroyTree(child);
    ReleaseInput(*window);
    CallWindow(window, WM_NCDESTROY, 0, 0);
    Discard(window);
}

} // namespace

} // namespace User

using namespace User;

HWND CreateWindowExW(DWORD extendedStyle, const wchar_t* className, const wchar_t* title, DWORD style, int x, int y,
                     int width, int height, HWND parent, HMENU id, Module*, void* parameter)
{
    const WindowClassPtr windowClass = FindWindowClass(className);
    if (!windowClass)
        return nullptr;
    CREATESTRUCTW wish = {parameter, id, parent, height, width, y, x, style, extendedStyle, title, className};
    const WindowPtr window = MakeWindow(windowClass, wish);
    if (!window)
        return nullptr;
    EnterWindow(window);
    if (!window->messageOnly && !window->parent) {
        window->native = CurrentHost()->CreateNativeWindow(window->handle);
        if (!window->native) {
            Discard(window);
            FailWith(ERROR_REQUIRES_INTERACTIVE_WINDOWSTATION);
            return nullptr;
        }
        window->native->SetTitle(window->text);
    }
    const HWND handle = window->handle;
    if (!Introduce(window, wish)) {
        DestroyWindow(handle);
        FailWith(ERROR_CANCELLED);
        return nullptr;
    }
    if (style & WS_VISIBLE)
        ShowWindow(handle, SW_SHOW);
    if (IsWindow(handle))
        return handle;
    FailWith(ERROR_INVALID_WINDOW_HANDLE);
    return nullptr;
}

BOOL DestroyWindow(HWND handle)
{
    const WindowPtr window = FindOwnWindow(handle);
    if (!window || std::exchange(window->destroying, true))
        return window != nullptr;
    for (const WindowPtr& owned : OwnedWindows(*window))
        if (owned->queue == window->queue)
            DestroyWindow(owned->handle);
    ShowWindow(handle, SW_HIDE);
    DestroyTree(window);
    return TRUE;
}
