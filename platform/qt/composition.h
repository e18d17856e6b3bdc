#pragma once
#include "platform/windowtypes.h"

#include <QPainter>

namespace QtLayer {

// Composites the surfaces of a top-level window and its visible children, the topmost last.
void DrawWindowTree(QPainter& painter, HWND window, const QRegion& region);

} // namespace QtLayer
