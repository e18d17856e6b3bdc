#include "platform/user/geometry.h"

#include "platform/user/dispatch.h"
#include "platform/user/focus.h"
#include "platform/user/input.h"
#include "platform/user/painting.h"
#include "platform/user/windowtable.h"
#include "platform/windowpainting.h"

#include <algorithm>

namespace User {

namespace {

bool SameSize(const RECT& left, const RECT& right)
{
    return left.right - left.left == right.right - right.left && left.bottom - left.top == right.bottom - right.top;
}

bool SamePlace(const RECT& left, const RECT& right)
{
    return left.left == right.left && left.top == right.top;
}

RECT Moved(RECT rect, int dx, int dy)
{
    OffsetRect(&rect, dx, dy);
    return rect;
}

// `calculated` is the WM_NCCALCSIZE result, in the coordinates of the window rectangle. It is clamped to the window.
void SetClient(Window& window, const RECT& calculated)
{
    const RECT inside = Moved(calculated, -window.rect.left, -window.rect.top);
    const SIZE size = window.Size();
    window.client.left = std::clamp(inside.left, 0, size.cx);
    window.client.top = std::clamp(inside.top, 0, size.cy);
    window.client.right = std::clamp(inside.right, window.client.left, size.cx);
    window.client.bottom = std::clamp(inside.bottom, window.client.top, size.cy);
}

void LayOut(const WindowPtr& window, const RECT& oldRect, WINDOWPOS& change)
{
    const RECT oldClient = Moved(window->client, oldRect.left, oldRect.top);
    NCCALCSIZE_PARAMS parameters = {{window->rect, oldRect, oldClient}, &change};
    CallWindow(window, WM_NCCALCSIZE, TRUE, reinterpret_cast<LPARAM>(&parameters));
    SetClient(*window, parameters.rgrc[0]);
}

RECT NewRect(const Window& window, const WINDOWPOS& change)
{
    constexpr int farthest = 1 << 28; // positions are summed from parent to child and must not overflow
    const SIZE size = window.Size();
    const bool moves = !(change.flags & SWP_NOMOVE);
    const bool resizes = !(change.flags & SWP_NOSIZE);
    const int left = moves ? std::clamp(change.x, -farthest, farthest) : window.rect.left;
    const int top = moves ? std::clamp(change.y, -farthest, farthest) : window.rect.top;
    const SIZE newSize = resizes ? LimitWindowSize({change.cx, change.cy}) : size;
    return {left, top, left + newSize.cx, top + newSize.cy};
}

// Applies every change except showing and hiding. The window may be destroyed during the call.
void ApplyChange(const WindowPtr& window, WINDOWPOS change, bool placeNative)
{
    const RECT oldRect = window->rect;
    const RECT oldClient = window->client;
    const RECT oldExposed = ExposedArea(*window);
    const RECT rect = NewRect(*window, change);
    change.flags |= (SameSize(rect, oldRect) ? SWP_NOSIZE : 0) | (SamePlace(rect, oldRect) ? SWP_NOMOVE : 0);

    const bool reordered = !(change.flags & SWP_NOZORDER) && PlaceInOrder(*window, change.hwndInsertAfter);
    if (!(change.flags & SWP_NOZORDER) && window->native && change.hwndInsertAfter != HWND_BOTTOM)
        window->native->Raise();
    const bool placed = (change.flags & (SWP_NOSIZE | SWP_NOMOVE)) != (SWP_NOSIZE | SWP_NOMOVE);
    if (!placed && !reordered && !(change.flags & SWP_FRAMECHANGED))
        return;

    ShowAgain(*window); // redisplay what it covered
    if (placed)
        NoteChangeBelowPointer(*window);
    window->rect = rect;
    if (placed && placeNative && window->native)
        window->native->Place(rect);
    if (!(change.flags & SWP_NOSIZE) || (change.flags & SWP_FRAMECHANGED)) {
        LayOut(window, oldRect, change);
        if (!(change.flags & SWP_NOREDRAW))
            InvalidateAll(*window);
    }
    InvalidateUncovered(*window, oldExposed);
    ShowAgain(*window);
    if (placed || reordered)
        NoteChangeBelowPointer(*window);

    const RECT client = window->client;
    WINDOWPOS changed = {window->handle,    change.hwndInsertAfter, rect.left,   rect.top,
                         window->Size().cx, window->Size().cy,      change.flags};
    changed.flags |= SameSize(client, oldClient) ? SWP_NOCLIENTSIZE : 0;
    changed.flags |= SamePlace(client, oldClient) && (change.flags & SWP_NOMOVE) ? SWP_NOCLIENTMOVE : 0;
    CallWindow(window, WM_WINDOWPOSCHANGED, 0, reinterpret_cast<LPARAM>(&changed));
}

} // namespace

SIZE LimitWindowSize(SIZE wish)
{
    constexpr LONG largestSide = 0x7FFF; // mouse positions have 16 bits
    constexpr LONG largestArea = 8192 * 4608;
    const LONG width = std::clamp<LONG>(wish.cx, 0, largestSide);
    return {width, std::clamp<LONG>(wish.cy, 0, std::min(largestSide, largestArea / std::max<LONG>(width, 1)))};
}

POINT CenteredIn(const RECT& area, SIZE size)
{
    return {(area.left + area.right - size.cx) / 2, (area.top + area.bottom - size.cy) / 2};
}

void LayOutNewWindow(const WindowPtr& window)
{
    RECT rect = window->rect;
    CallWindow(window, WM_NCCALCSIZE, FALSE, reinterpret_cast<LPARAM>(&rect));
    SetClient(*window, rect);
}

void FollowNativePlace(const WindowPtr& window)
{
    const RECT place = window->native->Place();
    if (EqualRect(&place, &window->rect))
        return;
    const WINDOWPOS change = {window->handle,
                              nullptr,
                              place.left,
                              place.top,
                              place.right - place.left,
                              place.bottom - place.top,
                              SWP_NOZORDER | SWP_NOACTIVATE};
    ApplyChange(window, change, false);
}

void SendMove(const WindowPtr& window)
{
    const POINT place = {window->rect.left + window->client.left, window->rect.top + window->client.top};
    CallWindow(window, WM_MOVE, 0, MAKELPARAM(uintptr_t(place.x), uintptr_t(place.y)));
}

void SendSize(const WindowPtr& window)
{
    const RECT client = window->ClientSize();
    const WPARAM state = window->style & WS_MINIMIZE ? SIZE_MINIMIZED : SIZE_RESTORED;
    CallWindow(window, WM_SIZE, state, MAKELPARAM(uintptr_t(client.right), uintptr_t(client.bottom)));
}

void ShowAgain(const Window& window, RECT area)
{
    const Window* part = &window;
    for (; part->parent; part = part->parent.get()) {
        if (!part->IsShown())
            return;
        const RECT own = {0, 0, part->Size().cx, part->Size().cy};
        const RECT wanted = area;
        if (!IntersectRect(&area, &wanted, &own))
            return;
        OffsetRect(&area, part->rect.left + part->parent->client.left, part->rect.top + part->parent->client.top);
    }
    if (part->native)
        part->native->PixelsChanged(area);
}

void ShowAgain(const Window& window)
{
    ShowAgain(window, {0, 0, window.Size().cx, window.Size().cy});
}

} // namespace User

using namespace User;

BOOL SetWindowPos(HWND handle, HWND insertAfter, int x, int y, int width, int height, UINT flags)
{
    const WindowPtr window = FindOwnWindow(handle);
    if (!window)
        return FALSE;
    ApplyChange(window, {handle, insertAfter, x, y, width, height, flags & ~(SWP_NOCLIENTSIZE | SWP_NOCLIENTMOVE)},
                true);
    if (!(flags & (SWP_NOACTIVATE | SWP_NOZORDER)) && window->native)
        ActivateIfWanted(*window);
    if (flags & SWP_SHOWWINDOW)
        ShowWindow(handle, flags & SWP_NOACTIVATE ? SW_SHOWNA : SW_SHOW);
    else if (flags & SWP_HIDEWINDOW)
        ShowWindow(handle, SW_HIDE);
    return TRUE;
}

BOOL MoveWindow(HWND window, int x, int y, int width, int height, BOOL repaint)
{
    const UINT flags = SWP_NOZORDER | SWP_NOACTIVATE | (repaint ? 0 : SWP_NOREDRAW);
    return SetWindowPos(window, nullptr, x, y, width, height, flags);
}

void SetVisiblePart(HWND handle, const RECT* part)
{
    const WindowPtr window = FindOwnWindow(handle);
    const RECT& wanted = part ? *part : Window::NoLimit;
    if (!window || EqualRect(&window->visiblePart, &wanted))
        return;
    window->visiblePart = wanted;
    ShowAgain(*window);
    NoteChangeBelowPointer(*window);
}

HWND SetParent(HWND handle, HWND newParent)
{
    const WindowPtr window = FindOwnWindow(handle);
    const WindowPtr parent = FindOwnWindow(newParent);
    if (!window || !parent)
        return nullptr;
    if (!window->parent || window->destroying || parent->destroying || parent->messageOnly ||
        parent->IsInside(*window)) {
        FailWith(ERROR_INVALID_PARAMETER);
        return nullptr;
    }
    const HWND previous = window->parent->handle;
    if (previous == newParent)
        return previous;
    // Hiding releases the focus and the capture, and showing has it painted at its new place.
    const bool wasShown = ShowWindow(handle, SW_HIDE) != FALSE;
    if (window->ended || parent->ended)
        return nullptr;
    ChangeParent(*window, parent);
    if (wasShown)
        ShowWindow(handle, SW_SHOWNA);
    return previous;
}

BOOL CenterWindow(HWND handle)
{
    const WindowPtr window = FindOwnWindow(handle);
    MONITORINFO monitor{.cbSize = sizeof(MONITORINFO), .rcMonitor = {}, .rcWork = {}, .dwFlags = 0};
    if (!window || !GetMonitorInfoW(MonitorFromWindow(handle, MONITOR_DEFAULTTONEAREST), &monitor))
        return FALSE;
    POINT corner = CenteredIn(monitor.rcWork, window->Size());
    // On a small screen the upper right corner, with the window's buttons, stays in view.
    corner = {std::min(corner.x, monitor.rcWork.right - window->Size().cx), std::max(corner.y, monitor.rcWork.top)};
    return SetWindowPos(handle, nullptr, corner.x, corner.y, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

BOOL GetWindowRect(HWND handle, RECT* rect)
{
    const WindowPtr window = FindWindowObject(handle);
    if (!window)
        return FailWith(ERROR_INVALID_WINDOW_HANDLE);
    const POINT corner = window->Corner();
    *rect = {corner.x, corner.y, corner.x + window->Size().cx, corner.y + window->Size().cy};
    return TRUE;
}

BOOL GetClientRect(HWND handle, RECT* rect)
{
    const WindowPtr window = FindWindowObject(handle);
    if (!window)
        return FailWith(ERROR_INVALID_WINDOW_HANDLE);
    *rect = window->ClientSize();
    return TRUE;
}

BOOL ClientToScreen(HWND window, POINT* point)
{
    return IsWindow(window) ? (MapWindowPoints(window, nullptr, point, 1), TRUE)
                            : FailWith(ERROR_INVALID_WINDOW_HANDLE);
}

BOOL ScreenToClient(HWND window, POINT* point)
{
    return IsWindow(window) ? (MapWindowPoints(nullptr, window, point, 1), TRUE)
                            : FailWith(ERROR_INVALID_WINDOW_HANDLE);
}

int MapWindowPoints(HWND from, HWND to, POINT* points, UINT count)
{
    const auto corner = [](HWND handle) {
        const WindowPtr window = FindWindowObject(handle);
        return window ? window->ClientCorner() : POINT{};
    };
    const POINT start = corner(from);
    const POINT end = corner(to);
    const POINT offset = {start.x - end.x, start.y - end.y};
    for (UINT index = 0; index < count; ++index) {
        points[index].x += offset.x;
        points[index].y += offset.y;
    }
    return int(MAKELPARAM(uintptr_t(offset.x), uintptr_t(offset.y)));
}
