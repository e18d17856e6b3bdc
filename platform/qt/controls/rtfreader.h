#pragma once
// Reads rich text (RTF in UTF-8) into a document: paragraphs with alignment, indents and spacing, and characters with
// font, size, colour and style. It skips anything unknown and never fails.

#include <QTextDocument>

#include <string_view>

namespace QtLayer {

constexpr int TwipsPerPixel = 15;

bool IsRtf(std::string_view text);
void ReadRtf(std::string_view rtf, QTextDocument& document);

} // namespace QtLayer
