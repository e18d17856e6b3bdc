#pragma once
// The objects that SelectObject takes: pens, brushes, fonts, bitmaps and regions. They are immutable, except for a
// bitmap's pixels. Contexts share ownership, so a handle may be deleted while its object is still selected.

#include "platform/gdi.h"
#include "platform/qt/surface.h"

#include <QColor>
#include <QRegion>

#include <memory>
#include <optional>

namespace QtLayer {

struct DrawingObject {
    virtual ~DrawingObject() = default;
};

struct PenObject final : DrawingObject {
    PenObject(int penWidth, std::optional<QColor> penColor) : width(penWidth), color(penColor) {}
    int width;
    std::optional<QColor> color; // none: draws nothing
};

struct BrushObject final : DrawingObject {
    explicit BrushObject(std::optional<QColor> brushColor) : color(brushColor) {}
    std::optional<QColor> color; // none: fills nothing
};

struct BitmapObject final : DrawingObject {
    explicit BitmapObject(std::shared_ptr<Surface> pixels) : surface(std::move(pixels)) {}
    std::shared_ptr<Surface> surface;
};

struct RegionObject final : DrawingObject {
    explicit RegionObject(QRegion area) : region(std::move(area)) {}
    QRegion region;
};

// The single pixel that a memory context has before a bitmap is selected into it.
constexpr int StockBitmap = 9;

HGDIOBJ AddObject(std::shared_ptr<DrawingObject> object);
std::shared_ptr<DrawingObject> FindObject(HGDIOBJ handle); // null for a stale handle

template <typename Kind>
std::shared_ptr<Kind> FindObjectOf(HGDIOBJ handle)
{
    return std::dynamic_pointer_cast<Kind>(FindObject(handle));
}

HBITMAP AddBitmap(Surface pixels);

// -1 stands for "no colour", which draws black.
inline QColor ToQColor(COLORREF color)
{
    return color == CLR_INVALID ? QColor(Qt::black)
                                : QColor(int(color & 0xFF), int(color >> 8 & 0xFF), int(color >> 16 & 0xFF));
}

inline COLORREF FromQColor(const QColor& color)
{
    return RGB(unsigned(color.red()), unsigned(color.green()), unsigned(color.blue()));
}

} // namespace QtLayer
