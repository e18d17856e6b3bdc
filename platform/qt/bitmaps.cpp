// Bitmaps, and copying between device contexts.

#include "platform/qt/bitmaps.h"

#include "platform/qt/pixelgrid.h"

namespace {

struct Blit {
    DrawingContextPtr target;
    DrawingContextPtr source;
    QRect area; // on the target, logical
    QRect part; // on the source's surface

    bool Nothing() const { return area.isEmpty() || part.isEmpty(); }
};

bool Prepare(Blit& blit, HDC target, const QRect& area, HDC source, const QRect& part)
{
    blit.target = FindContext(target);
    blit.source = FindContext(source);
    if (!blit.target || !blit.source)
        return false;
    blit.area = area;
    blit.part = part.translated(blit.source->LogicalOrigin());
    return true;
}

// A view of the same pixels without their alpha.
QImage WithoutAlpha(const QImage& image)
{
    QImage view(image.constBits(), image.width(), image.height(), image.bytesPerLine(), QImage::Format_RGB32);
    view.setDevicePixelRatio(image.devicePixelRatio());
    return view;
}

// The picture with one colour made transparent.
QImage WithoutColor(const QImage& image, COLORREF color)
{
    QImage result = image.convertToFormat(QImage::Format_ARGB32_Premultiplied);
    const QRgb key = ToQColor(color).rgb();
    for (int y = 0; y < result.height(); ++y) {
        auto* const line = reinterpret_cast<QRgb*>(result.scanLine(y));
        std::replace_if(
            line, line + result.width(), [key](QRgb pixel) { return (pixel | 0xFF000000) == key; }, 0U);
    }
    return result;
}

void DrawUpright(QPainter& painter, const QRect& target, const QImage& pixels, const QRect& part)
{
    const bool stretched = target.size() != part.size() || painter.worldTransform().type() > QTransform::TxTranslate;
    const PixelScope scope(painter);
    const QRect area = scope.PlaceOf(target);
    QRect source = ToPixels(part, pixels.devicePixelRatio());
    if (!stretched && pixels.devicePixelRatio() == scope.Scale())
        source.setSize(area.size()); // one may be a pixel larger: it is copied all the same

    if (area.width() < source.width() || area.height() < source.height()) {
        // The painter alone would skip pixels.
        QImage scaled = pixels.copy(source).scaled(area.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        scaled.setDevicePixelRatio(1);
        painter.drawImage(area.topLeft(), scaled);
        return;
    }
    painter.setRenderHint(QPainter::SmoothPixmapTransform, area.size() != source.size());
    painter.drawImage(area, pixels, source);
    painter.setRenderHint(QPainter::SmoothPixmapTransform, false);
}

// Draws a part of the picture, stretched into the target.
void DrawPixels(QPainter& painter, const QRect& target, const QImage& pixels, const QRect& part, double opacity = 1)
{
    const double before = painter.opacity();
    painter.setOpacity(opacity);
    if (painter.worldTransform().type() > QTransform::TxScale) // turned
        painter.drawImage(target, pixels, ToPixels(part, pixels.devicePixelRatio()));
    else
        DrawUpright(painter, target, pixels, part);
    painter.setOpacity(before);
}

} // namespace

void DrawSurface(QPainter& painter, const QRect& target, Surface& source, const QRect& part, double opacity)
{
    if (painter.device() == &source.image) {
        DrawPixels(painter, target, source.image.copy(), part, opacity);
        return;
    }
    source.EndPainting();
    DrawPixels(painter, target, source.image, part, opacity);
}

HBITMAP CreateCompatibleBitmap(HDC, int width, int height)
{
    if (width < 0 || height < 0) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return nullptr;
    }
    Surface pixels({width, height}, QImage::Format_RGB32);
    if (pixels.image.isNull()) {
        SetLastError(ERROR_NOT_ENOUGH_MEMORY);
        return nullptr;
    }
    return AddBitmap(std::move(pixels));
}

BOOL BitBlt(HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY, DWORD operation)
{
    return StretchBlt(target, x, y, width, height, source, sourceX, sourceY, width, height, operation);
}

BOOL StretchBlt(HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY, int sourceWidth,
                int sourceHeight, DWORD operation)
{
    Blit blit;
    if (operation != SRCCOPY)
        return FailWith(ERROR_NOT_SUPPORTED);
    if (!Prepare(blit, target, {x, y, width, height}, source, {sourceX, sourceY, sourceWidth, sourceHeight}))
        return FALSE;
    if (blit.Nothing())
        return TRUE;
    QPainter& painter = blit.target->Painter();
    painter.setCompositionMode(QPainter::CompositionMode_Source);
    DrawSurface(painter, blit.area, *blit.source->GetSurface(), blit.part);
    painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
    return TRUE;
}

BOOL TransparentBlt(HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY,
                    int sourceWidth, int sourceHeight, COLORREF transparent)
{
    Blit blit;
    if (!Prepare(blit, target, {x, y, width, height}, source, {sourceX, sourceY, sourceWidth, sourceHeight}))
        return FALSE;
    if (blit.Nothing())
        return TRUE;
    Surface& surface = *blit.source->GetSurface();
    surface.EndPainting();
    DrawPixels(blit.target->Painter(), blit.area, WithoutColor(surface.image, transparent), blit.part);
    return TRUE;
}

BOOL AlphaBlend(HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY, int sourceWidth,
                int sourceHeight, BLENDFUNCTION blend)
{
    Blit blit;
    if (!Prepare(blit, target, {x, y, width, height}, source, {sourceX, sourceY, sourceWidth, sourceHeight}))
        return FALSE;
    if (blit.Nothing())
        return TRUE;
    Surface& surface = *blit.source->GetSurface();
    const double opacity = blend.SourceConstantAlpha / 255.0;
    if (blend.AlphaFormat == AC_SRC_ALPHA || !surface.image.hasAlphaChannel()) {
        DrawSurface(blit.target->Painter(), blit.area, surface, blit.part, opacity);
        return TRUE;
    }
    surface.EndPainting();
    const QImage opaque = WithoutAlpha(surface.image).copy(); // the target may be the same
    DrawPixels(blit.target->Painter(), blit.area, opaque, blit.part, opacity);
    return TRUE;
}

int GetDIBits(HDC, HBITMAP handle, UINT firstLine, UINT lines, void* bits, const BITMAPINFOHEADER* header)
{
    const auto bitmap = FindObjectOf<BitmapObject>(handle);
    if (!bitmap || !bits || !header || header->biBitCount != 32 || header->biCompression != BI_RGB)
        return FailWith(ERROR_INVALID_PARAMETER);
    bitmap->surface->EndPainting();
    QImage image = bitmap->surface->image;
    if (bitmap->surface->Scale() != 1)
        image = image.scaled(bitmap->surface->Area().size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    const int height = std::min(image.height(), std::abs(header->biHeight));
    const int width = std::min(image.width(), header->biWidth);
    auto* row = static_cast<BYTE*>(bits);
    int copied = 0;
    for (UINT line = firstLine; line < UINT(height) && UINT(copied) < lines; ++line, ++copied) {
        const int y = header->biHeight > 0 ? height - 1 - int(line) : int(line);
        std::memcpy(row, image.constScanLine(y), size_t(width) * 4);
        row += size_t(header->biWidth) * 4;
    }
    return copied;
}
