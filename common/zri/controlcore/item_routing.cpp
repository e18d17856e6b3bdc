#include "common/zri/controlcore/item_routing.h"

#include "common/zri/app/input_messages.h"
#include "common/zri/app/window_relations.h"
#include "common/zri/items/item_list.h"
#include "common/zri/signals/zri_messages.h"
#include "common/zri/zri_control.h"

#include <algorithm>
#include <iterator>

namespace ZRILibrary {

namespace {

POINT moved(POINT point, POINT offset)
{
    return {point.x + offset.x, point.y + offset.y};
}

// The point of a mouse message, in the coordinates of the control's scroll bars.
POINT message_point(const ZriControlBase& control, UINT message, LPARAM lParam)
{
    POINT point = point_from_lparam(lParam);
    if (is_wheel_message(message) && control.is_window())
        ScreenToClient(control.get_hwnd(), &point);
    return point;
}

// Whether a press in a windowless control at or below the item has not been released yet.
bool holds_pointer(const ItemPtr& item)
{
    if (const ControlPtr& control = item->window_control) {
        if (control->is_window())
            return false;
        const ItemListPtr bars = control->get_scrollbar_layer();
        if (control->get_drag_state().tracking || (bars && std::ranges::any_of(*bars, holds_pointer)))
            return true;
    }
    return item->children && std::ranges::any_of(*item->children, holds_pointer);
}

// One window message on its way to the hosted controls.
struct ItemMessage {
    HWND window;
    UINT message;
    WPARAM wParam;
    LPARAM lParam;
    POINT point; // that decides which items the message concerns
    LRESULT result = 0;
    // A pressed control follows the pointer beyond its item, and must get the release there.
    bool continues_press = (message == WM_MOUSEMOVE || message == WM_LBUTTONUP) && GetCapture() == window;

    bool route_to(const ItemListPtr& items)
    {
        // By index: a handler may change the list.
        for (size_t index = 0; items && index < items->size(); ++index)
            if (concerns(items->items()[index]) && deliver_to_item(items->at(index)))
                return true;
        return false;
    }

    bool concerns(const ItemPtr& item) const
    {
        if ((!item->window_control && !item->children) || item->hwnd)
            return false;
        // A control that was hidden or disabled while it was pressed must still learn that the press is over.
        if (!is_enabled_and_visible(item))
            return message == WM_CAPTURECHANGED && holds_pointer(item);
        if (is_mouse_message(message))
            return PtInRect(&item->rect(), point) || (continues_press && holds_pointer(item));
        if (message == WM_SETCURSOR)
            return reinterpret_cast<HWND>(wParam) == window && PtInRect(&item->rect(), point);
        return message == WM_TIMER || message == WM_CAPTURECHANGED || message == WM_KEYDOWN;
    }

    bool deliver_to_item(const ItemPtr& item)
    {
        if (const ControlPtr control = item->window_control)
            return control->ProcessWindowMessage(window, message, wParam, lParam, result);
        return route_to(ItemListPtr(item->children));
    }
};

// A bar gets no message once the pointer has left it, so it is told here.
void end_hover_of_other_bars(const ItemListPtr& layer, const ItemMessage& move)
{
    layer->for_each([&](const ItemPtr& item) {
        if (const ControlPtr bar = item->window_control; bar && !move.concerns(item))
            bar->mouse_leave_all_hovered();
    });
}

struct HitTest {
    const ItemPredicate& accept;
    const ItemPredicate& descend;
    std::vector<ItemPtr> hits{};

    // `clientPoint` belongs to `window`; `point` is the same place in the coordinates of the items.
    void search(const ZRItemList& items, HWND window, POINT clientPoint, POINT point)
    {
        for (auto item = items.items().rbegin(); item != items.items().rend(); ++item) {
            if (!PtInRect(&(*item)->rect(), point) || !descend(*item))
                continue;
            if ((*item)->is_drawn_item() && (*item)->children)
                search_children(**item, window, clientPoint, point);
            if (accept(*item))
                hits.push_back(*item);
        }
    }

    void search_children(const ZRItem& item, HWND window, POINT clientPoint, POINT point)
    {
        if (const ControlPtr& control = item.window_control) {
            if (control->is_window()) {
                MapWindowPoints(window, control->get_hwnd(), &clientPoint, 1);
                window = control->get_hwnd();
                point = clientPoint;
            }
            point = moved(point, control->get_scroll_offset());
        }
        search(*item.children, window, clientPoint, point);
    }
};

class MouseSuspension {
public:
    MouseSuspension(ZriControlBase& control, bool suspend) : m_state(control.pointer_state())
    {
        m_state.suspended = suspend;
    }
    ~MouseSuspension() { m_state.suspended = false; }
    MouseSuspension(const MouseSuspension&) = delete;
    MouseSuspension& operator=(const MouseSuspension&) = delete;

private:
    PointerState& m_state;
};

std::vector<ItemPtr> items_missing_from(const std::vector<ItemPtr>& items, const std::vector<ItemPtr>& other)
{
    std::vector<ItemPtr> missing;
    std::ranges::copy_if(items, std::back_inserter(missing),
                         [&](const ItemPtr& item) { return std::ranges::find(other, item) == other.end(); });
    return missing;
}

} // namespace

ZriControlBase* control_of_window(HWND window)
{
    return reinterpret_cast<ZriControlBase*>(SendMessageW(window, WM_ZRI_MESSAGE, 0, ZRM_GET_CONTROL));
}

std::vector<ItemPtr> items_around(const ZriControlBase& control)
{
    const ZriControlBase* const window = control.is_window() ? nullptr : control_of_window(control.get_hwnd());
    return window ? window->get_items_ptr()->ancestors(control.get_host_item()) : std::vector<ItemPtr>();
}

POINT client_to_items(const ZriControlBase& control, POINT point)
{
    point = moved(point, control.get_scroll_offset());
    if (control.is_window())
        return point;
    if (const ZriControlBase* const window = control_of_window(control.get_hwnd()))
        point = moved(point, window->get_scroll_offset());
    for (const ItemPtr& item : items_around(control))
        if (item->window_control)
            point = moved(point, item->window_control->get_scroll_offset());
    return point;
}

POINT cursor_in_items(const ZriControlBase& control)
{
    return client_to_items(control, get_cursor_pos(control.get_hwnd()));
}

std::vector<ItemPtr> hosting_items(const ZriControlBase& control)
{
    return control.get_items_ptr()->collect(has_window_control, [](const ItemPtr& item) {
        return !item->window_control || !item->window_control->is_window();
    });
}

ItemPtr find_item_of_window(const ZriControlBase& control, HWND window)
{
    const auto ownsWindow = [window](const ItemPtr& item) { return item->hwnd == window; };
    return window ? control.get_items_ptr()->find_if(ownsWindow) : nullptr;
}

bool route_item_message(ZriControlBase& control, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result)
{
    const bool routed = is_mouse_message(message) || message == WM_SETCURSOR || message == WM_TIMER ||
                        message == WM_CAPTURECHANGED || message == WM_KEYDOWN;
    if (!routed)
        return false;
    const bool releasesThumb = message == WM_LBUTTONUP && control.is_scrollbar_dragging();
    return route_to_scrollbar_layer(control, message, wParam, lParam, result) ||
           (!releasesThumb && route_to_items(control, message, wParam, lParam, result));
}

bool route_to_items(ZriControlBase& control, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result)
{
    const bool isMouse = is_mouse_message(message);
    if (isMouse)
        lParam = lparam_from_point(moved(message_point(control, message, lParam), control.get_scroll_offset()));
    const POINT cursor = isMouse || message == WM_SETCURSOR ? cursor_in_items(control) : POINT{};
    ItemMessage routed{control.get_hwnd(), message, wParam, lParam, cursor};

    bool handled = false;
    if (message != WM_KEYDOWN)
        handled = routed.route_to(control.get_items());
    else if (const ItemPtr focused = control.get_focus_item())
        handled = routed.concerns(focused) && routed.deliver_to_item(focused);
    if (handled)
        result = routed.result;
    return handled;
}

bool route_to_scrollbar_layer(ZriControlBase& control, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result)
{
    const ItemListPtr layer = control.get_scrollbar_layer();
    if (!layer)
        return false;
    const bool isMouse = is_mouse_message(message);
    const POINT point = isMouse ? message_point(control, message, lParam) : get_cursor_pos(control.get_hwnd());
    ItemMessage routed{control.get_hwnd(), message, wParam, isMouse ? lparam_from_point(point) : lParam, point};
    if (message == WM_MOUSEMOVE)
        end_hover_of_other_bars(layer, routed);
    if (!routed.route_to(layer))
        return false;
    result = routed.result;
    return true;
}

std::vector<ItemPtr> items_at_point(const ZriControlBase& control, POINT point, const ItemPredicate& accept,
                                    const ItemPredicate& descend)
{
    HitTest test{accept, descend ? descend : accept};
    test.search(*control.get_items_ptr(), control.get_hwnd(), point, moved(point, control.get_scroll_offset()));
    return std::move(test.hits);
}

std::vector<ControlPtr> control_chain_of_path(const ZriControlBase& control, const std::vector<ItemPtr>& path)
{
    std::vector<ControlPtr> chain;
    for (const ItemPtr& item : path) {
        ControlPtr hosted = item->window_control;
        if (!hosted && item == path.front())
            hosted = control.get_items_ptr()->find_enclosing_control(item);
        if (hosted && (chain.empty() || chain.back() != hosted))
            chain.push_back(std::move(hosted));
    }
    return chain;
}

int dispatch_to_controls(ZriControlBase& control, const std::vector<ItemPtr>& path, const ItemEventHandler& handler)
{
    const ControlPtr keepAlive = control.weak_from_this().lock();
    const std::vector<ControlPtr> chain = control_chain_of_path(control, path);
    auto owner = chain.begin();
    int result = 0;
    for (const ItemPtr& item : path) {
        if (owner != chain.end() && *owner == item->window_control)
            ++owner;
        const int ownerResult = owner != chain.end() ? handler(**owner, item) : 0;
        result |= ownerResult;
        if (result & EventHandled)
            break;
        const MouseSuspension suspension(control, ownerResult & (EventStateChanged | EventSignalRaised));
        result |= handler(control, item);
        if (result & EventHandled)
            break;
    }
    return result;
}

std::pair<std::vector<ItemPtr>, std::vector<ItemPtr>> item_list_difference(const std::vector<ItemPtr>& first,
                                                                           const std::vector<ItemPtr>& second)
{
    return {items_missing_from(first, second), items_missing_from(second, first)};
}

RECT item_rect_if_state(const ItemListPtr& items, const std::wstring& path, uint8_t stateBits)
{
    const ItemPtr item = items ? items->find_by_path(path) : nullptr;
    return item && item->test_state(stateBits) ? item->rect() : RECT{};
}

} // namespace ZRILibrary
