// Scroll state is only stored: windows draw their own bars and read the values back.

#include "platform/user/painting.h"
#include "platform/user/windowtable.h"

#include <algorithm>

using namespace User;

namespace {

ScrollValues* ScrollOf(const WindowPtr& window, int bar)
{
    return window && (bar == SB_HORZ || bar == SB_VERT) ? &window->scroll[bar] : nullptr;
}

int Limit(const ScrollValues& values, int position)
{
    const int64_t last = int64_t(values.maximum) - std::max<int64_t>(int64_t(values.page) - 1, 0);
    return int(std::clamp<int64_t>(position, values.minimum, std::max<int64_t>(last, values.minimum)));
}

} // namespace

int SetScrollInfo(HWND handle, int bar, const SCROLLINFO* info, BOOL)
{
    ScrollValues* const values = ScrollOf(FindOwnWindow(handle), bar);
    if (!values)
        return 0;
    if (info->fMask & SIF_RANGE) {
        values->minimum = info->nMin;
        values->maximum = std::max(info->nMax, info->nMin);
    }
    if (info->fMask & SIF_PAGE)
        values->page = info->nPage;
    if (info->fMask & SIF_POS)
        values->position = info->nPos;
    values->position = Limit(*values, values->position);
    return values->position;
}

BOOL GetScrollInfo(HWND handle, int bar, SCROLLINFO* info)
{
    const ScrollValues* const values = ScrollOf(FindOwnWindow(handle), bar);
    if (!values)
        return FALSE;
    if (info->fMask & SIF_RANGE) {
        info->nMin = values->minimum;
        info->nMax = values->maximum;
    }
    if (info->fMask & SIF_PAGE)
        info->nPage = values->page;
    if (info->fMask & SIF_POS)
        info->nPos = values->position;
    if (info->fMask & SIF_TRACKPOS)
        info->nTrackPos = values->position;
    return TRUE;
}

int SetScrollPos(HWND window, int bar, int position, BOOL redraw)
{
    const int before = GetScrollPos(window, bar);
    const SCROLLINFO info{.cbSize = sizeof(SCROLLINFO),
                          .fMask = SIF_POS,
                          .nMin = 0,
                          .nMax = 0,
                          .nPage = 0,
                          .nPos = position,
                          .nTrackPos = 0};
    SetScrollInfo(window, bar, &info, redraw);
    return before;
}

int GetScrollPos(HWND window, int bar)
{
    const ScrollValues* const values = ScrollOf(FindOwnWindow(window), bar);
    return values ? values->position : 0;
}

int ScrollWindowEx(HWND handle, int dx, int dy, const RECT* scroll, const RECT*, HRGN, RECT* updateRect, UINT flags)
{
    const WindowPtr window = FindOwnWindow(handle);
    if (!window)
        return 0;
    const RECT area = scroll ? *scroll : window->ClientSize();
    ScrollPixels(*window, area, dx, dy, flags & SW_ERASE);
    if (flags & SW_SCROLLCHILDREN)
        for (const WindowPtr& child : ChildrenOf(*window)) {
            RECT common;
            if (IntersectRect(&common, &child->rect, &area) || !scroll)
                SetWindowPos(child->handle, nullptr, child->rect.left + dx, child->rect.top + dy, 0, 0,
                             SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
        }
    if (updateRect)
        *updateRect = area;
    constexpr int simpleRegion = 2;
    return simpleRegion;
}
