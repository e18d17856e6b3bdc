#pragma once
// The text box, tag "edit": a system edit with a placeholder, input checks, completion and scroll bars.
//
//     <n n="port">
//       <a n="control.type" v="edit"/>
//       <n n="control.props">
//         <a n="input_format" v="INTEGER"/> <a n="min_value" v="1"/> <a n="max_value" v="65535"/>
//       </n>
//     </n>
//
// Properties
//   text:       value, limit_text, password, placeholder_text, placeholder_focus, select_all_on_tab_focus
//   window:     edit_style_flags, window_style_flags, window_style_flags_ex, scrollbars, left_margin, right_margin
//   checks:     input_format (INTEGER, DOUBLE, REGEX), validate_trigger (CHANGE, LOSTFOCUS, MANUAL), min_value,
//               max_value, allow_empty_value, regexp, remove_regexp, auto_correct, validation_error_text
//   completion: auto_complete, values
// Signals: "string_value_changed"(text), "show_edit_context_menu"(x, y).

#include "common/zri/controls/simpleeditctrl/editcompletion.h"
#include "common/zri/controls/simpleeditctrl/editplaceholder.h"
#include "common/zri/controls/simpleeditctrl/editsink.h"
#include "common/zri/controls/simpleeditctrl/editvalidation.h"
#include "common/zri/controls/simpleeditctrl/simpleeditbase.h"
#include "platform/controls.h"

namespace ZRILibrary {

class CSimpleEditCtrl : public SimpleEditControlBase {
public:
    CSimpleEditCtrl();

    // The sink is not owned. An owner that may be destroyed before the edit's window passes null first.
    void SetEditSink(IEditSink* sink) { m_sink = sink; }

    // --- Slots, beside the edit commands and SetScrollPos_slot

    void FocusSetByTab();
    void AddItem(const std::wstring& value) { m_completions.add(value); }
    void RemoveAllItems() { m_completions.clear(); }
    // `icon` is a TTI_* value. An empty title gives the standard one; an empty text shows nothing.
    void ShowToolTip(const std::wstring& text, const std::wstring& title, int32_t icon);
    LONG Validate(bool silent); // 0: valid, 1: not valid; it corrects nothing
    void SetPlaceholderText(const std::wstring& text);
    void SetMinValue(int64_t value) { m_rules.minimum = {.value = value, .used = true}; }
    void SetMaxValue(int64_t value) { m_rules.maximum = {.value = value, .used = true}; }
    void SetUseMinValue(bool used) { m_rules.minimum.used = used; }
    void SetUseMaxValue(bool used) { m_rules.maximum.used = used; }
    void SaveSelection();
    void RestoreSelection();

    // --- Text. A text that is set is checked like one that is typed; before the window exists it is dropped.

    int set_window_text(const std::wstring& text) override;
    virtual int GetWindowText(wchar_t* buffer, int size);
    // Returns whether the text is valid. If not, it may correct the text, and shows a balloon unless `silent`.
    virtual bool ValidateText(std::wstring& text, bool silent);

    ControlPtr clone() override;
    bool on_init() override;
    bool on_free() override;
    HWND create_window() override; // throws HRX
    void set_font(HFONT font) override;
    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map = 0) override;

    // --- Scrolling (editscrolling.cpp). The system edit scrolls the text; the bars count its lines and columns.

    void create_scrollbars() override;
    void update_scrollbars() override;
    void SetScrollPos_slot(int32_t bar, int32_t position, bool redraw) override;
    ScrollAxis GetScrollAxis(int bar) const override;
    RECT calc_layout_for(const RECT& rect) override;
    RECT calc_layout_bounds(const RECT& rect) override { return calc_layout_for(rect); }
    bool update_scroll_size() override { return false; }
    int SetScrollInfo(int, const SCROLLINFO*, BOOL) override { return 0; }
    BOOL GetScrollInfo(int, SCROLLINFO*) override { return FALSE; }

protected:
    // Whether a new window text is checked and reported.
    virtual bool IsTextChanged(const std::wstring& before, const std::wstring& now) { return before != now; }

    EditRules m_rules;

private:
    void read_properties(const HVNodePtr& properties);
    void set_margins(const HVNodePtr& properties);
    void update_placeholder();

    void OnKeyDown(WPARAM key);
    void OnKillFocus(HWND next);
    void OnSize();
    LRESULT OnSetCursor(WPARAM wParam, LPARAM lParam);

    void OnTextChange();
    std::wstring filter_change(const std::wstring& text, const std::wstring& fallback);
    std::wstring complete_text(const std::wstring& typed);
    void rewrite_text(const std::wstring& text);

    void show_text_position(int bar);
    bool has_hidden_lines(const RECT& rect) const;

    IEditSink* m_sink = nullptr;
    EditPlaceholder m_placeholder;
    bool m_placeholderWithFocus = false;
    bool m_selectAllOnTab = false;

    EditPattern m_removedPattern;
    EditCompletions m_completions;
    bool m_autoComplete = false;
    bool m_typing = false; // the next change is a typed letter or digit; only that is completed

    std::wstring m_acceptedText; // what a refused change goes back to
    CHARRANGE m_savedSelection{};
    bool m_settingFirstValue = false; // the layout's value is not validated
    bool m_rewriting = false;         // the control is correcting a change, which is not a further change

    bool m_updatingScrollbars = false;

    SignalObject m_signalObject{this, L"CSimpleEditCtrl"};
};

} // namespace ZRILibrary
