#include "common/zri/controlcore/scrollbar.h"

#include "common/zri/app/input_messages.h"
#include "common/zri/app/window_relations.h"
#include "common/zri/items/item_list.h"
#include "common/zri/layouts/layout_axis.h"
#include "common/zri/markup/orientation.h"
#include "common/zri/zri_loader.h"

namespace ZRILibrary {
namespace {

constexpr int shortest_thumb = 30;
constexpr UINT first_repeat_milliseconds = 500;
constexpr UINT next_repeat_milliseconds = 50;

// value * numerator / denominator, rounded towards zero; 0 when the denominator is 0.
int scaled(int value, int numerator, int denominator)
{
    return denominator ? limit_coordinate(int64_t(value) * numerator / denominator) : 0;
}

void read_length(const HVNodePtr& props, const wchar_t* name, int& length)
{
    if (uint32_t value = 0; try_get_ulong_attribute(props, name, value))
        length = limit_coordinate(value);
}

} // namespace

ZriScrollbar::ZriScrollbar()
{
    m_pointer.enabled = true;
}

bool ZriScrollbar::load_own_layout(const HVNodePtr& /*node*/, ZriLoader& /*loader*/)
{
    const bool horizontal = get_orientation(get_control_props()) == OrientationHorizontal;
    load_layout_file(L"scrollbar.xml", horizontal ? L"scrollbar_horizontal" : L"scrollbar_vertical");
    return false;
}

bool ZriScrollbar::on_init()
{
    const bool initialized = ZriControl::on_init();
    const HVNodePtr props = get_control_props();
    m_vertical = get_orientation(props) != OrientationHorizontal;
    m_thumb = find_item_by_path(L"thumb");
    layout_items();
    read_length(props, L"content_size", m_own.total);
    read_length(props, L"page_size", m_own.page);
    read_length(props, L"scroll_pos", m_own.position);
    m_timerId = take_timer_id();
    return initialized;
}

bool ZriScrollbar::on_free()
{
    end_press(); // the timer is the window's, and would outlive the bar
    return ZriControl::on_free();
}

void ZriScrollbar::set_rect(const RECT& rect, bool update)
{
    ZriControl::set_rect(rect, update);
    update_thumb();
}

// --- Position and thumb

const LayoutAxis& ZriScrollbar::axis() const
{
    return m_vertical ? vertical_axis : horizontal_axis;
}

int ZriScrollbar::thumb_start() const
{
    return m_thumb ? m_thumb->rect().*axis().start : 0;
}

int ZriScrollbar::thumb_length() const
{
    return m_thumb ? axis().length(m_thumb->rect()) : 0;
}

ScrollAxis ZriScrollbar::get_values() const
{
    if (m_owner)
        return m_owner->GetScrollAxis(m_vertical ? SB_VERT : SB_HORZ);
    ScrollAxis values = m_own;
    if (values.total <= 0)
        values.total = track_length() - thumb_length();
    return values;
}

void ZriScrollbar::show_position()
{
    if (update_thumb())
        repaint();
}

void ZriScrollbar::set_position(int position)
{
    const ScrollAxis values = get_values();
    position = std::clamp(position, 0, values.last());
    if (!m_owner)
        m_own.position = position;
    else if (position != values.position)
        return m_owner->SetScrollPos_slot(m_vertical ? SB_VERT : SB_HORZ, position, true); // calls show_position
    show_position();
}

void ZriScrollbar::set_content_size(int size)
{
    m_own.total = size;
    show_position();
}

void ZriScrollbar::set_page(int page)
{
    m_own.page = page;
    show_position();
}

bool ZriScrollbar::update_thumb()
{
    if (!is_initialized())
        return false;
    if (const ItemPtr track = get_items()->find_item(L"track")) {
        m_trackStart = track->rect().*axis().start;
        m_trackEnd = std::max(track->rect().*axis().end, m_trackStart);
    }
    m_thumb = get_items()->find_item(L"thumb");
    if (!m_thumb)
        return false;

    const RECT before = m_thumb->rect();
    RECT rect = before;
    RECT& designed = m_thumb->layout.rect;
    ScrollAxis values = get_values();
    const int length = std::clamp(scaled(track_length(), values.page, values.total),
                                  std::min(track_length(), shortest_thumb), track_length());
    rect.*axis().end = rect.*axis().start + length;
    designed.*axis().end = designed.*axis().start + length;
    m_thumb->set_rect(rect, false);
    if (!m_owner)
        values = get_values(); // without a content size, the range depends on the thumb's length

    const int freeLength = track_length() - length;
    const int offset = std::clamp(scaled(freeLength, values.position, values.last()), 0, freeLength);
    axis().move_to(rect, m_trackStart + offset);
    axis().move_to(designed, offset);
    m_thumb->set_rect(rect, true);

    // Only the bars of a window lie in the frame that `repaint` paints.
    const bool moved = !EqualRect(&before, &rect);
    if (moved && !(m_owner && m_owner->is_window()))
        invalidate();
    return moved;
}

void ZriScrollbar::repaint()
{
    repaint_frame(get_hwnd());
}

// --- The mouse

int ZriScrollbar::pointer_on_axis() const
{
    return m_mousePoint.*axis().coordinate;
}

bool ZriScrollbar::step_for(const ZRItem& item)
{
    const ScrollAxis values = get_values();
    if (item.name == L"top_arrow" || item.name == L"left_arrow")
        set_position(values.position - values.line);
    else if (item.name == L"bottom_arrow" || item.name == L"right_arrow")
        set_position(values.position + values.line);
    else if (item.name != L"track")
        return false;
    else if (pointer_on_axis() > thumb_start() + thumb_length())
        set_position(values.position + values.page);
    else if (pointer_on_axis() < thumb_start())
        set_position(values.position - values.page);
    return true;
}

void ZriScrollbar::start_repeating(const ItemPtr& item, UINT milliseconds)
{
    m_repeatItem = item;
    m_timerId = SetTimer(get_hwnd(), m_timerId, milliseconds, nullptr);
}

void ZriScrollbar::stop_repeating()
{
    m_repeatItem.reset();
    KillTimer(get_hwnd(), m_timerId);
}

// While the pointer is off the pressed item the timer runs on, and the steps pause.
void ZriScrollbar::repeat_step()
{
    const ItemPtr item = m_repeatItem.lock();
    RECT window{};
    if (!item || !GetWindowRect(get_hwnd(), &window) || !PtInRect(&window, get_cursor_pos(nullptr)))
        return;
    if (PtInRect(&item->rect(), m_mousePoint) && step_for(*item))
        start_repeating(item, next_repeat_milliseconds);
}

void ZriScrollbar::end_press()
{
    stop_repeating();
    m_dragging = false;
    m_pointer.hover_tracking_off = false;
}

int ZriScrollbar::fire_onbeforeclick(const ItemPtr& item)
{
    if (!item)
        return 0;
    if (item->name == L"thumb") {
        m_dragging = true;
        m_pointer.hover_tracking_off = true;
        update_thumb();
        m_dragOffset = pointer_on_axis() - thumb_start();
        return EventHandled;
    }
    if (!step_for(*item))
        return 0;
    start_repeating(item, first_repeat_milliseconds);
    return EventHandled;
}

// The press has ended elsewhere, or the capture was lost. The bar may get no further message of the pointer.
int ZriScrollbar::fire_onclickrevoked(const ItemPtr& /*item*/)
{
    end_press();
    mouse_leave_all_hovered();
    repaint();
    return 0;
}

int ZriScrollbar::fire_onclick(const ItemPtr& item)
{
    end_press();
    return item && item->name == L"thumb" ? EventHandled : 0;
}

int ZriScrollbar::fire_ondblclick(const ItemPtr& item)
{
    stop_repeating();
    if (!item)
        return 0;
    if (item->name == L"track")
        set_position(get_position() + (thumb_start() < pointer_on_axis() ? get_page() : -get_page()));
    else if (!step_for(*item))
        return 0;
    return EventHandled; // else the window around the bar would step again
}

int ZriScrollbar::on_drag_move(int x, int y)
{
    if (!m_dragging)
        return 0;
    const int offset = (m_vertical ? y : x) - m_dragOffset - m_trackStart;
    set_position(scaled(offset, get_largest_position(), track_length() - thumb_length()));
    return EventHandled;
}

BOOL ZriScrollbar::process_mouse_message(UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result)
{
    const BOOL handled = ZriControl::ProcessWindowMessage(get_hwnd(), message, wParam, lParam, result);
    if (message == WM_LBUTTONUP && GetCapture() == get_hwnd())
        ReleaseCapture();
    repaint();
    return handled;
}

BOOL ZriScrollbar::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                                        DWORD map)
{
    if (map != 0)
        return FALSE;
    if (is_mouse_message(message)) {
        m_mousePoint = point_from_lparam(lParam);
        if (message == WM_LBUTTONDBLCLK && m_thumb && PtInRect(&m_thumb->rect(), m_mousePoint))
            message = WM_LBUTTONDOWN; // the second press drags the thumb too
        if (const RECT rect = get_rect(); m_dragging || PtInRect(&rect, m_mousePoint))
            return process_mouse_message(message, wParam, lParam, result);
    }
    if (message == WM_CAPTURECHANGED)
        stop_repeating(); // no release will come
    if (message == WM_TIMER && wParam == m_timerId) {
        repeat_step();
        result = 0;
        return TRUE;
    }
    return ZriControl::ProcessWindowMessage(window, message, wParam, lParam, result);
}

} // namespace ZRILibrary
