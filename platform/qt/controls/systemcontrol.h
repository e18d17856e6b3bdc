#pragma once
// What the system's controls have in common.
//
// The object behind a control is made with the first message that reaches its procedure, not with WM_CREATE: classes
// built on a control may keep that to themselves. It lives until WM_NCDESTROY, and for as long as one of its handlers
// runs.

#include "platform/controls.h"
#include "platform/qt/drawingcontext.h"

#include <memory>

namespace QtLayer {

class SystemControl {
public:
    explicit SystemControl(HWND window) : m_window(window) {}
    virtual ~SystemControl() = default;
    SystemControl(const SystemControl&) = delete;
    SystemControl& operator=(const SystemControl&) = delete;

    // The base answers painting and the font, and hands everything else to DefWindowProcW.
    virtual LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam);

protected:
    virtual void Paint(HDC context) = 0;
    virtual void FontChanged() {}

    HWND Window() const { return m_window; }
    DWORD Style() const { return DWORD(GetWindowLongW(m_window, GWL_STYLE)); }
    QRect ClientArea() const;
    std::wstring FirstText() const; // what the window was created with
    const std::shared_ptr<const FontObject>& Font() const { return m_font; }
    void Repaint() { InvalidateRect(m_window, nullptr, FALSE); }

    // Fills the control as its parent wants it (`message` is one of WM_CTLCOLOR...) and answers the text colour.
    QColor PaintBackground(HDC context, UINT message);

    // Both return after the parent has dealt with it; the control may be gone then (IsWindow).
    void SendCommand(UINT code);
    LRESULT SendNotification(NMHDR& header, int code);

private:
    HWND m_window;
    HFONT m_fontHandle = nullptr;
    std::shared_ptr<const FontObject> m_font = FindObjectOf<FontObject>(GetStockObject(DEFAULT_GUI_FONT));
};

namespace SystemControls {

using Factory = std::shared_ptr<SystemControl> (*)(HWND window);

// The object behind a window of these classes (or one built on them); null before its first message.
std::shared_ptr<SystemControl> Find(HWND window);

// Passes the message on to the window's object, which is made when there is none yet.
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
