#pragma once
// Editable text with its selection, laid out and scrolled in a rectangle. It is independent of any window.
//
// The document holds the characters, their formats and the undo history. Its own layout is never made, because that
// shapes every character after each change; so QTextCursor::movePosition must not be used either.
//
// Positions are those of QTextDocument. FromCaller and ToCaller convert callers' positions, in which a line end may
// count as two characters.

#include "platform/qt/controls/textflow.h"
#include "platform/qt/fonts.h"

#include <QPainter>
#include <QTextCursor>
#include <QTextLayout>

#include <map>
#include <optional>
#include <string>
#include <vector>

namespace QtLayer {

class TextView {
public:
    // `lineEnd` is what callers see at the end of a line.
    explicit TextView(std::wstring lineEnd);

    QTextCursor& Cursor() { return m_cursor; }
    const QTextCursor& Cursor() const { return m_cursor; }
    QTextDocument& Document() { return m_document; }
    void SetPlainText(const QString& text); // moves the caret to the start and clears the undo history
    // Call after any other change to the document or its formats.
    void TextChanged();
    void TakeBackStep(); // undoes the last step and forgets it

    // Shows underlined text in place of the selection, while the user composes it with an input method. Callers do not
    // see it in the text or count it in positions. An empty one brings the selection back. Must be empty when the
    // document changes.
    void SetComposition(const ComposedText& composed);
    QString Composition() const { return m_text.mid(m_composition.start, m_composition.Length()); }

    struct Surroundings {
        QString text; // of the caret's paragraph, without the composition
        int caret;    // positions in `text`
        int anchor;
    };
    Surroundings TextAroundCaret() const;

    void SetFont(const FontObject::Face& face);
    void SetWrapping(bool wrap, Qt::Alignment alignment);
    void SetTabStop(double pixels);
    void SetWordBreak(EDITWORDBREAKPROC procedure);
    void SetLinkKinds(WPARAM kinds); // AURL_* flags
    void SetMasked(bool masked);     // shows a dot for each character
    void SetSingleLine();            // shows QChar::LineSeparator as a blank
    void SetRoom(const QRect& room);
    const QRect& Room() const { return m_room; }

    std::wstring GetText() const { return GetText(0, Length()); }
    std::wstring GetText(int from, int to) const;
    int Length() const { return int(m_text.size()); }
    int FromCaller(int position) const; // clamped to the text
    int ToCaller(int position) const;

    int NextCharacter(int position, Direction direction) const;
    int NextWord(int position, Direction direction) const;
    TextRange WordAt(int position) const;

    using Line = TextFlow::Line;
    const std::vector<Line>& Lines() const { return Flow().lines; }
    int LineAt(int position) const;
    int LineWithCaret() const;
    int LastPositionIn(const Line& line) const; // the last one at which the caret can be shown in this line
    // The caret's neighbour as the text is seen. The letters of one line may run in both directions.
    int PositionBeside(Side side) const;
    int SelectionEnd(Side side) const;
    Direction DirectionTo(Side side) const; // how the caret's line, as a whole, runs to that side
    // A caret between two wrapped lines is shown at the start of the second one, unless this is set.
    void ShowCaretAtLineEnd(bool shown) { m_caretAtLineEnd = shown; }

    QSize TextSize() const;
    QPoint Scrolled() const { return m_scrolled; }
    void ScrollTo(QPoint position); // clamped to the text
    void ScrollToCaret();

    // Points are in client coordinates.
    QPoint PlaceOf(int position) const;
    QRect CaretArea() const;
    const Line& LineAtPoint(QPoint point) const { return Flow().LineAtHeight(point.y() - Corner().y()); }
    int PositionAt(QPoint point) const { return PositionIn(LineAtPoint(point), point.x()); }
    int PositionIn(const Line& line, int x) const;
    std::optional<TextRange> LinkAt(QPoint point) const;
    std::wstring AddressOf(TextRange link) const; // by default its text

    struct Look {
        QColor text;
        bool selection = true;
        bool caret = false;
    };
    void Paint(QPainter& painter, const Look& look) const;

private:
    using Piece = TextFlow::Piece;
    static constexpr int CaretWidth = 1;

    bool RunsToTheLeft(const Line& line, const Piece& piece) const;
    static int LastPlaceIn(const Line& line, const Piece& piece);
    std::optional<int> NextPlaceIn(const Line& line, const Piece& piece, Side side, std::optional<int> from) const;
    std::wstring ReadText(int from, int to) const;
    int CountForCaller(int position) const;
    const TextFlow& Flow() const;
    void LayOutAgain();
    const QTextLayout& Shape(const Line& line, const Piece& piece) const; // valid until the next call
    QList<QTextLayout::FormatRange> FormatsOf(const Piece& piece) const;
    void PaintPiece(QPainter& painter, const Look& look, const Line& line, const Piece& piece) const;
    QPoint Corner() const { return m_room.topLeft() - m_scrolled; } // of the text, in client coordinates
    QRect CaretIn(const Line& line, int position) const;            // unscrolled text coordinates
    QRect Caret() const { return CaretIn(Lines()[size_t(LineWithCaret())], m_cursor.position()); }

    std::wstring m_lineEnd;
    QTextDocument m_document;
    QTextCursor m_cursor;
    QString m_text;                    // the document's raw text
    QString m_shown;                   // the same, or the dots of a password
    std::vector<int> m_lineEnds;       // positions in m_text, ascending
    std::vector<int> m_surrogatePairs; // likewise
    TextRange m_composition;
    TextRange m_converted;       // the highlighted part of the composition
    TextRange m_selectionBefore; // the anchor and the caret that the composition replaces

    QRect m_room;
    QPoint m_scrolled;
    bool m_wrap = false;
    bool m_masked = false;
    bool m_singleLine = false;
    bool m_caretAtLineEnd = false;
    WPARAM m_linkKinds = 0;
    FlowOptions m_options;
    mutable FontWidthCache m_widths;
    mutable std::optional<TextFlow> m_flow;      // made when it is first needed after a change
    mutable std::map<int, QTextLayout> m_shaped; // recently used pieces, by their start
};

} // namespace QtLayer
