#pragma once
// Scrolling for a control whose content is larger than its client area.
//
// The control derives from ScrollSupport, sets the sizes, forwards the messages that it does not handle, and draws its
// content shifted by minus the offset. The scroll bars can be of any kind: ScrollSupport accesses them only through the
// control's SetScrollInfo and GetScrollInfo.

#include "platform/window.h"

#include <algorithm>

class ScrollSupport {
public:
    virtual ~ScrollSupport() = default;

    POINT GetScrollOffset() const { return {m_axes[SB_HORZ].offset, m_axes[SB_VERT].offset}; }
    SIZE GetTotalSize() const { return {m_axes[SB_HORZ].total, m_axes[SB_VERT].total}; }
    SIZE GetClientSize() const { return {m_axes[SB_HORZ].client, m_axes[SB_VERT].client}; }
    // Line and page sizes never exceed the total size.
    SIZE GetLineSize() const { return {m_axes[SB_HORZ].Line(), m_axes[SB_VERT].Line()}; }
    SIZE GetPageSize() const { return {m_axes[SB_HORZ].Page(), m_axes[SB_VERT].Page()}; }

    // Clamps the offset to the scrollable range, updates both bars, moves the child windows and invalidates the
    // content. A scroll bar may call this function re-entrantly.
    void SetScrollOffset(int x, int y, BOOL redraw = TRUE);
    // Both update the bars and clamp the offset to the new range.
    void SetTotalSize(int width, int height, BOOL redraw = TRUE);
    void SetClientSize(int width, int height);
    void SetLineSize(int width, int height);
    void SetPageSize(int width, int height);

    void Scroll(int bar, int code); // code: SB_LINEUP etc.

    // Handles WM_SIZE, WM_HSCROLL, WM_VSCROLL and the wheel (three lines per notch).
    BOOL ProcessScrollMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result);

protected:
    // Only records the offset, for a control that has scrolled its content itself. Nothing is moved or repainted.
    void NoteScrollOffset(int bar, int offset) { m_axes[bar].offset = offset; }

    // Implemented by the control.
    virtual int SetScrollInfo(int bar, const SCROLLINFO* info, BOOL redraw) = 0;
    virtual BOOL GetScrollInfo(int bar, SCROLLINFO* info) = 0;
    virtual int ScrollWindowEx(int dx, int dy, const RECT* scroll, const RECT* clip, HRGN update, RECT* updateRect,
                               UINT flags) = 0;

private:
    struct Axis {
        int offset = 0;
        int total = 0;
        int client = 0;
        int line = 10;
        int page = 0;  // 0: the visible size
        int wheel = 0; // wheel delta accumulated towards the next line

        int Line() const { return std::min(line, total); }
        int Page() const { return std::min(page ? page : client, total); }
        int Last() const { return std::max(total - client, 0); }
    };

    void SetAxisOffset(int bar, int offset, BOOL redraw = TRUE);
    void RefreshBars(BOOL redraw);
    BOOL TurnWheel(int bar, int delta);
    int TrackedPosition(int bar, int position);

    Axis m_axes[2]; // SB_HORZ, SB_VERT
};
