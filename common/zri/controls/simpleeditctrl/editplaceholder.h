#pragma once
// The grey hint in an empty edit: a "STATIC" child of the edit's window, which exists while there is a hint.

#include "common/zri/graphics/gdi_scopes.h"

#include <string>

namespace ZRILibrary {

class EditPlaceholder {
public:
    const std::wstring& text() const { return m_text; }
    // Without an edit window the text is only stored. The caller updates the visibility afterwards.
    void set_text(HWND edit, const std::wstring& text);
    void set_font_like(HFONT font); // the same, but light and italic
    void fit_into(HWND edit) const;
    void show(bool visible) const;

    bool is(HWND window) const { return window && window == m_window; }
    static HBRUSH set_colors(HDC deviceContext); // for WM_CTLCOLORSTATIC

private:
    void send_font() const;

    std::wstring m_text;
    GdiObjectPtr m_font;
    HWND m_window = nullptr; // destroyed with the edit's window
};

} // namespace ZRILibrary
