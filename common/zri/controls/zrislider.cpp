#include "common/zri/controls/zrislider.h"

#include "common/errorhandling/errorhandling.h"
#include "common/zri/controlcore/item_routing.h"
#include "common/zri/controls/decimal_text.h"
#include "common/zri/items/item_list.h"
#include "common/zri/layouts/layout.h"
#include "common/zri/layouts/layout_axis.h"
#include "common/zri/markup/orientation.h"
#include "common/zri/zri_loader.h"
#include "common/zri/zri_signals_batch.h"
#include "common/zri/zri_statemgmt.h"

namespace ZRILibrary {
namespace {

const ClassSlots<CZriSlider> slots{
    L"CZriSlider",
    make_slot<&CZriSlider::SetMinValue>(L"SetMinValue"),
    make_slot<&CZriSlider::SetMaxValue>(L"SetMaxValue"),
    make_slot<&CZriSlider::SetNotchStep>(L"SetNotchStep"),
    make_slot<&CZriSlider::SetValue>(L"SetValue"),
};

constexpr int default_thumb_size = 10;
constexpr uint16_t button_spacing = 1;

void lay_out_in_line(ZRItemList& items, bool row, uint16_t spacing)
{
    const LayoutListPtr layout = create_default_layout();
    layout->add(create_layout(row ? LayoutKind::row : LayoutKind::column));
    layout->set_spacing(spacing);
    items.set_layout(layout);
}

void set_layout_length(ZRItem& item, bool horizontal, LONG length)
{
    if (horizontal)
        item.set_layout_width(length);
    else
        item.set_layout_height(length);
}

// False when the control's window, its item or an item around that is disabled.
bool is_control_enabled(const ZriControlBase& control)
{
    const ItemPtr host = control.get_host_item();
    return IsWindowEnabled(control.get_hwnd()) && (!host || host->is_enabled()) &&
           std::ranges::all_of(items_around(control), &ZRItem::is_enabled);
}

} // namespace

// --- Loading

ControlPtr CZriSlider::clone()
{
    const auto copy = clone_as<CZriSlider>();
    copy->m_horizontalNotch = m_horizontalNotch;
    copy->m_verticalNotch = m_verticalNotch;
    return copy;
}

bool CZriSlider::load_own_layout(const HVNodePtr& /*node*/, ZriLoader& /*loader*/)
{
    const auto loader = load_layout_file(L"slider.xml", L"layout");
    m_horizontalNotch = loader->load_template_item(L"\\templates\\notch");
    m_verticalNotch = loader->load_template_item(L"\\templates\\vertical_notch");
    const HRX found = m_horizontalNotch && m_verticalNotch ? S_OK : E_FAIL;
    return false;
}

ItemPtr CZriSlider::required_item(std::wstring_view name) const
{
    ItemPtr item = get_items()->find_item(name);
    const HRX found = item ? S_OK : E_FAIL;
    return item;
}

bool CZriSlider::on_init()
{
    const ControlPtr self = safe_shared_from_this();
    if (!ZriControl::on_init())
        return false;
    m_dial = required_item(L"dial");
    m_thumb = required_item(L"thumb");
    m_leadingSpacer = required_item(L"thumb_spacer_left");
    m_track = required_item(L"track");
    read_properties(get_control_props());
    rebuild_dial();
    return true;
}

void CZriSlider::read_properties(const HVNodePtr& props)
{
    m_showDial = get_int_attribute(props, L"show_dial", m_showDial) != 0;
    m_horizontal = get_orientation(props) == OrientationHorizontal;
    set_orientation(get_int_attribute(props, L"show_buttons") != 0);
    m_minimum = get_int_attribute(props, L"min_value", m_minimum);
    m_maximum = get_int_attribute(props, L"max_value", m_maximum);

    // A thumb that the host has replaced by a picture has a length already.
    const LONG designed = axis().length(m_thumb->layout.rect);
    const int32_t thumbSize = get_int_attribute(props, L"thumb_size", designed > 0 ? designed : default_thumb_size);
    set_layout_length(*m_thumb, m_horizontal, std::max(clamp_coordinate(thumbSize), 1));

    if (uint32_t step = 0; try_get_ulong_attribute(props, L"notch_step", step))
        SetNotchStep(int32_t(step));
    if (uint32_t value = 0; try_get_ulong_attribute(props, L"value", value)) {
        m_value = int32_t(value);
        zri::signals::emit_signal<int>(this, L"int_value_changed", m_value);
    }
}

void CZriSlider::set_orientation(bool showButtons)
{
    const ItemListPtr items = get_items();
    lay_out_in_line(*items, m_horizontal, button_spacing);
    lay_out_in_line(m_track->ensure_children(), m_horizontal, 0);
    if (const ItemPtr content = items->find_item(L"content"))
        lay_out_in_line(content->ensure_children(), !m_horizontal, 0);

    for (const wchar_t* const name : {L"left_arrow", L"right_arrow"})
        show_button(name, showButtons && m_horizontal);
    for (const wchar_t* const name : {L"top_arrow", L"bottom_arrow"})
        show_button(name, showButtons && !m_horizontal);
    if (const ItemPtr line = items->find_item(m_horizontal ? L"vert_line" : L"horz_line"))
        line->set_visible(false);
}

// The button's label lines up with the track, which shares the slider's thickness with the dial.
void CZriSlider::show_button(std::wstring_view name, bool visible)
{
    const ItemPtr button = required_item(name);
    button->set_visible(visible);
    if (const ItemPtr room = button->find_child(L"beside_dial")) {
        room->set_visible(m_showDial);
        lay_out_in_line(*button->children, !m_horizontal, 0);
    }
}

// --- The value

void CZriSlider::set_value(int64_t value, bool force, bool silent)
{
    const auto limited = int32_t(std::max<int64_t>(std::min<int64_t>(value, effective_maximum()), m_minimum));
    const bool changed = std::exchange(m_value, limited) != limited;
    if (changed || force)
        place_thumb();
    if (changed && !silent)
        zri::signals::emit_signal<int>(this, L"int_value_changed", limited);
}

void CZriSlider::SetStringValue(const std::wstring& text)
{
    if (const auto number = parse_decimal(text); number && std::in_range<int32_t>(*number))
        SetValue(int32_t(*number));
}

void CZriSlider::set_limit(int32_t& limit, int32_t value)
{
    if (std::exchange(limit, value) == value)
        return;
    const ControlPtr self = safe_shared_from_this();
    set_value(m_value, true, false);
    rebuild_dial();
}

void CZriSlider::SetNotchStep(int32_t step)
{
    m_notchStep = int32_t(std::max<int64_t>(std::min<int64_t>(int64_t(m_maximum) - m_minimum, step), 1));
    rebuild_dial();
}

// --- The thumb

void CZriSlider::set_rect(const RECT& rect, bool update)
{
    const ControlPtr self = safe_shared_from_this();
    const RECT previous = get_rect();
    ZriControl::set_rect(rect, update);
    if (!EqualRect(&previous, &rect))
        rebuild_dial();
}

void CZriSlider::update_layout(bool full)
{
    ZriControl::update_layout(full);
    // A range of pixels is unknown until the slider has a size; the initial value waits for that.
    const RECT rect = get_rect();
    if (m_track && (m_maximum > 0 || !IsRectEmpty(&rect)))
        set_value(m_value, true, false);
}

const LayoutAxis& CZriSlider::axis() const
{
    return m_horizontal ? horizontal_axis : vertical_axis;
}

int CZriSlider::track_length() const
{
    return m_track ? axis().length(m_track->rect()) : 0;
}

int CZriSlider::thumb_length() const
{
    return m_thumb ? axis().length(m_thumb->rect()) : 0;
}

int CZriSlider::thumb_travel() const
{
    return std::max(track_length() - thumb_length(), 0);
}

int32_t CZriSlider::effective_maximum() const
{
    return m_maximum > 0 ? m_maximum : thumb_travel();
}

int CZriSlider::position_from_value(int64_t value) const
{
    const int64_t range = int64_t(effective_maximum()) - m_minimum;
    return range > 0 ? int((thumb_travel() * (value - m_minimum) + range - 1) / range) : 0;
}

int64_t CZriSlider::value_from_position(int offset) const
{
    const int64_t range = int64_t(effective_maximum()) - m_minimum;
    const int travel = thumb_travel();
    return m_minimum + (travel > 0 ? (range * std::clamp(offset, 0, travel) + travel / 2) / travel : 0);
}

void CZriSlider::place_thumb()
{
    if (!m_track)
        return;
    const int offset = position_from_value(m_value);
    set_layout_length(*m_leadingSpacer, m_horizontal, offset);
    m_leadingSpacer->set_visible(offset > 0); // an item without a length would stretch
    m_track->sync_window();
    invalidate();
}

// --- The dial

// The nearest multiple of the notch step that lies beyond the value.
int64_t CZriSlider::next_notch(int64_t value, bool up) const
{
    const int64_t pastNotch = (value % m_notchStep + m_notchStep) % m_notchStep;
    if (up)
        return value - pastNotch + m_notchStep;
    return value - (pastNotch ? pastNotch : m_notchStep);
}

bool CZriSlider::notches_fit() const
{
    return m_maximum > m_minimum && track_length() > int64_t(m_maximum) - m_minimum + 1;
}

// A notch begins where the middle of the thumb is at its value.
void CZriSlider::add_notch(int64_t value)
{
    const ItemPtr notch = m_dial->add_child_clone(m_horizontal ? m_horizontalNotch : m_verticalNotch);
    if (!notch)
        return;
    notch->name = L"notch_" + std::to_wstring(value);
    const LONG trackStart = m_track->rect().*axis().start - m_dial->rect().*axis().start;
    RECT place = rect_at({}, m_dial->get_size());
    place.*axis().end = 1;
    axis().move_to(place, trackStart + position_from_value(value) + thumb_length() / 2);
    notch->set_layout_rect(place);
}

void CZriSlider::rebuild_dial()
{
    if (!m_track)
        return;
    if (const ItemPtr frame = get_items()->find_item(L"dial_frame"))
        frame->set_visible(m_showDial);
    m_dial->clear_children();
    ZriControl::update_layout(true);

    m_dial->set_visible(m_showDial && notches_fit());
    if (m_dial->is_visible()) {
        for (int64_t value = m_minimum; value < m_maximum; value = next_notch(value, true))
            add_notch(value);
        add_notch(m_maximum);
        if (!is_control_enabled(*this))
            apply_disabled_state_item(m_dial, true);
    }
    update_layout(true);
}

// --- Mouse and keys

void CZriSlider::move_thumb_to(POINT point)
{
    if (!m_track)
        return;
    const LONG offset = point.*axis().coordinate - thumb_length() / 2 - m_track->rect().*axis().start;
    set_value(value_from_position(offset), false, false);
}

int CZriSlider::fire_onbeforeclick(const ItemPtr& item)
{
    m_dragging = item && item->name == L"main_frame";
    return m_dragging ? EventHandled : 0;
}

int CZriSlider::on_drag_move(int x, int y)
{
    if (!m_dragging)
        return 0;
    move_thumb_to(client_to_items(*this, {x, y}));
    return EventHandled;
}

int CZriSlider::fire_onclickrevoked(const ItemPtr& /*item*/)
{
    m_dragging = false;
    return 0;
}

int CZriSlider::fire_onclick(const ItemPtr& item)
{
    m_dragging = false;
    const std::wstring name = item ? item->name : std::wstring();
    const bool down = name == L"top_arrow" || name == L"left_arrow";
    if (down || name == L"bottom_arrow" || name == L"right_arrow") {
        set_value(int64_t(m_value) + (down ? -1 : 1), false, false);
        return EventHandled | EventNoDoubleClick;
    }
    if (name == L"main_frame")
        move_thumb_to(cursor_in_items(*this));
    return name == L"main_frame" || name == L"thumb" ? EventHandled : 0;
}

bool CZriSlider::on_key_down(WPARAM key)
{
    const bool up = key == VK_RIGHT || key == VK_UP;
    if (key == VK_HOME || key == VK_END)
        SetValue(key == VK_HOME ? m_minimum : effective_maximum());
    else if (m_horizontal && (up || key == VK_LEFT || key == VK_DOWN))
        set_value(next_notch(m_value, up), false, false);
    else
        return false;
    return true;
}

BOOL CZriSlider::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                                      DWORD map)
{
    if (map == 0 && message == WM_KEYDOWN && on_key_down(wParam)) {
        result = 0;
        return TRUE;
    }
    return ZriControl::ProcessWindowMessage(window, message, wParam, lParam, result, map);
}

} // namespace ZRILibrary
