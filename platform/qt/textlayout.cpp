#include "platform/qt/textlayout.h"

#include <QTextLayout>

#include <algorithm>
#include <cmath>

namespace QtLayer {

namespace {

constexpr QChar Ellipsis(0x2026);

// Calls `visit(x, piece)` for the pieces between tabs and returns where the line ends.
template <typename Visitor>
double VisitPieces(const FontObject::Face& face, const QString& text, bool expandTabs, const Visitor& visit)
{
    double x = 0;
    for (qsizetype start = 0; start <= text.size();) {
        const qsizetype tab = expandTabs ? text.indexOf('\t', start) : -1;
        const QString piece = tab < 0 && start == 0 ? text : text.mid(start, tab < 0 ? -1 : tab - start);
        visit(x, piece);
        x += face.WidthOf(piece);
        if (tab < 0)
            break;
        x = (std::floor(x / face.tabWidth) + 1) * face.tabWidth;
        start = tab + 1;
    }
    return x;
}

QStringList SplitParagraphs(QString text, UINT format)
{
    if (format & DT_SINGLELINE)
        return {text.replace('\r', ' ').replace('\n', ' ')};
    // A line ends with CR or LF, or with both in either order.
    const auto isLineEnd = [&](qsizetype at) {
        return at < text.size() && (text.at(at) == '\r' || text.at(at) == '\n');
    };
    QStringList paragraphs;
    qsizetype start = 0;
    for (qsizetype at = 0; at < text.size(); ++at) {
        if (!isLineEnd(at))
            continue;
        paragraphs.append(text.mid(start, at - start));
        if (isLineEnd(at + 1) && text.at(at + 1) != text.at(at))
            ++at;
        start = at + 1;
    }
    paragraphs.append(text.mid(start));
    return paragraphs;
}

QStringList WrapLines(const FontObject::Face& face, const QString& text, int width, QTextOption::WrapMode mode)
{
    QTextOption option;
    option.setWrapMode(mode);
    QTextLayout layout(text, face.font);
    layout.setTextOption(option);
    layout.beginLayout();
    QStringList lines;
    for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
        line.setLineWidth(width);
        lines.append(text.mid(line.textStart(), line.textLength()));
    }
    layout.endLayout();
    return lines;
}

// Before Qt cuts a word it looks for the word's end, once for each line. To keep that from taking quadratic time, it
// gets the paragraph in portions; the last line of a portion is incomplete and starts the next one.
QStringList WrapCuttingWords(const FontObject::Face& face, const QString& paragraph, int width)
{
    QStringList lines;
    qsizetype portion = 512;
    for (qsizetype start = 0;;) {
        QStringList more =
            WrapLines(face, paragraph.mid(start, portion), width, QTextOption::WrapAtWordBoundaryOrAnywhere);
        if (start + portion >= paragraph.size())
            return lines + more;
        start += portion - more.takeLast().size();
        if (more.isEmpty())
            portion *= 2;
        lines += more;
    }
}

void BreakWords(const FontObject::Face& face, const QString& paragraph, int width, UINT format, QStringList& lines)
{
    for (QString& line : format& DT_EDITCONTROL ? WrapCuttingWords(face, paragraph, width)
                                                : WrapLines(face, paragraph, width, QTextOption::WordWrap)) {
        while (line.endsWith(' '))
            line.chop(1);
        lines.append(std::move(line));
    }
}

// Keeps the last part of a path as long as there is room for it.
QString ShortenPath(const FontObject::Face& face, const QString& text, double width)
{
    const qsizetype separator = std::max(text.lastIndexOf('\\'), text.lastIndexOf('/'));
    if (separator < 0)
        return face.metrics.elidedText(text, Qt::ElideRight, width);
    const QString end = text.mid(separator);
    const double room = width - face.metrics.horizontalAdvance(end);
    if (room <= face.metrics.horizontalAdvance(Ellipsis))
        return face.metrics.elidedText(Ellipsis + end, Qt::ElideRight, width);
    return face.metrics.elidedText(text.left(separator), Qt::ElideRight, room) + end;
}

// Returns a start of the line that is too wide already, so that the rest need not be shaped; or the whole line.
QString OverflowingStart(const FontObject::Face& face, const QString& line, int width)
{
    for (qsizetype length = 256; length < line.size(); length *= 2) {
        if (QString start = line.left(length); MeasureLine(face, start).width > 2.0 * width)
            return start;
    }
    return line;
}

QString ShortenLine(const FontObject::Face& face, const QString& line, int width, UINT format)
{
    return format & DT_PATH_ELLIPSIS ? ShortenPath(face, line, width)
                                     : face.metrics.elidedText(line, Qt::ElideRight, width);
}

// Keeps only the lines that fit; the last of them shows that text was omitted.
void DropHiddenLines(QStringList& lines, int roomHeight, int lineHeight)
{
    const int visible = std::max(1, roomHeight / std::max(lineHeight, 1));
    if (roomHeight <= 0 || lines.size() <= visible)
        return;
    lines = lines.mid(0, visible);
    lines.last() += Ellipsis;
}

} // namespace

TextLine MeasureLine(const FontObject::Face& face, QString text, bool expandTabs)
{
    if (!expandTabs)
        text.replace('\t', ' ');
    const double width = VisitPieces(face, text, expandTabs, [](double, const QString&) {});
    return {std::move(text), int(std::clamp<double>(std::ceil(width), 0, LargestExtent))};
}

TextBlock LayOutText(const FontObject::Face& face, const QString& text, QSize room, UINT format)
{
    TextBlock block;
    block.lineHeight = face.lineHeight + (format & DT_EXTERNALLEADING ? face.leading : 0);
    if (text.isEmpty())
        return block;

    QStringList lines;
    const bool breakWords = format & DT_WORDBREAK && !(format & DT_SINGLELINE) && room.width() > 0;
    for (const QString& paragraph : SplitParagraphs(text, format)) {
        if (breakWords && !paragraph.isEmpty())
            BreakWords(face, paragraph, room.width(), format, lines);
        else
            lines.append(paragraph);
    }
    lines.resize(std::min<qsizetype>(lines.size(), LargestExtent / std::max(block.lineHeight, 1)));
    if (format & DT_END_ELLIPSIS)
        DropHiddenLines(lines, room.height(), block.lineHeight);

    for (qsizetype i = 0; i < lines.size(); ++i) {
        const bool shorten = room.width() > 0 && (format & (DT_PATH_ELLIPSIS | DT_WORD_ELLIPSIS) ||
                                                  (format & DT_END_ELLIPSIS && i == lines.size() - 1));
        if (shorten && !(format & DT_PATH_ELLIPSIS))
            lines[i] = OverflowingStart(face, lines[i], room.width());
        TextLine line = MeasureLine(face, lines[i], format & DT_EXPANDTABS);
        if (shorten && line.width > room.width())
            line = MeasureLine(face, ShortenLine(face, lines[i], room.width(), format));
        block.width = std::max(block.width, line.width);
        block.lines.push_back(std::move(line));
    }
    return block;
}

void DrawLine(QPainter& painter, const FontObject& font, QPoint position, const TextLine& line, bool expandTabs)
{
    const FontObject::Face& face = font.GetFace();
    const int escapement = font.Description().lfEscapement;
    const QTransform before = painter.transform();
    if (escapement != 0) {
        painter.translate(position);
        painter.rotate(-escapement / 10.0);
        position = QPoint();
    }
    painter.setFont(face.font);
    const auto draw = [&](double x, const QString& piece) {
        painter.drawText(QPointF(position.x() + x, position.y() + face.ascent), piece);
    };
    if (expandTabs)
        VisitPieces(face, line.text, true, draw);
    else // without measuring the line again
        draw(0, line.text);
    if (escapement != 0)
        painter.setTransform(before);
}

} // namespace QtLayer
