#include "common/zri/zri_statemgmt.h"

#include "common/errorhandling/errorhandling.h"
#include "common/zri/items/hosted_control.h"
#include "common/zri/zri_utils.h"
#include "platform/window.h"

namespace ZRILibrary {

namespace {

// ---- Looks

// Leaves the window's visibility alone: it also depends on the item's ancestors, and only set_visible sees those.
void rebuild_look(const ItemPtr& item)
{
    restore_item_look(item);
    if (!item->is_enabled())
        apply_state_item(item, item->disabled_item);
    if (item->is_hovered())
        apply_state_item(item, item->hover_item);
    if (item->has_window())
        EnableWindow(item->hwnd, item->is_enabled());
}

// The part of `stateItem` that holds the look of `item`.
ItemPtr find_look(const ItemPtr& stateItem, const ZRItem& item)
{
    return stateItem ? stateItem->find_child(item.name) : nullptr;
}

// Calls `apply` (item, look or null) for the subtree. `stateItem` is searched for the looks below an item without one.
template <class Apply>
void walk_looks(const ItemPtr& item, const ItemPtr& look, const ItemPtr& stateItem, const Apply& apply)
{
    apply(item, look);
    const ItemPtr source = look ? look : stateItem;
    for_each_child(*item, [&](const ItemPtr& child) { walk_looks(child, find_look(source, *child), source, apply); });
}

void swap_if_both(ItemPtr& a, ItemPtr& b)
{
    if (a && b)
        a.swap(b);
}

// Exchanges the values that the look sets; all others stay the item's own, whether it wears the look or not. The look's
// `props` are never exchanged, so they tell which values those are.
void exchange_values(ZRItem& item, ZRItem& look)
{
    using Props = ZRItemProps;
    const Props unset;
    const uint16_t mask = look.copy_options;
    const auto exchange = [&](uint16_t groups, auto value, auto... valuesWithIt) {
        const bool isSet = look.props.*value != unset.*value || (mask & CopyOption::empty);
        const auto exchange_one = [&](auto each) {
            std::swap(item.loaded_props.*each, look.loaded_props.*each);
            item.props.*each = item.loaded_props.*each;
        };
        if ((mask & groups) && isSet)
            (exchange_one(value), (exchange_one(valuesWithIt), ...));
    };
    exchange(CopyOption::item_class, &Props::item_class);
    exchange(CopyOption::image, &Props::image, &Props::clip, &Props::scale);
    exchange(CopyOption::image | CopyOption::text, &Props::text);
    exchange(CopyOption::color | CopyOption::text, &Props::color);
    exchange(CopyOption::text, &Props::font);
    exchange(CopyOption::text, &Props::text_options);
    exchange(CopyOption::frame, &Props::frame_width);
    exchange(CopyOption::frame, &Props::ellipse);
    exchange(CopyOption::flags, &Props::flags);

    uint16_t others = mask & (CopyOption::angle | CopyOption::transparency);
    if (!EqualRect(&look.props.rect, &unset.rect) || (mask & CopyOption::empty))
        others |= mask & (CopyOption::pos | CopyOption::size | CopyOption::empty);
    swap_props(look.loaded_props, item.loaded_props, others);
    item.loaded_props.assign(item.props, others);
}

void walk_disabled(const ItemPtr& item, const ItemPtr& stateItem, bool on, bool isStart)
{
    const ItemPtr look = item->disabled_item ? item->disabled_item : find_look(stateItem, *item);
    if (!on) {
        rebuild_look(item);
    } else {
        if (look)
            apply_state_item(item, look);
        if (item->has_window())
            EnableWindow(item->hwnd, FALSE);
    }
    if (isStart || item->is_enabled())
        for_each_child(*item, [&](const ItemPtr& child) { walk_disabled(child, look ? look : stateItem, on, false); });
}

// The items inside a disabled item are enabled themselves, so any other change of look takes their disabled look off.
void restore_disabled_looks(const ItemPtr& item)
{
    if (!item->is_enabled())
        apply_disabled_state_item(item, true);
    for_each_child(*item, restore_disabled_looks);
}

// ---- State bits. Each function returns whether the item has the state item of its bit.

bool set_disabled(const ItemPtr& item, bool on, ZriControlBase* listener)
{
    if (on)
        set_item_state(item, ZRItemState::hovered, nullptr, false, listener);
    item->set_raw_state(ZRItemState::disable, on);
    apply_disabled_state_item(item, on);
    if (item->window_control)
        apply_disabled_state_to_list(hosted::get_items(*item->window_control).get(), on);
    if (item->disabled_item)
        rebuild_look(item);
    return item->disabled_item != nullptr;
}

void toggle_pressed(const ItemPtr& item)
{
    apply_pressed_state_item(item);
    item->set_raw_state(ZRItemState::pressed, !item->is_checked());
}

void release(const ItemPtr& item)
{
    if (item->is_checked())
        toggle_pressed(item);
    restore_item_look(item);
}

void press(const ItemPtr& item, const std::vector<ItemPtr>& groupOthers, ZriControlBase* listener)
{
    if (!item->is_checked() || !item->groupid)
        toggle_pressed(item);
    else if (groupOthers.empty())
        release(item); // a group of one toggles
    for (const ItemPtr& other : groupOthers)
        set_item_state(other, ZRItemState::pressed, nullptr, false, listener);
}

bool set_pressed(const ItemPtr& item, bool on, const std::vector<ItemPtr>& groupOthers, ZriControlBase* listener)
{
    if (!on)
        release(item);
    else if (item->pressed_item)
        press(item, groupOthers, listener);
    restore_disabled_looks(item);
    return item->pressed_item != nullptr;
}

bool takes_hover_look(const ZRItem& item)
{
    return item.get_class() == ItemClass::set ||
           item.has_class(ItemClass::text | ItemClass::picture | ItemClass::frame | ItemClass::shape);
}

bool set_hovered(const ItemPtr& item, bool on)
{
    const bool hasLook = item->hover_item != nullptr;
    const LayoutUpdateScope animated(item, hasLook && item->is_visible() ? item->hover_item->animation : 0, true);
    if (on ? hasLook && takes_hover_look(*item) : item->is_hovered())
        apply_hover_state_item(item, on);
    if (hasLook || !on)
        item->set_raw_state(ZRItemState::hovered, on);
    if (hasLook)
        rebuild_look(item);
    return hasLook;
}

} // namespace

bool set_item_state(const ItemPtr& item, uint8_t bits, ZRItemList* list, bool on, ZriControlBase* listener)
{
    if (!item) {
        LOG(DBG, L"\n\nset_item_state: item is null, state = " << int(bits));
        return false;
    }
    // The listener runs slots, which may remove the item or destroy the list: both are dealt with first.
    const ItemPtr held = item; // NOLINT(performance-unnecessary-copy-initialization)
    const bool presses = on && (bits & ZRItemState::pressed);
    const std::vector<ItemPtr> groupOthers = presses && list ? list->other_group_members(held) : std::vector<ItemPtr>();
    const int32_t oldFlags = held->get_flags();
    const uint8_t oldState = held->state;

    bool hasLook = false;
    if (bits & ZRItemState::visible)
        held->set_visible(on);
    if (bits & ZRItemState::disable)
        hasLook = set_disabled(held, on, listener);
    if (bits & ZRItemState::pressed)
        hasLook = set_pressed(held, on, groupOthers, listener);
    if (bits & ZRItemState::hovered)
        hasLook = set_hovered(held, on);

    if (listener && held->state != oldState)
        hosted::fire_onstatechange(*listener, held, oldState);
    if (listener && held->get_flags() != oldFlags)
        hosted::fire_onflagschange(*listener, held, oldFlags);
    return hasLook;
}

void set_item_pressed(ZRItemList* list, const ItemPtr& item, bool on, bool noScope, ZriControlBase* listener)
{
    if (!item || item->is_checked() == on)
        return;
    const AnimationSuspendScope suspended(item, noScope ? AnimationSuspendScope::keep_masks : 0);
    set_item_state(item, ZRItemState::pressed, list, on, listener);
}

bool ZRItemList::set_item_state(const ItemPtr& item, uint8_t bits, bool on, ZriControlBase* listener)
{
    return ZRILibrary::set_item_state(item, bits, this, on, listener);
}

bool ZRItemList::set_item_state(const std::wstring& name, uint8_t bits, bool on, ZriControlBase* listener)
{
    if (const ItemPtr item = find_item(name))
        return set_item_state(item, bits, on, listener);
    LOG(DBG, L"\n\nset_item_state: couldn`t find item ('" << name << L"'), state (" << int(bits) << L")");
    return false;
}

void ZRItemList::reset_child_state(std::wstring_view name)
{
    restore_item_look(find_item(name));
}

void apply_item_state(const ItemPtr& item)
{
    if (!item)
        return;
    rebuild_look(item);
    if (item->has_window())
        item->set_visible(item->is_visible());
}

void apply_item_state_deep(const ItemPtr& item, bool children)
{
    apply_item_state(item);
    if (item && children)
        for_each_child(*item, apply_item_state);
}

void restore_item_look(const ItemPtr& item)
{
    if (item)
        copy_loaded_props(item, item->copy_options | CopyOption::empty);
}

void apply_state_item(const ItemPtr& item, const ItemPtr& stateItem)
{
    if (item)
        copy_loaded_props(item, (stateItem ? stateItem : item)->copy_options, stateItem);
}

void apply_pressed_state_item(const ItemPtr& item)
{
    if (item)
        exchange_look(item, item->pressed_item);
}

void exchange_look(const ItemPtr& item, const ItemPtr& stateItem)
{
    if (!item || !stateItem)
        return;
    walk_looks(item, stateItem, nullptr, [](const ItemPtr& walked, const ItemPtr& look) {
        if (!look)
            return;
        exchange_values(*walked, *look);
        swap_if_both(look->hover_item, walked->hover_item);
        swap_if_both(look->disabled_item, walked->disabled_item);
    });
}

void apply_hover_state_item(const ItemPtr& item, bool on)
{
    if (!item)
        return;
    walk_looks(item, item->hover_item, nullptr, [on](const ItemPtr& walked, const ItemPtr& look) {
        if (!on)
            rebuild_look(walked);
        else if (look && walked->is_enabled())
            apply_state_item(walked, look);
    });
    restore_disabled_looks(item);
}

void apply_disabled_state_item(const ItemPtr& item, bool on)
{
    if (item)
        walk_disabled(item, nullptr, on, true);
}

void apply_disabled_state_to_list(const ZRItemList* list, bool on)
{
    if (list)
        list->for_each([on](const ItemPtr& item) { walk_disabled(item, nullptr, on, false); });
}

} // namespace ZRILibrary
