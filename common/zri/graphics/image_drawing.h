#pragma once
// Draws an image into a rectangle.
//
//     draw_image_holder(dc, *image, {.rect = rect, .scale = true});

#include "common/zri/graphics/image_holder.h"
#include "common/zri/graphics/primitives.h"

namespace ZRILibrary {

struct ImagePlacement {
    RECT rect{};
    bool scale = false; // stretched to the rectangle; else at natural size in its top left corner
    bool clip = false;  // GDI+ form only: an image at natural size is cut at the rectangle
    BYTE alpha = OpaqueAlpha;
    int angle = 0; // GDI+ form only: degrees clockwise about the rectangle's centre; no effect on a stretched metafile
};

// An empty image draws nothing.
void draw_image_holder(HDC dc, const ImageHolder& image, const ImagePlacement& placement);
void draw_gdiplus_image(HDC dc, const UI_Utils::GdiplusImage& image, const ImagePlacement& placement);
void draw_cimage(HDC dc, const CImage& image, const ImagePlacement& placement);

} // namespace ZRILibrary
