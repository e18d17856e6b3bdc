// Text on device contexts.

#include "platform/qt/drawingcontext.h"
#include "platform/qt/textlayout.h"

using namespace QtLayer;

namespace {

QString TextOf(const wchar_t* text, int length)
{
    return text ? QString::fromWCharArray(text, length) : QString();
}

QPainter& TextPainter(DrawingContext& context)
{
    QPainter& painter = context.Painter();
    painter.setPen(ToQColor(context.GetState().textColor));
    return painter;
}

void DrawBackground(DrawingContext& context, const QRect& area)
{
    if (context.GetState().backgroundMode == OPAQUE)
        context.Painter().fillRect(area, ToQColor(context.GetState().backgroundColor));
}

// Where the first line starts. Only single lines are aligned vertically.
int FirstLineTop(const RECT& room, int height, UINT format)
{
    if (!(format & DT_SINGLELINE))
        return room.top;
    if (format & DT_VCENTER)
        return room.top + (room.bottom - room.top - height) / 2;
    return format & DT_BOTTOM ? room.bottom - height : room.top;
}

int LineLeft(const RECT& room, int width, UINT format)
{
    if (format & DT_CENTER)
        return room.left + (room.right - room.left - width) / 2;
    return format & DT_RIGHT ? room.right - width : room.left;
}

void DrawBlock(DrawingContext& context, const TextBlock& block, const RECT& room, UINT format)
{
    const FontObject& font = *context.GetState().font;
    const int top = FirstLineTop(room, block.Height(), format);
    const bool overflows = block.width > room.right - room.left || top < room.top || top + block.Height() > room.bottom;
    QPainter& painter = TextPainter(context);
    const bool clip = overflows && !(format & DT_NOCLIP);
    if (clip) {
        painter.save();
        painter.setClipRect(ToQRect(room), Qt::IntersectClip);
    }
    painter.setLayoutDirection(format & DT_RTLREADING ? Qt::RightToLeft : Qt::LeftToRight);
    int y = top;
    for (const TextLine& line : block.lines) {
        const bool cutOff = format & DT_EDITCONTROL && y > top && y + block.lineHeight > room.bottom;
        if (cutOff)
            break;
        const QPoint position(LineLeft(room, line.width, format), y);
        DrawBackground(context, QRect(position, QSize(line.width, block.lineHeight)));
        DrawLine(painter, font, position, line, format & DT_EXPANDTABS);
        y += block.lineHeight;
    }
    if (clip)
        painter.restore();
}

} // namespace

int DrawTextExW(HDC handle, const wchar_t* text, int length, RECT* rectangle, UINT format)
{
    const DrawingContextPtr context = FindContext(handle);
    if (!context || !rectangle)
        return FailWith(ERROR_INVALID_PARAMETER);
    const QSize room(rectangle->right - rectangle->left, rectangle->bottom - rectangle->top);
    const bool measure = format & DT_CALCRECT;
    // When measuring, the rectangle's height must not limit the text.
    const TextBlock block = LayOutText(context->GetState().font->GetFace(), TextOf(text, length),
                                       measure ? QSize(room.width(), 0) : room, format);
    if (measure) {
        rectangle->right = rectangle->left + block.width;
        rectangle->bottom = rectangle->top + block.Height();
    } else if (!block.lines.empty()) {
        DrawBlock(*context, block, *rectangle, format);
    }
    return block.Height();
}

BOOL ExtTextOutW(HDC handle, int x, int y, UINT options, const RECT* rectangle, const wchar_t* text, UINT length)
{
    const DrawingContextPtr context = FindContext(handle);
    if (!context)
        return FALSE;
    if (options & ETO_OPAQUE && rectangle)
        context->Painter().fillRect(ToQRect(*rectangle), ToQColor(context->GetState().backgroundColor));
    if (!text || length == 0)
        return TRUE;
    const FontObject& font = *context->GetState().font;
    const TextLine line = MeasureLine(font.GetFace(), TextOf(text, int(length)));
    QPainter& painter = TextPainter(*context);
    const bool clip = options & ETO_CLIPPED && rectangle;
    if (clip) {
        painter.save();
        painter.setClipRect(ToQRect(*rectangle), Qt::IntersectClip);
    }
    DrawBackground(*context, QRect(x, y, line.width, font.GetFace().lineHeight));
    DrawLine(painter, font, {x, y}, line);
    if (clip)
        painter.restore();
    return TRUE;
}

BOOL GetTextExtentPoint32W(HDC handle, const wchar_t* text, int length, SIZE* size)
{
    const DrawingContextPtr context = FindContext(handle);
    if (!context || !size)
        return FailWith(ERROR_INVALID_PARAMETER);
    const FontObject::Face& face = context->GetState().font->GetFace();
    *size = {MeasureLine(face, TextOf(text, length)).width, face.lineHeight};
    return TRUE;
}
