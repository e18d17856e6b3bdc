#pragma once
// The scroll position of a control whose content is larger than its view.
//
// ScrollSupport owns the position, together with the sizes that limit it. The scroll bars ask it for what they draw,
// and only request changes. Whatever else has a scroll position (the record of a window, the item list) is told of each
// change and never asked.

#include "platform/window.h"

#include <algorithm>

namespace ZRILibrary {

// One direction, in pixels. A text box counts its lines and columns instead.
struct ScrollAxis {
    int position = 0;
    int total = 0; // the size of the content
    int page = 0;  // the size of the view
    int line = 10; // the step of a scroll bar's arrow

    int last() const { return int(std::clamp<int64_t>(int64_t(total) - page, 0, INT32_MAX)); } // the largest position
};

class ScrollSupport {
public:
    virtual ~ScrollSupport() = default;

    // What the scroll bar shows; `bar` is SB_HORZ or SB_VERT.
    virtual ScrollAxis GetScrollAxis(int bar) const { return m_axes[bar]; }
    POINT GetScrollOffset() const { return {m_axes[SB_HORZ].position, m_axes[SB_VERT].position}; }
    SIZE GetTotalSize() const { return {m_axes[SB_HORZ].total, m_axes[SB_VERT].total}; }
    SIZE GetClientSize() const { return {m_axes[SB_HORZ].page, m_axes[SB_VERT].page}; }

    // Both keep the position between 0 and its limit. When it changes, the content moves and the popup may close, which
    // runs slots.
    void SetScrollOffset(int x, int y, BOOL redraw = TRUE);
    void SetScrollSizes(SIZE total, SIZE client);
    void SetLineSize(int width, int height);

    void Scroll(int bar, int code); // code: SB_LINEUP etc.

    // Handles WM_HSCROLL, WM_VSCROLL and the wheel (three lines per notch).
    BOOL ProcessScrollMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result);

protected:
    // For a control that has scrolled its content itself: like SetScrollOffset, but nothing is moved.
    void NoteScrollOffset(int bar, int offset);

    // Moves the content by a distance. The position is the new one already.
    virtual int ScrollWindowEx(int dx, int dy, const RECT* scroll, const RECT* clip, HRGN update, RECT* updateRect,
                               UINT flags) = 0;
    // Called after each change of a position or size, with all values of the bar.
    virtual int SetScrollInfo(int bar, const SCROLLINFO* info, BOOL redraw) = 0;
    // Called last after each change of the position.
    virtual void on_scrolled() {}

private:
    void Publish(BOOL redraw);
    void SetAxisOffset(int bar, int offset);
    BOOL TurnWheel(int bar, int delta);

    ScrollAxis m_axes[2]; // SB_HORZ, SB_VERT
    int m_wheel[2] = {};  // the wheel's delta, accumulated towards the next line
};

} // namespace ZRILibrary
