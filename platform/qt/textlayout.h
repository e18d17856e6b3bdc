#pragma once
// Breaks a text into lines and measures them. Measuring and drawing both start here, so they cannot disagree.

#include "platform/qt/fonts.h"

#include <QPainter>

#include <vector>

namespace QtLayer {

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

// `room` is the rectangle that the text is for; only a positive width breaks or shortens anything.
TextBlock LayOutText(const FontObject::Face& face, const QString& text, QSize room, UINT format);

// The top left corner of the line goes to the point.
void DrawLine(QPainter& painter, const FontObject& font, QPoint position, const TextLine& line,
              bool expandTabs = false);

} // namespace QtLayer
