#pragma once
// Breaks a document into lines. It only adds up character widths, so that a megabyte takes milliseconds. TextView
// shapes the few pieces that it paints or puts the caret into.

#include "platform/qt/controls/textbreaks.h"
#include "platform/qt/controls/textwidths.h"

#include <QTextCharFormat>
#include <QTextDocument>

#include <optional>
#include <span>
#include <vector>

namespace QtLayer {

struct FlowOptions {
    int wrapWidth = 0;                       // 0: no wrapping
    Qt::Alignment alignment = Qt::AlignLeft; // of paragraphs without one of their own
    double tabStop = 80;
    EDITWORDBREAKPROC wordBreak = nullptr;
    // Added to what a font asks for, so that lines stand where drawn text would with any substitute font.
    double extraAscent = 0;
    int extraHeight = 0;
};

// Positions are those of the document. Coordinates count from the corner of the text.
struct TextFlow {
    // Characters of one format. The runs cover every position, including the end of the text.
    struct Run : TextRange {
        QTextCharFormat format;
        FontWidths* widths;
    };
    // As much of a line as is shaped at once: the whole line, unless that is very long.
    struct Piece : TextRange {
        double left;
        double width;
    };
    // A displayed line, without the character that ends it.
    struct Line : TextRange {
        int top;
        int height;
        int baseline;
        double leftMargin; // of the paragraph; a tab in front of it leads there, as in a list item
        bool wrapped;      // the next line starts at `end`
        bool rightToLeft;
        Qt::Alignment alignment;
        size_t firstPiece;
        size_t pieceCount; // at least one
    };

    std::span<const Run> RunsIn(TextRange range) const; // at least one
    std::span<const Piece> PiecesOf(const Line& line) const { return {&pieces[line.firstPiece], line.pieceCount}; }
    const Line& LineAt(int position) const;
    const Line& LineAtHeight(int y) const; // the first or the last one outside the text
    const Piece& PieceAt(const Line& line, int position) const;
    const Piece& PieceAtX(const Line& line, double x) const;
    std::optional<TextRange> AnchorAt(QStringView text, int position) const; // text that is formatted as a link

    std::vector<Run> runs;
    std::vector<Piece> pieces;
    std::vector<Line> lines; // at least one
    int width = 0;
    int height = 0;
};

// `text` is shown in place of the document's raw text, and has the same length. The result points into the cache.
TextFlow BreakIntoLines(const QTextDocument& document, QStringView text, const FlowOptions& options,
                        FontWidthCache& cache);

} // namespace QtLayer
