#pragma once
// Colours and fonts of the demonstration, and the lines by which it tells what has happened.

#include "platform/gdi.h"

#include <functional>
#include <string>

constexpr COLORREF Accent = RGB(13, 113, 185);
constexpr COLORREF Ink = RGB(51, 51, 51);
constexpr COLORREF Line = RGB(200, 200, 200);
constexpr COLORREF Paper = RGB(255, 255, 255);

HFONT FontOf(int points, int weight = FW_NORMAL); // made once and kept

void Fill(HDC context, const RECT& area, COLORREF color);
void Frame(HDC context, const RECT& area, COLORREF color); // one pixel inside the edges
void Write(HDC context, const std::wstring& text, RECT area, HFONT font, COLORREF color, UINT format);

// Tells what has happened: one line on standard output, or a call of the listener.
void Tell(const std::wstring& event);
void SetListener(std::function<void(const std::wstring& event)> listener);
