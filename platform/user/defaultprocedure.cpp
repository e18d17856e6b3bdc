// The default window procedure.

#include "platform/user/dispatch.h"
#include "platform/user/firstinstance.h"
#include "platform/user/focus.h"
#include "platform/user/geometry.h"
#include "platform/user/moveloop.h"
#include "platform/user/windowtable.h"

#include <algorithm>

using namespace User;

namespace {

LRESULT PassToParent(const WindowPtr& window, UINT message, WPARAM wParam, LPARAM lParam)
{
    return window->parent ? CallWindow(window->parent, message, wParam, lParam) : 0;
}

LRESULT SetText(const WindowPtr& window, const wchar_t* text)
{
    std::wstring changed = text ? text : L"";
    {
        const auto lock = LockWindows(); // other threads look for windows by their titles
        window->text.swap(changed);
    }
    if (window->native)
        window->native->SetTitle(window->text);
    return TRUE;
}

LRESULT CopyText(const Window& window, wchar_t* buffer, size_t size)
{
    if (!size)
        return 0;
    const size_t length = std::min(window.text.size(), size - 1);
    *std::copy_n(window.text.begin(), length, buffer) = 0;
    return LRESULT(length);
}

// Whether SetVisiblePart has cut the point off, from the window or from one around it.
bool IsCutOff(const Window& window, POINT screenPoint)
{
    const POINT corner = window.Corner();
    const POINT inside = {screenPoint.x - corner.x, screenPoint.y - corner.y};
    return !PtInRect(&window.visiblePart, inside) || (window.parent && IsCutOff(*window.parent, screenPoint));
}

LRESULT HitTest(const Window& window, LPARAM place)
{
    if (IsCutOff(window, {GET_X_LPARAM(place), GET_Y_LPARAM(place)}))
        return HTTRANSPARENT;
    const POINT corner = window.ClientCorner();
    const RECT client = window.ClientSize();
    const POINT inside = {GET_X_LPARAM(place) - corner.x, GET_Y_LPARAM(place) - corner.y};
    return PtInRect(&client, inside) ? HTCLIENT : HTBORDER;
}

// The parents may set the cursor first. Otherwise it is the class cursor of the window under the pointer.
LRESULT ChooseCursor(const WindowPtr& window, WPARAM wParam, LPARAM lParam)
{
    if (PassToParent(window, WM_SETCURSOR, wParam, lParam))
        return TRUE;
    const WindowPtr pointed = FindWindowObject(reinterpret_cast<HWND>(wParam));
    const bool client = int16_t(LOWORD(uintptr_t(lParam))) == HTCLIENT;
    const HCURSOR cursor = client && pointed ? pointed->windowClass->cursor : LoadCursorW(nullptr, IDC_ARROW);
    if (!cursor)
        return FALSE;
    SetCursor(cursor);
    return TRUE;
}

LRESULT EraseBackground(const Window& window, HDC context)
{
    const HBRUSH brush = window.windowClass->background;
    if (!brush || !CurrentHost())
        return FALSE;
    CurrentHost()->EraseBackground(window.handle, context, brush);
    return TRUE;
}

LRESULT Print(const WindowPtr& window, HDC context, LPARAM flags)
{
    if (flags & PRF_ERASEBKGND)
        CallWindow(window, WM_ERASEBKGND, reinterpret_cast<WPARAM>(context), 0);
    if (flags & PRF_CLIENT)
        CallWindow(window, WM_PRINTCLIENT, reinterpret_cast<WPARAM>(context), flags);
    if (!(flags & PRF_CHILDREN) || !CurrentHost())
        return 0;
    std::vector<WindowPtr> children = ChildrenOf(*window);
    std::ranges::reverse(children); // the topmost is drawn last
    for (const WindowPtr& child : children)
        if (child->IsShown())
            CurrentHost()->PrintChild(child->handle, context, {child->rect.left, child->rect.top}, flags);
    return 0;
}

LRESULT SendMoveAndSize(const WindowPtr& window, const WINDOWPOS& change)
{
    if (!(change.flags & SWP_NOCLIENTMOVE))
        SendMove(window);
    if (!(change.flags & SWP_NOCLIENTSIZE))
        SendSize(window);
    return 0;
}

LRESULT AskForContextMenu(const WindowPtr& window, LPARAM place)
{
    return CallWindow(window, WM_CONTEXTMENU, reinterpret_cast<WPARAM>(window->handle), place);
}

LRESULT HandleKey(const WindowPtr& window, UINT message, WPARAM key)
{
    constexpr LPARAM fromKeyboard = -1;
    const bool menuKey = message == WM_KEYUP && key == VK_APPS;
    const bool shortcut = message == WM_SYSKEYDOWN && key == VK_F10 && GetKeyState(VK_SHIFT) < 0;
    return menuKey || shortcut ? AskForContextMenu(window, fromKeyboard) : 0;
}

LRESULT HandleSystemCommand(const Window& window, WPARAM command)
{
    if (command == SC_RESTORE)
        ShowWindow(window.handle, SW_RESTORE);
    else if (command == SC_HOTKEY)
        SetForegroundWindow(window.handle);
    return 0;
}

} // namespace

LRESULT DefWindowProcW(HWND handle, UINT message, WPARAM wParam, LPARAM lParam)
{
    const WindowPtr window = FindWindowObject(handle);
    if (!window)
        return 0;
    switch (message) {
    case WM_NCCREATE:
        return TRUE;
    case WM_ACTIVATE:
        if (LOWORD(wParam))
            FocusActivated(*window);
        return 0;
    case WM_SETTEXT:
        return SetText(window, reinterpret_cast<const wchar_t*>(lParam));
    case WM_GETTEXT:
        return CopyText(*window, reinterpret_cast<wchar_t*>(lParam), wParam);
    case WM_GETTEXTLENGTH:
        return LRESULT(window->text.size());
    case WM_PAINT:
        if (CurrentHost())
            CurrentHost()->PaintDefault(handle);
        return 0;
    case WM_ERASEBKGND:
        return EraseBackground(*window, reinterpret_cast<HDC>(wParam));
    case WM_PRINT:
        return Print(window, reinterpret_cast<HDC>(wParam), lParam);
    case WM_CLOSE:
        DestroyWindow(handle);
        return 0;
    case WM_SETCURSOR:
        return ChooseCursor(window, wParam, lParam);
    case WM_WINDOWPOSCHANGED:
        return SendMoveAndSize(window, *reinterpret_cast<const WINDOWPOS*>(lParam));
    case WM_NCHITTEST:
        return HitTest(*window, lParam);
    case WM_NCLBUTTONDOWN:
        if (wParam == HTCAPTION && !window->parent)
            MoveByPointer(window);
        return 0;
    case WM_SYSCOMMAND:
        return HandleSystemCommand(*window, wParam);
    case WM_KEYUP:
    case WM_SYSKEYDOWN:
        return HandleKey(window, message, wParam);
    case WM_RBUTTONUP: {
        const POINT corner = window->ClientCorner();
        return AskForContextMenu(
            window, MAKELPARAM(uintptr_t(GET_X_LPARAM(lParam) + corner.x), uintptr_t(GET_Y_LPARAM(lParam) + corner.y)));
    }
    case WM_CONTEXTMENU:
    case WM_MOUSEWHEEL:
    case WM_MOUSEHWHEEL:
        return PassToParent(window, message, wParam, lParam);
    default:
        return 0;
    }
}

LRESULT CallWindowProcW(WNDPROC procedure, HWND window, UINT message, WPARAM wParam, LPARAM lParam)
{
    return procedure ? procedure(window, message, wParam, lParam) : 0;
}
