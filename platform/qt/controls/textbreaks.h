#pragma once
// The boundaries of characters, words and lines in a document's raw text. Each function reads only the surroundings of
// its position, so its time does not depend on the length of the text.
//
// Where a word-break procedure is given, it decides; with null the rules of Unicode apply.

#include "platform/controls.h"

#include <QStringView>

namespace QtLayer {

struct TextRange {
    int start = 0;
    int end = 0;

    int Length() const { return end - start; }
    bool Contains(int position) const { return position >= start && position < end; }
};

enum class Direction { Backward, Forward };
enum class Side { Left, Right };

// Malformed text may contain an unpaired surrogate, which counts as a character.
bool SplitsSurrogatePair(QStringView text, int position);
// The range, widened by `reach` on both sides as far as the text allows.
TextRange Surroundings(QStringView text, TextRange range, int reach);
TextRange SurroundingsInParagraph(QStringView text, TextRange range, int reach);

int NextCharacter(QStringView text, int position, Direction direction);
int NextWord(QStringView text, int position, Direction direction, EDITWORDBREAKPROC wordBreak);
TextRange WordAt(QStringView text, int position, EDITWORDBREAKPROC wordBreak);

// Returns where the next line starts, when only `fitting` has room and more text follows in the paragraph. A word that
// fills the whole line is cut.
int FindLineBreak(QStringView text, TextRange fitting, EDITWORDBREAKPROC wordBreak);

} // namespace QtLayer
