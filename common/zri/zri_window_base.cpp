// The window's life cycle, painting, scrolling and popups. Its messages are in windows/window_messages.cpp.

#include "common/zri/zri_window_base.h"

#include "common/errorhandling/log.h"
#include "common/zri/app/window_relations.h"
#include "common/zri/app/zri_app_module.h"
#include "common/zri/controlcore/item_routing.h"
#include "common/zri/items/item_list.h"
#include "common/zri/painting/paint_context.h"
#include "common/zri/windows/window_styles.h"
#include "common/zri/windows/window_timers.h"
#include "common/zri/zri_signals_utils.h"

namespace ZRILibrary {

namespace {

// The smallest shift of the view that shows the far edge of an item, or else its near edge.
LONG shift_to_show(LONG itemStart, LONG itemEnd, LONG viewSize)
{
    return itemEnd > viewSize ? itemEnd - viewSize : std::min<LONG>(itemStart, 0);
}

} // namespace

ZriWindowBaseImpl::ZriWindowBaseImpl(const WindowClass& windowClass) : m_windowClass(windowClass)
{
}

// The window goes while the items still exist: its last messages may use them.
ZriWindowBaseImpl::~ZriWindowBaseImpl()
{
    remove_message_filter(this, owner_thread());
    DestroyWindow(GetWindowHandle());
}

ZriWindowBaseImpl* ZriWindowBaseImpl::from_window(HWND window)
{
    return dynamic_cast<ZriWindowBaseImpl*>(FindObject(window));
}

HWND ZriWindowBaseImpl::create_window()
{
    if (is_window())
        return get_hwnd();
    const WindowStyles styles = read_window_styles(get_control_props());
    const HWND window = Create(m_windowClass, hwnd(), styles.style, styles.extended);
    if (window)
        set_delegate(nullptr); // the host's timers would arrive at the host's window
    return window;
}

bool ZriWindowBaseImpl::on_init()
{
    const ControlPtr self = safe_shared_from_this();
    set_hwnd(create_window());
    const bool initialized = ZriControl::on_init();
    if (is_window()) {
        cursors().load_standard();
        pointer_state().enabled = true;
    }
    reset_focus_and_hover();
    return initialized && is_window();
}

bool ZriWindowBaseImpl::on_free()
{
    const ControlPtr self = safe_shared_from_this();
    const bool wasInitialized = is_initialized();
    reset_focus_and_hover();
    remove_message_filter(this, owner_thread());
    if (is_window())
        DestroyWindow(get_hwnd()); // comes back here through OnFinalMessage
    set_hwnd(nullptr);
    m_drag = {};
    ZriControl::on_free();
    return wasInitialized;
}

void ZriWindowBaseImpl::OnFinalMessage(HWND)
{
    on_free();
}

DelegatePtr ZriWindowBaseImpl::get_delegate()
{
    if (!ZriControl::get_delegate() && is_window())
        set_delegate(std::make_shared<WindowTimers>(get_hwnd()));
    return ZriControl::get_delegate();
}

bool ZriWindowBaseImpl::is_window() const
{
    return GetWindowHandle() != nullptr;
}

bool ZriWindowBaseImpl::is_popup_window() const
{
    return has_popup_window_style(get_hwnd());
}

std::wstring ZriWindowBaseImpl::get_window_text()
{
    return is_window() ? read_window_text(get_hwnd()) : GetStringValue();
}

int ZriWindowBaseImpl::get_window_text_length()
{
    return is_window() ? GetWindowTextLengthW(get_hwnd()) : 0;
}

LRESULT ZriWindowBaseImpl::OnZriSignal(LPARAM batch)
{
    const TraceScope trace(DBG2, L"ZRI: ZRILibrary::ZriWindowBaseImpl<class ZRILibrary::ZriControl>::OnZriSignal");
    return zri::signals::ProcessZriSignalBatchMessage(batch, static_cast<ZriControlBase*>(this));
}

// --- Painting

void ZriWindowBaseImpl::DoPaint(HDC deviceContext)
{
    paint_items(deviceContext);
}

void ZriWindowBaseImpl::paint_items(HDC deviceContext)
{
    const auto context = create_paint_context(PaintKind::Gdi, deviceContext);
    if (!context)
        return;
    context->set_focused_item(get_focus_item());
    paint_background(*context);
    const POINT offset = get_scroll_offset();
    const PaintStateGuard scrolled = context->offset_origin(-offset.x, -offset.y);
    paint_under_items(*context);
    paint(*context);
    visit_items(*context);
    paint_over_items(*context);
}

void ZriWindowBaseImpl::OnPrint(HDC deviceContext)
{
    paint_items(deviceContext);
    if (const auto context = create_paint_context(PaintKind::Gdi, deviceContext))
        visit_scrollbar_layer(*context);
}

// --- Scrolling

bool ZriWindowBaseImpl::ensure_visible(const ItemPtr& item)
{
    if (!item)
        return false;
    const SIZE view = rect_size(normalize_layout_rect(get_client_rect()));
    const POINT offset = get_scroll_offset();
    const RECT place = shifted_rect(item->rect(), -offset.x, -offset.y);
    const Margins& margin = item->props.focus_margin;
    const LONG dx = shift_to_show(place.left, place.right + margin.right, view.cx);
    const LONG dy = shift_to_show(place.top, place.bottom + margin.bottom, view.cy);
    if (!dx && !dy)
        return false;
    SetScrollOffset(offset.x + dx, offset.y + dy);
    return true;
}

int ZriWindowBaseImpl::ScrollWindowEx(int dx, int dy, const RECT* scroll, const RECT* clip, HRGN update,
                                      RECT* updateRect, UINT flags)
{
    invalidate(); // the background does not scroll, so the pixels cannot be moved
    return ::ScrollWindowEx(get_hwnd(), dx, dy, scroll, clip, update, updateRect, flags);
}

int ZriWindowBaseImpl::SetScrollInfo(int bar, const SCROLLINFO* info, BOOL redraw)
{
    const int position = ::SetScrollInfo(get_hwnd(), bar, info, redraw);
    ZriControl::SetScrollInfo(bar, info, redraw);
    return position;
}

// --- Popups

bool ZriWindowBaseImpl::is_popup_visible() const
{
    return ZriControl::is_popup_visible() || std::ranges::any_of(hosting_items(*this), [](const ItemPtr& item) {
               return item->window_control->is_popup_visible();
           });
}

ItemPtr ZriWindowBaseImpl::get_popup_item() const
{
    if (ItemPtr popup = ZriControl::get_popup_item())
        return popup;
    for (const ItemPtr& item : hosting_items(*this)) {
        if (ItemPtr popup = item->window_control->get_popup_item())
            return popup;
    }
    return nullptr;
}

HWND ZriWindowBaseImpl::get_popup_hwnd() const
{
    if (const HWND popup = ZriControl::get_popup_hwnd())
        return popup;
    return find_child_window(get_hwnd(), ZRILibrary::is_popup_window);
}

void ZriWindowBaseImpl::update_popup_position()
{
    ZriControl::update_popup_position();
    for (const ItemPtr& item : hosting_items(*this)) {
        if (item->has_window())
            SendMessageW(item->hwnd, WM_ZRI_UPDATE_POPUP, 0, 0);
        else if (const ControlPtr control = item->window_control)
            control->update_popup_position();
    }
}

void ZriWindowBaseImpl::hide_popup(bool cancel)
{
    const ControlPtr self = safe_shared_from_this();
    const bool hadPopup = get_popup_item() != nullptr;
    ZriControl::hide_popup(cancel);
    if (!hadPopup)
        return;
    for (const ItemPtr& item : hosting_items(*this))
        hide_hosted_popup(item, cancel);
    RedrawWindow(get_hwnd(), nullptr, nullptr,
                 RDW_INVALIDATE | RDW_UPDATENOW | RDW_ERASENOW | RDW_FRAME | RDW_ALLCHILDREN);
}

// The focus returns to the item whose popup was open.
void ZriWindowBaseImpl::hide_hosted_popup(const ItemPtr& host, bool cancel)
{
    const ControlPtr control = host->window_control;
    if (!control || !control->get_popup_item())
        return;
    control->hide_popup(cancel);
    if (host->is_active()) {
        change_kbd_focus(host);
    } else if (host->has_window()) {
        control->clear_focus(false);
        SetFocus(host->hwnd);
    } else {
        focus_next_item(host);
    }
}

} // namespace ZRILibrary
