#include "scrolllist.h"

#include "look.h"
#include "platform/windowpainting.h"

#include <algorithm>

constexpr int RowCount = 20;
constexpr int RowHeight = 24;
constexpr int RowWidth = 376;
constexpr int BarWidth = 6;

class ScrollList::Row : public CWindowImpl {
public:
    explicit Row(int number) : m_number(number) {}

    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM, LRESULT& result, DWORD) override
    {
        return PaintBuffered(window, message, wParam, result, [&](HDC context, const RECT&) {
            RECT area{};
            GetClientRect(window, &area);
            Fill(context, area, m_number % 2 ? RGB(240, 246, 251) : Paper);
            area.left += 8;
            Write(context, L"Row " + std::to_wstring(m_number) + L", a window of its own", area, FontOf(9), Ink,
                  DT_SINGLELINE | DT_VCENTER | DT_END_ELLIPSIS);
        });
    }

private:
    const int m_number;
};

ScrollList::ScrollList() = default;
ScrollList::~ScrollList() = default;

BOOL ScrollList::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM, LRESULT& result, DWORD)
{
    MessageMap handlers(*this, message, result);
    handlers.On(WM_CREATE, [&] { MakeRows(window); });
    handlers.On(WM_MOUSEWHEEL, [&] { Scroll(-3 * int16_t(HIWORD(wParam)) / WHEEL_DELTA); });
    handlers.On(WM_DROPFILES, [&] { TakeFiles(reinterpret_cast<HDROP>(wParam)); });
    return handlers.Handled() ||
           PaintBuffered(window, message, wParam, result, [this](HDC context, const RECT&) { Paint(context); });
}

void ScrollList::TakeFiles(HDROP drop)
{
    wchar_t path[MAX_PATH];
    for (UINT index = 0; DragQueryFileW(drop, index, path, MAX_PATH); ++index)
        Report(L"dropped " + std::wstring(path));
    DragFinish(drop);
}

void ScrollList::MakeRows(HWND window)
{
    for (int number = 0; number < RowCount; ++number) {
        m_rows.push_back(std::make_unique<Row>(number));
        const HWND row = m_rows.back()->Create({L"DemoRow", ChildStyle}, window, WS_VISIBLE);
        MoveWindow(row, 0, number * RowHeight, RowWidth, RowHeight, FALSE);
    }
}

void ScrollList::Paint(HDC context)
{
    RECT client{};
    GetClientRect(GetWindowHandle(), &client);
    Fill(context, client, Paper);
    const int height = client.bottom - 4;
    constexpr int total = RowCount * RowHeight;
    const int top = 2 + MulDiv(height, m_top, total);
    Fill(context, {client.right - 2 - BarWidth, top, client.right - 2, top + MulDiv(height, client.bottom, total)},
         Accent);
}

void ScrollList::Scroll(int lines)
{
    const HWND window = GetWindowHandle();
    RECT client{};
    GetClientRect(window, &client);
    const int top = std::clamp(m_top + lines * RowHeight, 0, RowCount * RowHeight - client.bottom);
    ::ScrollWindowEx(window, 0, m_top - top, nullptr, nullptr, nullptr, nullptr, SW_SCROLLCHILDREN | SW_ERASE);
    m_top = top;
    Report(L"scrolled to " + std::to_wstring(m_top));
    InvalidateRect(window, nullptr, FALSE); // the thumb does not move with the pixels
}
