#include "common/zri/graphics/primitives.h"

#include "platform/window.h"

#include <algorithm>

namespace ZRILibrary {

namespace {

constexpr COLORREF White = RGB(255, 255, 255);
constexpr COLORREF GradientInnerFrameColor = RGB(243, 248, 255);

constexpr int ShadowReach = 12;
constexpr int ShadowCornerRadius = 15;
constexpr Gdiplus::PathGradientBrush::Stop ShadowStops[] = {
    {0.0F, {0, 255, 255, 255}},
    {0.15F, {25, 0, 0, 0}},
    {0.2F, {50, 0, 0, 0}},
    {1.0F, {150, 0, 0, 0}},
};

COLORREF color_or(COLORREF color, COLORREF fallback)
{
    return color == CLR_INVALID ? fallback : color;
}

TRIVERTEX make_vertex(LONG x, LONG y, COLORREF color)
{
    const auto channel = [color](int shift) { return WORD((color >> shift & 0xFF) << 8); };
    return {x, y, channel(0), channel(8), channel(16), 0};
}

void draw_outline(HDC dc, const RECT& rect, COLORREF color, int width)
{
    const GdiObjectPtr pen(CreatePen(PS_SOLID, width, color));
    const SelectedObject selectedPen(dc, pen.get());
    const SelectedObject hollow(dc, GetStockObject(NULL_BRUSH));
    Rectangle(dc, rect.left, rect.top, rect.right, rect.bottom);
}

void draw_framed_gradient(HDC dc, RECT rect, COLORREF from, COLORREF to)
{
    draw_double_frame(dc, rect, DefaultFrameColor, GradientInnerFrameColor, White, 1);
    InflateRect(&rect, -1, -1);
    gradient_fill_rect(dc, rect, true, from, to);
}

// Blends `part` of the gradient in `rect` onto the destination. The frames and the gradient overlap, so they are drawn
// off the screen and blended once.
void blend_framed_gradient(HDC dc, const RECT& destination, const RECT& rect, const RECT& part, COLORREF from,
                           COLORREF to, BYTE alpha)
{
    CImage picture;
    if (!picture.Create(part.right - part.left, part.bottom - part.top))
        return;
    SetViewportOrgEx(picture.GetDC(), -part.left, -part.top, nullptr);
    draw_framed_gradient(picture.GetDC(), rect, from, to);
    picture.AlphaBlend(dc, destination, {0, 0, picture.GetWidth(), picture.GetHeight()}, alpha);
}

// An ellipse runs through the middles of the rectangle's outermost pixels.
Gdiplus::RectF ellipse_bounds(const RECT& rect)
{
    return to_rectf({rect.left, rect.top, rect.right - 1, rect.bottom - 1});
}

Gdiplus::Graphics smooth_graphics(HDC dc)
{
    Gdiplus::Graphics graphics(dc);
    graphics.SetSmoothingMode(Gdiplus::SmoothingModeAntiAlias);
    return graphics;
}

} // namespace

Gdiplus::RectF to_rectf(const RECT& rect)
{
    return {float(rect.left), float(rect.top), float(rect.right - rect.left), float(rect.bottom - rect.top)};
}

void gradient_fill_rect(HDC dc, const RECT& rect, bool vertical, COLORREF from, COLORREF to)
{
    const TRIVERTEX corners[] = {make_vertex(rect.left, rect.top, from), make_vertex(rect.right, rect.bottom, to)};
    const GRADIENT_RECT mesh{0, 1};
    GradientFill(dc, corners, 2, &mesh, 1, vertical ? GRADIENT_FILL_RECT_V : GRADIENT_FILL_RECT_H);
}

void fill_rect_solid_alpha(HDC dc, const RECT& rect, COLORREF color, BYTE alpha)
{
    if (IsRectEmpty(&rect))
        return;
    if (alpha != OpaqueAlpha) {
        const Gdiplus::SolidBrush brush(Gdiplus::Color::FromCOLORREF(color, alpha));
        Gdiplus::Graphics(dc).FillRectangle(brush, to_rectf(rect));
        return;
    }
    // The background of an empty text is a fill that needs no brush.
    const COLORREF previous = SetBkColor(dc, color_or(color, DefaultFillColor));
    ExtTextOutW(dc, 0, 0, ETO_OPAQUE, &rect, nullptr, 0);
    SetBkColor(dc, previous);
}

void fill_rect_gradient_alpha(HDC dc, const RECT& rect, COLORREF from, COLORREF to, BYTE alpha)
{
    if (alpha == OpaqueAlpha || from == to) {
        fill_rect_solid_alpha(dc, rect, from, alpha);
        return;
    }
    RECT visible{};
    GetClipBox(dc, &visible);
    if (IntersectRect(&visible, &visible, &rect))
        blend_framed_gradient(dc, visible, rect, visible, from, to, alpha);
}

void fill_rect_alpha(HDC dc, const RECT& source, const RECT& destination, COLORREF from, COLORREF to, BYTE alpha)
{
    if (alpha == OpaqueAlpha || from == to)
        fill_rect_solid_alpha(dc, destination, from, alpha);
    else
        blend_framed_gradient(dc, destination, source, source, from, to, alpha);
}

void fill_ellipse(HDC dc, const RECT& rect, COLORREF color, BYTE alpha)
{
    if (IsRectEmpty(&rect))
        return;
    // A pen counts from the middles of pixels, a fill from their edges.
    Gdiplus::RectF bounds = ellipse_bounds(rect);
    bounds.X += 0.5F;
    bounds.Y += 0.5F;
    smooth_graphics(dc).FillEllipse(Gdiplus::SolidBrush(Gdiplus::Color::FromCOLORREF(color, alpha)), bounds);
}

int fitting_frame_width(const RECT& rect, int width)
{
    return std::min(rect.right - rect.left, rect.bottom - rect.top) < width ? 1 : width;
}

void draw_rect_frame(HDC dc, const RECT& rect, COLORREF color, int width, BYTE alpha)
{
    if (width <= 0 || IsRectEmpty(&rect))
        return;
    color = color_or(color, DefaultFrameColor);
    width = fitting_frame_width(rect, width);
    if (alpha == OpaqueAlpha) {
        draw_outline(dc, rect, color, width);
        return;
    }
    const auto [left, top, right, bottom] = rect;
    for (const RECT& side : {RECT{left, top, right, top + width}, RECT{left, bottom - width, right, bottom},
                             RECT{left, top, left + width, bottom}, RECT{right - width, top, right, bottom}})
        fill_rect_solid_alpha(dc, side, color, alpha);
}

void draw_ellipse_frame(HDC dc, const RECT& rect, COLORREF color, int width, BYTE alpha)
{
    if (IsRectEmpty(&rect))
        return;
    const Gdiplus::Pen pen{Gdiplus::Color::FromCOLORREF(color_or(color, DefaultFrameColor), alpha),
                           float(fitting_frame_width(rect, width))};
    const ClipScope clip(dc, rect);
    smooth_graphics(dc).DrawEllipse(pen, ellipse_bounds(rect));
}

void draw_double_frame(HDC dc, RECT& rect, COLORREF outer, COLORREF inner, COLORREF fill, int width)
{
    fill_rect_solid_alpha(dc, rect, fill);
    draw_outline(dc, rect, outer, width);
    InflateRect(&rect, -width, -width);
    draw_outline(dc, rect, inner, width);
}

void draw_text(HDC dc, const RECT& rect, const std::wstring& text, HFONT font, COLORREF color, UINT options)
{
    if (text.empty())
        return;
    const SelectedObject selectedFont(dc, font);
    const COLORREF previousColor = SetTextColor(dc, color);
    SetBkMode(dc, TRANSPARENT);
    RECT room = rect;
    DrawTextExW(dc, text.c_str(), -1, &room, options | DT_NOPREFIX);
    SetTextColor(dc, previousColor);
}

void add_round_rect_path(Gdiplus::GraphicsPath& path, const RECT& rect, int radius)
{
    const Gdiplus::RectF bounds = to_rectf(rect);
    const float diameter = std::min({2 * float(radius), bounds.Width, bounds.Height});
    const float right = bounds.X + bounds.Width - diameter - 1;
    const float bottom = bounds.Y + bounds.Height - diameter;
    path.Reset();
    path.AddArc({bounds.X, bounds.Y, diameter, diameter}, 180, 90);
    path.AddArc({right, bounds.Y, diameter, diameter}, 270, 90);
    path.AddArc({right, bottom, diameter, diameter}, 0, 90);
    path.AddArc({bounds.X, bottom, diameter, diameter}, 90, 90);
    path.CloseFigure();
}

void draw_shadow(Gdiplus::Graphics& graphics, const RECT& rect)
{
    RECT bounds = rect;
    InflateRect(&bounds, ShadowReach, ShadowReach);
    Gdiplus::GraphicsPath path;
    add_round_rect_path(path, bounds, ShadowCornerRadius);
    Gdiplus::PathGradientBrush brush(path, ShadowStops);

    // One centre near each end makes the shadow equally deep around a wide rectangle.
    const LONG halfHeight = (bounds.bottom - bounds.top) / 2;
    for (const LONG x : {bounds.left + halfHeight, bounds.right - halfHeight}) {
        brush.SetCenterPoint({float(x), float(bounds.top + halfHeight)});
        graphics.FillPath(brush, path);
    }
}

} // namespace ZRILibrary
