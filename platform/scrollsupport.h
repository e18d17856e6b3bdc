#pragma once
// Scrolling for a control whose content is larger than what it shows.
//
// The control derives from ScrollSupport, tells the sizes, hands it the messages that it does not want itself, and
// draws its content moved by minus the offset. Its bars may be anything: they are reached through the control's own
// SetScrollInfo and GetScrollInfo only.

#include "platform/window.h"

#include <algorithm>

class ScrollSupport {
public:
    virtual ~ScrollSupport() = default;

    POINT GetScrollOffset() const { return {m_axes[SB_HORZ].offset, m_axes[SB_VERT].offset}; }
    SIZE GetTotalSize() const { return {m_axes[SB_HORZ].total, m_axes[SB_VERT].total}; }
    SIZE GetClientSize() const { return {m_axes[SB_HORZ].client, m_axes[SB_VERT].client}; }
    // Lines and pages are never larger than the whole.
    SIZE GetLineSize() const { return {m_axes[SB_HORZ].Line(), m_axes[SB_VERT].Line()}; }
    SIZE GetPageSize() const { return {m_axes[SB_HORZ].Page(), m_axes[SB_VERT].Page()}; }

    // Held between 0 and what lies beyond the client area. Tells both bars, moves the child windows and has the
    // content painted again. A bar may answer by calling this again.
    void SetScrollOffset(int x, int y, BOOL redraw = TRUE);
    // Both refresh the bars and bring back an offset that has come to lie too far.
    void SetTotalSize(int width, int height, BOOL redraw = TRUE);
    void SetClientSize(int width, int height);
    void SetLineSize(int width, int height);
    void SetPageSize(int width, int height);

    void Scroll(int bar, int code); // SB_LINEUP and its like

    // WM_SIZE, WM_HSCROLL, WM_VSCROLL and the wheel, which moves three lines a notch.
    BOOL ProcessScrollMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result);

protected:
    // For a control that has scrolled its content itself: bars, child windows and content stay as they are.
    void NoteScrollOffset(int bar, int offset) { m_axes[bar].offset = offset; }

    // The control's own.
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
        int page = 0;  // 0: what is visible
        int wheel = 0; // what the wheel has turned towards the next line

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
