// Bitmaps, and copying between device contexts.

#include "platform/qt/bitmaps.h"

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

// A part of a picture in the pixels that it has itself.
QRect InPixels(const QImage& image, const QRect& part)
{
    const double scale = image.devicePixelRatio();
    return {part.topLeft() * scale, part.size() * scale};
}

// A view of the same pixels without their alpha.
QImage WithoutAlpha(const QImage& image)
{
    QImage view(image.constBits(), image.width(), image.height(), image.bytesPerLine(), QImage::Format_RGB32);
    view.setDevicePixelRatio(image.devicePixelRatio());
    return view;
}

// The part with one colour made transparent.
QImage WithoutColor(const QImage& image, const QRect& part, COLORREF color)
{
    QImage result = image.copy(InPixels(image, part)).convertToFormat(QImage::Format_ARGB32_Premultiplied);
    const QRgb key = ToQColor(color).rgb();
    for (int y = 0; y < result.height(); ++y) {
        auto* const line = reinterpret_cast<QRgb*>(result.scanLine(y));
        std::replace_if(
            line, line + result.width(), [key](QRgb pixel) { return (pixel | 0xFF000000) == key; }, 0U);
    }
    return result;
}

} // namespace

void DrawPixels(QPainter& painter, const QRect& target, const QImage& pixels, const QRect& part, double opacity)
{
    const double before = painter.opacity();
    painter.setOpacity(opacity);
    const double scale = painter.device()->devicePixelRatio();
    const QRect source = InPixels(pixels, part);
    const QSize needed = target.size() * scale;
    if (needed == source.size()) {
        painter.drawImage(target, pixels, source);
    } else if (needed.width() < source.width() || needed.height() < source.height()) {
        // The painter alone would skip pixels.
        QImage scaled = pixels.copy(source).scaled(needed, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        scaled.setDevicePixelRatio(scale);
        painter.drawImage(target.topLeft(), scaled);
    } else {
        painter.setRenderHint(QPainter::SmoothPixmapTransform, true);
        painter.drawImage(target, pixels, source);
        painter.setRenderHint(QPainter::SmoothPixmapTransform, false);
    }
    painter.setOpacity(before);
}

void DrawSurface(QPainter& painter, const QRect& target, Surface& source, const QRect& part, double opacity)
{
    if (painter.device() == &source.image) {
        const QImage copy = source.image.copy(InPixels(source.image, part));
        DrawPixels(painter, target, copy, QRect(QPoint(), part.size()), opacity);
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
    auto surface = std::make_shared<Surface>(QSize(width, height).expandedTo({1, 1}), QImage::Format_RGB32);
    surface->image.fill(Qt::black);
    return AddObject(std::make_shared<BitmapObject>(std::move(surface)));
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
    const QImage pixels = WithoutColor(surface.image, blit.part, transparent);
    DrawPixels(blit.target->Painter(), blit.area, pixels, QRect(QPoint(), blit.part.size()));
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
    const QImage opaque = WithoutAlpha(surface.image).copy(InPixels(surface.image, blit.part));
    DrawPixels(blit.target->Painter(), blit.area, opaque, QRect(QPoint(), blit.part.size()), opacity);
    return TRUE;
}

int GetDIBits(HDC, HBITMAP handle, UINT firstLine, UINT lines, void* bits, const BITMAPINFOHEADER* header)
{
    const auto bitmap = FindObjectOf<BitmapObject>(handle);
    if (!bitmap || !bits || !header || header->biBitCount != 32 || header->biCompression != BI_RGB)
        return FailWith(ERROR_INVALID_PARAMETER);
    bitmap->surface->EndPainting();
    const QImage& image = bitmap->surface->image;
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
