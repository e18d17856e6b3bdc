#pragma once
// The types shared by windows, messages and drawing. Handles are opaque. A window handle is a key into a table, so a
// stale handle is detected safely.

#include "platform/types.h"

using WPARAM = uintptr_t; // both are wide enough for a pointer
using LPARAM = intptr_t;
using LRESULT = intptr_t;
using COLORREF = uint32_t; // 0x00BBGGRR

using HWND = struct WindowHandle*;
using HDC = struct DeviceContext*;
using HCURSOR = struct CursorObject*;
using HMENU = struct MenuHandle*; // used only for the id of a child window

// Pens, brushes, fonts, bitmaps and regions: SelectObject and DeleteObject take any of them.
struct GdiObject;
using HGDIOBJ = GdiObject*;
using HPEN = GdiObject*;
using HBRUSH = GdiObject*;
using HFONT = GdiObject*;
using HBITMAP = GdiObject*;
using HRGN = GdiObject*;

struct POINT {
    LONG x;
    LONG y;
};

struct SIZE {
    LONG cx;
    LONG cy;
};

// The right and bottom edges are exclusive.
struct RECT {
    LONG left;
    LONG top;
    LONG right;
    LONG bottom;
};

struct MSG {
    HWND hwnd;
    UINT message;
    WPARAM wParam;
    LPARAM lParam;
    DWORD time;
    POINT pt;
};

using WNDPROC = LRESULT (*)(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
using TIMERPROC = void (*)(HWND window, UINT message, UINT_PTR id, DWORD time);

constexpr LPARAM MAKELPARAM(uintptr_t low, uintptr_t high)
{
    return LPARAM(uint32_t(uint16_t(low)) | uint32_t(uint16_t(high)) << 16);
}

constexpr WPARAM MAKEWPARAM(uintptr_t low, uintptr_t high)
{
    return WPARAM(uint32_t(uint16_t(low)) | uint32_t(uint16_t(high)) << 16);
}

// Mouse positions are signed: a captured mouse may be left of or above the window.
constexpr int GET_X_LPARAM(LPARAM value)
{
    return int16_t(LOWORD(uintptr_t(value)));
}

constexpr int GET_Y_LPARAM(LPARAM value)
{
    return int16_t(HIWORD(uintptr_t(value)));
}

constexpr COLORREF RGB(unsigned red, unsigned green, unsigned blue)
{
    return COLORREF((red & 0xFF) | (green & 0xFF) << 8 | (blue & 0xFF) << 16);
}
