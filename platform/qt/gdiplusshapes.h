#pragma once
// The Qt side of paths and brushes.

#include "platform/gdiplus.h"

#include <QColor>
#include <QPainter>
#include <QPainterPath>

struct Gdiplus::GraphicsPath::Shape {
    QPainterPath path;
    bool closed = false; // the next arc starts a new figure
};

struct Gdiplus::Brush::Target {
    QPainter& painter; // may be changed freely
    const QPainterPath& path;
};

inline QColor ToQColor(const Gdiplus::Color& color)
{
    return QColor(color.red, color.green, color.blue, color.alpha);
}
