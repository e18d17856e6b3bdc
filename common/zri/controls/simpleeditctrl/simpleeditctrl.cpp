#include "common/zri/controls/simpleeditctrl/simpleeditctrl.h"

#include "common/helpers/strings.h"
#include "common/zri/app/input_messages.h"
#include "common/zri/app/scoped_value.h"
#include "common/zri/controlcore/open_popups.h"
#include "common/zri/markup/attributes.h"
#include "common/zri/signals/zri_messages.h"
#include "common/zri/windows/window_styles.h"
#include "common/zri/zri_signals_batch.h"
#include "platform/editwindow.h"

#include <cwctype>

namespace ZRILibrary {

namespace {

const ClassSlots<CSimpleEditCtrl> slots{
    L"CSimpleEditCtrl",
    make_slot<&CSimpleEditCtrl::FocusSetByTab>(L"FocusSetByTab"),
    make_slot<&CSimpleEditCtrl::RemoveAllItems>(L"RemoveAllItems"),
    make_slot<&CSimpleEditCtrl::AddItem>(L"AddItem"),
    make_slot<&CSimpleEditCtrl::ShowToolTip>(L"ShowToolTip"),
    make_slot<&CSimpleEditCtrl::Validate>(L"Validate"),
    make_slot<&CSimpleEditCtrl::SetScrollPos_slot>(L"SetScrollPos_slot"),
    make_slot<&CSimpleEditCtrl::SetPlaceholderText>(L"SetPlaceholderText"),
    make_slot<&CSimpleEditCtrl::SetMinValue>(L"SetMinValue"),
    make_slot<&CSimpleEditCtrl::SetMaxValue>(L"SetMaxValue"),
    make_slot<&CSimpleEditCtrl::SetUseMinValue>(L"SetUseMinValue"),
    make_slot<&CSimpleEditCtrl::SetUseMaxValue>(L"SetUseMaxValue"),
    make_slot<&CSimpleEditCtrl::SaveSelection>(L"SaveSelection"),
    make_slot<&CSimpleEditCtrl::RestoreSelection>(L"RestoreSelection"),
    make_slot<&CSimpleEditCtrl::OnUndo>(L"OnUndo"),
    make_slot<&CSimpleEditCtrl::OnCut>(L"OnCut"),
    make_slot<&CSimpleEditCtrl::OnCopy>(L"OnCopy"),
    make_slot<&CSimpleEditCtrl::OnPaste>(L"OnPaste"),
    make_slot<&CSimpleEditCtrl::OnDelete>(L"OnDelete"),
    make_slot<&CSimpleEditCtrl::OnSelectAll>(L"OnSelectAll"),
};

// These values leave the margins of the system edit as they are.
constexpr int32_t default_left_margin = 3;
constexpr int32_t default_right_margin = 0;

// The root window must not use these keys to move the focus.
bool is_editing_key(WPARAM key)
{
    return key == VK_BACK || key == VK_PRIOR || (key >= VK_END && key <= VK_DOWN);
}

// The menu and input methods change the text without a key.
bool changes_text(UINT message)
{
    return message == WM_CHAR || message == WM_PASTE || message == WM_CUT || message == WM_CLEAR;
}

} // namespace

CSimpleEditCtrl::CSimpleEditCtrl() : SimpleEditControlBase({L"ZRIEdit", EditStyle, L"EDIT"})
{
    m_placeholder.set_font_like(font());
}

ControlPtr CSimpleEditCtrl::clone()
{
    const auto copy = clone_as<CSimpleEditCtrl>();
    copy->SetPlaceholderText(m_placeholder.text());
    copy->SetEditSink(m_sink);
    return copy;
}

// --- Life cycle

bool CSimpleEditCtrl::on_init()
{
    if (is_initialized())
        return true;
    const ControlPtr self = safe_shared_from_this();
    if (!SimpleEditControlBase::on_init())
        return false;
    update_scrollbars();
    return true;
}

bool CSimpleEditCtrl::on_free()
{
    const ControlPtr self = safe_shared_from_this();
    const ScopedValue<IEditSink*> silent(m_sink, nullptr); // the window loses the focus as it goes
    return SimpleEditControlBase::on_free();
}

HWND CSimpleEditCtrl::create_window()
{
    if (is_window())
        return get_hwnd();
    const HVNodePtr properties = get_control_props();
    read_properties(properties);

    const WindowStyles styles = read_window_styles(properties);
    const uint32_t editStyle = read_edit_style(properties, ES_AUTOVSCROLL | ES_AUTOHSCROLL) |
                               (get_int_attribute(properties, L"password") ? ES_PASSWORD : 0);
    create_edit_window(styles.style | editStyle, styles.extended);

    SetPlaceholderText(get_string_attribute(properties, L"placeholder_text"));
    if (const int32_t limit = get_int_attribute(properties, L"limit_text"))
        SendMessageW(get_hwnd(), EM_LIMITTEXT, WPARAM(limit), 0);
    set_margins(properties);
    const ScopedValue first(m_settingFirstValue, true);
    set_window_text(get_string_attribute(properties, L"value"));
    return get_hwnd();
}

void CSimpleEditCtrl::read_properties(const HVNodePtr& properties)
{
    m_rules.read(properties);
    m_removedPattern = EditPattern(Trim(get_string_attribute(properties, L"remove_regexp")));
    m_placeholderWithFocus = get_int_attribute(properties, L"placeholder_focus") != 0;
    m_selectAllOnTab = get_int_attribute(properties, L"select_all_on_tab_focus") != 0;
    m_autoComplete = get_int_attribute(properties, L"auto_complete") != 0;
    if (std::vector<std::wstring> values; properties && properties.GetStringListAttribute(L"values", values)) {
        for (const std::wstring& value : values)
            AddItem(value);
    }
}

// A margin never gets smaller than that of the system edit.
void CSimpleEditCtrl::set_margins(const HVNodePtr& properties)
{
    const int32_t left = get_int_attribute(properties, L"left_margin", default_left_margin);
    const int32_t right = get_int_attribute(properties, L"right_margin", default_right_margin);
    if (left == default_left_margin && right == default_right_margin)
        return;
    const auto current = uintptr_t(SendMessageW(get_hwnd(), EM_GETMARGINS, 0, 0));
    const auto widened = [](int32_t wanted, int32_t least) { return uintptr_t(std::clamp(wanted, least, INT16_MAX)); };
    SendMessageW(get_hwnd(), EM_SETMARGINS, EC_USEFONTINFO,
                 MAKELPARAM(widened(left, LOWORD(current)), widened(right, HIWORD(current))));
}

void CSimpleEditCtrl::set_font(HFONT font)
{
    SimpleEditControlBase::set_font(font);
    m_placeholder.set_font_like(this->font());
}

// --- Text and selection

int CSimpleEditCtrl::set_window_text(const std::wstring& text)
{
    return is_window() && SetWindowTextW(get_hwnd(), text.c_str());
}

int CSimpleEditCtrl::GetWindowText(wchar_t* buffer, int size)
{
    return is_window() ? GetWindowTextW(get_hwnd(), buffer, size) : 0;
}

void CSimpleEditCtrl::FocusSetByTab()
{
    if (m_selectAllOnTab)
        OnSelectAll();
}

void CSimpleEditCtrl::SaveSelection()
{
    m_savedSelection = EditWindow(get_hwnd()).GetSelection();
}

void CSimpleEditCtrl::RestoreSelection()
{
    const EditWindow edit(get_hwnd());
    edit.Select(m_savedSelection);
    edit.ScrollToCaret();
}

void CSimpleEditCtrl::SetPlaceholderText(const std::wstring& text)
{
    m_placeholder.set_text(get_hwnd(), text);
    update_placeholder();
}

void CSimpleEditCtrl::update_placeholder()
{
    const bool focused = GetFocus() == get_hwnd() || is_own_popup(GetFocus());
    m_placeholder.show(IsWindowEnabled(get_hwnd()) && (m_placeholderWithFocus || !focused) &&
                       get_window_text_length() == 0);
}

// --- Validation

LONG CSimpleEditCtrl::Validate(bool silent)
{
    std::wstring text = GetStringValue();
    return ValidateText(text, silent) ? 0 : 1;
}

bool CSimpleEditCtrl::ValidateText(std::wstring& text, bool silent)
{
    const std::optional<EditRefusal> refusal = m_rules.check(text);
    if (!refusal)
        return true;
    if (refusal->correction)
        text = *refusal->correction;
    if (!silent)
        ShowToolTip(refusal->message, {}, refusal->correction ? TTI_WARNING : TTI_ERROR);
    return false;
}

void CSimpleEditCtrl::ShowToolTip(const std::wstring& text, const std::wstring& title, int32_t icon)
{
    if (text.empty())
        return;
    const std::wstring heading = title.empty() ? LoadStringResource(EditString::balloon_title) : title;
    const EDITBALLOONTIP tip{sizeof(EDITBALLOONTIP), heading.c_str(), text.c_str(), icon};
    SendMessageW(get_hwnd(), EM_SHOWBALLOONTIP, 0, reinterpret_cast<LPARAM>(&tip));
}

// --- A change of the text

void CSimpleEditCtrl::OnTextChange()
{
    if (m_rewriting)
        return;
    std::wstring text = GetStringValue();
    if (IsTextChanged(m_acceptedText, text))
        text = filter_change(text, m_acceptedText);
    if (std::exchange(m_typing, false) && m_autoComplete)
        text = complete_text(text);

    // Accepted before the signal: a slot may change the text again.
    if (const std::wstring before = std::exchange(m_acceptedText, text); IsTextChanged(before, text))
        zri::signals::emit_signal(this, L"string_value_changed", text);
    update_placeholder();
    update_scrollbars();
}

// Applies the removal and the validation to the window's text, and returns what the window holds afterwards. A text
// that is refused and has no correction gives way to `fallback`.
std::wstring CSimpleEditCtrl::filter_change(const std::wstring& text, const std::wstring& fallback)
{
    std::wstring filtered = m_removedPattern.remove_from(text);
    if (!m_settingFirstValue && m_rules.checks_every_change()) {
        std::wstring corrected = filtered;
        if (!ValidateText(corrected, false))
            filtered = corrected != filtered ? corrected : fallback;
    }
    if (filtered != text) {
        rewrite_text(filtered);
        RestoreSelection();
    }
    return filtered;
}

// Selects what it adds, so that the next key replaces it. Returns what the window holds afterwards.
std::wstring CSimpleEditCtrl::complete_text(const std::wstring& typed)
{
    const std::wstring value = m_completions.complete(typed);
    if (value.empty())
        return typed;
    rewrite_text(value);
    std::wstring completed = filter_change(GetStringValue(), typed);
    ++m_savedSelection.cpMin;
    EditWindow(get_hwnd()).Select({m_savedSelection.cpMin, -1});
    return completed;
}

// Called during EN_UPDATE. The system edit then replaces the step that it reports (EditControl::SetText), so the user
// can still undo the earlier ones.
void CSimpleEditCtrl::rewrite_text(const std::wstring& text)
{
    const ScopedValue rewriting(m_rewriting, true);
    SetWindowTextW(get_hwnd(), text.c_str());
}

// --- Messages

BOOL CSimpleEditCtrl::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                                           DWORD map)
{
    if (changes_text(message))
        SaveSelection();
    else if (message == WM_IME_COMPOSITION && !reinterpret_cast<const ComposedText*>(lParam)->text.empty())
        m_placeholder.show(false); // what is being composed is not in the text yet
    else if (message == WM_SETFOCUS || message == WM_ENABLE || message == WM_IME_COMPOSITION)
        update_placeholder();
    const auto notified = [&](UINT code) { return message == OCM_COMMAND && HIWORD(wParam) == code; };
    const auto bySystemEdit = [&] { return CallBaseClass(message, wParam, lParam); };

    MessageMap handlers(*this, message, result);
    handlers.On(WM_KEYDOWN, [&] { OnKeyDown(wParam); });
    handlers.On(WM_CHAR, [&] {
        const ScopedValue typing(m_typing, std::iswalnum(wint_t(wParam)) != 0);
        return bySystemEdit();
    });
    handlers.On(WM_KILLFOCUS, [&] { OnKillFocus(reinterpret_cast<HWND>(wParam)); });
    handlers.On(WM_SIZE, [&] {
        bySystemEdit();
        OnSize();
    });
    handlers.On(WM_SETCURSOR, [&] { return OnSetCursor(wParam, lParam); });
    handlers.If(message == WM_MOUSEWHEEL && has_hidden_lines(get_client_rect()), bySystemEdit);
    handlers.If(message == WM_CTLCOLORSTATIC && m_placeholder.is(reinterpret_cast<HWND>(lParam)),
                [&] { return reinterpret_cast<LRESULT>(EditPlaceholder::set_colors(reinterpret_cast<HDC>(wParam))); });
    handlers.On(WM_ZRI_QUERY_KEY, [&] { return lParam == WM_KEYDOWN && is_editing_key(wParam); });
    handlers.On(WM_ZRI_MESSAGE, [&] { return lParam == ZRM_PAINTS_CHILDREN; });
    handlers.If(notified(EN_UPDATE), [&] { OnTextChange(); });
    handlers.If(notified(EN_VSCROLL), [&] { show_text_position(SB_VERT); });
    handlers.If(notified(EN_HSCROLL), [&] { show_text_position(SB_HORZ); });
    return handlers.Handled() ||
           SimpleEditControlBase::ProcessWindowMessage(window, message, wParam, lParam, result, map);
}

void CSimpleEditCtrl::OnKeyDown(WPARAM key)
{
    if (m_sink && key == VK_RETURN) {
        m_sink->EditEnter(GetStringValue().c_str());
        return;
    }
    if (m_sink && key == VK_ESCAPE) {
        m_sink->EditEscape();
        return;
    }
    if (key == 'A' && is_key_held(VK_CONTROL) && !is_key_held(VK_MENU)) // with both the key types
        OnSelectAll();
    if (key != VK_TAB && key != VK_RETURN && key != VK_ESCAPE)
        SaveSelection();
    SetMsgHandled(FALSE);
}

void CSimpleEditCtrl::OnKillFocus(HWND next)
{
    if (m_sink && IsWindow(next) && !is_own_popup(next))
        m_sink->EditKillFocus(L"");
    update_placeholder();
    SetMsgHandled(FALSE);
}

void CSimpleEditCtrl::OnSize()
{
    m_placeholder.fit_into(get_hwnd());
    update_scrollbars(); // the text may have been wrapped anew
}

// Behind a modal dialog the edit takes no input, so it shows no text cursor.
LRESULT CSimpleEditCtrl::OnSetCursor(WPARAM wParam, LPARAM lParam)
{
    if (find_blocking_popup(get_hwnd()))
        return 0;
    return CallBaseClass(WM_SETCURSOR, wParam, lParam);
}

} // namespace ZRILibrary
