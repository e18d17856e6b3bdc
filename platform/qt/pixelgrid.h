#pragma once
// Exact drawing at fractional scale factors, such as 1.5 device pixels for each logical pixel.
//
// Each edge snaps to the nearest device pixel boundary, so neighbours meet exactly and equal widths may differ by a
// pixel. Qt does this for filled rectangles, but not for clip regions, copies and outlines, which these helpers draw in
// device pixels.

#include <QPainter>
#include <QRegion>

namespace QtLayer {

// Converts from logical to device pixels, with `scale` device pixels for each logical one.
QRect ToPixels(const QRect& area, double scale);
QRegion ToPixels(const QRegion& region, double scale);

// Clips to the region in device pixels, and resets the painter's transform.
void ClipExactly(QPainter& painter, const QRegion& region);

// Switches an unrotated painter to device pixels until the end of the scope.
class PixelScope {
public:
    explicit PixelScope(QPainter& painter);
    ~PixelScope() { m_painter.setWorldTransform(m_before); }
    PixelScope(const PixelScope&) = delete;
    PixelScope& operator=(const PixelScope&) = delete;

    QRect PlaceOf(const QRectF& area) const; // `area` is in logical pixels
    // Copies a part whose size matches the destination to within one pixel of rounding. If the image is a pixel short,
    // its last row or column is repeated, so that no gap shows.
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
