// Showing and hiding a control's popup. Every signal here may release the popup or the control, so each operation
// holds both.

#include "common/zri/app/window_relations.h"
#include "common/zri/controlcore/open_popups.h"
#include "common/zri/markup/layout_nodes.h"
#include "common/zri/signals/zri_messages.h"
#include "common/zri/zri_control.h"
#include "common/zri/zri_loader.h"
#include "common/zri/zri_signals_batch.h"
#include "common/zri/zri_signals_component_proxy.h"
#include "common/zri/zri_signals_graph.h"
#include "common/zri/zritem.h"

namespace ZRILibrary {

namespace {

// The cursor, or the middle of the focused window when the cursor is elsewhere, as it may be after the menu key.
POINT context_menu_point()
{
    POINT cursor{};
    GetCursorPos(&cursor);
    RECT focused{};
    if (!GetWindowRect(GetFocus(), &focused) || PtInRect(&focused, cursor))
        return cursor;
    return {focused.left + rect_width(focused) / 2, focused.top + rect_height(focused) / 2};
}

LONG show_from_node(ZriControlBase& control, const HVNodePtr& node, void (ZriControlBase::*show)(const ItemPtr&))
{
    if (!node || !is_item_node(node))
        return LONG(E_FAIL);
    const ItemPtr item = ZRItem::make_named();
    const HRX loaded = control.make_loader()->load_node_into_item(item, node);
    (control.*show)(item);
    return 0;
}

constexpr std::pair<const wchar_t*, const wchar_t*> popup_connections[] = {
    {L"popup_lost_focus", L"hide_popup"}, {L"popup_close", L"close_popup"}, {L"popup_accept", L"accept_popup"},
    {L"popup_reject", L"reject_popup"},   {L"popup_move", L"move_popup"},   {L"popup_set_pos", L"set_popup_pos"},
};

void disconnect_popup_signals(ZriControlBase& popup, ZriControlBase& owner)
{
    SignalGraph* const graph = signal_graph();
    for (const auto& [signal, slot] : popup_connections)
        if (graph)
            graph->disconnect(&popup, signal, &owner, slot);
}

void raise_from(const ControlPtr& control, const wchar_t* signal)
{
    if (control)
        zri::signals::emit_signal(control.get(), signal);
}

// Whether the control is hosted by the item, by an item below it, or by a popup of one of their controls.
bool leads_to(const ItemPtr& item, const ZriControlBase& control)
{
    if (!item)
        return false;
    if (const ControlPtr hosted = item->window_control;
        hosted && (hosted.get() == &control || leads_to(hosted->ZriControlBase::get_popup_item(), control)))
        return true;
    for (size_t index = 0; const ItemPtr child = item->child_at(index); ++index) {
        if (leads_to(child, control))
            return true;
    }
    return false;
}

} // namespace

void ZriControlBase::show_popup(const ItemPtr& item)
{
    if (is_initialized())
        show_item_popup(item, nullptr);
}

void ZriControlBase::show_dialog(const ItemPtr& item)
{
    if (!is_initialized() || !item || !item->window_control)
        return;
    const ControlPtr self = weak_from_this().lock();
    const ItemPtr dialog = item;
    hide_popup_item();
    m_popup.is_dialog = true;
    show_item_popup(dialog, find_root_window(get_hwnd()));
}

void ZriControlBase::show_context_menu(const ItemPtr& item)
{
    if (!item)
        return;
    const ControlPtr self = weak_from_this().lock();
    const ItemPtr menu = item;
    hide_popup_item();
    if (m_popup.next_target.expired() && !m_popup.position) {
        POINT point = context_menu_point();
        ScreenToClient(get_hwnd(), &point);
        m_popup.position = point;
    }
    show_item_popup(menu, find_root_window(get_hwnd()));
}

LONG ZriControlBase::show_dialog_from_node(const HVNodePtr& node)
{
    return show_from_node(*this, node, &ZriControlBase::show_dialog);
}

LONG ZriControlBase::show_context_menu_from_node(const HVNodePtr& node)
{
    return show_from_node(*this, node, &ZriControlBase::show_context_menu);
}

bool ZriControlBase::create_item_window(const ItemPtr& item, HWND parent)
{
    init_item_window(item, parent ? parent : find_root_window(get_hwnd()), get_delegate());
    if (!item || !item->window_control || !item->window_control->is_initialized())
        return false;
    connect_popup_signals(item); // also for an item of the control's own tree, which was initialised with it
    return true;
}

void ZriControlBase::connect_popup_signals(const ItemPtr& item)
{
    for (const auto& [signal, slot] : popup_connections)
        connect_signal(item->window_control.get(), signal, this, slot);
}

void ZriControlBase::show_item_popup(const ItemPtr& item, HWND parent)
{
    const ControlPtr self = weak_from_this().lock();
    const ItemPtr popup = item;
    hide_popup_item();
    if (!popup)
        return;
    if (leads_to(popup, *this)) { // a layout can ask for it, and every walk along the popups would be endless
        m_popup = {};
        return;
    }
    m_popup.item = popup;
    m_popup.target = std::exchange(m_popup.next_target, {});
    create_item_window(popup, parent);
    const ControlPtr control = popup->window_control;
    if (control)
        control->update_layout(true);
    update_popup_position();

    raise_from(control, L"on_before_show");
    if (m_popup.item != popup)
        return; // a slot has closed or replaced it
    if (!can_show_popup(popup)) {
        hide_popup_item();
        return;
    }

    note_popup_opened(popup);
    popup->set_visible(true);
    update_popup_position(); // for the size that the popup has now
    if (popup->has_window()) {
        SetWindowPos(popup->hwnd, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
        SetFocus(popup->hwnd);
        InvalidateRect(popup->hwnd, nullptr, TRUE);
    }
    InvalidateRect(parent ? parent : get_hwnd(), nullptr, TRUE);
    if (parent)
        SendMessageW(parent, WM_ZRI_UPDATE_POPUP, 0, 0);
    raise_from(control, L"on_after_show");
}

bool ZriControlBase::hide_popup_item()
{
    const ItemPtr popup = m_popup.item;
    if (!popup)
        return false;
    const ControlPtr self = weak_from_this().lock();
    m_popup = {.next_target = std::move(m_popup.next_target)};
    note_popup_closed(popup);
    const HWND parent = GetParent(popup->hwnd);
    if (const ControlPtr control = popup->window_control) {
        control->reset_focus_and_hover(); // it may open again
        control->hide_popup(true);
        disconnect_popup_signals(*control, *this); // another control may show it next
    }
    popup->set_visible(false);
    SendMessageW(parent, WM_ZRI_UPDATE_POPUP, 0, 0);
    refresh_nc_scrollbars(true);
    return true;
}

void ZriControlBase::hide_popup(bool)
{
    const ControlPtr self = weak_from_this().lock();
    const bool wasShown = hide_popup_item();
    if (m_popup.item)
        return; // a slot has opened the next popup
    m_popup = {};
    if (!wasShown)
        return;
    if (const ItemPtr focused = get_focus_item(); focused && focused->has_window())
        SetFocus(focused->hwnd);
    else
        set_focus();
}

LONG ZriControlBase::close_popup()
{
    hide_popup(true);
    return 0;
}

bool ZriControlBase::is_popup_visible() const
{
    return m_popup.item && m_popup.item->is_visible();
}

HWND ZriControlBase::get_popup_hwnd() const
{
    return m_popup.item ? m_popup.item->hwnd : nullptr;
}

} // namespace ZRILibrary
