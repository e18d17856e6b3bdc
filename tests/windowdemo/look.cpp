#include "look.h"

#include "platform/text.h"

#include <cstdio>
#include <map>

namespace {

std::function<void(const std::wstring& event)> listener;

} // namespace

HFONT FontOf(int points, int weight)
{
    static std::map<std::pair<int, int>, HFONT> fonts;
    HFONT& font = fonts[{points, weight}];
    if (!font) {
        LOGFONTW description{};
        description.lfHeight = -MulDiv(points, 96, 72);
        description.lfWeight = weight;
        std::wstring(L"Segoe UI").copy(description.lfFaceName, LF_FACESIZE - 1);
        font = CreateFontIndirectW(&description);
    }
    return font;
}

void Fill(HDC context, const RECT& area, COLORREF color)
{
    const HBRUSH brush = CreateSolidBrush(color);
    FillRect(context, &area, brush);
    DeleteObject(brush);
}

void Frame(HDC context, const RECT& area, COLORREF color)
{
    const int saved = SaveDC(context);
    const HPEN pen = CreatePen(PS_SOLID, 1, color);
    SelectObject(context, pen);
    SelectObject(context, GetStockObject(NULL_BRUSH));
    Rectangle(context, area.left, area.top, area.right, area.bottom);
    RestoreDC(context, saved);
    DeleteObject(pen);
}

void Write(HDC context, const std::wstring& text, RECT area, HFONT font, COLORREF color, UINT format)
{
    const int saved = SaveDC(context);
    SelectObject(context, font);
    SetTextColor(context, color);
    SetBkMode(context, TRANSPARENT);
    DrawTextExW(context, text.c_str(), -1, &area, format | DT_NOPREFIX);
    RestoreDC(context, saved);
}

void Report(const std::wstring& event)
{
    if (listener)
        return listener(event);
    std::puts(Utf8FromWide(event).c_str());
    std::fflush(stdout);
}

void SetListener(std::function<void(const std::wstring& event)> newListener)
{
    listener = std::move(newListener);
}
