#pragma once
// Painting a window through a buffer, so that nothing half painted is ever seen.

#include "platform/gdi.h"
#include "platform/window.h"

// Stands for one WM_PAINT: begins with a context for what is to be painted, ends with it on the screen.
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

// Answers all that asks a window to paint itself: calls paint(HDC context, const RECT& area) for the screen and for
// those who want a picture of the window. `paint` covers the whole area; nothing is erased before.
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
