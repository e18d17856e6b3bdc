#pragma once
// Takes a picture of a window's client area with its child windows. The windows print themselves (WM_PRINT), so the
// screen is not read, and covered windows come out whole. For the UI thread.
//
//     CImage picture = capture_window_to_cimage(root, [&](HWND window) { return window != dialog; });

#include "common/zri/graphics/image_holder.h"

#include <functional>

namespace ZRILibrary {

// Returns true for a window that belongs in the picture. It is asked for the captured window and for each descendant.
using WindowFilter = std::function<bool(HWND)>;

// The caller owns the bitmap; what no window paints is white. Logs a failure and returns null.
HBITMAP CaptureWindowToHBITMAP(HWND window, const WindowFilter& filter);

// Lets `window` print itself at its place in the client area of `captured`.
void print_window_into(HWND window, HWND captured, HDC dc, LPARAM printFlags);

// Takes ownership of the bitmap. Returns an empty image, and logs it, when the handle is no bitmap.
UI_Utils::GdiplusImage hbitmap_to_gdiplus_image(HBITMAP bitmap);

// Both are empty when the capture fails. The CImage is stretched to `targetSize` when both sizes are given and differ.
UI_Utils::GdiplusImage capture_window_to_image(HWND window, const WindowFilter& filter);
CImage capture_window_to_cimage(HWND window, const WindowFilter& filter, SIZE windowSize = {}, SIZE targetSize = {});

} // namespace ZRILibrary
