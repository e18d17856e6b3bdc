#include "platform/user/painting.h"

#include "platform/user/dispatch.h"
#include "platform/user/geometry.h"
#include "platform/user/windowtable.h"

#include <utility>

namespace User {

namespace {

using Clock = std::chrono::steady_clock;

constexpr std::chrono::milliseconds frameTime{16};

// Whether any window may need painting; saves an idle loop from traversing the tree.
bool anyDue = false;

bool IsDue(const Window& window)
{
    return window.frameDue || !window.update.IsEmpty();
}

void PaintFrame(const WindowPtr& window)
{
    if (std::exchange(window->frameDue, false))
        CallWindow(window, WM_NCPAINT, 1, 0);
}

// Visits the visible windows, parents first, and skips hidden subtrees.
template <typename Visit>
bool WalkVisible(const std::vector<WindowPtr>& windows, const Visit& visit)
{
    for (const WindowPtr& window : windows)
        if (window->IsShown() && (visit(window) || WalkVisible(ChildrenOf(*window), visit)))
            return true;
    return false;
}

std::vector<WindowPtr> OwnTopLevelWindows()
{
    std::vector<WindowPtr> windows = TopLevelWindows();
    std::erase_if(windows, [](const WindowPtr& window) { return !window->native; });
    return windows;
}

void PaintNow(const WindowPtr& window, bool children)
{
    if (!window->IsVisible())
        return;
    if (!window->update.IsEmpty())
        CallWindow(window, WM_PAINT, 0, 0);
    PaintFrame(window);
    if (children)
        for (const WindowPtr& child : ChildrenOf(*window))
            PaintNow(child, true);
}

void PaintAndShowNow(const WindowPtr& window, bool children)
{
    PaintNow(window, children);
    if (const std::unique_ptr<NativeWindow>& native = window->Root().native)
        native->ShowPixelsNow();
}

bool HasValidPixels(const Window& window, const RECT& area)
{
    Region valid(area);
    for (const RECT& rect : window.update.Rects())
        valid.Subtract(rect);
    return window.IsVisible() && !valid.IsEmpty();
}

RECT ShiftedWithin(RECT rect, int dx, int dy, const RECT& limit)
{
    OffsetRect(&rect, dx, dy);
    RECT inside{};
    IntersectRect(&inside, &rect, &limit);
    return inside;
}

// The client area's corner in the parent's client area.
POINT ClientOffset(const Window& window)
{
    return {window.rect.left + window.client.left, window.rect.top + window.client.top};
}

// At a fractional scale, rounding may show a part of a child's next pixel in an area of its parent.
RECT ReachInChildren(RECT area)
{
    if (!IsRectEmpty(&area))
        InflateRect(&area, 1, 1);
    return area;
}

void InvalidateWithChildren(Window& window, const RECT& area)
{
    Invalidate(window, area, true);
    const RECT reach = ReachInChildren(area);
    for (const WindowPtr& child : ChildrenOf(window)) {
        RECT shared;
        if (!child->IsShown() || !IntersectRect(&shared, &reach, &child->rect))
            continue;
        const POINT offset = ClientOffset(*child);
        OffsetRect(&shared, -offset.x, -offset.y);
        InvalidateWithChildren(*child, shared);
    }
}

} // namespace

RECT ExposedArea(const Window& window)
{
    if (!window.parent)
        return window.ClientSize();
    const POINT offset = ClientOffset(window);
    return ShiftedWithin(ReachInChildren(ExposedArea(*window.parent)), -offset.x, -offset.y, window.ClientSize());
}

void InvalidateUncovered(Window& window, const RECT& exposedBefore)
{
    Region uncovered(ExposedArea(window));
    uncovered.Subtract(exposedBefore);
    for (const RECT& rect : uncovered.Rects())
        InvalidateWithChildren(window, rect);
}

void Invalidate(Window& window, const RECT& rect, bool erase)
{
    const RECT exposed = ExposedArea(window);
    RECT inside;
    if (!IntersectRect(&inside, &rect, &exposed) || !window.IsVisible())
        return;
    window.update.Add(inside);
    window.eraseDue |= erase;
    anyDue = true;
}

void InvalidateAll(Window& window)
{
    if (!window.IsVisible() || window.messageOnly)
        return;
    window.frameDue = true;
    anyDue = true;
    Invalidate(window, window.ClientSize(), true);
}

void InvalidateTree(const WindowPtr& window)
{
    InvalidateAll(*window);
    for (const WindowPtr& child : ChildrenOf(*window))
        InvalidateTree(child);
}

void ScrollPixels(Window& window, const RECT& area, int dx, int dy, bool erase)
{
    const RECT source = ShiftedWithin(area, 0, 0, ExposedArea(window));
    const RECT target = ShiftedWithin(source, dx, dy, source);
    WindowHost* const host = CurrentHost();
    Region due(source);
    if (host && !IsRectEmpty(&target) && HasValidPixels(window, source) &&
        host->MovePixels(window.handle, target, dx, dy)) {
        window.pixelsMoved = true;
        due.Subtract(target);
        for (const RECT& stale : window.update.Rects())
            due.Add(ShiftedWithin(stale, dx, dy, target));
    }
    for (const RECT& rect : due.Rects())
        Invalidate(window, rect, erase);
}

WindowUpdate TakeUpdate(const WindowPtr& window)
{
    PaintFrame(window);
    if (std::exchange(window->pixelsMoved, false))
        ShowAgain(*window, window->client);
    window->update.Intersect(ExposedArea(*window));
    return {std::exchange(window->update, {}), std::exchange(window->eraseDue, false)};
}

bool TakePaint(const MessageFilter& filter, MSG& message)
{
    if (!CurrentHost() || !anyDue || !filter.TakesNumber(WM_PAINT))
        return false;
    anyDue = false; // handlers called below may set it again
    bool left = false;
    const auto now = Clock::now();
    const bool found = WalkVisible(OwnTopLevelWindows(), [&](const WindowPtr& window) {
        if (!IsDue(*window))
            return false;
        left = true;
        if (!filter.TakesWindow(window->handle) || window->nextPaint > now)
            return false;
        PaintFrame(window);
        message = {window->handle, WM_PAINT, 0, 0, 0, {}};
        return !window->update.IsEmpty();
    });
    anyDue |= left;
    return found;
}

std::optional<Clock::time_point> NextPaint(const MessageFilter& filter)
{
    std::optional<Clock::time_point> next;
    if (CurrentHost() && anyDue && filter.TakesNumber(WM_PAINT))
        WalkVisible(OwnTopLevelWindows(), [&](const WindowPtr& window) {
            if (IsDue(*window) && filter.TakesWindow(window->handle) && (!next || window->nextPaint < *next))
                next = window->nextPaint;
            return false;
        });
    return next;
}

void DelayRepaint(HWND handle)
{
    const WindowPtr window = FindWindowObject(handle);
    if (window)
        window->nextPaint = IsDue(*window) ? Clock::now() + frameTime : Clock::time_point{};
}

} // namespace User

using namespace User;

BOOL InvalidateRect(HWND handle, const RECT* rect, BOOL erase)
{
    const WindowPtr window = FindOwnWindow(handle);
    if (!window)
        return FALSE;
    Invalidate(*window, rect ? *rect : window->ClientSize(), erase);
    return TRUE;
}

BOOL ValidateRect(HWND handle, const RECT* rect)
{
    const WindowPtr window = FindOwnWindow(handle);
    if (!window)
        return FALSE;
    window->update.Subtract(rect ? *rect : window->ClientSize());
    return TRUE;
}

BOOL UpdateWindow(HWND handle)
{
    const WindowPtr window = FindOwnWindow(handle);
    if (!window)
        return FALSE;
    if (IsDue(*window))
        PaintAndShowNow(window, false);
    return TRUE;
}

BOOL RedrawWindow(HWND handle, const RECT* rect, HRGN, UINT flags)
{
    const WindowPtr window = FindOwnWindow(handle);
    if (!window)
        return FALSE;
    const bool children = flags & RDW_ALLCHILDREN;
    if (flags & RDW_INVALIDATE) {
        Invalidate(*window, rect ? *rect : window->ClientSize(), flags & RDW_ERASE);
        if (flags & RDW_FRAME && window->IsVisible())
            anyDue = window->frameDue = true;
        if (children)
            for (const WindowPtr& child : ChildrenOf(*window))
                InvalidateTree(child);
    }
    if (flags & RDW_UPDATENOW)
        PaintAndShowNow(window, children);
    return TRUE;
}
