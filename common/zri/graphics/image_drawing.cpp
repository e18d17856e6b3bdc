#include "common/zri/graphics/image_drawing.h"

#include <optional>

namespace ZRILibrary {

namespace {

constexpr int FullTurn = 360;

// Where the whole image lies before it is turned.
RECT image_area(const CImage& image, const ImagePlacement& placement)
{
    const RECT& rect = placement.rect;
    return placement.scale ? rect
                           : RECT{rect.left, rect.top, rect.left + image.GetWidth(), rect.top + image.GetHeight()};
}

void draw_turned(HDC dc, const CImage& image, const ImagePlacement& placement)
{
    const Gdiplus::RectF rect = to_rectf(placement.rect);
    Gdiplus::TextureBrush brush(image, placement.alpha);
    brush.TranslateTransform(rect.X + rect.Width / 2, rect.Y + rect.Height / 2);
    brush.RotateTransform(float(placement.angle));
    brush.TranslateTransform(-rect.Width / 2, -rect.Height / 2);
    if (placement.scale)
        brush.ScaleTransform(rect.Width / float(image.GetWidth()), rect.Height / float(image.GetHeight()));
    Gdiplus::Graphics(dc).FillRectangle(brush, placement.clip ? rect : to_rectf(image_area(image, placement)));
}

} // namespace

void draw_image_holder(HDC dc, const ImageHolder& image, const ImagePlacement& placement)
{
    if (const UI_Utils::GdiplusImage* const gdiplus = image.gdiplus_form())
        draw_gdiplus_image(dc, *gdiplus, placement);
    else
        draw_cimage(dc, image.pixels(), placement);
}

void draw_gdiplus_image(HDC dc, const UI_Utils::GdiplusImage& image, const ImagePlacement& placement)
{
    if (!image.is_valid())
        return;
    const bool isStretchedMetafile = placement.scale && image.pixels().IsMetafile();
    if (placement.angle % FullTurn != 0 && !isStretchedMetafile) {
        draw_turned(dc, image.pixels(), placement);
        return;
    }
    std::optional<ClipScope> clip;
    if (placement.clip && !placement.scale)
        clip.emplace(dc, placement.rect);
    draw_cimage(dc, image.pixels(), placement);
}

void draw_cimage(HDC dc, const CImage& image, const ImagePlacement& placement)
{
    if (!image.IsNull())
        image.AlphaBlend(dc, image_area(image, placement), {0, 0, image.GetWidth(), image.GetHeight()},
                         placement.alpha);
}

} // namespace ZRILibrary
