#pragma once
// Image drawing, shared by bitmaps and CImage.

#include "platform/qt/drawingcontext.h"

namespace QtLayer {

// Draws a part of a surface, stretched into the target; enlarging and shrinking are smooth. `opacity` runs from 0 to 1.
// The target may be on the same surface.
void DrawSurface(QPainter& painter, const QRect& target, Surface& source, const QRect& part, double opacity = 1);

} // namespace QtLayer
