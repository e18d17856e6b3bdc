#pragma once
// The edit for passwords, tag "edit.password". A password that the program sets never reaches the window, which shows a
// mask of fixed length in its place.
//
// Read the password with get_window_text. The string value, Validate and the signals see the window's text.

#include "common/zri/controls/simpleeditctrl/simpleeditctrl.h"

namespace ZRILibrary {

class PasswordEditCtrl final : public CSimpleEditCtrl {
public:
    static constexpr const wchar_t* Mask = L"• • • • • • • • • • • • •";

    ControlPtr clone() override { return clone_as<PasswordEditCtrl>(); }
    HWND create_window() override;

    int set_window_text(const std::wstring& text) override;
    std::wstring get_window_text() override;
    int GetWindowText(wchar_t* buffer, int size) override; // returns the whole length, also of a text that is cut
    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map = 0) override;

private:
    bool IsTextChanged(const std::wstring& before, const std::wstring& now) override;

    std::wstring m_storedPassword; // what the mask stands for
    std::wstring m_lastPassword;   // what is read when the window is gone
};

} // namespace ZRILibrary
