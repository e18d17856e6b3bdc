#pragma once
// Window painting without flicker. A window draws on pixels of its own, which reach the screen only after EndPaint, so
// no further buffer is needed.

#include "platform/gdi.h"
#include "platform/window.h"

// Limits a child window to a part of its area, in window coordinates. The rest is painted but not shown, and the mouse
// passes through it. Null removes the limit.
void SetVisiblePart(HWND child, const RECT* part);

// The scope of one WM_PAINT: the constructor provides a context, and the destructor shows the result.
class WindowPainting {
public:
    explicit WindowPainting(HWND window) : m_window(window) { BeginPaint(window, &m_paint); }
    ~WindowPainting() { EndPaint(m_window, &m_paint); }
    WindowPainting(const WindowPainting&) = delete;
    WindowPainting& operator=(const WindowPainting&) = delete;

    HDC Context() const { return m_paint.hdc; }
    const RECT& Area() const { return m_paint.rcPaint; }

private:
    HWND m_window;
    PAINTSTRUCT m_paint{};
};

// Handles all messages that ask a window to paint, on the screen or into another context, by calling paint(HDC context,
// const RECT& area). `paint` must cover the whole area; the background is not erased first.
template <typename Paint>
BOOL PaintBuffered(HWND window, UINT message, WPARAM wParam, LRESULT& result, const Paint& paint)
{
    if (message == WM_ERASEBKGND) {
        result = 1;
        return TRUE;
    }
    if (message != WM_PAINT && message != WM_PRINTCLIENT)
        return FALSE;
    result = 0;
    if (wParam) {
        RECT client{};
        GetClientRect(window, &client);
        paint(reinterpret_cast<HDC>(wParam), client);
    } else {
        const WindowPainting painting(window);
        paint(painting.Context(), painting.Area());
    }
    return TRUE;
}
