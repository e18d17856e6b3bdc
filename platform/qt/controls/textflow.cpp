#include "platform/qt/controls/textflow.h"

#include "platform/qt/textlayout.h"

#include <QTextBlock>

#include <algorithm>
#include <cmath>

namespace QtLayer {

namespace {

constexpr int LongestPiece = 1000;
constexpr double FixedLineBaseline = 0.8; // of the line's height

// Returns the last element that starts at or before `value`; the first one if there is none.
template <class Elements, class Value, class Start>
auto& LastFrom(const Elements& elements, Value value, Start start)
{
    const auto after = std::ranges::upper_bound(elements, value, {}, start);
    return after == elements.begin() ? *after : *(after - 1);
}

class LineBreaker {
public:
    LineBreaker(const QTextDocument& document, QStringView text, const FlowOptions& options, FontWidthCache& cache)
        : m_document(document)
        , m_text(text)
        , m_options(options)
        , m_cache(cache)
    {
    }

    TextFlow Break()
    {
        for (QTextBlock block = m_document.begin(); block.isValid(); block = block.next())
            AddParagraph(block);
        return std::move(m_flow);
    }

private:
    void AddParagraph(const QTextBlock& block)
    {
        AddRuns(block);
        const QTextBlockFormat format = block.blockFormat();
        const int start = block.position();
        const int end = start + block.length() - 1;
        const bool rightToLeft = m_text.sliced(start, end - start).isRightToLeft();
        const Qt::Alignment alignment = AlignmentOf(format, rightToLeft);
        double left = format.leftMargin() + format.textIndent();
        for (int position = start; position <= end; left = format.leftMargin()) {
            TextFlow::Line line = FillLine({position, end}, left, format.leftMargin());
            line.rightToLeft = rightToLeft;
            line.alignment = alignment;
            PlaceLine(line, format);
            m_flow.lines.push_back(line);
            position = line.wrapped ? line.end : line.end + 1;
        }
        MoveDown(int(format.bottomMargin()));
    }

    // A wrapped paragraph that runs from right to left starts at the right edge.
    Qt::Alignment AlignmentOf(const QTextBlockFormat& format, bool rightToLeft) const
    {
        if (format.hasProperty(QTextFormat::BlockAlignment))
            return format.alignment();
        return m_options.wrapWidth && rightToLeft && m_options.alignment == Qt::AlignLeft ? Qt::AlignRight
                                                                                          : m_options.alignment;
    }

    void AddRuns(const QTextBlock& block)
    {
        for (auto part = block.begin(); !part.atEnd(); ++part) {
            const QTextFragment fragment = part.fragment();
            AddRun({fragment.position(), fragment.position() + fragment.length()}, fragment.charFormatIndex(),
                   fragment.charFormat());
        }
        if (block.length() == 1)
            AddRun({block.position(), block.position()}, block.charFormatIndex(), block.charFormat());
        ++m_flow.runs.back().end; // the end of the paragraph
    }

    void AddRun(TextRange range, int formatIndex, const QTextCharFormat& format)
    {
        FontWidths*& widths = m_widthsByFormat[formatIndex];
        if (!widths) {
            const QFont font = format.font().resolve(m_document.defaultFont());
            widths = &m_cache.try_emplace(font, font).first->second;
        }
        m_flow.runs.push_back({range, format, widths});
    }

    // Makes the first line of `rest`, with its pieces.
    TextFlow::Line FillLine(TextRange rest, double left, double leftMargin)
    {
        std::vector<TextFlow::Piece>& pieces = m_flow.pieces;
        TextFlow::Line line{};
        line.start = rest.start;
        line.firstPiece = pieces.size();
        line.leftMargin = leftMargin;
        AddFittingPieces(rest, left, leftMargin);
        line.end = pieces.back().end;
        line.wrapped = line.end < rest.end && m_text[line.end] != QChar::LineSeparator;
        if (line.wrapped) {
            line.end = FindLineBreak(m_text, line, m_options.wordBreak);
            while (pieces.back().start >= line.end)
                pieces.pop_back();
            pieces.back().end = line.end;
        }
        line.pieceCount = pieces.size() - line.firstPiece;
        const double right = std::min<double>(pieces.back().left + pieces.back().width, LargestExtent);
        m_flow.width = m_options.wrapWidth ? m_options.wrapWidth : std::max(m_flow.width, int(std::ceil(right)));
        return line;
    }

    // Takes at least one character. Blanks may hang over the edge.
    void AddFittingPieces(TextRange rest, double left, double leftMargin)
    {
        const double right = m_options.wrapWidth ? m_options.wrapWidth : HUGE_VAL;
        const char16_t* const units = m_text.utf16();
        const TextFlow::Run* run = m_flow.RunsIn({rest.start, rest.start}).data();
        TextFlow::Piece piece{{rest.start, rest.start}, left, 0};
        for (char32_t previous = 0; piece.end < rest.end && units[piece.end] != QChar::LineSeparator;) {
            for (; run->end <= piece.end; ++run)
                previous = 0;
            const bool pair = QChar::isHighSurrogate(units[piece.end]) && SplitsSurrogatePair(m_text, piece.end + 1);
            const char32_t character =
                pair ? QChar::surrogateToUcs4(units[piece.end], units[piece.end + 1]) : units[piece.end];
            const double advance =
                character == '\t' ? WidthOfTab(piece, leftMargin) : run->widths->Advance(previous, character);
            // A character without width belongs to the one before it.
            if (advance > 0 && piece.end > rest.start) {
                if (character != ' ' && piece.left + piece.width + advance > right)
                    break;
                if (piece.end - piece.start >= LongestPiece) {
                    m_flow.pieces.push_back(piece);
                    piece = {{piece.end, piece.end}, piece.left + piece.width, 0};
                }
            }
            piece.width += advance;
            piece.end += pair ? 2 : 1;
            previous = character == '\t' ? 0 : character;
        }
        m_flow.pieces.push_back(piece);
    }

    double WidthOfTab(const TextFlow::Piece& before, double leftMargin) const
    {
        const double toMargin = leftMargin - before.left - before.width;
        return toMargin > 0 ? toMargin : m_options.tabStop - std::fmod(before.width, m_options.tabStop);
    }

    void PlaceLine(TextFlow::Line& line, const QTextBlockFormat& paragraph)
    {
        double ascent = 0;
        double descent = 0;
        for (const TextFlow::Run& run : m_flow.RunsIn(line)) {
            ascent = std::max(ascent, run.widths->Metrics().ascent());
            descent = std::max(descent, run.widths->Metrics().descent());
        }
        const int natural = int(std::ceil(ascent + descent)) + m_options.extraHeight;
        line.top = m_top;
        line.height = std::max(int(paragraph.lineHeight(natural, 1)), 1);
        line.baseline = m_top + int(std::lround(ascent + m_options.extraAscent));
        if (paragraph.lineHeightType() == QTextBlockFormat::FixedHeight)
            line.baseline = m_top + int(line.height * FixedLineBaseline);
        else if (paragraph.lineHeightType() == QTextBlockFormat::MinimumHeight)
            line.baseline += line.height - natural;
        MoveDown(line.height);
        m_flow.height = std::max(m_top, line.baseline + int(descent));
    }

    void MoveDown(int distance) { m_top = std::clamp(m_top + distance, m_top, LargestExtent); }

    const QTextDocument& m_document;
    QStringView m_text;
    const FlowOptions& m_options;
    FontWidthCache& m_cache;
    std::unordered_map<int, FontWidths*> m_widthsByFormat;
    TextFlow m_flow;
    int m_top = 0; // of the next line
};

} // namespace

std::span<const TextFlow::Run> TextFlow::RunsIn(TextRange range) const
{
    const Run* const first = &LastFrom(runs, range.start, &Run::start);
    const Run* last = first;
    while (last->end < range.end)
        ++last;
    return {first, last + 1};
}

const TextFlow::Line& TextFlow::LineAt(int position) const
{
    return LastFrom(lines, position, &Line::start);
}

const TextFlow::Line& TextFlow::LineAtHeight(int y) const
{
    return LastFrom(lines, y, &Line::top);
}

const TextFlow::Piece& TextFlow::PieceAt(const Line& line, int position) const
{
    return LastFrom(PiecesOf(line), position, &Piece::start);
}

const TextFlow::Piece& TextFlow::PieceAtX(const Line& line, double x) const
{
    return LastFrom(PiecesOf(line), x, &Piece::left);
}

// A link may consist of several runs with different formats.
std::optional<TextRange> TextFlow::AnchorAt(QStringView text, int position) const
{
    const Run* first = RunsIn({position, position}).data();
    const Run* last = first;
    if (!first->format.isAnchor())
        return std::nullopt;
    const auto isSameLink = [address = first->format.anchorHref()](const Run& run) {
        return run.format.isAnchor() && run.format.anchorHref() == address;
    };
    const auto endsParagraph = [text](const Run& run) {
        return run.end > text.size() || text[run.end - 1] == QChar::ParagraphSeparator;
    };
    while (first != runs.data() && isSameLink(first[-1]) && !endsParagraph(first[-1]))
        --first;
    while (!endsParagraph(*last) && isSameLink(last[1]))
        ++last;
    return TextRange{first->start, last->end - endsParagraph(*last)};
}

TextFlow BreakIntoLines(const QTextDocument& document, QStringView text, const FlowOptions& options,
                        FontWidthCache& cache)
{
    return LineBreaker(document, text, options, cache).Break();
}

} // namespace QtLayer
