#include "button.h"

#include "look.h"
#include "platform/windowpainting.h"

#include <utility>

void Button::Show(HWND parent, const RECT& place)
{
    Create(Class, parent, 0, 0, m_text.c_str());
    SetWindowPos(GetWindowHandle(), nullptr, place.left, place.top, place.right - place.left, place.bottom - place.top,
                 SWP_NOZORDER | SWP_SHOWWINDOW);
}

BOOL Button::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result, DWORD)
{
    MessageMap handlers(*this, message, result);
    handlers.Chain([&] {
        return PaintBuffered(window, message, wParam, result, [this](HDC context, const RECT&) { Paint(context); });
    });
    handlers.On(WM_MOUSEMOVE, [this] { Hover(true); });
    handlers.On(WM_MOUSELEAVE, [this] { Hover(false); });
    handlers.On(WM_SETFOCUS, WM_KILLFOCUS, [window] { InvalidateRect(window, nullptr, FALSE); });
    handlers.If(message == WM_LBUTTONDOWN || message == WM_LBUTTONDBLCLK, [&] {
        m_pressed = true;
        SetFocus(window);
        SetCapture(window);
        InvalidateRect(window, nullptr, FALSE);
    });
    handlers.On(WM_LBUTTONUP, [&] { Release({GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)}); });
    handlers.If(message == WM_KEYDOWN && (wParam == VK_SPACE || wParam == VK_RETURN), [this] { m_click(); });
    return handlers.Handled();
}

void Button::Hover(bool inside)
{
    if (m_hovered == inside)
        return;
    m_hovered = inside;
    TRACKMOUSEEVENT track{
        .cbSize = sizeof(track), .dwFlags = TME_LEAVE, .hwndTrack = GetWindowHandle(), .dwHoverTime = 0};
    if (inside)
        TrackMouseEvent(&track);
    InvalidateRect(GetWindowHandle(), nullptr, FALSE);
}

void Button::Release(POINT point)
{
    const bool wasPressed = std::exchange(m_pressed, false);
    ReleaseCapture();
    InvalidateRect(GetWindowHandle(), nullptr, FALSE);
    RECT client{};
    GetClientRect(GetWindowHandle(), &client);
    if (wasPressed && PtInRect(&client, point))
        m_click(); // may destroy the button
}

void Button::Paint(HDC context)
{
    RECT client{};
    GetClientRect(GetWindowHandle(), &client);
    const bool dark = m_pressed || m_hovered;
    Fill(context, client, m_pressed ? RGB(8, 80, 133) : dark ? Accent : Paper);
    Frame(context, client, Accent);
    Write(context, m_text, client, FontOf(10, FW_SEMIBOLD), dark ? Paper : Accent,
          DT_SINGLELINE | DT_CENTER | DT_VCENTER);
    if (GetFocus() == GetWindowHandle()) {
        InflateRect(&client, -3, -3);
        Frame(context, client, dark ? Paper : Line);
    }
}
