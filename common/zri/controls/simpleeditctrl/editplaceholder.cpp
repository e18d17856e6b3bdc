#include "common/zri/controls/simpleeditctrl/editplaceholder.h"

#include "platform/messages.h"
#include "platform/window.h"

#include <algorithm>
#include <utility>

namespace ZRILibrary {

namespace {

constexpr LONG left_gap = 4; // where the edit's own text starts

} // namespace

void EditPlaceholder::set_text(HWND edit, const std::wstring& text)
{
    m_text = text;
    if (!edit || text.empty()) {
        if (const HWND window = std::exchange(m_window, nullptr))
            DestroyWindow(window);
        return;
    }
    if (!IsChild(edit, m_window))
        m_window = CreateWindowExW(0, L"STATIC", L"", WS_CHILD, 0, 0, 0, 0, edit, nullptr, nullptr, nullptr);
    send_font();
    SetWindowTextW(m_window, text.c_str());
    fit_into(edit);
}

void EditPlaceholder::set_font_like(HFONT font)
{
    LOGFONTW description{};
    if (!GetObjectW(font, sizeof description, &description))
        return;
    description.lfWeight = FW_LIGHT;
    description.lfItalic = true;
    m_font.reset(CreateFontIndirectW(&description));
    send_font();
}

void EditPlaceholder::send_font() const
{
    if (m_window)
        SendMessageW(m_window, WM_SETFONT, reinterpret_cast<WPARAM>(m_font.get()), TRUE);
}

void EditPlaceholder::fit_into(HWND edit) const
{
    if (RECT client{}; m_window && GetClientRect(edit, &client))
        MoveWindow(m_window, left_gap, 0, std::max(client.right - left_gap, 0), client.bottom, TRUE);
}

void EditPlaceholder::show(bool visible) const
{
    if (m_window)
        ShowWindow(m_window, visible ? SW_SHOW : SW_HIDE);
}

HBRUSH EditPlaceholder::set_colors(HDC deviceContext)
{
    SetTextColor(deviceContext, RGB(128, 128, 128));
    SetBkColor(deviceContext, RGB(255, 255, 255));
    return GetStockObject(WHITE_BRUSH);
}

} // namespace ZRILibrary
