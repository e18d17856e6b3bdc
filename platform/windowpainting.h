#pragma once
// Double-buffered window painting, which avoids flicker.

#include "platform/gdi.h"
#include "platform/window.h"

// The scope of one WM_PAINT: the constructor provides a context, and the destructor copies the result to the screen.
class WindowPainting {
public:
    explicit WindowPainting(HWND window) : m_window(window), m_target(BeginPaint(window, &m_paint))
    {
        const BP_PAINTPARAMS parameters{.cbSize = sizeof(BP_PAINTPARAMS), .dwFlags = 0};
        m_buffer = BeginBufferedPaint(m_target, &m_paint.rcPaint, BPBF_COMPATIBLEBITMAP, &parameters, &m_context);
        if (!m_buffer)
            m_context = m_target;
    }
    ~WindowPainting()
    {
        if (m_buffer)
            EndBufferedPaint(m_buffer, TRUE);
        EndPaint(m_window, &m_paint);
    }
    WindowPainting(const WindowPainting&) = delete;
    WindowPainting& operator=(const WindowPainting&) = delete;

    HDC Context() const { return m_context; }
    const RECT& Area() const { return m_paint.rcPaint; }

private:
    HWND m_window;
    PAINTSTRUCT m_paint{};
    HDC m_target;
    HDC m_context = nullptr;
    HPAINTBUFFER m_buffer = nullptr;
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
