#include "platform/user/visibility.h"

#include "platform/user/dispatch.h"
#include "platform/user/firstinstance.h"
#include "platform/user/focus.h"
#include "platform/user/geometry.h"
#include "platform/user/input.h"
#include "platform/user/painting.h"
#include "platform/user/windowtable.h"

#include <ranges>

namespace User {

namespace {

bool Activates(int command)
{
    return command != SW_SHOWNOACTIVATE && command != SW_SHOWNA;
}

bool Restores(int command)
{
    return command == SW_RESTORE || command == SW_SHOWNORMAL || command == SW_SHOWDEFAULT;
}

bool IsPopup(const Window& window)
{
    return window.native && !window.owner.expired();
}

void Hide(const WindowPtr& window)
{
    if (!window->IsShown())
        return;
    CallWindow(window, WM_SHOWWINDOW, FALSE, 0);
    ShowAgain(*window);
    NoteChangeBelowPointer(*window);
    window->style &= ~WS_VISIBLE;
    window->pixels.reset(); // Show has it repainted
    if (window->native)
        window->native->Hide();
    ReleaseInput(*window);
}

void Show(const WindowPtr& window, bool activate)
{
    activate = activate && !window->parent && !window->messageOnly && !(window->extendedStyle & WS_EX_NOACTIVATE);
    if (!window->IsShown()) {
        CallWindow(window, WM_SHOWWINDOW, TRUE, 0);
        window->style |= WS_VISIBLE;
        if (window->IsVisible())
            InvalidateTree(window);
        ShowAgain(*window);
        NoteChangeBelowPointer(*window);
        if (window->native && (CurrentInput()->foreground || !IsPopup(*window)))
            window->native->Show(activate);
        if (window->native && !(window->style & WS_POPUP) && !window->owner.lock())
            ServeOtherInstances(window->windowClass->name);
    }
    if (activate && window->native) {
        PlaceInOrder(*window, HWND_TOP);
        window->native->Raise();
        ActivateByProgram(*window);
    }
}

void SetMinimized(const WindowPtr& window, bool minimized)
{
    if (minimized)
        window->style |= WS_MINIMIZE;
    else
        window->style &= ~WS_MINIMIZE;
    SendSize(window);
}

} // namespace

void ShowPopups(bool show)
{
    const std::vector<WindowPtr> windows = TopLevelWindows();
    for (const WindowPtr& window : windows | std::views::reverse) { // the last one shown is on top
        if (!IsPopup(*window) || !window->IsShown())
            continue;
        if (show)
            window->native->Show(false);
        else
            window->native->Hide();
    }
}

void FollowNativeState(const WindowPtr& window, bool minimized)
{
    if (((window->style & WS_MINIMIZE) != 0) != minimized)
        SetMinimized(window, minimized);
}

} // namespace User

using namespace User;

BOOL ShowWindow(HWND handle, int command)
{
    if (IsForeignWindow(handle))
        return command == SW_RESTORE && RestoreForeignWindow();
    const WindowPtr window = FindOwnWindow(handle);
    if (!window)
        return FALSE;
    if (window->messageOnly)
        return FALSE;
    const bool wasVisible = window->IsShown();
    if (command == SW_HIDE) {
        Hide(window);
    } else if (command == SW_MINIMIZE) {
        if (window->native && !(window->style & WS_MINIMIZE)) {
            window->native->Minimize();
            SetMinimized(window, true);
        }
    } else {
        if (window->native && (window->style & WS_MINIMIZE) && Restores(command)) {
            window->native->Restore();
            SetMinimized(window, false);
        }
        Show(window, Activates(command));
    }
    return wasVisible;
}

BOOL EnableWindow(HWND handle, BOOL enable)
{
    const WindowPtr window = FindOwnWindow(handle);
    if (!window)
        return FALSE;
    const bool wasDisabled = window->IsDisabled();
    if (enable)
        window->style &= ~WS_DISABLED;
    else
        window->style |= WS_DISABLED;
    if (wasDisabled == bool(enable)) {
        if (!enable)
            ReleaseInput(*window);
        CallWindow(window, WM_ENABLE, WPARAM(enable != FALSE), 0);
    }
    return wasDisabled;
}

BOOL SetForegroundWindow(HWND handle)
{
    if (IsForeignWindow(handle))
        return RaiseForeignWindow();
    const WindowPtr window = FindOwnWindow(handle);
    if (!window || !window->native)
        return FALSE;
    PlaceInOrder(*window, HWND_TOP);
    window->native->Raise();
    window->native->Demand();
    ActivateByProgram(*window);
    return TRUE;
}

BOOL PresentWindow(HWND window)
{
    if (IsIconic(window) || !IsWindowVisible(window))
        ShowWindow(window, SW_RESTORE);
    return SetForegroundWindow(window);
}

BOOL SetLayeredWindowAttributes(HWND handle, COLORREF, BYTE alpha, DWORD flags)
{
    const WindowPtr window = FindOwnWindow(handle);
    if (!window || !window->native || !(flags & LWA_ALPHA))
        return FALSE;
    window->native->SetOpacity(alpha);
    return TRUE;
}

BOOL IsIconic(HWND handle)
{
    if (IsForeignWindow(handle))
        return IsForeignWindowMinimized();
    const WindowPtr window = FindWindowObject(handle);
    return window && window->style & WS_MINIMIZE;
}
