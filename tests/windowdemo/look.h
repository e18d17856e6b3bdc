#pragma once
// Colours and fonts of the demonstration, and the lines by which it tells what has happened.

#include "platform/gdi.h"

#include <string>

constexpr COLORREF Accent = RGB(13, 113, 185);
constexpr COLORREF Ink = RGB(51, 51, 51);
constexpr COLORREF Line = RGB(200, 200, 200);
constexpr COLORREF Paper = RGB(255, 255, 255);

HFONT FontOf(int points, int weight = FW_NORMAL); // made once and kept

void Fill(HDC context, const RECT& area, COLORREF color);
void Frame(HDC context, const RECT& area, COLORREF color); // one pixel inside the edges
void Write(HDC context, const std::wstring& text, RECT area, HFONT font, COLORREF color, UINT format);

// One line on standard output; tests read them.
void Tell(const std::wstring& event);
