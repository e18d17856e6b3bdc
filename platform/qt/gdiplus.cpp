#include "platform/gdiplus.h"

#include "platform/qt/bitmaps.h"
#include "platform/qt/gdiplusshapes.h"
#include "platform/qt/pixelgrid.h"
#include "platform/qt/textlayout.h"

#include <cmath>

using namespace QtLayer;

namespace Gdiplus {

namespace {

QRectF ToQRectF(const RectF& rectangle)
{
    return {rectangle.X, rectangle.Y, rectangle.Width, rectangle.Height};
}

// Restores the painter to the state that device contexts expect.
class PainterScope {
public:
    PainterScope(DrawingContext& context, SmoothingMode smoothing) : m_painter(context.Painter())
    {
        m_painter.save();
        m_painter.setRenderHint(QPainter::Antialiasing, smoothing == SmoothingModeAntiAlias);
    }
    ~PainterScope() { m_painter.restore(); }
    PainterScope(const PainterScope&) = delete;
    PainterScope& operator=(const PainterScope&) = delete;

    QPainter* operator->() { return &m_painter; }
    QPainter& operator*() { return m_painter; }

private:
    QPainter& m_painter;
};

} // namespace

GraphicsPath::GraphicsPath() : m_shape(std::make_unique<Shape>())
{
}

GraphicsPath::~GraphicsPath() = default;

void GraphicsPath::Reset()
{
    m_shape->path.clear();
}

void GraphicsPath::AddRectangle(const RectF& rectangle)
{
    m_shape->path.addRect(ToQRectF(rectangle));
}

void GraphicsPath::AddEllipse(const RectF& rectangle)
{
    m_shape->path.addEllipse(ToQRectF(rectangle));
}

void GraphicsPath::AddArc(const RectF& rectangle, float startAngle, float sweepAngle)
{
    // Qt measures angles in the opposite direction.
    QPainterPath& path = m_shape->path;
    if (path.isEmpty() || m_shape->closed)
        path.arcMoveTo(ToQRectF(rectangle), double(-startAngle));
    path.arcTo(ToQRectF(rectangle), double(-startAngle), double(-sweepAngle));
    m_shape->closed = false;
}

void GraphicsPath::CloseFigure()
{
    m_shape->path.closeSubpath();
    m_shape->closed = true;
}

void SolidBrush::Fill(Target& target) const
{
    target.painter.fillPath(target.path, ToQColor(m_color));
}

void TextureBrush::Fill(Target& target) const
{
    const auto bitmap = FindObjectOf<BitmapObject>(m_image->GetBitmap());
    if (!bitmap)
        return;
    target.painter.setClipPath(target.path, Qt::IntersectClip);
    target.painter.setTransform(
        QTransform(m_matrix[0], m_matrix[1], m_matrix[2], m_matrix[3], m_matrix[4], m_matrix[5]), true);
    target.painter.setRenderHint(QPainter::SmoothPixmapTransform, true);
    const QRect whole = bitmap->surface->Area();
    DrawSurface(target.painter, whole, *bitmap->surface, whole, m_alpha / 255.0);
}

void TextureBrush::Prepend(double m11, double m12, double m21, double m22, double dx, double dy)
{
    const QTransform now(m_matrix[0], m_matrix[1], m_matrix[2], m_matrix[3], m_matrix[4], m_matrix[5]);
    const QTransform result = QTransform(m11, m12, m21, m22, dx, dy) * now;
    m_matrix = {result.m11(), result.m12(), result.m21(), result.m22(), result.dx(), result.dy()};
}

void TextureBrush::TranslateTransform(float dx, float dy)
{
    Prepend(1, 0, 0, 1, double(dx), double(dy));
}

void TextureBrush::RotateTransform(float degrees)
{
    const QTransform turn = QTransform().rotate(double(degrees)); // exact for quarter turns
    Prepend(turn.m11(), turn.m12(), turn.m21(), turn.m22(), 0, 0);
}

void TextureBrush::ScaleTransform(float sx, float sy)
{
    Prepend(double(sx), 0, 0, double(sy), 0, 0);
}

void Graphics::DrawRectangle(const Pen& pen, const RectF& rectangle)
{
    const DrawingContextPtr context = FindContext(m_context);
    if (!context)
        return;
    // The pen lies on the pixels of the edge as it does in ::Rectangle.
    const double width = double(pen.width);
    const QPointF corner = ToQRectF(rectangle).topLeft() - QPointF(1, 1) * std::floor(width / 2);
    FillFrame(context->Painter(), {corner, ToQRectF(rectangle).size() + QSizeF(width, width)}, width,
              ToQColor(pen.color));
}

void Graphics::DrawEllipse(const Pen& pen, const RectF& rectangle)
{
    const DrawingContextPtr context = FindContext(m_context);
    if (!context)
        return;
    PainterScope painter(*context, m_smoothing);
    painter->setPen(QPen(ToQColor(pen.color), double(pen.width)));
    painter->drawEllipse(ToQRectF(rectangle).translated(0.5, 0.5));
}

void Graphics::FillRectangle(const Brush& brush, const RectF& rectangle)
{
    GraphicsPath path;
    path.AddRectangle(rectangle);
    FillPath(brush, path);
}

void Graphics::FillEllipse(const Brush& brush, const RectF& rectangle)
{
    GraphicsPath path;
    path.AddEllipse(rectangle);
    FillPath(brush, path);
}

void Graphics::FillPath(const Brush& brush, const GraphicsPath& path)
{
    const DrawingContextPtr context = FindContext(m_context);
    if (!context)
        return;
    PainterScope painter(*context, m_smoothing);
    Brush::Target target{*painter, path.GetShape().path};
    brush.Fill(target);
}

void Graphics::DrawImage(const CImage& image, const RectF& target, BYTE alpha)
{
    const QRect area = ToQRectF(target).toRect();
    image.AlphaBlend(m_context, FromQRect(area), {0, 0, image.GetWidth(), image.GetHeight()}, alpha);
}

void Graphics::DrawString(std::wstring_view text, HFONT fontHandle, const RectF& rectangle, Color color)
{
    const DrawingContextPtr context = FindContext(m_context);
    const auto font = FindObjectOf<FontObject>(fontHandle);
    if (!context || !font)
        return;
    const QRect area = ToQRectF(rectangle).toAlignedRect();
    const TextBlock block =
        LayOutText(font->GetFace(), QString::fromWCharArray(text.data(), int(text.size())), area.size(), DT_WORDBREAK);
    PainterScope painter(*context, SmoothingModeAntiAlias);
    painter->setClipRect(area, Qt::IntersectClip);
    painter->setPen(ToQColor(color));
    QPoint position = area.topLeft();
    for (const TextLine& line : block.lines) {
        DrawLine(*painter, *font, position, line);
        position.ry() += block.lineHeight;
    }
}

} // namespace Gdiplus
