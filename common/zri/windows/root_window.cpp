#include "common/zri/windows/root_window.h"

#include "common/errorhandling/results.h"
#include "common/zri/app/input_messages.h"
#include "common/zri/app/window_relations.h"
#include "common/zri/app/zri_app_module.h"
#include "common/zri/controlcore/item_routing.h"
#include "common/zri/controlcore/open_popups.h"
#include "common/zri/items/animation.h"
#include "common/zri/items/item_list.h"
#include "common/zri/signals/zri_messages.h"
#include "common/zri/windows/backing_window.h"
#include "common/zri/windows/nc_scrollbars.h"
#include "common/zri/zri_loader.h"
#include "common/zri/zri_signals_batch.h"
#include "platform/controls.h"

namespace ZRILibrary {

namespace {

using Root = ZriRootWindowBaseImpl;

const ClassSlots<Root> slots{
    L"ZriRootWindowBaseImpl",
    make_slot<overload<>(&Root::update_wnd_back)>(L"update_wnd_back"),
    make_slot<overload<bool>(&Root::update_wnd_back)>(L"update_wnd_back"),
    make_slot<&Root::set_focused_item>(L"set_focused_item"),
    make_slot<&Root::set_tooltip_text>(L"set_tooltip_text"),
    make_slot<&Root::StartDnd>(L"StartDnd"),
    make_slot<&Root::EndDnd>(L"EndDnd"),
    make_slot<&Root::DragDropInProgress>(L"DragDropInProgress"),
};

HWND window_from_number(uint64_t number)
{
    return reinterpret_cast<HWND>(uintptr_t(number));
}

} // namespace

ZriRootWindowBaseImpl::ZriRootWindowBaseImpl(const WindowClass& windowClass)
    : ZriControlWindow(windowClass)
    , m_providers(std::make_shared<ZriProviderList>())
{
    m_providers->append(std::make_shared<ControlFactory>());
    get_load_context().providers = m_providers;
}

ZriRootWindowBaseImpl::~ZriRootWindowBaseImpl()
{
    remove_message_filter(this, owner_thread());
    release_companions();
}

// --- Loading and life cycle

bool ZriRootWindowBaseImpl::load_layout(const std::wstring& reference)
{
    return load_layout([&](ZriLoader& loader, const ItemListPtr& items) {
        return loader.load_external_item(items, reference, L"", true);
    });
}

bool ZriRootWindowBaseImpl::load_layout(const LayoutSource& load)
{
    const ControlPtr self = safe_shared_from_this();
    unload_layout();
    if (!create_window())
        return false;

    ZriLoadContext& context = get_load_context();
    context.mainWindow = context.page = static_cast<ZriControlBase*>(this);
    context.hostWindow = get_hwnd();
    context.tabOrder.clear();
    if (context.providers.expired())
        context.providers = m_providers;
    try {
        const std::unique_ptr<ZriLoader> loader = make_loader();
        const HRX hr = load(*loader, get_items());
        context.tabOrder = loader->context().tabOrder;
    } catch (...) {
        get_items()->clear();
        throw;
    }

    if (!on_init())
        return false;
    update_nc_scrollbars(*this); // lays the items out: a window that has its size already gets no message
    invalidate();
    return true;
}

void ZriRootWindowBaseImpl::unload_layout()
{
    m_dragState.end_drag();
    remove_tooltip();
    if (!is_initialized())
        return;
    hide_popup(true);
    reset_geometry();
    get_items()->clear();
}

void ZriRootWindowBaseImpl::show_centered(int showCommand)
{
    const RECT& rect = get_items()->get_background().rect;
    MoveWindow(get_hwnd(), rect.left, rect.top, rect_width(rect), rect_height(rect), FALSE);
    CenterWindow(get_hwnd());
    ShowWindow(get_hwnd(), showCommand);
}

bool ZriRootWindowBaseImpl::on_init()
{
    const ControlPtr self = safe_shared_from_this();
    if (!ZriControlWindow::on_init())
        return false;
    add_message_filter(this, owner_thread());
    if (is_owner_window(get_hwnd()))
        m_dragState.create_drag_window(get_hwnd());
    return true;
}

bool ZriRootWindowBaseImpl::on_free()
{
    const ControlPtr self = safe_shared_from_this();
    release_companions();
    return ZriControlWindow::on_free();
}

void ZriRootWindowBaseImpl::release_companions()
{
    m_dragState.end_drag();
    m_dragState.destroy_drag_window();
    m_backing.reset();
    remove_tooltip();
}

// --- Messages

BOOL ZriRootWindowBaseImpl::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam,
                                                 LRESULT& result, DWORD map)
{
    if (map)
        return FALSE;
    if (message == WM_LBUTTONDOWN || message == WM_CAPTURECHANGED)
        m_dragState.end_drag();
    if (message == WM_ACTIVATE && !wParam && !lParam) // no window of this program is active now
        close_popups_in_background(window);

    const POINT point = point_from_lparam(lParam);
    const auto otherWindow = reinterpret_cast<HWND>(wParam);
    MessageMap handlers(*this, message, result);
    handlers.If(message == WM_MOUSEMOVE && m_dragState.is_dragging(), [&] { m_dragState.move(point); });
    handlers.If(message == WM_LBUTTONUP && m_dragState.is_dragging(), [&] { m_dragState.drop(point); });
    handlers.On(WM_SIZE, [&] { OnSize(); });
    handlers.On(WM_SETFOCUS, [&] { OnSetFocus(otherWindow); });
    handlers.On(WM_ZRI_FOCUS_CHANGED, [&] { return OnFocusChanged(otherWindow); });
    handlers.If(message == WM_ZRI_MESSAGE && lParam != ZRM_GET_CONTROL,
                [&] { return OnZriMessage(lParam, otherWindow); });
    handlers.On(WM_ZRI_QUERY_ROOT_WINDOW, [] { return 1; });
    return handlers.Handled() || ZriControlWindow::ProcessWindowMessage(window, message, wParam, lParam, result, map);
}

// A modal dialog returns to the middle.
void ZriRootWindowBaseImpl::OnSize()
{
    if (const HWND dialog = m_backing ? find_modal_dialog_of_root(get_hwnd()) : nullptr)
        zri::signals::raise_at_window<int32_t, int32_t>(dialog, L"popup_set_pos", -1, -1);
    SetMsgHandled(FALSE);
}

// --- Keyboard focus

HWND ZriRootWindowBaseImpl::get_focus_item_window() const
{
    const ItemPtr item = get_focus_item();
    return item && IsChild(get_hwnd(), item->hwnd) ? item->hwnd : nullptr;
}

// A focus that comes from outside goes on to the window that had it last.
void ZriRootWindowBaseImpl::OnSetFocus(HWND previous)
{
    const HWND itemWindow = get_focus_item_window();
    if (!itemWindow || IsChild(get_hwnd(), previous)) {
        SetMsgHandled(FALSE);
        return;
    }
    SetFocus(itemWindow);
    invalidate();
}

LRESULT ZriRootWindowBaseImpl::OnFocusChanged(HWND focused)
{
    ItemPtr item;
    if (IsChild(get_hwnd(), focused)) {
        item = find_item_of_window(*this, focused);
        if (!item)
            item = find_item_of_window(*this, GetParent(focused));
    }
    const bool follows = item && item->is_active() && item != get_focus_item();
    if (follows)
        change_kbd_focus(item);
    invalidate();
    return follows;
}

LRESULT ZriRootWindowBaseImpl::OnZriMessage(LPARAM code, HWND sender)
{
    const HWND itemWindow = get_focus_item_window();
    if (code == ZRM_RESTORE_FOCUS && itemWindow) {
        SetFocus(itemWindow);
        return 1;
    }
    // The rows of a list or tree view lie in a child of the item's window.
    if (code != ZRM_CLEAR_FOCUS || (itemWindow && (sender == itemWindow || GetParent(sender) == itemWindow)))
        return 0;
    clear_focus(true);
    return get_focus_item() != nullptr;
}

void ZriRootWindowBaseImpl::set_focused_item(const std::wstring& path)
{
    if (const ItemPtr item = find_item_by_path(path))
        change_kbd_focus(item);
}

// --- Popups and the backing window

void ZriRootWindowBaseImpl::update_popup_position()
{
    const ControlPtr self = safe_shared_from_this();
    ZriControlWindow::update_popup_position();
    update_wnd_back();
}

void ZriRootWindowBaseImpl::hide_popup(bool cancel)
{
    const ControlPtr self = safe_shared_from_this();
    ZriControlWindow::hide_popup(cancel);
    update_wnd_back();
}

void ZriRootWindowBaseImpl::update_wnd_back(bool force)
{
    const HWND dialog = IsWindowVisible(get_hwnd()) ? find_modal_dialog_of_root(get_hwnd()) : nullptr;
    if (!dialog) {
        m_backing.reset();
        return;
    }
    if (m_backing)
        m_backing->set_dialog(dialog);
    else
        m_backing = ZriBackingWindow::create(get_hwnd(), dialog);
    if (const auto backing = m_backing; backing && backing->update(force)) {
        invalidate();
        update_window();
    }
}

// --- Painting

void ZriRootWindowBaseImpl::DoPaint(HDC deviceContext)
{
    paint_items(deviceContext);
    zri::animation::update();
    // Refreshing the backing window paints this window again.
    if (!zri::animation::is_busy() || std::exchange(m_redrawingChildren, true))
        return;
    redraw_animated_children();
    m_redrawingChildren = false;
    invalidate(); // the next frame
}

void ZriRootWindowBaseImpl::redraw_animated_children()
{
    const bool covered = m_backing != nullptr;
    const auto needsRedraw = [&](HWND child) {
        if (!IsWindowEnabled(child) || !IsWindowVisible(child))
            return false;
        return covered ? is_root_window(child)
                       : !SendMessageW(GetParent(child), WM_ZRI_MESSAGE, 0, ZRM_PAINTS_CHILDREN);
    };
    for (const HWND child : find_windows(get_hwnd(), needsRedraw, FindChildren))
        RedrawWindow(child, nullptr, nullptr, RDW_INVALIDATE | RDW_ERASENOW | RDW_UPDATENOW | RDW_FRAME);
    if (covered)
        update_wnd_back(true);
}

// --- The tooltip

void ZriRootWindowBaseImpl::set_tooltip_text(int64_t window, const std::wstring& text)
{
    remove_tooltip();
    const HWND target = window_from_number(window);
    RECT place{};
    if (text.empty() || !GetWindowRect(target, &place))
        return;
    m_tooltip = CreateWindowExW(0, L"tooltips_class32", L"", TTS_NOPREFIX, CW_USEDEFAULT, CW_USEDEFAULT, CW_USEDEFAULT,
                                CW_USEDEFAULT, get_hwnd(), nullptr, nullptr, nullptr);
    const TOOLINFOW tool{sizeof(TOOLINFOW), TTF_SUBCLASS | TTF_IDISHWND, GetParent(target), UINT_PTR(target), {},
                         text.c_str()};
    SendMessageW(m_tooltip, TTM_ADDTOOLW, 0, reinterpret_cast<LPARAM>(&tool));
    SendMessageW(m_tooltip, TTM_SETMAXTIPWIDTH, 0, rect_width(place));
    SendMessageW(m_tooltip, TTM_ACTIVATE, 1, 0);
}

void ZriRootWindowBaseImpl::remove_tooltip()
{
    if (m_tooltip)
        DestroyWindow(std::exchange(m_tooltip, nullptr));
}

// --- Drag and drop

// A window that no item knows counts as this one.
ControlPtr ZriRootWindowBaseImpl::find_drag_source(HWND window)
{
    if (window != get_hwnd()) {
        if (const ItemPtr item = find_item_of_window(*this, window))
            return item->window_control;
        if (const ItemPtr item = find_item_of_window(*this, GetParent(window)); item && item->window_control)
            return item->window_control->get_current_item();
    }
    return safe_shared_from_this();
}

LONG ZriRootWindowBaseImpl::StartDnd(uint64_t source)
{
    const ControlPtr control = find_drag_source(window_from_number(source));
    if (!control)
        return 1;
    m_dragState.start_drag(get_hwnd(), control->get_drag_info());
    return 0;
}

LONG ZriRootWindowBaseImpl::EndDnd(uint64_t source, LONG x, LONG y)
{
    if (StartDnd(source) != 0)
        return 1;
    POINT point{x, y};
    MapWindowPoints(window_from_number(source), get_hwnd(), &point, 1);
    m_dragState.drop(point);
    return 0;
}

LONG ZriRootWindowBaseImpl::DragDropInProgress()
{
    return m_dragState.is_dragging() ? 0 : 1;
}

} // namespace ZRILibrary
