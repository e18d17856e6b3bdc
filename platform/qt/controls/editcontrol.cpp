// "EDIT": a box for plain text.

#include "platform/messages.h"
#include "platform/qt/controls/balloon.h"
#include "platform/qt/controls/textcontrol.h"

#include <algorithm>
#include <utility>

namespace QtLayer {

namespace {

constexpr int StandardMargin = 3;
constexpr int EdgeWidth = 1; // between the window's edge and the margin

bool IsLineEnd(QChar character)
{
    return character == '\n' || character == '\r' || character == QChar::LineSeparator ||
           character == QChar::ParagraphSeparator;
}

// Returns the length of the start of the text that has at most `room` characters, counted as callers see them.
int FittingLength(const QString& text, int room)
{
    int length = 0;
    while (length < text.size()) {
        room -= IsLineEnd(text[length]) ? 2 : 1;
        if (room < 0)
            break;
        const bool pair = SplitsSurrogatePair(text, length + 1) || QStringView(text).sliced(length).startsWith(u"\r\n");
        length += pair ? 2 : 1;
    }
    return length;
}

class EditControl final : public TextControl {
public:
    explicit EditControl(HWND window) : TextControl(window, L"\r\n")
    {
        const Qt::Alignment alignment = HasStyle(ES_CENTER)  ? Qt::AlignHCenter
                                        : HasStyle(ES_RIGHT) ? Qt::AlignRight
                                                             : Qt::AlignLeft;
        View().SetWrapping(IsMultiLine() && !HasStyle(ES_AUTOHSCROLL), alignment);
        View().SetMasked(HasStyle(ES_PASSWORD));
        if (!IsMultiLine())
            View().SetSingleLine();
        View().SetPlainText(ToDocument(FirstText()));
        PlaceText();
    }

    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    QColor PaintBehind(HDC context) override
    {
        const bool fixed = HasStyle(ES_READONLY) || !IsWindowEnabled(Window());
        return PaintBackground(context, fixed ? WM_CTLCOLORSTATIC : WM_CTLCOLOREDIT);
    }
    void TextChanged() override;
    void Scrolled(bool across, bool down) override;
    QString Accept(const QString& text, bool typed) const override;
    void UserActed() override { m_balloon.Hide(); }

    void SetText(const std::wstring& text);
    void PlaceText();
    QString ToDocument(const std::wstring& text) const;
    QString FitCase(const QString& text) const;
    void ScrollLines(int characters, int lines);
    int FirstVisibleLine() const;
    int LineStart(int line) const;
    int LineLength(int position) const;

    int m_leftMargin = StandardMargin;
    int m_rightMargin = StandardMargin;
    int m_limit = 0; // none
    bool m_reportingUpdate = false;
    Balloon m_balloon;
};

LRESULT EditControl::Handle(UINT message, WPARAM wParam, LPARAM lParam)
{
    switch (message) {
    case WM_SIZE:
        PlaceText();
        return 0;
    case WM_SETTEXT:
        ChangeText([&] { SetText(lParam ? reinterpret_cast<const wchar_t*>(lParam) : L""); });
        return TRUE;
    case WM_KILLFOCUS:
        m_balloon.Hide();
        return TextControl::Handle(message, wParam, lParam);
    case EM_LIMITTEXT:
        m_limit = int(wParam);
        return 0;
    case EM_GETMARGINS:
        return MAKELPARAM(uintptr_t(m_leftMargin), uintptr_t(m_rightMargin));
    case EM_SETMARGINS:
        if (wParam & EC_LEFTMARGIN)
            m_leftMargin = LOWORD(uintptr_t(lParam));
        if (wParam & EC_RIGHTMARGIN)
            m_rightMargin = HIWORD(uintptr_t(lParam));
        PlaceText();
        return 0;
    case EM_GETLINECOUNT:
        return LRESULT(View().Lines().size());
    case EM_GETFIRSTVISIBLELINE:
        return IsMultiLine() ? FirstVisibleLine() : 0;
    case EM_LINEINDEX:
        return LineStart(int(wParam));
    case EM_LINELENGTH:
        return LineLength(int(wParam));
    case EM_POSFROMCHAR: {
        const QPoint place = View().PlaceOf(View().FromCaller(int(wParam)));
        return MAKELPARAM(uintptr_t(place.x()), uintptr_t(place.y()));
    }
    case EM_LINESCROLL:
        if (!IsMultiLine())
            return FALSE;
        ScrollLines(int(wParam), int(lParam));
        return TRUE;
    case EM_SHOWBALLOONTIP: {
        QRect area = View().CaretArea();
        if (!IsMultiLine()) // the balloon must not cover the box
            area.setBottom(ClientArea().bottom());
        m_balloon.Show(Window(), area, *reinterpret_cast<const EDITBALLOONTIP*>(lParam));
        return TRUE;
    }
    default:
        return TextControl::Handle(message, wParam, lParam);
    }
}

// A new text empties the undo history. A text that is set in reply to EN_UPDATE only corrects the reported change: it
// takes the place of the last step, and the earlier steps stay.
void EditControl::SetText(const std::wstring& text)
{
    const QString content = ToDocument(text);
    if (!m_reportingUpdate || !View().Document().isUndoAvailable()) {
        View().SetPlainText(content);
        return;
    }
    View().TakeBackStep();
    QTextCursor& cursor = View().Cursor();
    if (View().GetText() != text) {
        cursor.beginEditBlock();
        cursor.setPosition(0);
        cursor.setPosition(View().Length(), QTextCursor::KeepAnchor);
        cursor.insertText(content);
        cursor.endEditBlock();
    }
    cursor.setPosition(0);
}

void EditControl::TextChanged()
{
    const HWND window = Window();
    const bool wasReporting = std::exchange(m_reportingUpdate, true);
    SendCommand(EN_UPDATE);
    m_reportingUpdate = wasReporting;
    if (IsWindow(window))
        SendCommand(EN_CHANGE);
}

void EditControl::Scrolled(bool across, bool down)
{
    const HWND window = Window();
    if (across)
        SendCommand(EN_HSCROLL);
    if (down && IsWindow(window))
        SendCommand(EN_VSCROLL);
}

QString EditControl::FitCase(const QString& text) const
{
    return HasStyle(ES_UPPERCASE) ? text.toUpper() : HasStyle(ES_LOWERCASE) ? text.toLower() : text;
}

QString EditControl::Accept(const QString& text, bool typed) const
{
    QString accepted = FitCase(text);
    if (typed && HasStyle(ES_NUMBER) &&
        !std::all_of(accepted.begin(), accepted.end(), [](QChar c) { return c >= '0' && c <= '9'; }))
        return {};
    if (!IsMultiLine()) // paste only the first line
        accepted.truncate(std::find_if(accepted.cbegin(), accepted.cend(), IsLineEnd) - accepted.cbegin());
    if (m_limit > 0) {
        const QTextCursor& cursor = View().Cursor();
        const int selected = View().ToCaller(cursor.selectionEnd()) - View().ToCaller(cursor.selectionStart());
        accepted.truncate(FittingLength(accepted, m_limit - (View().ToCaller(View().Length()) - selected)));
    }
    return accepted;
}

QString EditControl::ToDocument(const std::wstring& text) const
{
    QString content = FitCase(QString::fromStdWString(text)).replace("\r\n", "\n");
    if (!IsMultiLine()) // a single line keeps its line ends, but does not break there
        std::ranges::replace_if(content, IsLineEnd, QChar(QChar::LineSeparator));
    return content;
}

void EditControl::PlaceText()
{
    const int left = EdgeWidth + m_leftMargin;
    View().SetRoom(ClientArea().adjusted(left, 0, -m_rightMargin, 0));
    Repaint();
}

void EditControl::ScrollLines(int characters, int lines)
{
    const std::vector<TextView::Line>& all = View().Lines();
    const int line = std::clamp(FirstVisibleLine() + lines, 0, int(all.size()) - 1);
    const int across = int(Font()->GetFace().metrics.averageCharWidth()) * characters;
    ScrollBy([&] { View().ScrollTo({View().Scrolled().x() + across, all[size_t(line)].top}); });
}

int EditControl::FirstVisibleLine() const
{
    const std::vector<TextView::Line>& lines = View().Lines();
    const int top = View().Scrolled().y();
    return int(std::ranges::lower_bound(lines, top, {}, &TextView::Line::top) - lines.begin());
}

int EditControl::LineStart(int line) const
{
    const std::vector<TextView::Line>& lines = View().Lines();
    if (line < 0)
        line = View().LineWithCaret();
    return size_t(line) < lines.size() ? View().ToCaller(lines[size_t(line)].start) : -1;
}

int EditControl::LineLength(int position) const
{
    const TextView::Line& line = View().Lines()[size_t(View().LineAt(View().FromCaller(position)))];
    return View().ToCaller(line.end) - View().ToCaller(line.start);
}

const bool registered = SystemControls::Register<EditControl>(L"EDIT", CS_DBLCLKS, IDC_IBEAM);

} // namespace

} // namespace QtLayer
