// Filled and outlined shapes on device contexts.

#include "platform/qt/drawingcontext.h"
#include "platform/qt/pixelgrid.h"

using namespace QtLayer;

int FillRect(HDC handle, const RECT* rectangle, HBRUSH brushHandle)
{
    const DrawingContextPtr context = FindContext(handle);
    const auto brush = FindObjectOf<BrushObject>(brushHandle);
    if (!context || !brush || !rectangle)
        return FailWith(ERROR_INVALID_PARAMETER);
    if (brush->color)
        context->Painter().fillRect(ToQRect(*rectangle), *brush->color);
    return TRUE;
}

BOOL Rectangle(HDC handle, int left, int top, int right, int bottom)
{
    const DrawingContextPtr context = FindContext(handle);
    if (!context)
        return FALSE;
    const DrawingContext::State& state = context->GetState();
    const QRect area(left, top, right - left, bottom - top);
    if (area.isEmpty())
        return TRUE;
    QPainter& painter = context->Painter();
    if (state.brush->color)
        painter.fillRect(area.adjusted(0, 0, -1, -1), *state.brush->color);
    if (!state.pen->color)
        return TRUE;

    // The pen is centred on the first and last row and column. With an even width, the extra pixel is on the left and
    // top.
    const int width = state.pen->width;
    const QRect outside(left - width / 2, top - width / 2, area.width() - 1 + width, area.height() - 1 + width);
    FillFrame(painter, outside, width, *state.pen->color);
    return TRUE;
}

BOOL GradientFill(HDC handle, const TRIVERTEX* vertices, ULONG vertexCount, const GRADIENT_RECT* mesh, ULONG meshCount,
                  ULONG mode)
{
    const DrawingContextPtr context = FindContext(handle);
    if (!context || !vertices || !mesh)
        return FailWith(ERROR_INVALID_PARAMETER);
    const auto colorOf = [](const TRIVERTEX& vertex) {
        return QColor(vertex.Red >> 8, vertex.Green >> 8, vertex.Blue >> 8);
    };
    for (ULONG i = 0; i < meshCount; ++i) {
        if (mesh[i].UpperLeft >= vertexCount || mesh[i].LowerRight >= vertexCount)
            return FailWith(ERROR_INVALID_PARAMETER);
        const TRIVERTEX& from = vertices[mesh[i].UpperLeft];
        const TRIVERTEX& to = vertices[mesh[i].LowerRight];
        const QRect area(from.x, from.y, to.x - from.x, to.y - from.y);
        const bool vertical = mode == GRADIENT_FILL_RECT_V;
        QLinearGradient gradient(from.x, from.y, vertical ? from.x : to.x, vertical ? to.y : from.y);
        gradient.setColorAt(0, colorOf(from));
        gradient.setColorAt(1, colorOf(to));
        if (!area.isEmpty())
            context->Painter().fillRect(area, gradient);
    }
    return TRUE;
}
