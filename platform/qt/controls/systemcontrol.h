#pragma once
// The base class of the built-in controls.
//
// A control's object is created on the first message that reaches its procedure, not on WM_CREATE, which a superclass
// may not forward. It lives until WM_NCDESTROY, and while any of its handlers is running.

#include "platform/controls.h"
#include "platform/qt/drawingcontext.h"

#include <memory>

namespace QtLayer {

// Returns the corner for a popup below `area`, or above it where the screen ends. All in screen coordinates.
QPoint PlaceBeside(const QRect& area, QSize size);
std::shared_ptr<const FontObject> BoldFont(const FontObject& font);
void DrawMark(QPainter& painter, const QPolygonF& points, const QColor& color); // a tick or an arrowhead

class SystemControl {
public:
    explicit SystemControl(HWND window) : m_window(window) {}
    virtual ~SystemControl() = default;
    SystemControl(const SystemControl&) = delete;
    SystemControl& operator=(const SystemControl&) = delete;

    // The base class handles painting and font messages, and passes all others to DefWindowProcW.
    virtual LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam);

protected:
    virtual void Paint(HDC context) = 0;
    virtual void FontChanged() {}

    HWND Window() const { return m_window; }
    DWORD Style() const { return DWORD(GetWindowLongW(m_window, GWL_STYLE)); }
    QRect ClientArea() const;
    std::wstring FirstText() const; // the text passed at creation
    const std::shared_ptr<const FontObject>& Font() const { return m_font; }
    void Repaint() { InvalidateRect(m_window, nullptr, FALSE); }

    // Fills the background with the parent's colour (`message` is one of WM_CTLCOLOR...) and returns the text colour.
    QColor PaintBackground(HDC context, UINT message);

    // Both are synchronous. The parent may destroy the control meanwhile, so check IsWindow afterwards.
    void SendCommand(UINT code);
    LRESULT SendNotification(NMHDR& header, int code);

private:
    HWND m_window;
    HFONT m_fontHandle = nullptr;
    std::shared_ptr<const FontObject> m_font = FindObjectOf<FontObject>(GetStockObject(DEFAULT_GUI_FONT));
};

namespace SystemControls {

using Factory = std::shared_ptr<SystemControl> (*)(HWND window);

// Returns the object of a window of these classes or their superclasses; null before its first message.
std::shared_ptr<SystemControl> Find(HWND window);

// Passes the message to the window's object, creating the object if needed.
LRESULT Dispatch(Factory factory, HWND window, UINT message, WPARAM wParam, LPARAM lParam);
bool Register(const wchar_t* name, WNDPROC procedure, UINT style, StandardCursor cursor);

template <typename Control>
LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam)
{
    const Factory factory = [](HWND handle) -> std::shared_ptr<SystemControl> {
        return std::make_shared<Control>(handle);
    };
    return Dispatch(factory, window, message, wParam, lParam);
}

// Used by a static object beside each control.
template <typename Control>
bool Register(const wchar_t* name, UINT style, StandardCursor cursor)
{
    return Register(name, &Procedure<Control>, style, cursor);
}

} // namespace SystemControls

} // namespace QtLayer
