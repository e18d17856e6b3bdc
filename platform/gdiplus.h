#pragma once
// Anti-aliased and translucent drawing on a device context.
//
// A Graphics uses the device context's painter and so shares its clip region, origin and saved states: SaveDC,
// ExtSelectClipRgn and OffsetViewportOrgEx affect both ways of drawing. A Graphics is cheap to construct and must not
// outlive its context. Images are CImage objects.

#include "platform/image.h"

#include <array>
#include <memory>
#include <span>
#include <string_view>

namespace Gdiplus {

struct Color {
    BYTE alpha = 255;
    BYTE red = 0;
    BYTE green = 0;
    BYTE blue = 0;

    static Color FromCOLORREF(COLORREF color, BYTE alpha = 255)
    {
        return {alpha, BYTE(color), BYTE(color >> 8), BYTE(color >> 16)};
    }
};

struct PointF {
    float X = 0;
    float Y = 0;
};

struct RectF {
    float X = 0;
    float Y = 0;
    float Width = 0;
    float Height = 0;
};

struct Pen {
    Color color;
    float width = 1;
};

class GraphicsPath {
public:
    GraphicsPath();
    ~GraphicsPath();

    void Reset();
    void AddRectangle(const RectF& rectangle);
    void AddEllipse(const RectF& rectangle);
    // Adds an arc of the ellipse in the rectangle, joined to the path by a line. Angles are degrees, clockwise from the
    // x axis.
    void AddArc(const RectF& rectangle, float startAngle, float sweepAngle);
    void CloseFigure();

    struct Shape;
    const Shape& GetShape() const { return *m_shape; }

private:
    std::unique_ptr<Shape> m_shape;
};

// Fills an area. Only Graphics calls its methods.
class Brush {
public:
    virtual ~Brush() = default;

    struct Target;
    virtual void Fill(Target& target) const = 0;
};

class SolidBrush : public Brush {
public:
    explicit SolidBrush(Color color) : m_color(color) {}
    void Fill(Target& target) const override;

private:
    Color m_color;
};

// Paints an image at its natural size with its corner at (0, 0), then transformed. The image is not tiled, and must
// outlive the brush.
class TextureBrush : public Brush {
public:
    explicit TextureBrush(const CImage& image, BYTE alpha = 255) : m_image(&image), m_alpha(alpha) {}
    void Fill(Target& target) const override;

    // Each transform is prepended: it applies before the existing ones.
    void TranslateTransform(float dx, float dy);
    void RotateTransform(float degrees); // clockwise
    void ScaleTransform(float sx, float sy);

private:
    void Prepend(double m11, double m12, double m21, double m22, double dx, double dy);

    const CImage* m_image;
    BYTE m_alpha;
    std::array<double, 6> m_matrix{1, 0, 0, 1, 0, 0}; // x' = m0 x + m2 y + m4, y' = m1 x + m3 y + m5
};

// A gradient from the outline of a path (position 0) to its centre point (position 1). The whole outline must be
// visible from the centre point.
class PathGradientBrush : public Brush {
public:
    struct Stop {
        float position;
        Color color;
    };

    PathGradientBrush(const GraphicsPath& path, std::span<const Stop> stops);
    ~PathGradientBrush() override;
    void SetCenterPoint(PointF center);
    void Fill(Target& target) const override;

private:
    struct Gradient;
    std::unique_ptr<Gradient> m_gradient;
};

enum SmoothingMode {
    SmoothingModeNone = 3,
    SmoothingModeAntiAlias = 4,
};

class Graphics {
public:
    explicit Graphics(HDC context) : m_context(context) {}

    void SetSmoothingMode(SmoothingMode mode) { m_smoothing = mode; }

    // A pen of width 1 on (0, 0, 9, 9) covers the pixels 0 and 9: width and height are measured between line centres.
    void DrawRectangle(const Pen& pen, const RectF& rectangle);
    void DrawEllipse(const Pen& pen, const RectF& rectangle);
    void FillRectangle(const Brush& brush, const RectF& rectangle);
    void FillEllipse(const Brush& brush, const RectF& rectangle);
    void FillPath(const Brush& brush, const GraphicsPath& path);

    void DrawImage(const CImage& image, const RectF& target, BYTE alpha = 255); // stretched, smoothly

    // Draws from the top left corner of the rectangle, wraps at words and clips to the rectangle.
    void DrawString(std::wstring_view text, HFONT font, const RectF& rectangle, Color color);

private:
    HDC m_context;
    SmoothingMode m_smoothing = SmoothingModeNone;
};

} // namespace Gdiplus
