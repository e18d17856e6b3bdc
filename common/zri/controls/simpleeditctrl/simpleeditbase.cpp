#include "common/zri/controls/simpleeditctrl/simpleeditbase.h"

#include "common/errorhandling/errorhandling.h"
#include "common/zri/app/input_messages.h"
#include "common/zri/app/window_relations.h"
#include "common/zri/controls/common/ui_utils.h"
#include "common/zri/graphics/fonts.h"
#include "common/zri/markup/attributes.h"
#include "common/zri/zri_loader.h"
#include "common/zri/zri_signals_batch.h"
#include "common/zri/zritem.h"
#include "platform/clipboard.h"
#include "platform/editwindow.h"

namespace ZRILibrary {

namespace {

constexpr const wchar_t* default_font_name = L"Segoe UI";
constexpr int default_font_points = 10;
constexpr LONG menu_key_gap = 5; // between the edit and the point that the menu key reports

constexpr FlagName edit_style_names[] = {
    {L"ES_LEFT", ES_LEFT},
    {L"ES_CENTER", ES_CENTER},
    {L"ES_RIGHT", ES_RIGHT},
    {L"ES_MULTILINE", ES_MULTILINE},
    {L"ES_UPPERCASE", ES_UPPERCASE},
    {L"ES_LOWERCASE", ES_LOWERCASE},
    {L"ES_PASSWORD", ES_PASSWORD},
    {L"ES_AUTOVSCROLL", ES_AUTOVSCROLL},
    {L"ES_AUTOHSCROLL", ES_AUTOHSCROLL},
    {L"ES_NOHIDESEL", ES_NOHIDESEL},
    {L"ES_OEMCONVERT", ES_OEMCONVERT},
    {L"ES_READONLY", ES_READONLY},
    {L"ES_WANTRETURN", ES_WANTRETURN},
    {L"ES_NUMBER", ES_NUMBER},
};

} // namespace

SimpleEditControlBase::SimpleEditControlBase(const WindowClass& windowClass)
    : ZriControlWindow(windowClass)
    , m_editClass(windowClass)
{
    create_font(m_font, default_font_name, default_font_points);
}

uint32_t SimpleEditControlBase::read_edit_style(const HVNodePtr& properties, uint32_t defaultStyle)
{
    uint32_t style = defaultStyle;
    read_flags_attribute(properties, L"edit_style_flags", edit_style_names, style);
    return style;
}

void SimpleEditControlBase::create_edit_window(uint32_t style, uint32_t extendedStyle)
{
    if (!Create(m_editClass, hwnd(), style, extendedStyle))
        ThrowLastError();
    set_delegate(nullptr); // the host's timers would arrive at the host's window
    SendMessageW(get_hwnd(), WM_SETFONT, reinterpret_cast<WPARAM>(font()), TRUE);
}

bool SimpleEditControlBase::on_init()
{
    const ControlPtr self = safe_shared_from_this();
    if (!ZriControlWindow::on_init())
        return false;
    if (const ItemPtr host = get_host_item())
        set_font(host->props.font);
    return true;
}

std::wstring SimpleEditControlBase::GetStringValue()
{
    if (is_window())
        return ZriControlWindow::get_window_text();
    if (const HVNodePtr properties = get_control_props())
        return get_string_attribute(properties, L"value");
    const ItemPtr host = get_host_item();
    return host ? host->props.text : std::wstring();
}

void SimpleEditControlBase::set_font(HFONT font)
{
    LOGFONTW description{};
    if (!font || !GetObjectW(font, sizeof description, &description))
        return;
    m_font.reset(CreateFontIndirectW(&description));
    SendMessageW(get_hwnd(), WM_SETFONT, reinterpret_cast<WPARAM>(m_font.get()), TRUE);
}

BOOL SimpleEditControlBase::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam,
                                                 LRESULT& result, DWORD map)
{
    MessageMap handlers(*this, message, result);
    handlers.On(WM_CONTEXTMENU, [&] { OnContextMenu(point_from_lparam(lParam)); });
    // The selection that the menu is about to act on stays visible.
    handlers.If(message == WM_KILLFOCUS && is_own_popup(reinterpret_cast<HWND>(wParam)), [] {});
    handlers.If(message == WM_COMMAND && !lParam,
                [&] { SetMsgHandled(EditWindow(window).HandleCommand(message, wParam)); });
    return handlers.Handled() || ZriControlWindow::ProcessWindowMessage(window, message, wParam, lParam, result, map);
}

// --- Commands

bool SimpleEditControlBase::has_selection() const
{
    const CHARRANGE selection = EditWindow(get_hwnd()).GetSelection();
    return selection.cpMin != selection.cpMax;
}

bool SimpleEditControlBase::CanUndo()
{
    return EditWindow(get_hwnd()).CanUndo();
}

bool SimpleEditControlBase::CanPaste()
{
    try {
        return UI_Utils::ClipboardHasFormat(get_hwnd(), CF_TEXT) ||
               UI_Utils::ClipboardHasFormat(get_hwnd(), CF_UNICODETEXT);
    } catch (const HRX& error) {
        LogFailed(L"SimpleEditControlBase::CanPaste", error);
        return false;
    }
}

bool SimpleEditControlBase::CanSelectAll()
{
    return get_window_text_length() > 0;
}

void SimpleEditControlBase::send_command(UINT command)
{
    SendMessageW(get_hwnd(), WM_COMMAND, command, 0);
}

void SimpleEditControlBase::OnUndo()
{
    send_command(ID_EDIT_UNDO);
}

void SimpleEditControlBase::OnCut()
{
    send_command(ID_EDIT_CUT);
}

void SimpleEditControlBase::OnCopy()
{
    send_command(ID_EDIT_COPY);
}

void SimpleEditControlBase::OnPaste()
{
    send_command(ID_EDIT_PASTE);
}

void SimpleEditControlBase::OnDelete()
{
    send_command(ID_EDIT_CLEAR);
}

void SimpleEditControlBase::OnSelectAll()
{
    send_command(ID_EDIT_SELECT_ALL);
}

// --- The context menu

bool SimpleEditControlBase::is_own_popup(HWND window) const
{
    const ItemPtr popup = m_popup.item;
    return popup && popup->window_control && is_same_or_child(popup->window_control->get_hwnd(), window);
}

// The document connects "show_edit_context_menu" to the slot that shows the menu. It is loaded on first use, so that a
// clone, which the loader never sees, has its menu too.
void SimpleEditControlBase::load_menu()
{
    if (std::exchange(m_menuLoaded, true))
        return;
    const ItemPtr holder = ZRItem::make_named(); // the document's connections go to the control of this item
    holder->window_control = safe_shared_from_this();
    try {
        const HRX loaded = make_loader()->load_into_item(holder, L"edit_context_menu.xml", {}, true);
    } catch (...) {
        LogCurrentException(L"SimpleEditControlBase::load_menu");
    }
    holder->window_control = nullptr; // an item frees its control when it is destroyed
}

void SimpleEditControlBase::OnContextMenu(POINT screenPoint)
{
    set_focus();
    if (screenPoint.x == -1 && screenPoint.y == -1) { // the menu key
        const RECT client = get_client_rect();
        screenPoint = {client.left, client.bottom + menu_key_gap};
        ClientToScreen(get_hwnd(), &screenPoint);
    }
    load_menu();
    zri::signals::emit_signal(this, L"show_edit_context_menu", int32_t(screenPoint.x), int32_t(screenPoint.y));
    if (const ItemPtr popup = get_popup_item(); popup && popup->window_control)
        disable_unavailable_commands(*popup->window_control);
}

void SimpleEditControlBase::disable_unavailable_commands(ZriControlBase& menu)
{
    const bool editable = !(get_style() & ES_READONLY);
    const std::pair<const wchar_t*, bool> commands[] = {
        {L"item_undo", CanUndo()},
        {L"item_cut", editable && CanCut()},
        {L"item_copy", CanCopy()},
        {L"item_paste", editable && CanPaste()},
        {L"item_delete", editable && CanClear()},
        {L"item_select_all", CanSelectAll()},
    };
    for (const auto& [item, available] : commands)
        menu.set_item_state_by_path(item, ZRItemState::disable, !available);
}

} // namespace ZRILibrary
