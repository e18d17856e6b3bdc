#include "platform/scrollsupport.h"

namespace {

SCROLLINFO InfoFor(UINT mask)
{
    SCROLLINFO info{};
    info.cbSize = sizeof(SCROLLINFO);
    info.fMask = mask;
    return info;
}

} // namespace

void ScrollSupport::SetScrollOffset(int x, int y, BOOL redraw)
{
    const POINT before = GetScrollOffset();
    m_axes[SB_HORZ].offset = std::clamp(x, 0, m_axes[SB_HORZ].Last());
    m_axes[SB_VERT].offset = std::clamp(y, 0, m_axes[SB_VERT].Last());
    const int dx = before.x - m_axes[SB_HORZ].offset;
    const int dy = before.y - m_axes[SB_VERT].offset;
    // The pixels move first: a bar may cause the window to be painted, and that uses the new offset.
    if (dx || dy)
        ScrollWindowEx(dx, dy, nullptr, nullptr, nullptr, nullptr,
                       SW_SCROLLCHILDREN | (redraw ? SW_INVALIDATE | SW_ERASE : 0));
    for (const int bar : {SB_HORZ, SB_VERT}) {
        SCROLLINFO info = InfoFor(SIF_POS);
        info.nPos = m_axes[bar].offset;
        SetScrollInfo(bar, &info, redraw);
    }
}

void ScrollSupport::SetAxisOffset(int bar, int offset, BOOL redraw)
{
    const POINT now = GetScrollOffset();
    SetScrollOffset(bar == SB_HORZ ? offset : now.x, bar == SB_VERT ? offset : now.y, redraw);
}

void ScrollSupport::SetTotalSize(int width, int height, BOOL redraw)
{
    m_axes[SB_HORZ].total = std::max(width, 0);
    m_axes[SB_VERT].total = std::max(height, 0);
    RefreshBars(redraw);
}

void ScrollSupport::SetClientSize(int width, int height)
{
    m_axes[SB_HORZ].client = std::max(width, 0);
    m_axes[SB_VERT].client = std::max(height, 0);
    RefreshBars(TRUE);
}

void ScrollSupport::SetLineSize(int width, int height)
{
    m_axes[SB_HORZ].line = width;
    m_axes[SB_VERT].line = height;
}

void ScrollSupport::SetPageSize(int width, int height)
{
    m_axes[SB_HORZ].page = width;
    m_axes[SB_VERT].page = height;
}

void ScrollSupport::RefreshBars(BOOL redraw)
{
    for (const int bar : {SB_HORZ, SB_VERT}) {
        SCROLLINFO info = InfoFor(SIF_RANGE | SIF_PAGE | SIF_POS);
        info.nMax = m_axes[bar].total - 1;
        info.nPage = UINT(m_axes[bar].client);
        info.nPos = m_axes[bar].offset;
        SetScrollInfo(bar, &info, redraw);
    }
    const POINT offset = GetScrollOffset();
    if (offset.x > m_axes[SB_HORZ].Last() || offset.y > m_axes[SB_VERT].Last())
        SetScrollOffset(offset.x, offset.y, redraw);
}

void ScrollSupport::Scroll(int bar, int code)
{
    const Axis& axis = m_axes[bar];
    switch (code) {
    case SB_LINEUP:
        return SetAxisOffset(bar, axis.offset - axis.Line());
    case SB_LINEDOWN:
        return SetAxisOffset(bar, axis.offset + axis.Line());
    case SB_PAGEUP:
        return SetAxisOffset(bar, axis.offset - axis.Page());
    case SB_PAGEDOWN:
        return SetAxisOffset(bar, axis.offset + axis.Page());
    case SB_TOP:
        return SetAxisOffset(bar, 0);
    case SB_BOTTOM:
        return SetAxisOffset(bar, axis.Last());
    default:
        return;
    }
}

// The message holds only 16 bits of the position; the bar has the full value.
int ScrollSupport::TrackedPosition(int bar, int position)
{
    SCROLLINFO info = InfoFor(SIF_TRACKPOS);
    info.nTrackPos = position;
    GetScrollInfo(bar, &info);
    return info.nTrackPos;
}

// FALSE when there is nothing to scroll in this direction.
BOOL ScrollSupport::TurnWheel(int bar, int delta)
{
    Axis& axis = m_axes[bar];
    if (!axis.Last())
        return FALSE;
    constexpr int linesPerNotch = 3;
    axis.wheel += delta * linesPerNotch;
    const int lines = axis.wheel / WHEEL_DELTA;
    axis.wheel %= WHEEL_DELTA;
    SetAxisOffset(bar, axis.offset + lines * axis.Line());
    return TRUE;
}

BOOL ScrollSupport::ProcessScrollMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result)
{
    const int bar = message == WM_HSCROLL || message == WM_MOUSEHWHEEL ? SB_HORZ : SB_VERT;
    result = 0;
    switch (message) {
    case WM_SIZE:
        SetClientSize(LOWORD(uintptr_t(lParam)), HIWORD(uintptr_t(lParam)));
        return TRUE;
    case WM_HSCROLL:
    case WM_VSCROLL: {
        if (lParam) // from a bar that is a window of its own
            return FALSE;
        const int code = LOWORD(wParam);
        if (code == SB_THUMBTRACK || code == SB_THUMBPOSITION)
            SetAxisOffset(bar, TrackedPosition(bar, HIWORD(wParam)));
        else
            Scroll(bar, code);
        return TRUE;
    }
    case WM_MOUSEWHEEL: // away from the user is up, and positive
        return TurnWheel(bar, -int16_t(HIWORD(wParam)));
    case WM_MOUSEHWHEEL:
        return TurnWheel(bar, int16_t(HIWORD(wParam)));
    default:
        return FALSE;
    }
}
