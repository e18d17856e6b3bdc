#pragma once
// What the two text boxes share: keys, mouse, selection, clipboard, undo, focus and caret.
//
// During any notification the parent may change the text or destroy the window. So each change is completed before the
// parent is notified, and IsWindow is checked afterwards.

#include "platform/qt/controls/systemcontrol.h"
#include "platform/qt/controls/textview.h"

#include <functional>
#include <optional>

namespace QtLayer {

class TextControl : public SystemControl {
public:
    TextControl(HWND window, std::wstring lineEnd);

    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

protected:
    virtual QColor PaintBehind(HDC context) = 0; // returns the colour of the text
    virtual void TextChanged() = 0;              // notifies the parent
    virtual void Scrolled(bool across, bool down) = 0;
    virtual QString Accept(const QString& text, bool /*typed*/) const { return text; } // the part that may be inserted
    virtual void UserActed() {}                                                        // called on a key press or click

    TextView& View() { return m_view; }
    const TextView& View() const { return m_view; }
    bool HasStyle(DWORD style) const { return Style() & style; }
    bool IsMultiLine() const { return HasStyle(ES_MULTILINE); }

    bool ClipboardHasText() const;

    void FontChanged() override;
    void Paint(HDC context) override;

    // Every change of text, selection or scroll position goes through one of these.
    void ChangeText(const std::function<void()>& change);
    void Select(int from, int to, bool atLineEnd = false);
    void ScrollBy(const std::function<void()>& scroll);
    void Insert(const QString& text, bool typed);

private:
    LRESULT HandleEditing(UINT message, WPARAM wParam, LPARAM lParam);
    LRESULT HandleMouse(UINT message, LPARAM lParam);
    void HandleKey(int key);
    bool HandleShortcut(int key, bool shift);
    void MoveCaret(int key, bool control, bool shift);
    void MoveCaretAcross(Side side, bool control, bool shift);
    void MoveCaretDown(int lines, bool extend);
    void PlaceCaret(int position, bool extend, const TextView::Line* line = nullptr);
    void Delete(Direction direction, bool byWord);
    void TypeCharacter(wchar_t character);
    void Compose(const ComposedText& composed);
    void FinishComposition();
    bool Copy();
    void Paste();
    bool IsFocused() const { return GetFocus() == Window(); }
    void ShowCaretNow();
    void ReportCaret();
    void HandleFocus(bool gained);
    static void Blink(HWND window, UINT message, UINT_PTR id, DWORD time);

    TextView m_view;
    std::optional<int> m_column; // the x that the caret keeps while it moves up and down
    bool m_caretShown = false;
    // Follows the focus messages; a superclass may withhold WM_KILLFOCUS to keep the selection visible.
    bool m_selectionShown = false;
};

} // namespace QtLayer
