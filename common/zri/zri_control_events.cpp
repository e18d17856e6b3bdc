#include "common/zri/zri_control_events.h"

#include "common/errorhandling/errorhandling.h"
#include "common/zri/layouts/rect_math.h"
#include "common/zri/painting/painted_area.h"
#include "common/zri/zri_control.h"
#include "common/zri/zri_signals_batch.h"
#include "common/zri/zri_utils.h"

#include <algorithm>
#include <optional>

namespace ZRILibrary {

namespace {

constexpr const wchar_t* FlagsChangeSignal = L"onflagschange";
constexpr const wchar_t* StateChangeSignal = L"onstatechange";

bool can_raise_signals(const ItemPtr& item)
{
    return item && item->is_attached();
}

void deliver(SignalBatch& batch, Delivery byDefault)
{
    const SignalOptions options = zri::signals::get_signal_options(batch.sender(), batch.name());
    if (byDefault == Delivery::Post ? options.send : !options.post)
        batch.send();
    else
        batch.post();
}

// Offers the value in four forms, for slots of four signatures.
void raise_value_change(const ItemPtr& item, const wchar_t* name, int value, int oldValue)
{
    SignalBatch batch(item.get(), name);
    if (!batch.signal_exists() || !batch.has_connected_slot())
        return;
    batch.add_param(item).add_param(value).add_param(value, oldValue).add_param(item, value);
    deliver(batch, Delivery::Post);
}

int raise_event(ZriControlBase& control, const ItemPtr& item, const wchar_t* name)
{
    return fire_item_event(control, item, name) ? EventSignalRaised : 0;
}

bool takes_event(const ZriControlBase& control, const ItemPtr& item)
{
    return item && control.accepts_mouse_input();
}

// Returns the client rectangle of an area in the item's coordinates, unless the item lies in another window.
std::optional<RECT> to_client_area(const ZriControlBase& control, const ItemPtr& item, RECT area)
{
    if (!control.is_window())
        return std::nullopt;
    POINT offset = control.get_scroll_offset();
    for (const ItemPtr& ancestor : control.get_items_ptr()->ancestors(item)) {
        if (ancestor->has_window())
            return std::nullopt;
        if (const ControlPtr& hosted = ancestor->window_control) {
            offset.x += hosted->get_scroll_offset().x;
            offset.y += hosted->get_scroll_offset().y;
        }
    }
    return shifted_rect(area, -offset.x, -offset.y);
}

bool has_hover_listeners(const ItemPtr& item, bool hovered, const wchar_t* eventName)
{
    const auto names = {eventName, item_state_event_name(ZRItemState::hovered, hovered), StateChangeSignal,
                        FlagsChangeSignal};
    return std::ranges::any_of(names,
                               [&](const wchar_t* name) { return SignalBatch(item.get(), name).signal_exists(); });
}

// An item may be hovered or pressed when an item around it is disabled. The end of that state rebuilds its look.
void keep_inherited_disabled_look(const ZriControlBase& control, const ItemPtr& item)
{
    const auto isDisabled = [](const ItemPtr& outer) { return !outer->is_enabled(); };
    apply_disabled_state_item(control.get_items_ptr()->find_ancestor(item, isDisabled), true);
}

// Without slots nothing but the item can change, so only the item is repainted.
bool change_hover_look(ZriControlBase& control, const ItemPtr& item, bool hovered)
{
    if (!item->hover_item && !item->is_hovered())
        return false;
    const AnimationSuspendScope unanimated(item);
    RECT area = painted_area(item);
    const bool changed = control.get_items()->set_item_state(item, ZRItemState::hovered, hovered, &control);
    keep_inherited_disabled_look(control, item);
    const RECT newArea = painted_area(item);
    UnionRect(&area, &area, &newArea);
    if (const std::optional<RECT> clientArea = to_client_area(control, item, area))
        InvalidateRect(control.get_hwnd(), &*clientArea, TRUE);
    else
        control.invalidate();
    return changed;
}

int change_hover(ZriControlBase& control, const ItemPtr& item, bool hovered, const wchar_t* eventName)
{
    if (!takes_event(control, item))
        return 0;
    if (!has_hover_listeners(item, hovered, eventName))
        return change_hover_look(control, item, hovered) ? EventStateChanged : 0;
    int result = control.set_item_state(item, ZRItemState::hovered, hovered) ? EventStateChanged : 0;
    keep_inherited_disabled_look(control, item);
    result |= raise_event(control, item, eventName);
    control.invalidate();
    return result;
}

// The pressed look may have another size.
void update_layout_around(ZriControlBase& control, const ItemPtr& item)
{
    ControlPtr owner = control.get_items_ptr()->find_enclosing_control(item);
    if (!owner)
        owner = item->window_control;
    (owner ? *owner : control).update_layout(true);
}

} // namespace

bool fire_item_event(ZriControlBase& control, const ItemPtr& item, const std::wstring& name, Delivery byDefault)
{
    if (!can_raise_signals(item))
        return false;
    SignalBatch batch(item.get(), name);
    if (!batch.signal_exists())
        return false;
    // Logged first: a slot may take the item out of its tree.
    LOG(DBG, L"ZRI: signal '" << name << L"' for item '" << control.get_load_context().documentPath << L"::"
                              << get_item_path(control.get_items_ptr(), item) << L"'");
    deliver(batch.add_param(item), byDefault);
    return true;
}

const wchar_t* item_state_event_name(int bit, bool isSet)
{
    switch (bit) {
    case ZRItemState::pressed:
        return isSet ? L"on_item_pressed" : L"on_item_unpressed";
    case ZRItemState::disable:
        return isSet ? L"on_item_disabled" : L"on_item_enabled";
    case ZRItemState::hovered:
        return isSet ? L"on_item_hovered" : L"on_item_hoverleave";
    case ZRItemState::visible:
        return isSet ? L"on_item_shown" : L"on_item_hidden";
    default:
        return L"";
    }
}

void fire_item_state_events(ZriControlBase& control, const ItemPtr& item, int oldState, int bit)
{
    if (!can_raise_signals(item) || !((item->state ^ oldState) & bit))
        return;
    const bool isSet = item->state & bit;
    fire_item_event(control, item, item_state_event_name(bit, isSet));
    if (bit == ZRItemState::pressed)
        fire_item_event(control, item, isSet ? L"on_item_checked" : L"on_item_unchecked", Delivery::Send);
}

LONG emit_item_signal(void* sender, const std::wstring& name, const ItemPtr& item)
{
    return zri::signals::emit_signal<ItemPtr>(sender, name, item);
}

int ZriControlBase::on_create_item_window(const ItemPtr& item)
{
    if (!item->has_class(ItemClass::window_slot) || item->has_window() || item->window_control)
        return 0;
    const RECT& rect = item->rect();
    item->hwnd =
        CreateWindowExW(0, L"STATIC", nullptr, WS_CHILD | WS_VISIBLE | WS_CLIPSIBLINGS | WS_CLIPCHILDREN, rect.left,
                        rect.top, rect_width(rect), rect_height(rect), get_hwnd(), nullptr, nullptr, nullptr);
    if (!item->props.text.empty())
        SetWindowTextW(item->hwnd, item->props.text.c_str());
    return 0;
}

int ZriControlBase::fire_onhover(const ItemPtr& item)
{
    return change_hover(*this, item, true, L"onhover");
}

int ZriControlBase::fire_onhoverleave(const ItemPtr& item)
{
    return change_hover(*this, item, false, L"onhoverleave");
}

int ZriControlBase::fire_onbeforerightclick(const ItemPtr& item)
{
    return takes_event(*this, item) ? raise_event(*this, item, L"onbeforerightclick") : 0;
}

int ZriControlBase::fire_onbeforeclick(const ItemPtr& item)
{
    return takes_event(*this, item) ? raise_event(*this, item, L"onbeforeclick") : 0;
}

int ZriControlBase::fire_onclickrevoked(const ItemPtr& item)
{
    if (!takes_event(*this, item))
        return 0;
    if (!item->groupid) {
        apply_item_state(item);
        keep_inherited_disabled_look(*this, item);
    }
    return raise_event(*this, item, L"onclickrevoked");
}

int ZriControlBase::fire_onclick(const ItemPtr& item)
{
    if (!takes_event(*this, item))
        return 0;
    int result = 0;
    if (set_item_state(item, ZRItemState::pressed, true, /*silent=*/false, /*animated=*/true)) {
        result = EventStateChanged;
        update_layout_around(*this, item);
    }
    result |= raise_event(*this, item, L"onclick");
    invalidate();
    return result;
}

int ZriControlBase::fire_onrightclick(const ItemPtr& item)
{
    if (!takes_event(*this, item))
        return 0;
    const int result = raise_event(*this, item, L"onrightclick");
    invalidate();
    return result;
}

int ZriControlBase::fire_oncontextmenu(const ItemPtr& item)
{
    return takes_event(*this, item) ? raise_event(*this, item, L"oncontextmenu") : 0;
}

int ZriControlBase::fire_ondblclick(const ItemPtr& item)
{
    if (!takes_event(*this, item))
        return 0;
    const bool raised = fire_item_event(*this, item, L"ondblclick") || fire_item_event(*this, item, L"onclick");
    invalidate();
    return raised ? EventSignalRaised : 0;
}

int ZriControlBase::fire_onfinishanim(const ItemPtr& item)
{
    return takes_event(*this, item) ? raise_event(*this, item, L"onfinishanim") : 0;
}

int ZriControlBase::fire_onflagschange(const ItemPtr& item, int oldFlags)
{
    if (can_raise_signals(item))
        raise_value_change(item, FlagsChangeSignal, item->get_flags(), oldFlags);
    return 0;
}

int ZriControlBase::fire_onstatechange(const ItemPtr& item, int oldState)
{
    if (!can_raise_signals(item))
        return 0;
    raise_value_change(item, StateChangeSignal, item->state, oldState);
    for (const int bit : {ZRItemState::pressed, ZRItemState::disable, ZRItemState::hovered, ZRItemState::visible})
        fire_item_state_events(*this, item, oldState, bit);
    return 0;
}

int ZriControlBase::on_drag_move(int, int)
{
    return 0;
}

} // namespace ZRILibrary
