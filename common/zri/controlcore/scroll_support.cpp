#include "common/zri/controlcore/scroll_support.h"

#include <utility>

namespace ZRILibrary {

void ScrollSupport::SetScrollOffset(int x, int y, BOOL redraw)
{
    const POINT before = GetScrollOffset();
    m_axes[SB_HORZ].position = std::clamp(x, 0, m_axes[SB_HORZ].last());
    m_axes[SB_VERT].position = std::clamp(y, 0, m_axes[SB_VERT].last());
    const int dx = before.x - m_axes[SB_HORZ].position;
    const int dy = before.y - m_axes[SB_VERT].position;
    if (!dx && !dy)
        return;
    // The pixels move first: a bar may cause the window to be painted, and that uses the new position.
    ScrollWindowEx(dx, dy, nullptr, nullptr, nullptr, nullptr,
                   SW_SCROLLCHILDREN | (redraw ? SW_INVALIDATE | SW_ERASE : 0));
    Publish(redraw);
    on_scrolled();
}

void ScrollSupport::NoteScrollOffset(int bar, int offset)
{
    if (std::exchange(m_axes[bar].position, offset) == offset)
        return;
    Publish(FALSE);
    on_scrolled();
}

void ScrollSupport::SetScrollSizes(SIZE total, SIZE client)
{
    m_axes[SB_HORZ].total = std::max(total.cx, 0);
    m_axes[SB_VERT].total = std::max(total.cy, 0);
    m_axes[SB_HORZ].page = std::max(client.cx, 0);
    m_axes[SB_VERT].page = std::max(client.cy, 0);
    const POINT offset = GetScrollOffset();
    if (offset.x > m_axes[SB_HORZ].last() || offset.y > m_axes[SB_VERT].last())
        SetScrollOffset(offset.x, offset.y);
    else
        Publish(TRUE);
}

void ScrollSupport::SetLineSize(int width, int height)
{
    m_axes[SB_HORZ].line = width;
    m_axes[SB_VERT].line = height;
}

void ScrollSupport::Publish(BOOL redraw)
{
    for (const int bar : {SB_HORZ, SB_VERT}) {
        const ScrollAxis& axis = m_axes[bar];
        const SCROLLINFO info{.cbSize = sizeof(SCROLLINFO),
                              .fMask = SIF_RANGE | SIF_PAGE | SIF_POS,
                              .nMin = 0,
                              .nMax = axis.total - 1,
                              .nPage = UINT(axis.page),
                              .nPos = axis.position,
                              .nTrackPos = 0};
        SetScrollInfo(bar, &info, redraw);
    }
}

void ScrollSupport::SetAxisOffset(int bar, int offset)
{
    const POINT now = GetScrollOffset();
    SetScrollOffset(bar == SB_HORZ ? offset : now.x, bar == SB_VERT ? offset : now.y);
}

void ScrollSupport::Scroll(int bar, int code)
{
    const ScrollAxis& axis = m_axes[bar];
    switch (code) {
    case SB_LINEUP:
        return SetAxisOffset(bar, axis.position - axis.line);
    case SB_LINEDOWN:
        return SetAxisOffset(bar, axis.position + axis.line);
    case SB_PAGEUP:
        return SetAxisOffset(bar, axis.position - axis.page);
    case SB_PAGEDOWN:
        return SetAxisOffset(bar, axis.position + axis.page);
    case SB_TOP:
        return SetAxisOffset(bar, 0);
    case SB_BOTTOM:
        return SetAxisOffset(bar, axis.last());
    default:
        return;
    }
}

// Returns FALSE when there is nothing to scroll in this direction.
BOOL ScrollSupport::TurnWheel(int bar, int delta)
{
    const ScrollAxis& axis = m_axes[bar];
    if (!axis.last())
        return FALSE;
    constexpr int linesPerNotch = 3;
    m_wheel[bar] += delta * linesPerNotch;
    const int lines = m_wheel[bar] / WHEEL_DELTA;
    m_wheel[bar] %= WHEEL_DELTA;
    SetAxisOffset(bar, axis.position + lines * axis.line);
    return TRUE;
}

BOOL ScrollSupport::ProcessScrollMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result)
{
    const int bar = message == WM_HSCROLL || message == WM_MOUSEHWHEEL ? SB_HORZ : SB_VERT;
    result = 0;
    switch (message) {
    case WM_HSCROLL:
    case WM_VSCROLL: {
        if (lParam) // from a bar that is a window of its own
            return FALSE;
        const int code = LOWORD(wParam);
        if (code == SB_THUMBTRACK || code == SB_THUMBPOSITION)
            SetAxisOffset(bar, HIWORD(wParam));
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

} // namespace ZRILibrary
