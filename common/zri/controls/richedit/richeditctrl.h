#pragma once
// The box for formatted text, tag "rich_edit". It shows plain text, RTF, or plain text in the look of an RTF template.
//
// Properties:
//   value              the first text; the template does not apply to it
//   source             "file://name": a UTF-8 file or resource with the first text
//   rtf_template       RTF with one "%s", where plain text is put
//   default_tab_stop   in twips
//   autourldetect      AURL_* names: what becomes a link
//   back_color, custom_wrap, edit_style_flags, window_style_flags, window_style_flags_ex, scrollbars
//
// A click on a link raises "link_clicked" with its address, and the control's slot of that name opens it.

#include "common/zri/controls/simpleeditctrl/simpleeditbase.h"

#include <optional>

struct ENLINK;

namespace ZRILibrary {

class CZriRichEditCtrl : public SimpleEditControlBase {
public:
    CZriRichEditCtrl();

    ControlPtr clone() override;
    bool load_own_layout(const HVNodePtr& node, ZriLoader& loader) override;
    bool on_init() override; // throws HRX

    // A text that begins with "{\rtf" or "{\urtf" is read as RTF. Returns 0 without a window; throws HRX.
    // The text is read back without formats, and with CR at the end of a line.
    int set_window_text(const std::wstring& text) override;

    bool CanPaste() override;

    // A slot: keeps the text away from the edges by the "layout.margins" of the host item.
    void UpdateContentRect();

    // The control has no items to lay out. Its extent is the height of the text.
    RECT layout_items() override { return text_extent(); }
    RECT calc_layout_for(const RECT&) override { return text_extent(); }
    RECT calc_layout_bounds(const RECT&) override { return text_extent(); }
    int ScrollWindowEx(int dx, int dy, const RECT* scroll, const RECT* clip, HRGN update, RECT* updateRect,
                       UINT flags) override;
    int SetScrollInfo(int bar, const SCROLLINFO* info, BOOL redraw) override;

    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map = 0) override;

private:
    void create_text_window(const HVNodePtr& properties);
    void load_source(const std::wstring& reference);
    std::wstring prepare_text(const std::wstring& text) const;
    RECT text_extent() const;
    RECT text_margins() const;

    void OnLink(const ENLINK& link);
    void OnRequestResize(LONG height);
    void OnTextScrolled();
    void OnPrint(HDC deviceContext);

    std::optional<int32_t> m_defaultTabStop;
    std::wstring m_rtfTemplate;
    SignalObject m_signalObject{this, L"CZriRichEditCtrl"};
};

} // namespace ZRILibrary
