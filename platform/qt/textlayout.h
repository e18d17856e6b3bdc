#pragma once
// Breaks a text into lines and measures them. Measuring and drawing both start here, so they cannot disagree.

#include "platform/qt/fonts.h"

#include <QPainter>

#include <vector>

namespace QtLayer {

// No text is wider or higher, so that its size can be added to a coordinate.
constexpr int LargestExtent = 1 << 28;

struct TextLine {
    QString text;
    int width = 0; // whole pixels, never less than what is drawn
};

struct TextBlock {
    std::vector<TextLine> lines;
    int lineHeight = 0;
    int width = 0;

    int Height() const { return lineHeight * int(lines.size()); }
};

TextLine MeasureLine(const FontObject::Face& face, QString text, bool expandTabs = false);

// `room` is the size available for the text. Wrapping and shortening apply only if its width is positive.
TextBlock LayOutText(const FontObject::Face& face, const QString& text, QSize room, UINT format);

// Draws the line with its top left corner at `position`.
void DrawLine(QPainter& painter, const FontObject& font, QPoint position, const TextLine& line,
              bool expandTabs = false);

} // namespace QtLayer
