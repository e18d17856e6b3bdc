// Bitmaps, and copying between device contexts.

#include "platform/qt/bitmaps.h"

#include "platform/qt/metafile.h"
#include "platform/qt/pixelgrid.h"

#include <QCache>

using namespace QtLayer;

namespace {

struct Blit {
    DrawingContext& target;
    QRect area; // on the target, logical
    Surface& source;
    QRect part; // on the source's surface
};

// Calls draw(const Blit&) when there is anything to draw.
template <typename Draw>
BOOL Perform(HDC targetHandle, const QRect& area, HDC sourceHandle, const QRect& part, const Draw& draw)
{
    const DrawingContextPtr target = FindContext(targetHandle);
    const DrawingContextPtr source = FindContext(sourceHandle);
    if (!target || !source)
        return FALSE;
    if (!area.isEmpty() && !part.isEmpty())
        draw(Blit{*target, area, *source->GetSurface(), part.translated(source->LogicalOrigin())});
    return TRUE;
}

// A view of the same pixels without their alpha.
QImage WithoutAlpha(const QImage& image)
{
    QImage view(image.constBits(), image.width(), image.height(), image.bytesPerLine(), QImage::Format_RGB32);
    view.setDevicePixelRatio(image.devicePixelRatio());
    return view;
}

// Caches the latest results, because on a standard-DPI screen every double-density image is shrunk on every paint.
QImage Shrink(const QImage& pixels, const QRect& part, QSize size)
{
    constexpr qsizetype KeptBytes = 4 << 20;
    thread_local QCache<QList<qint64>, QImage> kept(KeptBytes);
    // The cache key of an image changes when the image does.
    const QList<qint64> key{pixels.cacheKey(), part.x(),     part.y(),     part.width(),
                            part.height(),     size.width(), size.height()};
    if (const QImage* const found = kept.object(key))
        return *found;
    QImage shrunk = pixels.copy(part).scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    shrunk.setDevicePixelRatio(1);
    kept.insert(key, std::make_unique<QImage>(shrunk).release(), shrunk.sizeInBytes());
    return shrunk;
}

void DrawUpright(QPainter& painter, const QRect& target, const QImage& pixels, const QRect& part)
{
    const bool stretched = target.size() != part.size() || painter.worldTransform().type() > QTransform::TxTranslate;
    const PixelScope scope(painter);
    const QRect area = scope.PlaceOf(target);
    const QRect source = ToPixels(part, pixels.devicePixelRatio());
    if (!stretched && pixels.devicePixelRatio() == scope.Scale()) {
        scope.Copy(area, pixels, source);
        return;
    }
    if (area.isEmpty())
        return;
    const QSize size = source.size().boundedTo(area.size());
    painter.setRenderHint(QPainter::SmoothPixmapTransform, size != area.size());
    if (size == source.size())
        painter.drawImage(area, pixels, source);
    else // the painter alone would skip pixels
        painter.drawImage(area, Shrink(pixels, source, size), QRect(QPoint(), size));
    painter.setRenderHint(QPainter::SmoothPixmapTransform, false);
}

// Draws a part of the picture, stretched into the target.
void DrawPixels(QPainter& painter, const QRect& target, const QImage& pixels, const QRect& part, double opacity = 1)
{
    const double before = painter.opacity();
    painter.setOpacity(opacity);
    if (painter.worldTransform().type() > QTransform::TxScale) // rotated
        painter.drawImage(target, pixels, ToPixels(part, pixels.devicePixelRatio()));
    else
        DrawUpright(painter, target, pixels, part);
    painter.setOpacity(before);
}

void DrawMetafile(QPainter& painter, const QRect& target, const Surface& source, const QRect& part)
{
    painter.save();
    painter.setClipRect(target, Qt::IntersectClip);
    painter.translate(target.topLeft());
    painter.scale(double(target.width()) / part.width(), double(target.height()) / part.height());
    painter.translate(-part.topLeft());
    source.drawing->Draw(painter, source.Area());
    painter.restore();
}

// Draws on a copy of what is there, and mixes the two. If each shape were translucent, those below would show through.
void BlendMetafile(QPainter& painter, const QRect& target, const Surface& source, const QRect& part, double opacity)
{
    const auto& before = *static_cast<const QImage*>(painter.device());
    painter.save();
    painter.setClipRect(target, Qt::IntersectClip);
    const QRectF shown = painter.deviceTransform().mapRect(painter.clipBoundingRect());
    if (const QRect place = shown.toAlignedRect() & before.rect(); !place.isEmpty()) {
        QImage after = before.copy(place);
        const QPointF corner = QPointF(place.topLeft()) / before.devicePixelRatio();
        QPainter copy(&after);
        copy.setTransform(painter.worldTransform() * QTransform::fromTranslate(-corner.x(), -corner.y()));
        DrawMetafile(copy, target, source, part);
        copy.end();
        const PixelScope pixels(painter);
        painter.setOpacity(opacity);
        painter.setCompositionMode(QPainter::CompositionMode_Source);
        painter.drawImage(place, after, after.rect());
    }
    painter.restore();
}

} // namespace

void QtLayer::DrawSurface(QPainter& painter, const QRect& target, Surface& source, const QRect& part, double opacity)
{
    if (source.drawing) {
        if (opacity < 1)
            BlendMetafile(painter, target, source, part, opacity);
        else
            DrawMetafile(painter, target, source, part);
        return;
    }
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
    if (operation != SRCCOPY)
        return FailWith(ERROR_NOT_SUPPORTED);
    const QRect part(sourceX, sourceY, sourceWidth, sourceHeight);
    return Perform(target, {x, y, width, height}, source, part, [&](const Blit& blit) {
        QPainter& painter = blit.target.Painter();
        painter.setCompositionMode(QPainter::CompositionMode_Source);
        DrawSurface(painter, blit.area, blit.source, blit.part);
        painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
    });
}

BOOL AlphaBlend(HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY, int sourceWidth,
                int sourceHeight, BLENDFUNCTION blend)
{
    const QRect part(sourceX, sourceY, sourceWidth, sourceHeight);
    return Perform(target, {x, y, width, height}, source, part, [&](const Blit& blit) {
        const double opacity = blend.SourceConstantAlpha / 255.0;
        if (blend.AlphaFormat == AC_SRC_ALPHA || !blit.source.image.hasAlphaChannel()) {
            DrawSurface(blit.target.Painter(), blit.area, blit.source, blit.part, opacity);
            return;
        }
        blit.source.EndPainting();
        const QImage opaque = WithoutAlpha(blit.source.image).copy(); // copy: the target may be the same surface
        DrawPixels(blit.target.Painter(), blit.area, opaque, blit.part, opacity);
    });
}
