#include "platform/editwindow.h"

CHARRANGE EditWindow::GetSelection() const
{
    DWORD start = 0;
    DWORD end = 0;
    Send(EM_GETSEL, reinterpret_cast<WPARAM>(&start), reinterpret_cast<LPARAM>(&end));
    return {LONG(start), LONG(end)};
}

void EditWindow::Select(CHARRANGE range) const
{
    Send(EM_SETSEL, WPARAM(range.cpMin), range.cpMax);
}

POINT EditWindow::GetPoint(int position) const
{
    const LRESULT point = Send(EM_POSFROMCHAR, WPARAM(position));
    return {GET_X_LPARAM(point), GET_Y_LPARAM(point)};
}

BOOL EditWindow::HandleCommand(UINT message, WPARAM wParam) const
{
    if (message != WM_COMMAND)
        return FALSE;
    switch (LOWORD(wParam)) {
    case ID_EDIT_CLEAR:
        Send(WM_CLEAR);
        return TRUE;
    case ID_EDIT_CLEAR_ALL:
        SelectAll();
        Send(WM_CLEAR);
        return TRUE;
    case ID_EDIT_COPY:
        Send(WM_COPY);
        return TRUE;
    case ID_EDIT_CUT:
        Send(WM_CUT);
        return TRUE;
    case ID_EDIT_PASTE:
        Send(WM_PASTE);
        return TRUE;
    case ID_EDIT_SELECT_ALL:
        SelectAll();
        ScrollToCaret();
        return TRUE;
    case ID_EDIT_UNDO:
        Send(EM_UNDO);
        return TRUE;
    default:
        return FALSE;
    }
}

bool RichEditWindow::SetText(const char* text) const
{
    const SETTEXTEX options{.flags = ST_DEFAULT, .codepage = CP_UTF8};
    return Send(EM_SETTEXTEX, reinterpret_cast<WPARAM>(&options), reinterpret_cast<LPARAM>(text));
}

std::wstring RichEditWindow::GetText(CHARRANGE range) const
{
    if (range.cpMin < 0 || range.cpMax <= range.cpMin)
        return {};
    std::wstring text(size_t(range.cpMax - range.cpMin), L'\0');
    const TEXTRANGEW request{range, text.data()};
    text.resize(size_t(Send(EM_GETTEXTRANGE, 0, reinterpret_cast<LPARAM>(&request))));
    return text;
}

POINT RichEditWindow::GetScrollPoint() const
{
    POINT point{};
    Send(EM_GETSCROLLPOS, 0, reinterpret_cast<LPARAM>(&point));
    return point;
}

BOOL RichEditWindow::HandleCommand(UINT message, WPARAM wParam) const
{
    if (message != WM_COMMAND)
        return FALSE;
    switch (LOWORD(wParam)) {
    case ID_EDIT_SELECT_ALL: // does not scroll a long text
        SelectAll();
        return TRUE;
    case ID_EDIT_REDO:
        Send(EM_REDO);
        return TRUE;
    default:
        return EditWindow::HandleCommand(message, wParam);
    }
}
