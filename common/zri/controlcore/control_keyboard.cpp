// The keys that a control takes before its windows see them: they move the focus or click an item.

#include "common/zri/app/input_messages.h"
#include "common/zri/app/window_relations.h"
#include "common/zri/controlcore/item_routing.h"
#include "common/zri/items/item_list.h"
#include "common/zri/zri_control.h"

#include <algorithm>

namespace ZRILibrary {

namespace {

bool is_arrow_key(WPARAM key)
{
    return key >= VK_LEFT && key <= VK_DOWN;
}

bool is_click_key(WPARAM key)
{
    return key == VK_RETURN || key == VK_SPACE;
}

bool is_auto_repeat(const MSG& message)
{
    constexpr LPARAM keyWasDown = LPARAM(1) << 30;
    return message.lParam & keyWasDown;
}

// The item that owns a window, or a window around it, below the control's own.
ItemPtr find_item_around_window(const ZriControlBase& control, HWND window)
{
    for (; window && window != control.get_hwnd(); window = GetParent(window))
        if (ItemPtr item = find_item_of_window(control, window))
            return item;
    return nullptr;
}

bool is_arrow_keys_container(const ItemPtr& item)
{
    return item->children && item->children->get_background().arrow_keys_container && is_enabled_and_visible(item);
}

bool contains(const RECT& outer, const RECT& inner)
{
    return outer.left <= inner.left && outer.top <= inner.top && outer.right >= inner.right &&
           outer.bottom >= inner.bottom;
}

// Whether an arrow key leads from one rectangle to the other: in the same row or column, and wholly on that side.
bool lies_in_direction(const RECT& from, const RECT& to, WPARAM key)
{
    if (contains(from, to) || contains(to, from))
        return true;
    const bool sameRow = to.top < from.bottom && from.top < to.bottom;
    const bool sameColumn = to.left < from.right && from.left < to.right;
    switch (key) {
    case VK_LEFT:
        return sameRow && to.right <= from.left;
    case VK_RIGHT:
        return sameRow && to.left >= from.right;
    case VK_UP:
        return sameColumn && to.bottom <= from.top;
    default:
        return sameColumn && to.top >= from.bottom;
    }
}

ItemPtr find_neighbour(ZRItemList& items, const ItemPtr& focused, WPARAM key)
{
    uint32_t flags = FindFlag::focusable | FindFlag::visible | FindFlag::enabled | FindFlag::descend;
    if (key == VK_HOME)
        return items.find_next(nullptr, flags);
    if (key == VK_END)
        return items.find_next(items.front(), flags | FindFlag::reverse);
    if (key == VK_LEFT || key == VK_UP)
        flags |= FindFlag::reverse;

    const auto fits = [&](const ItemPtr& item) {
        return !focused || lies_in_direction(focused->rect(), item->rect(), key);
    };
    // Only the first step may wrap around.
    ItemPtr first = items.find_next(focused, flags);
    return !first || fits(first) ? first : items.find_next(first, flags | FindFlag::no_wrap, fits);
}

// The functions below return whether the key is handled.

bool move_focus_in_container(ZriControlBase& control, WPARAM key)
{
    const ItemListPtr items = control.get_items();
    const ItemPtr focused = control.get_focus_item();
    const ItemPtr container = focused ? items->find_ancestor(focused, is_arrow_keys_container)
                                      : items->collect_first(is_arrow_keys_container, is_enabled_and_visible);
    const ItemPtr next = container ? find_neighbour(*container->children, focused, key) : nullptr;
    if (!next)
        return false;
    control.change_kbd_focus(next);
    control.ensure_item_visible(next);
    RedrawWindow(control.get_hwnd(), nullptr, nullptr, RDW_INVALIDATE | RDW_UPDATENOW | RDW_ALLCHILDREN);
    return true;
}

// A mouse click reaches all items under the pointer, so the key reaches those around the item and those inside it.
bool click_by_key(ZriControlBase& control, const ItemPtr& item)
{
    std::vector<ItemPtr> path = control.get_items_ptr()->ancestors(item);
    path.push_back(item);
    std::ranges::reverse(path);
    int result = dispatch_to_controls(control, path, &ZriControlBase::fire_onclick);
    if (!(result & EventHandled) && item->children && !item->has_window())
        for (const ItemPtr& inner : item->children->collect(is_enabled_and_visible, is_enabled_and_visible))
            result |= control.fire_onclick(inner);
    control.invalidate();
    return !item->has_window() && (result & (EventHandled | EventStateChanged | EventSignalRaised));
}

bool click_items_of_key(ZriControlBase& control, WPARAM key)
{
    if (key == no_key || key > UINT8_MAX)
        return false;
    const std::vector<ItemPtr> items =
        control.get_items_ptr()->collect(responds_to_key(uint8_t(key)), is_enabled_and_visible);
    for (const ItemPtr& item : items)
        if (control.fire_onclick(item) & EventHandled)
            break;
    return !items.empty();
}

// The focus stays on an item whose panel has been hidden or disabled.
bool is_clickable(const ZriControlBase& control, const ItemPtr& item)
{
    return is_enabled_and_visible(item) &&
           std::ranges::all_of(control.get_items_ptr()->ancestors(item), is_enabled_and_visible);
}

bool click_for_key(ZriControlBase& control, const ItemPtr& current, WPARAM key)
{
    const bool ownKey = current && (current->key & key_needs_focus) && WPARAM(current->key & ~key_needs_focus) == key;
    const bool clicksCurrent = (is_click_key(key) || ownKey) && is_clickable(control, current);
    return (clicksCurrent && click_by_key(control, current)) || (!ownKey && click_items_of_key(control, key));
}

} // namespace

bool ZriControlBase::translate_key(MSG* message)
{
    if (message->message != WM_KEYDOWN)
        return false;
    const ControlPtr keepAlive = weak_from_this().lock();
    const WPARAM key = message->wParam;

    ItemPtr windowItem; // whose window has the keyboard
    if (const HWND focused = GetFocus(); IsWindowVisible(focused) && IsChild(get_hwnd(), focused)) {
        windowItem = find_item_around_window(*this, focused);
        if (!windowItem)
            return false;
        if (const ControlPtr hosted = windowItem->window_control; hosted && hosted->PreTranslateMessage(message))
            return true;
    }
    if (is_key_held(VK_CONTROL) || is_key_held(VK_MENU))
        return false;

    if (key == VK_TAB) {
        ItemPtr start = get_focus_item();
        if (!start && windowItem && windowItem->is_active())
            start = windowItem;
        if (focus_next_item(start, is_key_held(VK_SHIFT)))
            return true;
    }
    if ((is_arrow_key(key) || key == VK_HOME || key == VK_END) && move_focus_in_container(*this, key))
        return true;
    const ItemPtr focusItem = get_focus_item();
    // A held key clicks once. Its repeats would also accept the question that the click has opened.
    const bool isHeldClick = is_click_key(key) && is_auto_repeat(*message);
    if (!isHeldClick && click_for_key(*this, focusItem ? focusItem : windowItem, key))
        return true;
    // These keys must not act on what lies behind a popup.
    return (key == VK_TAB || is_arrow_key(key) || is_click_key(key)) && message->hwnd == get_hwnd() &&
           ZRILibrary::is_popup_window(message->hwnd);
}

} // namespace ZRILibrary
