#include "platform/qt/controls/textcontrol.h"

#include "platform/clipboard.h"
#include "platform/qt/inputmethod.h"

namespace QtLayer {

namespace {

constexpr UINT_PTR CaretTimer = 0xCA4E7;
constexpr UINT CaretPeriod = 530;
constexpr int WheelLines = 3;

bool IsDown(int key)
{
    return GetKeyState(key) < 0;
}

} // namespace

TextControl::TextControl(HWND window, std::wstring lineEnd) : SystemControl(window), m_view(std::move(lineEnd))
{
    m_view.SetFont(Font()->GetFace());
}

LRESULT TextControl::Handle(UINT message, WPARAM wParam, LPARAM lParam)
{
    switch (message) {
    case WM_KEYDOWN:
        UserActed();
        HandleKey(int(wParam));
        return 0;
    case WM_CHAR:
        TypeCharacter(wchar_t(wParam));
        return 0;
    case WM_IME_COMPOSITION:
        Compose(*reinterpret_cast<const ComposedText*>(lParam));
        return 0;
    case WM_IME_ENDCOMPOSITION:
        FinishComposition();
        return 0;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
    case WM_MOUSEMOVE:
    case WM_LBUTTONUP:
        return HandleMouse(message, lParam);
    case WM_MOUSEWHEEL: {
        if (!IsMultiLine())
            break;
        const int lines = -int16_t(HIWORD(wParam)) * WheelLines / WHEEL_DELTA;
        ScrollBy([&] { m_view.ScrollTo(m_view.Scrolled() + QPoint(0, lines * Font()->GetFace().lineHeight)); });
        return 0;
    }
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
        HandleFocus(message == WM_SETFOCUS);
        return 0;
    case WM_ENABLE:
        Repaint();
        return 0;
    default:
        return HandleEditing(message, wParam, lParam);
    }
    return SystemControl::Handle(message, wParam, lParam);
}

LRESULT TextControl::HandleEditing(UINT message, WPARAM wParam, LPARAM lParam)
{
    switch (message) {
    case WM_GETTEXTLENGTH:
        return m_view.ToCaller(m_view.Length());
    case WM_GETTEXT: {
        if (wParam == 0)
            return 0;
        const std::wstring text = m_view.GetText().substr(0, wParam - 1);
        std::wmemcpy(reinterpret_cast<wchar_t*>(lParam), text.c_str(), text.size() + 1);
        return LRESULT(text.size());
    }
    case WM_COPY:
        Copy();
        return 0;
    case WM_CUT:
        if (Copy())
            Insert({}, false);
        return 0;
    case WM_CLEAR:
        Insert({}, false);
        return 0;
    case WM_PASTE:
        Paste();
        return 0;
    case EM_CANUNDO:
        return m_view.Document().isUndoAvailable();
    case WM_UNDO:
    case EM_UNDO:
        if (!m_view.Document().isUndoAvailable())
            return FALSE;
        ChangeText([this] { m_view.Document().undo(&m_view.Cursor()); });
        return TRUE;
    case EM_REDO:
        if (!m_view.Document().isRedoAvailable())
            return FALSE;
        ChangeText([this] { m_view.Document().redo(&m_view.Cursor()); });
        return TRUE;
    case EM_GETSEL: {
        const DWORD start = DWORD(m_view.ToCaller(m_view.Cursor().selectionStart()));
        const DWORD end = DWORD(m_view.ToCaller(m_view.Cursor().selectionEnd()));
        if (wParam)
            *reinterpret_cast<DWORD*>(wParam) = start;
        if (lParam)
            *reinterpret_cast<DWORD*>(lParam) = end;
        return MAKELPARAM(start, end);
    }
    case EM_SETSEL: {
        const int start = int(wParam);
        const int end = int(lParam);
        if (start < 0) // clears the selection
            Select(m_view.Cursor().position(), m_view.Cursor().position());
        else
            Select(m_view.FromCaller(start), end < 0 ? m_view.Length() : m_view.FromCaller(end));
        return 0;
    }
    case EM_SCROLLCARET:
        ScrollBy([this] { m_view.ScrollToCaret(); });
        return TRUE;
    default:
        return SystemControl::Handle(message, wParam, lParam);
    }
}

void TextControl::FontChanged()
{
    m_view.SetFont(Font()->GetFace());
}

void TextControl::Paint(HDC context)
{
    const QColor color = PaintBehind(context);
    const DrawingContextPtr drawing = FindContext(context);
    if (!drawing)
        return;
    TextView::Look look{color};
    look.selection = m_selectionShown || IsFocused() || HasStyle(ES_NOHIDESEL);
    look.caret = IsFocused() && m_caretShown && !HasStyle(ES_READONLY);
    m_view.Paint(drawing->Painter(), look);
}

void TextControl::ChangeText(const std::function<void()>& change)
{
    const QPoint before = m_view.Scrolled();
    m_view.SetComposition({});
    change();
    m_column.reset();
    m_view.TextChanged();
    m_view.ScrollToCaret();
    ShowCaretNow();
    const QPoint moved = m_view.Scrolled() - before;
    const HWND window = Window();
    TextChanged();
    if (!moved.isNull() && IsWindow(window))
        Scrolled(moved.x() != 0, moved.y() != 0);
}

void TextControl::Select(int from, int to, bool atLineEnd)
{
    QTextCursor& cursor = m_view.Cursor();
    cursor.setPosition(from);
    cursor.setPosition(to, QTextCursor::KeepAnchor);
    m_view.ShowCaretAtLineEnd(atLineEnd);
    m_column.reset();
    ShowCaretNow();
}

void TextControl::ScrollBy(const std::function<void()>& scroll)
{
    const QPoint before = m_view.Scrolled();
    scroll();
    const QPoint moved = m_view.Scrolled() - before;
    if (moved.isNull())
        return;
    Repaint();
    ReportCaret();
    Scrolled(moved.x() != 0, moved.y() != 0);
}

void TextControl::Insert(const QString& text, bool typed)
{
    if (HasStyle(ES_READONLY))
        return;
    const QString accepted = Accept(text, typed);
    const bool refused = accepted.isEmpty() && !text.isEmpty();
    if (refused || (accepted.isEmpty() && !m_view.Cursor().hasSelection()))
        return;
    ChangeText([&] {
        QTextCursor& cursor = m_view.Cursor();
        if (!typed) // a separate undo step; consecutive typing is merged into one
            cursor.beginEditBlock();
        cursor.insertText(accepted);
        if (!typed)
            cursor.endEditBlock();
    });
}

// Returns whether the clipboard holds the selection.
bool TextControl::Copy()
{
    const QTextCursor& cursor = m_view.Cursor();
    if (!cursor.hasSelection() || HasStyle(ES_PASSWORD))
        return false;
    const OpenedClipboard clipboard(Window());
    return clipboard && EmptyClipboard() &&
           SetClipboardData(CF_UNICODETEXT, m_view.GetText(cursor.selectionStart(), cursor.selectionEnd()));
}

void TextControl::Paste()
{
    std::wstring text;
    if (const OpenedClipboard clipboard(Window()); !clipboard || !GetClipboardData(CF_UNICODETEXT, text))
        return;
    Insert(QString::fromStdWString(text), false);
}

bool TextControl::ClipboardHasText() const
{
    const OpenedClipboard clipboard(Window());
    return clipboard && EnumClipboardFormats(0) == CF_UNICODETEXT;
}

void TextControl::HandleKey(int key)
{
    const bool control = IsDown(VK_CONTROL) && !IsDown(VK_MENU); // Ctrl+Alt types a character
    const bool shift = IsDown(VK_SHIFT);
    if (control && HandleShortcut(key, shift))
        return;
    switch (key) {
    case VK_RETURN:
        if (IsMultiLine())
            Insert("\n", true);
        return;
    case VK_BACK:
        Delete(Direction::Backward, control);
        return;
    case VK_DELETE:
        if (shift)
            SendMessageW(Window(), WM_CUT, 0, 0);
        else
            Delete(Direction::Forward, control);
        return;
    case VK_INSERT:
        if (shift)
            SendMessageW(Window(), WM_PASTE, 0, 0);
        return;
    default:
        MoveCaret(key, control, shift);
    }
}

bool TextControl::HandleShortcut(int key, bool shift)
{
    switch (key) {
    case 'A':
        Select(0, m_view.Length());
        return true;
    case 'C':
    case VK_INSERT:
        SendMessageW(Window(), WM_COPY, 0, 0);
        return true;
    case 'X':
        SendMessageW(Window(), WM_CUT, 0, 0);
        return true;
    case 'V':
        SendMessageW(Window(), WM_PASTE, 0, 0);
        return true;
    case 'Z':
        SendMessageW(Window(), shift ? EM_REDO : EM_UNDO, 0, 0);
        return true;
    case 'Y':
        SendMessageW(Window(), EM_REDO, 0, 0);
        return true;
    default:
        return false;
    }
}

void TextControl::MoveCaret(int key, bool control, bool shift)
{
    const TextView::Line& line = m_view.Lines()[size_t(m_view.LineWithCaret())];
    const int page = std::max(m_view.Room().height() / std::max(Font()->GetFace().lineHeight, 1) - 1, 1);
    switch (key) {
    case VK_LEFT:
        return MoveCaretAcross(Side::Left, control, shift);
    case VK_RIGHT:
        return MoveCaretAcross(Side::Right, control, shift);
    case VK_UP:
        return MoveCaretDown(-1, shift);
    case VK_DOWN:
        return MoveCaretDown(1, shift);
    case VK_PRIOR:
        return MoveCaretDown(-page, shift);
    case VK_NEXT:
        return MoveCaretDown(page, shift);
    case VK_HOME:
        return PlaceCaret(control ? 0 : line.start, shift);
    case VK_END:
        return control ? PlaceCaret(m_view.Length(), shift) : PlaceCaret(m_view.LastPositionIn(line), shift, &line);
    default:
        return;
    }
}

void TextControl::MoveCaretAcross(Side side, bool control, bool shift)
{
    const QTextCursor& cursor = m_view.Cursor();
    if (control)
        PlaceCaret(m_view.NextWord(cursor.position(), m_view.DirectionTo(side)), shift);
    else if (cursor.hasSelection() && !shift)
        PlaceCaret(m_view.SelectionEnd(side), false);
    else
        PlaceCaret(m_view.PositionBeside(side), shift);
}

void TextControl::MoveCaretDown(int lines, bool extend)
{
    const int current = m_view.LineWithCaret();
    const int target = std::clamp(current + lines, 0, int(m_view.Lines().size()) - 1);
    if (target == current)
        return;
    const int scrolled = m_view.Scrolled().x();
    const int column = m_column.value_or(m_view.CaretArea().x() + scrolled);
    const TextView::Line& line = m_view.Lines()[size_t(target)];
    PlaceCaret(m_view.PositionIn(line, column - scrolled), extend, &line);
    m_column = column;
}

// The caret is shown in `line`, if one is given.
void TextControl::PlaceCaret(int position, bool extend, const TextView::Line* line)
{
    Select(extend ? m_view.Cursor().anchor() : position, position, line && line->end == position);
    ScrollBy([this] { m_view.ScrollToCaret(); });
}

void TextControl::Delete(Direction direction, bool byWord)
{
    if (HasStyle(ES_READONLY))
        return;
    QTextCursor removed = m_view.Cursor();
    const int caret = removed.position();
    if (!removed.hasSelection())
        removed.setPosition(byWord ? m_view.NextWord(caret, direction) : m_view.NextCharacter(caret, direction),
                            QTextCursor::KeepAnchor);
    if (removed.hasSelection())
        ChangeText([&] { removed.removeSelectedText(); });
}

void TextControl::TypeCharacter(wchar_t character)
{
    // Editing keys were already handled on WM_KEYDOWN.
    constexpr wchar_t deleteCharacter = 0x7F;
    if (character < L' ' || character == deleteCharacter)
        return;
    const auto code = char32_t(character);
    Insert(QString::fromUcs4(&code, 1), true);
}

void TextControl::Compose(const ComposedText& composed)
{
    if (HasStyle(ES_READONLY))
        return;
    if (!composed.text.empty() || !m_view.Composition().isEmpty()) {
        m_view.SetComposition(composed);
        m_column.reset();
        ShowCaretNow();
        ScrollBy([this] { m_view.ScrollToCaret(); });
    }
    const auto [before, behind] = composed.deleted;
    if (before == behind)
        return;
    const auto position = [this](int at) { return std::clamp(at, 0, m_view.Length()); };
    Select(position(m_view.Cursor().selectionStart() + before), position(m_view.Cursor().selectionEnd() + behind));
    SendMessageW(Window(), WM_CLEAR, 0, 0); // a superclass can check the change
}

// The text is typed into the window, so that a superclass can check it like any other.
void TextControl::FinishComposition()
{
    const QString text = m_view.Composition();
    Compose({});
    InputMethod::TakeOver(text);
    for (const wchar_t character : text.toStdWString())
        SendMessageW(Window(), WM_CHAR, WPARAM(character), 0);
}

LRESULT TextControl::HandleMouse(UINT message, LPARAM lParam)
{
    const QPoint point(GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam));
    if (message == WM_LBUTTONUP) {
        if (GetCapture() == Window())
            ReleaseCapture();
        return 0;
    }
    if (message == WM_MOUSEMOVE && GetCapture() != Window())
        return 0;
    if (message == WM_LBUTTONDOWN) {
        UserActed();
        // Taken first: what the old focus runs may end the press.
        const HWND window = Window();
        SetCapture(window);
        SetFocus(window);
        if (GetCapture() != window)
            return 0;
    }
    if (message == WM_LBUTTONDBLCLK) {
        const TextRange word = m_view.WordAt(m_view.PositionAt(point));
        Select(word.start, word.end);
    } else {
        PlaceCaret(m_view.PositionAt(point), message == WM_MOUSEMOVE || IsDown(VK_SHIFT), &m_view.LineAtPoint(point));
    }
    return 0;
}

void TextControl::HandleFocus(bool gained)
{
    m_selectionShown = gained;
    if (gained)
        ShowCaretNow();
    else
        KillTimer(Window(), CaretTimer);
    Repaint();
    SendCommand(gained ? EN_SETFOCUS : EN_KILLFOCUS);
}

// Keeps the caret visible while the user types.
void TextControl::ShowCaretNow()
{
    m_caretShown = true;
    if (IsFocused() && !HasStyle(ES_READONLY))
        SetTimer(Window(), CaretTimer, CaretPeriod, &TextControl::Blink);
    ReportCaret();
    Repaint();
}

void TextControl::ReportCaret()
{
    if (!IsFocused() || HasStyle(ES_READONLY))
        return;
    InputMethod::TextBox box{Window(), m_view.CaretArea(), HasStyle(ES_PASSWORD)};
    if (!box.isSecret) {
        const TextView::Surroundings around = m_view.TextAroundCaret();
        box.text = around.text;
        box.position = around.caret;
        box.anchor = around.anchor;
    }
    InputMethod::Follow(box);
}

// Uses a timer procedure, because a superclass may use WM_TIMER for itself.
void TextControl::Blink(HWND window, UINT, UINT_PTR id, DWORD)
{
    const auto control = std::dynamic_pointer_cast<TextControl>(SystemControls::Find(window));
    if (!control)
        return;
    if (!control->IsFocused())
        KillTimer(window, id);
    control->m_caretShown = !control->m_caretShown;
    // The margin covers rounding at a fractional scale.
    const RECT caret = FromQRect(control->m_view.CaretArea().adjusted(-1, -1, 1, 1));
    InvalidateRect(window, &caret, FALSE);
}

} // namespace QtLayer
