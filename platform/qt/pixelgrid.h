#pragma once
// Exact drawing on screens that have, say, one and a half pixels for each that callers count.
//
// An edge lies on the nearest line between pixels. So neighbours meet, and equal widths may differ by a pixel. Filled
// rectangles do that by themselves. Clip regions, copies and outlines do not: they are drawn in pixels, by these.

#include <QPainter>
#include <QRegion>

namespace QtLayer {

// What a region covers on an image with `scale` pixels for each that callers count.
QRect ToPixels(const QRect& area, double scale);
QRegion ToPixels(const QRegion& region, double scale);

// The painter's transform becomes that of its image, without any other.
void ClipExactly(QPainter& painter, const QRegion& region);

// Lets a painter that is not turned count in pixels, until the end of the scope.
class PixelScope {
public:
    explicit PixelScope(QPainter& painter);
    ~PixelScope() { m_painter.setWorldTransform(m_before); }
    PixelScope(const PixelScope&) = delete;
    PixelScope& operator=(const PixelScope&) = delete;

    QRect PlaceOf(const QRectF& area) const; // given as callers count
    // Draws a part that is as large as the place, but for the pixel by which equal widths differ. Where the picture has
    // none left for it, the last ones are drawn twice: nothing may be seen through.
    void Copy(const QRect& place, const QImage& picture, const QRect& part) const;
    double Scale() const { return m_scale; }

private:
    QPainter& m_painter;
    QTransform m_before;
    QTransform m_toPixels;
    double m_scale;
};

// An outline inside the rectangle whose four sides are equally wide.
void FillFrame(QPainter& painter, const QRectF& outside, double width, const QColor& color);

} // namespace QtLayer
