#include "platform/qt/controls/textview.h"

#include <QAbstractTextDocumentLayout>
#include <QPalette>
#include <QTextBlock>
#include <QTextLayout>

#include <algorithm>
#include <cmath>

namespace QtLayer {

namespace {

constexpr QChar Dot(0x25CF);
constexpr int CaretWidth = 1;

bool IsLineEnd(QChar character)
{
    return character == QChar::ParagraphSeparator || character == QChar::LineSeparator;
}

bool HasEndlessWord(const QString& text)
{
    constexpr int longestWord = 5000;
    int length = 0;
    return std::any_of(text.begin(), text.end(), [&](QChar character) {
        length = character == ' ' || character == '\n' ? 0 : length + 1;
        return length > longestWord;
    });
}

// Malformed text may contain an unpaired surrogate, which callers see as a separate character.
bool StartsSurrogatePair(const QString& text, qsizetype index)
{
    return text[index].isHighSurrogate() && index + 1 < text.size() && text[index + 1].isLowSurrogate();
}

} // namespace

void MakeLink(QTextCharFormat& format, const QString& target)
{
    format.setAnchor(true);
    format.setAnchorHref(target);
    format.setFontUnderline(true);
    format.setForeground(ToQColor(GetSysColor(COLOR_HOTLIGHT)));
}

TextView::TextView(std::wstring lineEnd) : m_lineEnd(std::move(lineEnd)), m_cursor(&m_document)
{
    m_document.setDocumentMargin(0);
}

void TextView::SetPlainText(const QString& text)
{
    PrepareFor(text);
    m_document.setPlainText(text);
    m_cursor.setPosition(0);
    TextChanged();
}

void TextView::TextChanged()
{
    if (m_mask)
        m_mask->setPlainText(QString(Length(), Dot));
    m_lines.clear();
    ScrollTo(m_scrolled);
}

void TextView::SetFont(const FontObject::Face& face)
{
    m_document.setDefaultFont(face.font);
    if (m_mask)
        m_mask->setDefaultFont(face.font);
    m_above = face.ascent - face.metrics.ascent();
    m_lines.clear();
    ScrollTo(m_scrolled);
}

void TextView::SetWrapping(bool wrap, Qt::Alignment alignment)
{
    m_wrap = wrap;
    QTextOption option(alignment);
    option.setWrapMode(wrap ? QTextOption::WrapAtWordBoundaryOrAnywhere : QTextOption::NoWrap);
    m_document.setDefaultTextOption(option);
    if (m_mask)
        m_mask->setDefaultTextOption(option);
    LayOut();
}

void TextView::PrepareFor(const QString& text)
{
    if (!m_wrap || !HasEndlessWord(text))
        return;
    QTextOption option = m_document.defaultTextOption();
    option.setWrapMode(QTextOption::WrapAnywhere);
    m_document.setDefaultTextOption(option);
}

void TextView::SetMasked(bool masked)
{
    if (masked == bool(m_mask))
        return;
    m_mask.reset(masked ? m_document.clone() : nullptr);
    if (m_mask)
        m_mask->setDocumentMargin(0); // setting new text would restore the default margin
    TextChanged();
}

void TextView::SetRoom(const QRect& room)
{
    if (m_room == room)
        return;
    m_room = room;
    LayOut();
}

void TextView::LayOut()
{
    const bool aligned = Shown().defaultTextOption().alignment() != Qt::AlignLeft;
    Shown().setTextWidth(m_wrap || aligned ? std::max(m_room.width() - CaretWidth, 1) : -1);
    m_lines.clear();
    ScrollTo(m_scrolled);
}

std::wstring TextView::GetText(int from, int to) const
{
    std::wstring text;
    const QString raw = m_document.toRawText().mid(from, std::max(to - from, 0));
    for (const wchar_t character : raw.toStdWString()) {
        if (IsLineEnd(QChar(char16_t(character))) && character < 0x10000)
            text += m_lineEnd;
        else
            text += character;
    }
    return text;
}

int TextView::FromCaller(int position) const
{
    const QString raw = m_document.toRawText();
    int counted = 0;
    int result = 0;
    while (result < Length() && counted < position) {
        counted += IsLineEnd(raw[result]) ? int(m_lineEnd.size()) : 1;
        result += StartsSurrogatePair(raw, result) ? 2 : 1;
    }
    return std::min(result, Length());
}

int TextView::ToCaller(int position) const
{
    const QString raw = m_document.toRawText().left(position);
    const auto lineEnds = std::count_if(raw.begin(), raw.end(), IsLineEnd);
    qsizetype pairs = 0;
    for (qsizetype index = 0; index < raw.size(); ++index)
        pairs += StartsSurrogatePair(raw, index);
    return int(raw.size() - pairs + lineEnds * qsizetype(m_lineEnd.size() - 1));
}

const std::vector<TextView::Line>& TextView::Lines() const
{
    if (!m_lines.empty())
        return m_lines;
    QAbstractTextDocumentLayout& layout = *Shown().documentLayout();
    for (QTextBlock block = Shown().begin(); block.isValid(); block = block.next()) {
        const double top = layout.blockBoundingRect(block).top();
        const QTextLayout& lines = *block.layout();
        for (int i = 0; i < lines.lineCount(); ++i) {
            const QTextLine line = lines.lineAt(i);
            m_lines.push_back({block.position() + line.textStart(), line.textLength(), int(std::floor(top + line.y())),
                               int(std::ceil(line.height()))});
        }
    }
    return m_lines;
}

int TextView::LineAt(int position) const
{
    const std::vector<Line>& lines = Lines();
    const auto after = std::upper_bound(lines.begin(), lines.end(), position,
                                        [](int value, const Line& line) { return value < line.start; });
    return std::max(int(after - lines.begin()) - 1, 0);
}

QSize TextView::TextSize() const
{
    const QSizeF size = Shown().documentLayout()->documentSize();
    return {int(std::ceil(m_wrap ? size.width() : Shown().idealWidth())) + CaretWidth,
            int(std::ceil(size.height())) + Above()};
}

void TextView::ScrollTo(QPoint position)
{
    const QSize size = TextSize();
    const int right = m_wrap ? 0 : std::max(size.width() - m_room.width(), 0);
    const int bottom = std::max(size.height() - m_room.height(), 0);
    // Do not scroll a single line that is slightly taller than the view.
    const bool scrollsDown = Lines().size() > 1;
    m_scrolled = {std::clamp(position.x(), 0, right), scrollsDown ? std::clamp(position.y(), 0, bottom) : 0};
}

void TextView::ScrollToCaret()
{
    if (m_room.isEmpty()) // text set before the window has a size is shown from its start
        return;
    const QRect caret = CaretIn(m_cursor.position());
    QPoint place = m_scrolled;
    if (caret.left() < place.x()) // also show some text before the caret
        place.setX(caret.left() - m_room.width() / 4);
    else if (caret.right() >= place.x() + m_room.width())
        place.setX(caret.right() + 1 - m_room.width());
    const int bottom = caret.bottom() + Above();
    if (caret.top() < place.y())
        place.setY(caret.top());
    else if (bottom >= place.y() + m_room.height())
        place.setY(bottom + 1 - m_room.height());
    ScrollTo(place);
}

QRect TextView::CaretIn(int position) const
{
    QAbstractTextDocumentLayout& layout = *Shown().documentLayout();
    const QTextBlock block = Shown().findBlock(position);
    const QPointF corner = layout.blockBoundingRect(block).topLeft();
    const int inBlock = position - block.position();
    const QTextLine line = block.layout()->lineForTextPosition(inBlock);
    if (!line.isValid())
        return {corner.toPoint(), QSize(CaretWidth, 1)};
    return {int(corner.x() + line.cursorToX(inBlock)), int(std::floor(corner.y() + line.y())), CaretWidth,
            int(std::ceil(line.height()))};
}

QPoint TextView::PlaceOf(int position) const
{
    return CaretIn(position).topLeft() + Corner();
}

QRect TextView::CaretArea() const
{
    return CaretIn(m_cursor.position()).translated(Corner());
}

int TextView::PositionAt(QPoint point) const
{
    return std::clamp(Shown().documentLayout()->hitTest(point - Corner(), Qt::FuzzyHit), 0, Length());
}

QString TextView::LinkAt(QPoint point, int& from, int& to) const
{
    const int position = Shown().documentLayout()->hitTest(point - Corner(), Qt::ExactHit);
    if (position < 0 || !m_room.contains(point))
        return {};
    const QTextBlock block = m_document.findBlock(position);
    QString link;
    for (auto part = block.begin(); !part.atEnd(); ++part) {
        const QTextFragment fragment = part.fragment();
        const QString target = fragment.charFormat().anchorHref();
        // A link may consist of several fragments with different formats.
        if (target.isEmpty() || target != link || fragment.position() != to)
            from = fragment.position();
        link = target;
        to = fragment.position() + fragment.length();
        const bool hit = position >= from && position < to;
        if (!hit)
            continue;
        for (++part; !part.atEnd() && part.fragment().charFormat().anchorHref() == link; ++part)
            to = part.fragment().position() + part.fragment().length();
        return link;
    }
    return {};
}

void TextView::Paint(QPainter& painter, const Look& look) const
{
    painter.save();
    painter.setClipRect(m_room, Qt::IntersectClip);
    painter.translate(m_room.topLeft() - m_scrolled);
    PaintAll(painter, look);
    painter.restore();
}

std::pair<int, int> TextView::VisibleRange() const
{
    int first = 0;
    for (const Line& line : Lines()) {
        if (line.top + line.height + Above() < m_scrolled.y())
            first = line.start;
        else if (line.top > m_scrolled.y() + m_room.height())
            return {first, std::max(line.start, first)};
    }
    return {first, Length()};
}

void TextView::PaintAll(QPainter& painter, const Look& look) const
{
    QAbstractTextDocumentLayout::PaintContext context;
    context.palette.setColor(QPalette::Text, look.text);
    context.cursorPosition = look.caret ? m_cursor.position() : -1;
    context.clip = QRectF(m_scrolled, m_room.size()).translated(0, -m_above); // the other lines are not drawn
    if (look.selection && m_cursor.hasSelection()) {
        // Qt needs minutes for the outline of a selection of many thousand lines, so it gets only the visible ones.
        const auto [first, last] = VisibleRange();
        QTextCursor selected(&Shown());
        selected.setPosition(std::clamp(m_cursor.anchor(), first, last));
        selected.setPosition(std::clamp(m_cursor.position(), first, last), QTextCursor::KeepAnchor);
        QTextCharFormat format;
        format.setBackground(ToQColor(GetSysColor(COLOR_HIGHLIGHT)));
        format.setForeground(ToQColor(GetSysColor(COLOR_HIGHLIGHTTEXT)));
        context.selections.append({selected, format});
    }
    painter.save();
    painter.translate(0, m_above);
    Shown().documentLayout()->draw(&painter, context);
    painter.restore();
}

} // namespace QtLayer
