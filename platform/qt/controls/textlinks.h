#pragma once
// Finds the addresses that a rich edit shows as links.

#include "platform/qt/controls/textbreaks.h"

#include <QTextCharFormat>

#include <vector>

namespace QtLayer {

// Returns the links that touch `range`, which lies in one paragraph. `kinds` holds AURL_* flags.
std::vector<TextRange> FindLinks(QStringView text, TextRange range, WPARAM kinds);

void MakeLink(QTextCharFormat& format);

} // namespace QtLayer
