#include "common/zri/controls/simpleeditctrl/passwordedit.h"

#include "common/zri/markup/layout_nodes.h"

namespace ZRILibrary {

HWND PasswordEditCtrl::create_window()
{
    HVNodePtr properties = make_node(L"control.props");
    properties.SetLongAttribute(L"password", 1);
    set_properties(properties);
    return CSimpleEditCtrl::create_window();
}

int PasswordEditCtrl::set_window_text(const std::wstring& text)
{
    m_storedPassword = text;
    m_lastPassword = text;
    return CSimpleEditCtrl::set_window_text(text.empty() ? L"" : Mask);
}

// The stored password counts whenever the window shows the mask, so undoing a change brings it back.
std::wstring PasswordEditCtrl::get_window_text()
{
    if (!is_window())
        return m_lastPassword;
    const std::wstring shown = GetStringValue();
    return shown == Mask ? m_storedPassword : shown;
}

int PasswordEditCtrl::GetWindowText(wchar_t* buffer, int size)
{
    const std::wstring password = get_window_text();
    if (size > 0)
        buffer[password.copy(buffer, size_t(size) - 1)] = L'\0';
    return int(password.size());
}

BOOL PasswordEditCtrl::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                                            DWORD map)
{
    if (message == OCM_COMMAND && HIWORD(wParam) == EN_CHANGE)
        m_lastPassword = get_window_text();
    return CSimpleEditCtrl::ProcessWindowMessage(window, message, wParam, lParam, result, map);
}

bool PasswordEditCtrl::IsTextChanged(const std::wstring& before, const std::wstring& now)
{
    return now != before && now != Mask;
}

} // namespace ZRILibrary
