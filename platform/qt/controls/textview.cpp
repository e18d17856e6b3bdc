// The text of a TextView, its positions and its scrolling.

#include "platform/qt/controls/textview.h"

#include <algorithm>
#include <cmath>

namespace QtLayer {

namespace {

constexpr QChar Dot(0x25CF);
constexpr size_t MostCachedFonts = 64;

int CountBefore(const std::vector<int>& positions, int position)
{
    return int(std::ranges::lower_bound(positions, position) - positions.begin());
}

} // namespace

TextView::TextView(std::wstring lineEnd) : m_lineEnd(std::move(lineEnd)), m_cursor(&m_document)
{
}

void TextView::SetPlainText(const QString& text)
{
    m_document.setPlainText(text);
    m_cursor.setPosition(0);
    TextChanged();
}

void TextView::TextChanged()
{
    m_text = m_document.toRawText();
    m_shown = m_masked ? QString(Length(), Dot) : m_text;
    if (m_singleLine)
        m_shown.replace(QChar::LineSeparator, ' ');
    m_caretAtLineEnd = false;
    m_lineEnds.clear();
    m_surrogatePairs.clear();
    const char16_t* const units = QStringView(m_text).utf16();
    for (int position = 0, length = Length(); position < length; ++position) {
        if (units[position] < QChar::LineSeparator)
            continue;
        if (units[position] == QChar::ParagraphSeparator || units[position] == QChar::LineSeparator)
            m_lineEnds.push_back(position);
        else if (SplitsSurrogatePair(m_text, position + 1))
            m_surrogatePairs.push_back(position);
    }
    LayOutAgain();
}

void TextView::TakeBackStep()
{
    m_document.undo(&m_cursor);
    m_document.clearUndoRedoStacks(QTextDocument::RedoStack);
    TextChanged();
}

void TextView::SetComposition(const ComposedText& composed)
{
    if (m_composition.Length() > 0) {
        m_composition = {};
        m_converted = {};
        TakeBackStep();
        m_cursor.setPosition(m_selectionBefore.start);
        m_cursor.setPosition(m_selectionBefore.end, QTextCursor::KeepAnchor);
    }
    if (composed.text.empty())
        return;
    m_selectionBefore = {m_cursor.anchor(), m_cursor.position()};
    const int start = m_cursor.selectionStart();
    QTextCharFormat format = m_cursor.charFormat();
    format.setFontUnderline(true);
    m_cursor.beginEditBlock(); // a step of its own, which TakeBackStep removes
    m_cursor.insertText(QString::fromStdU16String(composed.text), format);
    m_cursor.endEditBlock();
    m_composition = {start, m_cursor.position()};
    m_converted = {start + composed.converted.cpMin, start + composed.converted.cpMax};
    m_cursor.setPosition(start + composed.caret);
    TextChanged();
}

TextView::Surroundings TextView::TextAroundCaret() const
{
    constexpr int reach = 1000;
    const int caret = m_cursor.position();
    const bool composing = m_composition.Length() > 0;
    const TextRange left = composing ? m_composition : TextRange{caret, caret};
    const TextRange near = SurroundingsInParagraph(m_text, left, reach);
    const QString text = m_text.mid(near.start, left.start - near.start) + m_text.mid(left.end, near.end - left.end);
    const int position = left.start - near.start;
    return {text, position, composing ? position : std::clamp(m_cursor.anchor() - near.start, 0, int(text.size()))};
}

// --- Settings

void TextView::SetFont(const FontObject::Face& face)
{
    m_document.setDefaultFont(face.font);
    m_options.extraAscent = face.ascent - face.metrics.ascent();
    m_options.extraHeight = face.lineHeight - int(std::ceil(face.metrics.height()));
    LayOutAgain();
}

void TextView::SetWrapping(bool wrap, Qt::Alignment alignment)
{
    m_wrap = wrap;
    m_options.alignment = alignment;
    SetRoom(m_room);
}

void TextView::SetTabStop(double pixels)
{
    if (std::exchange(m_options.tabStop, pixels) != pixels)
        LayOutAgain();
}

void TextView::SetWordBreak(EDITWORDBREAKPROC procedure)
{
    m_options.wordBreak = procedure;
    LayOutAgain();
}

void TextView::SetLinkKinds(WPARAM kinds)
{
    m_linkKinds = kinds;
    m_shaped.clear();
}

void TextView::SetMasked(bool masked)
{
    m_masked = masked;
    TextChanged();
}

void TextView::SetSingleLine()
{
    m_singleLine = true;
    TextChanged();
}

void TextView::SetRoom(const QRect& room)
{
    m_room = room;
    m_shaped.clear();
    const int wrapWidth = m_wrap ? std::max(room.width() - CaretWidth, 0) : 0;
    if (std::exchange(m_options.wrapWidth, wrapWidth) != wrapWidth)
        m_flow.reset();
    ScrollTo(m_scrolled);
}

void TextView::LayOutAgain()
{
    m_flow.reset();
    m_shaped.clear();
    if (m_widths.size() > MostCachedFonts)
        m_widths.clear();
    ScrollTo(m_scrolled);
}

const TextFlow& TextView::Flow() const
{
    if (!m_flow)
        m_flow = BreakIntoLines(m_document, m_shown, m_options, m_widths);
    return *m_flow;
}

// --- Positions

std::wstring TextView::GetText(int from, int to) const
{
    return ReadText(from, std::min(to, m_composition.start)) + ReadText(std::max(from, m_composition.end), to);
}

std::wstring TextView::ReadText(int from, int to) const
{
    std::wstring text;
    const auto append = [&](int end) { text += m_text.mid(from, std::max(end - from, 0)).toStdWString(); };
    for (auto end = std::ranges::lower_bound(m_lineEnds, from); end != m_lineEnds.end() && *end < to; ++end) {
        append(*end);
        text += m_lineEnd;
        from = *end + 1;
    }
    append(to);
    return text;
}

int TextView::FromCaller(int position) const
{
    int first = 0;
    for (int last = Length(); first < last;) {
        const int middle = first + (last - first) / 2;
        if (ToCaller(middle) < position)
            first = middle + 1;
        else
            last = middle;
    }
    return first;
}

int TextView::ToCaller(int position) const
{
    const int composed = std::clamp(position, m_composition.start, m_composition.end);
    return CountForCaller(position) - (CountForCaller(composed) - CountForCaller(m_composition.start));
}

int TextView::CountForCaller(int position) const
{
    return position - CountBefore(m_surrogatePairs, position) +
           CountBefore(m_lineEnds, position) * (int(m_lineEnd.size()) - 1);
}

int TextView::NextCharacter(int position, Direction direction) const
{
    return QtLayer::NextCharacter(m_text, position, direction);
}

// A password is one word, so that the caret does not reveal its blanks.
int TextView::NextWord(int position, Direction direction) const
{
    if (m_masked)
        return direction == Direction::Forward ? Length() : 0;
    return QtLayer::NextWord(m_text, position, direction, m_options.wordBreak);
}

TextRange TextView::WordAt(int position) const
{
    return m_masked ? TextRange{0, Length()} : QtLayer::WordAt(m_text, position, m_options.wordBreak);
}

int TextView::LineAt(int position) const
{
    return int(&Flow().LineAt(position) - Lines().data());
}

int TextView::LineWithCaret() const
{
    const int line = LineAt(m_cursor.position());
    const bool betweenLines = line > 0 && Lines()[size_t(line) - 1].end == m_cursor.position();
    return betweenLines && m_caretAtLineEnd ? line - 1 : line;
}

// A blank at which the line wraps is not shown, so the caret stays before it.
int TextView::LastPositionIn(const Line& line) const
{
    return line.wrapped && m_text[line.end - 1].isSpace() ? line.end - 1 : line.end;
}

// --- Scrolling

QSize TextView::TextSize() const
{
    return {Flow().width + CaretWidth, Flow().height};
}

void TextView::ScrollTo(QPoint position)
{
    if (position.isNull()) { // needs no layout
        m_scrolled = position;
        return;
    }
    const QSize size = TextSize();
    // The width is a sum of character widths; the shaped text may put the caret slightly beyond it.
    const int right = m_wrap ? 0 : std::max(size.width(), Caret().right() + 1) - m_room.width();
    // Do not scroll a single line that is slightly taller than the view.
    const int bottom = Lines().size() > 1 ? size.height() - m_room.height() : 0;
    m_scrolled = {std::max(std::min(position.x(), right), 0), std::max(std::min(position.y(), bottom), 0)};
}

void TextView::ScrollToCaret()
{
    if (m_room.isEmpty()) // text set before the window has a size is shown from its start
        return;
    const QRect caret = Caret();
    QPoint place = m_scrolled;
    if (caret.left() < place.x()) // also show some text before the caret
        place.setX(caret.left() - m_room.width() / 4);
    else if (caret.right() >= place.x() + m_room.width())
        place.setX(caret.right() + 1 - m_room.width());
    if (caret.top() < place.y())
        place.setY(caret.top());
    else if (caret.bottom() >= place.y() + m_room.height())
        place.setY(caret.bottom() + 1 - m_room.height());
    ScrollTo(place);
}

} // namespace QtLayer
