#include "platform/qt/pixelgrid.h"

#include <QPaintDevice>

#include <algorithm>

namespace QtLayer {

namespace {

QRect BetweenEdges(const QRectF& area)
{
    return {QPoint(qRound(area.left()), qRound(area.top())),
            QPoint(qRound(area.right()) - 1, qRound(area.bottom()) - 1)};
}

// Undoes the scale that the image itself brings in.
QTransform Unscaled(const QPainter& painter)
{
    const double scale = painter.device()->devicePixelRatio();
    return QTransform::fromScale(1 / scale, 1 / scale);
}

} // namespace

QRect ToPixels(const QRect& area, double scale)
{
    return scale == 1 ? area : BetweenEdges(QRectF(QPointF(area.topLeft()) * scale, QSizeF(area.size()) * scale));
}

QRegion ToPixels(const QRegion& region, double scale)
{
    if (scale == 1)
        return region;
    QRegion pixels;
    for (const QRect& rect : region)
        pixels += ToPixels(rect, scale);
    return pixels;
}

void ClipExactly(QPainter& painter, const QRegion& region)
{
    painter.setWorldTransform(Unscaled(painter));
    painter.setClipRegion(ToPixels(region, painter.device()->devicePixelRatio()));
    painter.resetTransform();
}

PixelScope::PixelScope(QPainter& painter)
    : m_painter(painter)
    , m_before(painter.worldTransform())
    , m_toPixels(painter.deviceTransform())
    , m_scale(painter.device()->devicePixelRatio())
{
    painter.setWorldTransform(Unscaled(painter));
}

QRect PixelScope::PlaceOf(const QRectF& area) const
{
    return BetweenEdges(m_toPixels.mapRect(area));
}

void PixelScope::Copy(const QRect& place, const QImage& picture, const QRect& part) const
{
    m_painter.drawImage(place, picture, QRect(part.topLeft(), place.size()));
    const QPoint last = picture.rect().bottomRight();
    if (place.width() > part.width() && part.right() == last.x())
        m_painter.drawImage(QRect(place.right(), place.top(), 1, place.height()), picture,
                            QRect(last.x(), part.top(), 1, place.height()));
    if (place.height() > part.height() && part.bottom() == last.y())
        m_painter.drawImage(QRect(place.left(), place.bottom(), place.width(), 1), picture,
                            QRect(part.left(), last.y(), part.width(), 1));
}

void FillFrame(QPainter& painter, const QRectF& outside, double width, const QColor& color)
{
    const PixelScope pixels(painter);
    const QRect outer = pixels.PlaceOf(outside);
    const int side = std::max(int(width * pixels.Scale()), 1); // rounded down, so the content cannot cover it
    const QRect inner = outer.adjusted(side, side, -side, -side);
    for (const QRect& part : inner.isValid() ? QRegion(outer) - QRegion(inner) : QRegion(outer))
        painter.fillRect(part, color);
}

} // namespace QtLayer
