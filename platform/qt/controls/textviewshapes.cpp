// The parts of TextView that need shaped text: the caret's place, hit tests and painting.

#include "platform/qt/controls/textlinks.h"
#include "platform/qt/controls/textview.h"
#include "platform/qt/textlayout.h"

#include <algorithm>
#include <cmath>

namespace QtLayer {

namespace {

constexpr size_t MostShapedPieces = 200;

// Adds the format for the part of `range` that lies in the piece.
void AddFormat(QList<QTextLayout::FormatRange>& formats, TextRange piece, TextRange range,
               const QTextCharFormat& format)
{
    const int start = std::max(range.start, piece.start);
    if (const int length = std::min(range.end, piece.end) - start; length > 0)
        formats.append({start - piece.start, length, format});
}

// The place of a selected line end. Qt would leave a gap before it when the last letter reaches beyond its own width.
QRectF LineEnd(const QTextLine& line, bool rightToLeft)
{
    const QRectF text = line.naturalTextRect();
    const double width = text.height() / 4;
    const double left = text.left() + (rightToLeft ? -width : line.horizontalAdvance());
    return {left, text.top(), width, text.height()};
}

bool HasRightToLeft(QStringView text)
{
    return std::ranges::any_of(text, [](QChar character) {
        return character.direction() == QChar::DirR || character.direction() == QChar::DirAL;
    });
}

} // namespace

QList<QTextLayout::FormatRange> TextView::FormatsOf(const Piece& piece) const
{
    QList<QTextLayout::FormatRange> formats;
    for (const TextFlow::Run& run : Flow().RunsIn(piece)) {
        if (!run.format.isEmpty())
            AddFormat(formats, piece, run, run.format);
    }
    for (const TextRange link : FindLinks(m_text, piece, m_linkKinds)) {
        QTextCharFormat format;
        MakeLink(format);
        AddFormat(formats, piece, link, format);
    }
    return formats;
}

// The result has one line. Its coordinates count from the piece's left edge.
const QTextLayout& TextView::Shape(const Line& line, const Piece& piece) const
{
    if (const auto known = m_shaped.find(piece.start); known != m_shaped.end())
        return known->second;
    if (m_shaped.size() >= MostShapedPieces)
        m_shaped.clear();

    QTextOption option(line.alignment);
    option.setWrapMode(QTextOption::NoWrap);
    option.setTextDirection(line.rightToLeft ? Qt::RightToLeft : Qt::LeftToRight);
    option.setTabStopDistance(m_options.tabStop);
    if (line.leftMargin > piece.left)
        option.setTabs({{line.leftMargin - piece.left, QTextOption::LeftTab}});
    const double room = line.pieceCount == 1 ? m_room.width() - CaretWidth - piece.left : 0;

    Piece shown = piece;
    shown.end = std::min(piece.end, LastPositionIn(line)); // a blank at the end would shift aligned text

    QTextLayout& layout = m_shaped[piece.start];
    layout.setText(m_shown.mid(piece.start, shown.Length()));
    layout.setFont(m_document.defaultFont());
    layout.setFormats(FormatsOf(shown));
    layout.setTextOption(option);
    layout.setCacheEnabled(true);
    layout.beginLayout();
    layout.createLine().setLineWidth(m_wrap && room > 0 ? room : std::max(room, piece.width));
    layout.endLayout();
    return layout;
}

// Left and Right lead through all positions of a line in the order of their places, and then into the line that the
// text continues in, at its edge. Where two directions meet, two positions may have the same place.
int TextView::PositionBeside(Side side) const
{
    const int position = m_cursor.position();
    const Line& line = Lines()[size_t(LineWithCaret())];
    const Piece& piece = Flow().PieceAt(line, position);
    const Direction direction = DirectionTo(side);
    int edge = position;
    if (RunsToTheLeft(line, piece)) {
        if (const std::optional<int> next = NextPlaceIn(line, piece, side, position))
            return *next;
        edge = direction == Direction::Forward ? LastPlaceIn(line, piece) : piece.start;
    }
    const int beyond = NextCharacter(edge, direction);
    if (beyond == edge)
        return position;
    const Line& nextLine = Flow().LineAt(beyond);
    const Piece& nextPiece = Flow().PieceAt(nextLine, beyond);
    if (nextLine.rightToLeft != line.rightToLeft || !RunsToTheLeft(nextLine, nextPiece))
        return beyond;
    return NextPlaceIn(nextLine, nextPiece, side, std::nullopt).value_or(beyond);
}

// Returns whether any of the piece's letters do.
bool TextView::RunsToTheLeft(const Line& line, const Piece& piece) const
{
    return line.rightToLeft || HasRightToLeft(QStringView(m_shown).sliced(piece.start, piece.Length()));
}

int TextView::LastPlaceIn(const Line& line, const Piece& piece)
{
    return piece.end - (line.wrapped || piece.end < line.end);
}

// Returns the first position on the way through the piece to that side, or the first one after `from`.
std::optional<int> TextView::NextPlaceIn(const Line& line, const Piece& piece, Side side, std::optional<int> from) const
{
    const QTextLine shaped = Shape(line, piece).lineAt(0);
    const int sign = side == Side::Right ? 1 : -1;
    const auto place = [&](int at) { return std::pair(sign * shaped.cursorToX(at - piece.start), sign * at); };
    const auto current = from ? place(*from) : std::pair(-HUGE_VAL, 0);
    constexpr std::pair<double, int> none{HUGE_VAL, 0};
    auto nearest = none;
    for (int at = piece.start; at <= LastPlaceIn(line, piece);
         at = std::max(NextCharacter(at, Direction::Forward), at + 1)) {
        if (const auto other = place(at); other > current)
            nearest = std::min(nearest, other);
    }
    return nearest == none ? std::nullopt : std::optional(sign * nearest.second);
}

int TextView::SelectionEnd(Side side) const
{
    const int start = m_cursor.selectionStart();
    const int end = m_cursor.selectionEnd();
    const QPoint startPlace = PlaceOf(start);
    const QPoint endPlace = PlaceOf(end);
    const bool isFirst = startPlace.y() == endPlace.y() ? (side == Side::Left) == (startPlace.x() <= endPlace.x())
                                                        : DirectionTo(side) == Direction::Backward;
    return isFirst ? start : end;
}

Direction TextView::DirectionTo(Side side) const
{
    const bool rightToLeft = Lines()[size_t(LineWithCaret())].rightToLeft;
    return (side == Side::Right) != rightToLeft ? Direction::Forward : Direction::Backward;
}

QRect TextView::CaretIn(const Line& line, int position) const
{
    const Piece& piece = Flow().PieceAt(line, position);
    const double x = piece.left + Shape(line, piece).lineAt(0).cursorToX(position - piece.start);
    return {int(std::min<double>(x, LargestExtent)), line.top, CaretWidth, line.height};
}

QPoint TextView::PlaceOf(int position) const
{
    return CaretIn(Flow().LineAt(position), position).topLeft() + Corner();
}

QRect TextView::CaretArea() const
{
    return Caret().translated(Corner());
}

int TextView::PositionIn(const Line& line, int x) const
{
    x -= Corner().x();
    const Piece& piece = Flow().PieceAtX(line, x);
    int position = piece.start + Shape(line, piece).lineAt(0).xToCursor(x - piece.left);
    if (position > piece.start) // QTextLine may return a place inside an emoji
        position = NextCharacter(NextCharacter(position, Direction::Backward), Direction::Forward);
    return std::min(position, LastPositionIn(line));
}

std::optional<TextRange> TextView::LinkAt(QPoint point) const
{
    const QPoint inText = point - Corner();
    const Line& line = Flow().LineAtHeight(inText.y());
    const Piece& piece = Flow().PieceAtX(line, inText.x());
    const QTextLine shaped = Shape(line, piece).lineAt(0);
    const QRectF drawn = shaped.naturalTextRect();
    const double x = inText.x() - piece.left;
    if (!m_room.contains(point) || inText.y() >= line.top + line.height || x < drawn.left() || x >= drawn.right())
        return std::nullopt;

    const int position = piece.start + shaped.xToCursor(x, QTextLine::CursorOnCharacter);
    if (position >= piece.end)
        return std::nullopt;
    if (const std::vector<TextRange> links = FindLinks(m_text, {position, position + 1}, m_linkKinds); !links.empty())
        return links.front();
    return Flow().AnchorAt(m_text, position);
}

std::wstring TextView::AddressOf(TextRange link) const
{
    const QString address = Flow().RunsIn(link).front().format.anchorHref();
    return address.isEmpty() ? GetText(link.start, link.end) : address.toStdWString();
}

void TextView::Paint(QPainter& painter, const Look& look) const
{
    painter.save();
    painter.setClipRect(m_room, Qt::IntersectClip);
    painter.setPen(look.text);
    const QRectF area = painter.clipBoundingRect().translated(-Corner());
    // Letters may reach into the neighbouring lines.
    const Line& top = Flow().LineAtHeight(int(area.top()));
    const Line& bottom = Flow().LineAtHeight(int(area.bottom()));
    const Line* const last = &Flow().LineAtHeight(bottom.top + bottom.height);
    for (const Line* line = &Flow().LineAtHeight(top.top - 1); line <= last; ++line) {
        for (const Piece& piece :
             std::span(&Flow().PieceAtX(*line, area.left()), &Flow().PieceAtX(*line, area.right()) + 1))
            PaintPiece(painter, look, *line, piece);
    }
    if (look.caret)
        painter.fillRect(CaretArea(), look.text);
    painter.restore();
}

void TextView::PaintPiece(QPainter& painter, const Look& look, const Line& line, const Piece& piece) const
{
    QTextCharFormat format;
    format.setBackground(ToQColor(GetSysColor(COLOR_HIGHLIGHT)));
    format.setForeground(ToQColor(GetSysColor(COLOR_HIGHLIGHTTEXT)));
    const QTextLayout& layout = Shape(line, piece);
    const QTextLine shaped = layout.lineAt(0);
    const QPointF corner = Corner() + QPointF(piece.left, line.baseline - shaped.ascent());
    const TextRange shown{piece.start, piece.start + int(layout.text().size())};
    QList<QTextLayout::FormatRange> selections;
    AddFormat(selections, shown, m_converted, format);
    if (look.selection) {
        const TextRange selected{m_cursor.selectionStart(), m_cursor.selectionEnd()};
        AddFormat(selections, shown, selected, format);
        const bool endsLine = shown.end < piece.end || (piece.end == line.end && !line.wrapped);
        if (endsLine && selected.Contains(shown.end))
            painter.fillRect(LineEnd(shaped, line.rightToLeft).translated(corner).toAlignedRect(), format.background());
    }
    layout.draw(&painter, corner, selections);
}

} // namespace QtLayer
