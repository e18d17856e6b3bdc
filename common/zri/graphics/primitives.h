#pragma once
// Fills, frames, ellipses, text and shadows on a device context, which stays the caller's and keeps its selected
// objects. painting/item_drawing.h draws the same from an item's properties.

#include "common/zri/graphics/gdi_scopes.h"
#include "platform/gdiplus.h"

#include <string>

namespace ZRILibrary {

constexpr BYTE OpaqueAlpha = 255;
// These stand in for CLR_INVALID, which means "no colour".
constexpr COLORREF DefaultFillColor = RGB(182, 223, 252);
constexpr COLORREF DefaultFrameColor = RGB(185, 215, 252);

Gdiplus::RectF to_rectf(const RECT& rect);

// ---- Fills

void gradient_fill_rect(HDC dc, const RECT& rect, bool vertical, COLORREF from, COLORREF to);
void fill_rect_solid_alpha(HDC dc, const RECT& rect, COLORREF color, BYTE alpha = OpaqueAlpha);
// A translucent vertical gradient inside a pale double frame. An opaque fill, or one of equal colours, is plain `from`.
void fill_rect_gradient_alpha(HDC dc, const RECT& rect, COLORREF from, COLORREF to, BYTE alpha);
// The same fill, drawn for `source` and stretched to `destination`.
void fill_rect_alpha(HDC dc, const RECT& source, const RECT& destination, COLORREF from, COLORREF to, BYTE alpha);
// Anti-aliased. Without a colour it is white.
void fill_ellipse(HDC dc, const RECT& rect, COLORREF color, BYTE alpha = OpaqueAlpha);

// ---- Frames

// A frame that is wider than the rectangle is high or wide is drawn 1 pixel wide.
int fitting_frame_width(const RECT& rect, int width);
// An opaque frame is centred on the rectangle's outermost pixels; a translucent one lies inside the rectangle.
void draw_rect_frame(HDC dc, const RECT& rect, COLORREF color, int width, BYTE alpha = OpaqueAlpha);
// Anti-aliased, and cut at the rectangle.
void draw_ellipse_frame(HDC dc, const RECT& rect, COLORREF color, int width, BYTE alpha = OpaqueAlpha);
// A fill with two nested outlines. Leaves `rect` deflated by the width.
void draw_double_frame(HDC dc, RECT& rect, COLORREF outer, COLORREF inner, COLORREF fill, int width);

// ---- Text

// `options` are DT_* flags. Leaves the context's background mode transparent.
void draw_text(HDC dc, const RECT& rect, const std::wstring& text, HFONT font, COLORREF color, UINT options);

// ---- Shadows

// Replaces the path by a rectangle with round corners.
void add_round_rect_path(Gdiplus::GraphicsPath& path, const RECT& rect, int radius);
// A soft shadow under the rectangle that reaches 12 pixels beyond it.
void draw_shadow(Gdiplus::Graphics& graphics, const RECT& rect);

} // namespace ZRILibrary
