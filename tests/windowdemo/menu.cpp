#include "menu.h"

#include "look.h"
#include "platform/windowpainting.h"

constexpr int RowHeight = 32;
constexpr int Width = 150;

void Menu::Open(HWND owner, POINT corner)
{
    m_pointed = -1;
    const HWND window = Create({L"DemoMenu", PopupStyle}, owner);
    SetWindowPos(window, HWND_TOP, corner.x, corner.y, Width, int(m_choices.size()) * RowHeight + 2,
                 SWP_NOACTIVATE | SWP_SHOWWINDOW);
    SetFocus(window);
    m_loop.AddMessageFilter(this);
    Report(L"menu open");
}

void Menu::OnFinalMessage(HWND)
{
    m_loop.RemoveMessageFilter(this);
}

BOOL Menu::PreTranslateMessage(MSG* message)
{
    const bool press = message->message == WM_LBUTTONDOWN || message->message == WM_RBUTTONDOWN;
    if (press && message->hwnd != GetWindowHandle()) {
        Close(L"menu closed by a click outside");
        return TRUE;
    }
    if (message->message == WM_KEYDOWN && message->wParam == VK_ESCAPE) {
        Close(L"menu closed by Escape");
        return TRUE;
    }
    return FALSE;
}

BOOL Menu::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result, DWORD)
{
    MessageMap handlers(*this, message, result);
    handlers.Chain([&] {
        return PaintBuffered(window, message, wParam, result, [this](HDC context, const RECT&) { Paint(context); });
    });
    handlers.On(WM_MOUSEMOVE, [&] { Point((GET_Y_LPARAM(lParam) - 1) / RowHeight); });
    handlers.On(WM_LBUTTONUP, [this] { Choose(); });
    handlers.On(WM_KEYDOWN, [&] {
        if (wParam == VK_DOWN)
            Point(m_pointed + 1);
        else if (wParam == VK_UP)
            Point(m_pointed - 1);
        else if (wParam == VK_RETURN)
            Choose();
    });
    return handlers.Handled();
}

void Menu::Point(int row)
{
    if (row < 0 || row >= int(m_choices.size()) || row == m_pointed)
        return;
    m_pointed = row;
    InvalidateRect(GetWindowHandle(), nullptr, FALSE);
}

void Menu::Choose()
{
    if (m_pointed >= 0)
        Close(L"chosen " + m_choices[size_t(m_pointed)]);
}

void Menu::Close(const std::wstring& reason)
{
    DestroyWindow(GetWindowHandle());
    Report(reason);
}

void Menu::Paint(HDC context) const
{
    RECT row{};
    GetClientRect(GetWindowHandle(), &row);
    Fill(context, row, Paper);
    Frame(context, row, Accent);
    InflateRect(&row, -1, -1);
    for (int index = 0; index < int(m_choices.size()); ++index) {
        row.bottom = row.top + RowHeight;
        if (index == m_pointed)
            Fill(context, row, RGB(182, 223, 252));
        RECT text = row;
        text.left += 20;
        Write(context, m_choices[size_t(index)], text, FontOf(10, FW_SEMIBOLD), Accent, DT_SINGLELINE | DT_VCENTER);
        row.top = row.bottom;
    }
}
