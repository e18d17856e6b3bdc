#include "platform/qt/gdiplusshapes.h"

#include <QLinearGradient>
#include <QPolygonF>

namespace Gdiplus {

struct PathGradientBrush::Gradient {
    QList<QPolygonF> outlines;
    QGradientStops stops;
    QPointF center;
};

PathGradientBrush::PathGradientBrush(const GraphicsPath& path, std::span<const Stop> stops)
    : m_gradient(std::make_unique<Gradient>())
{
    const QPainterPath& shape = path.GetShape().path;
    m_gradient->outlines = shape.toSubpathPolygons();
    m_gradient->center = shape.boundingRect().center();
    for (const Stop& stop : stops)
        m_gradient->stops.append({double(stop.position), ToQColor(stop.color)});
}

PathGradientBrush::~PathGradientBrush() = default;

void PathGradientBrush::SetCenterPoint(PointF center)
{
    m_gradient->center = QPointF(double(center.X), double(center.Y));
}

// Each edge of the outline spans a triangle with the centre. In it the colour depends only on the distance from the
// edge, which is a linear gradient across the edge.
void PathGradientBrush::Fill(Target& target) const
{
    QPainter& painter = target.painter;
    painter.setClipPath(target.path, Qt::IntersectClip);
    painter.setRenderHint(QPainter::Antialiasing, false); // or the seams between the triangles would show
    painter.setPen(Qt::NoPen);
    const QPointF center = m_gradient->center;
    for (const QPolygonF& outline : m_gradient->outlines) {
        for (qsizetype i = 0; i < outline.size(); ++i) {
            const QPointF from = outline[i];
            const QPointF to = outline[(i + 1) % outline.size()];
            const QPointF edge = to - from;
            const double length = QPointF::dotProduct(edge, edge);
            if (length == 0)
                continue;
            const QPointF foot = from + edge * (QPointF::dotProduct(center - from, edge) / length);
            QLinearGradient gradient(foot, center);
            gradient.setStops(m_gradient->stops);
            painter.setBrush(gradient);
            painter.drawPolygon(QPolygonF{from, to, center});
        }
    }
}

} // namespace Gdiplus
