#include "platform/qt/controls/textbreaks.h"

#include <QTextBoundaryFinder>
#include <QTextLayout>

#include <algorithm>
#include <string>

namespace QtLayer {

namespace {

constexpr int LongestWord = 1000;    // a longer one counts as several
constexpr int LongestCharacter = 64; // a multiple of a flag, so that a row of flags is cut between two

QStringView Slice(QStringView text, TextRange range)
{
    return text.sliced(range.start, range.Length());
}

// A part of the text as a word-break procedure reads it.
class CustomBreaks {
public:
    CustomBreaks(QStringView text, TextRange range, EDITWORDBREAKPROC procedure)
        : m_start(range.start)
        , m_procedure(procedure)
    {
        for (const QChar character : Slice(text, range))
            m_text += character == QChar::ParagraphSeparator ? L'\r' : wchar_t(character.unicode());
    }

    int Classify(int position) const { return Call(position, WB_CLASSIFY); }
    int Find(int position, int action) const
    {
        return m_start + std::clamp(Call(position, action), 0, int(m_text.size()));
    }

private:
    int Call(int position, int action) const
    {
        return m_procedure(m_text.c_str(), position - m_start, int(m_text.size()), action);
    }

    std::wstring m_text;
    int m_start;
    EDITWORDBREAKPROC m_procedure;
};

// Returns the part of the range around the character that has no letters, such as emoji and blanks; the range itself
// for a letter and its marks. QTextLayout applies the rules of Thai and Indic letters also to the emoji beside them,
// and so takes flags, joined emoji and surrogate pairs apart.
TextRange WithoutLetters(QStringView text, TextRange range, int character)
{
    const auto scriptAt = [text](int at) {
        at -= SplitsSurrogatePair(text, at);
        return SplitsSurrogatePair(text, at + 1) ? QChar::script(QChar::surrogateToUcs4(text[at], text[at + 1]))
                                                 : text[at].script();
    };
    TextRange part{character, character};
    while (part.end < range.end && scriptAt(part.end) <= QChar::Script_Common)
        ++part.end;
    while (part.start > range.start && scriptAt(part.start - 1) <= QChar::Script_Common)
        --part.start;
    while (part.start < part.end && scriptAt(part.start) == QChar::Script_Inherited) // marks of the letter before
        ++part.start;
    return part.Contains(character) ? part : range;
}

int Step(QStringView text, int position, Direction direction, QTextLayout::CursorMode mode)
{
    // The end of a paragraph is a step of its own.
    const int crossed = direction == Direction::Forward ? position : position - 1;
    if (crossed < 0 || crossed >= text.size())
        return position;
    if (text[crossed] == QChar::ParagraphSeparator)
        return direction == Direction::Forward ? position + 1 : crossed;

    const bool byWord = mode == QTextLayout::SkipWords;
    TextRange near = SurroundingsInParagraph(text, {position, position}, byWord ? LongestWord : LongestCharacter);
    if (!byWord)
        near = WithoutLetters(text, near, crossed);
    const QTextLayout layout(Slice(text, near).toString());
    return near.start + (direction == Direction::Forward ? layout.nextCursorPosition(position - near.start, mode)
                                                         : layout.previousCursorPosition(position - near.start, mode));
}

TextRange RunOfOneClass(QStringView text, int position, EDITWORDBREAKPROC wordBreak)
{
    const TextRange near = Surroundings(text, {position, position}, LongestWord);
    const CustomBreaks breaks(text, near, wordBreak);
    const int wanted = breaks.Classify(position);
    TextRange run{position, position};
    while (run.start > near.start && breaks.Classify(run.start - 1) == wanted)
        --run.start;
    while (run.end < near.end && breaks.Classify(run.end) == wanted)
        ++run.end;
    return run;
}

// Returns the last place in the range, its end included, where a line may start; the range's start if there is none.
int LastLineBoundary(QStringView text, TextRange range)
{
    // The boundary at the range's end depends on the character after it.
    const int end = Surroundings(text, range, 1).end;
    QTextBoundaryFinder finder(QTextBoundaryFinder::Line, Slice(text, {range.start, end}));
    finder.setPosition(range.Length());
    return finder.isAtBoundary() ? range.end : range.start + int(std::max<qsizetype>(finder.toPreviousBoundary(), 0));
}

} // namespace

bool SplitsSurrogatePair(QStringView text, int position)
{
    return position > 0 && position < text.size() && text[position].isLowSurrogate() &&
           text[position - 1].isHighSurrogate();
}

TextRange Surroundings(QStringView text, TextRange range, int reach)
{
    const int start = std::max(range.start - reach, 0);
    const int end = std::min(range.end + reach, int(text.size()));
    return {start - SplitsSurrogatePair(text, start), end + SplitsSurrogatePair(text, end)};
}

TextRange SurroundingsInParagraph(QStringView text, TextRange range, int reach)
{
    const QChar separator(QChar::ParagraphSeparator);
    const TextRange near = Surroundings(text, range, reach);
    const int before = int(Slice(text, {near.start, range.start}).lastIndexOf(separator));
    const int after = int(Slice(text, {range.end, near.end}).indexOf(separator));
    return {near.start + before + 1, after < 0 ? near.end : range.end + after};
}

int NextCharacter(QStringView text, int position, Direction direction)
{
    return Step(text, position, direction, QTextLayout::SkipCharacters);
}

int NextWord(QStringView text, int position, Direction direction, EDITWORDBREAKPROC wordBreak)
{
    if (!wordBreak)
        return Step(text, position, direction, QTextLayout::SkipWords);
    const CustomBreaks breaks(text, Surroundings(text, {position, position}, LongestWord), wordBreak);
    const int boundary = breaks.Find(position, direction == Direction::Forward ? WB_MOVEWORDRIGHT : WB_MOVEWORDLEFT);
    return boundary + SplitsSurrogatePair(text, boundary);
}

TextRange WordAt(QStringView text, int position, EDITWORDBREAKPROC wordBreak)
{
    const auto isBlank = [text](int at) { return at < 0 || at >= text.size() || text[at].isSpace(); };
    if (isBlank(position) && isBlank(position - 1))
        return {position, position};
    if (isBlank(position)) // directly behind a word
        position = NextCharacter(text, position, Direction::Backward);
    if (wordBreak)
        return RunOfOneClass(text, position, wordBreak);
    int end = NextWord(text, position, Direction::Forward, nullptr);
    while (end > position && isBlank(end - 1))
        --end;
    return {NextWord(text, end, Direction::Backward, nullptr), end};
}

int FindLineBreak(QStringView text, TextRange fitting, EDITWORDBREAKPROC wordBreak)
{
    int next = fitting.start;
    if (wordBreak) {
        // The procedure returns the last character in front of the word, or the start when nothing is in front of it.
        const CustomBreaks breaks(text, {fitting.start, fitting.end + 1}, wordBreak);
        if (const int last = breaks.Find(fitting.end + 1, WB_LEFTBREAK); last > fitting.start)
            next = std::min(last + 1, fitting.end);
    } else {
        // The search is slow, so it first tries the last word alone.
        const int lastWord = fitting.start + int(std::max<qsizetype>(Slice(text, fitting).lastIndexOf(u' '), 0));
        next = LastLineBoundary(text, {lastWord, fitting.end});
        if (next == lastWord && lastWord > fitting.start)
            next = LastLineBoundary(text, fitting);
    }
    return next > fitting.start ? next : fitting.end;
}

} // namespace QtLayer
