#pragma once
// Wrappers for the messages of "EDIT" and "RICHEDIT50W", and the edit commands that menus and keys send.
//
// The classes do not own the window; create them where needed: EditWindow(edit).SelectAll().

#include "platform/controls.h"

#include <string>

// Command ids for a WM_COMMAND sent to the edit window.
constexpr UINT ID_EDIT_CLEAR = 0xE120; // deletes the selection
constexpr UINT ID_EDIT_CLEAR_ALL = 0xE121;
constexpr UINT ID_EDIT_COPY = 0xE122;
constexpr UINT ID_EDIT_CUT = 0xE123;
constexpr UINT ID_EDIT_PASTE = 0xE125;
constexpr UINT ID_EDIT_SELECT_ALL = 0xE12A;
constexpr UINT ID_EDIT_UNDO = 0xE12B;
constexpr UINT ID_EDIT_REDO = 0xE12C; // rich edit only

class EditWindow {
public:
    explicit EditWindow(HWND window) : m_window(window) {}

    CHARRANGE GetSelection() const;
    void Select(CHARRANGE range) const; // cpMax -1: to the end
    void SelectAll() const { Select({0, -1}); }
    void ScrollToCaret() const { Send(EM_SCROLLCARET); }
    bool CanUndo() const { return Send(EM_CANUNDO); }

    // Lines, counted from 0, and positions in the text.
    int GetLineCount() const { return int(Send(EM_GETLINECOUNT)); }
    int GetFirstVisibleLine() const { return int(Send(EM_GETFIRSTVISIBLELINE)); }
    int GetLineStart(int line) const { return int(Send(EM_LINEINDEX, WPARAM(line))); }
    int GetLineLength(int position) const { return int(Send(EM_LINELENGTH, WPARAM(position))); }
    POINT GetPoint(int position) const;
    void ScrollLines(int columns, int lines) const { Send(EM_LINESCROLL, WPARAM(columns), lines); }

    // Executes the edit command in a WM_COMMAND. Returns FALSE for any other message or command.
    BOOL HandleCommand(UINT message, WPARAM wParam) const;

protected:
    LRESULT Send(UINT message, WPARAM wParam = 0, LPARAM lParam = 0) const
    {
        return SendMessageW(m_window, message, wParam, lParam);
    }

private:
    HWND m_window;
};

class RichEditWindow : public EditWindow {
public:
    using EditWindow::EditWindow;

    // Sets plain or rich text in UTF-8. Returns false if the window rejects it.
    bool SetText(const char* text) const;
    std::wstring GetText(CHARRANGE range) const; // cpMax must not be -1
    void SetDefaultTabStop(LPARAM twips) const { Send(EM_SETDEFAULTTABSTOP, 0, twips); }
    POINT GetScrollPoint() const;
    void SetScrollPoint(POINT point) const { Send(EM_SETSCROLLPOS, 0, reinterpret_cast<LPARAM>(&point)); }

    BOOL HandleCommand(UINT message, WPARAM wParam) const;
};
