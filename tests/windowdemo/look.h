#pragma once
// Colours and fonts of the demonstration, and its event reporting.

#include "platform/gdi.h"

#include <functional>
#include <string>

constexpr COLORREF Accent = RGB(13, 113, 185);
constexpr COLORREF Ink = RGB(51, 51, 51);
constexpr COLORREF Line = RGB(200, 200, 200);
constexpr COLORREF Paper = RGB(255, 255, 255);

HFONT FontOf(int points, int weight = FW_NORMAL); // created once and cached

void Fill(HDC context, const RECT& area, COLORREF color);
void Frame(HDC context, const RECT& area, COLORREF color); // one pixel inside the edges
void Write(HDC context, const std::wstring& text, RECT area, HFONT font, COLORREF color, UINT format);

// Reports an event: as one line on standard output, or by calling the listener.
void Report(const std::wstring& event);
void SetListener(std::function<void(const std::wstring& event)> listener);
