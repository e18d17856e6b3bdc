#pragma once
// Drawing pixels on pixels: one way for bitmaps and pictures.

#include "platform/qt/drawingcontext.h"

namespace QtLayer {

// Draws a part of a surface, stretched into the target; enlarging and shrinking are smooth. `opacity` runs from 0 to 1.
// The target may lie on the same surface.
void DrawSurface(QPainter& painter, const QRect& target, Surface& source, const QRect& part, double opacity = 1);

} // namespace QtLayer
