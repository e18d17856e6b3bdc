#pragma once
// Editable text with its selection, laid out and scrolled in a rectangle. It is independent of any window.
//
// Positions are those of QTextDocument. FromCaller and ToCaller convert callers' positions, in which a line end may
// count as two characters.

#include "platform/qt/fonts.h"

#include <QPainter>
#include <QTextCursor>
#include <QTextDocument>

#include <cmath>
#include <memory>
#include <string>
#include <vector>

namespace QtLayer {

void MakeLink(QTextCharFormat& format, const QString& target);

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

    void SetFont(const FontObject::Face& face);
    void SetWrapping(bool wrap, Qt::Alignment alignment);
    // Call before the text enters the document. The search for a word boundary takes quadratic time in a word of many
    // lines, so after such a word the view wraps at any character.
    void PrepareFor(const QString& text);
    void SetMasked(bool masked); // shows a dot for each character
    void SetRoom(const QRect& room);
    const QRect& Room() const { return m_room; }

    std::wstring GetText() const { return GetText(0, Length()); }
    std::wstring GetText(int from, int to) const;
    int Length() const { return m_document.characterCount() - 1; }
    int FromCaller(int position) const; // clamped to the text
    int ToCaller(int position) const;

    // A displayed line, after wrapping.
    struct Line {
        int start;
        int length;
        int top; // in the text, without scrolling
        int height;
    };
    const std::vector<Line>& Lines() const;
    int LineAt(int position) const;

    QSize TextSize() const;
    QPoint Scrolled() const { return m_scrolled; }
    void ScrollTo(QPoint position); // clamped to the text
    void ScrollToCaret();

    QPoint PlaceOf(int position) const; // client coordinates
    QRect CaretArea() const;
    int PositionAt(QPoint point) const;
    QString LinkAt(QPoint point, int& from, int& to) const; // empty if there is no link

    struct Look {
        QColor text;
        bool selection = true;
        bool caret = false;
    };
    void Paint(QPainter& painter, const Look& look) const;
    // The lines that are in the room, with the corner of the text at the origin.
    void PaintAll(QPainter& painter, const Look& look) const;

private:
    QTextDocument& Shown() const { return m_mask ? *m_mask : m_document; }
    void LayOut();
    std::pair<int, int> VisibleRange() const; // positions around the lines that are in the room
    // Where the lines begin, in client coordinates.
    QPoint Corner() const { return m_room.topLeft() - m_scrolled + QPoint(0, Above()); }
    int Above() const { return int(std::lround(m_above)); }
    QRect CaretIn(int position) const; // unscrolled text coordinates

    std::wstring m_lineEnd;
    mutable QTextDocument m_document;
    std::unique_ptr<QTextDocument> m_mask; // dots in place of a password
    QTextCursor m_cursor;
    QRect m_room;
    QPoint m_scrolled;
    double m_above = 0; // offset that aligns the first line with drawn text
    bool m_wrap = false;
    mutable std::vector<Line> m_lines; // a cache; empty when out of date
};

} // namespace QtLayer
