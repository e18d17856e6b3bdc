#pragma once
// The way from a window to the controls that its items host.
//
// Messages arrive at the window, but an item may host a windowless control, whose items may host further ones. Window
// messages are routed down that tree; item events are offered first to the hosted control that the item belongs to and
// then to the top control:
//
//     const std::vector<ItemPtr> hits = control.hit_test_items(x, y, is_enabled_and_visible);
//     dispatch_to_controls(control, hits, &ZriControlBase::fire_onclick);
//
// Slots may release anything meanwhile, so these functions hold every item and control that they call.

#include "common/zri/controlcore/input_state.h"

#include <string>
#include <utility>

namespace ZRILibrary {

// --- A control and its hosts

// Null for a window of any other kind. It asks the window by a message, because the window classes lie in a layer
// above; they and their users call ZriWindowBaseImpl::from_window.
ZriControlBase* control_of_window(HWND window);
// The items of its window around a windowless control, outermost first, without the item that hosts it.
std::vector<ItemPtr> items_around(const ZriControlBase& control);

// Converts a client point of the control's window to the coordinates of the control's items. The two differ when the
// control, its window or a control between them is scrolled.
POINT client_to_items(const ZriControlBase& control, POINT point);
POINT cursor_in_items(const ZriControlBase& control);

// The items that host a control. The search stops at hosted windows, which look after the controls inside them.
std::vector<ItemPtr> hosting_items(const ZriControlBase& control);
ItemPtr find_item_of_window(const ZriControlBase& control, HWND window);

// --- Window messages. These return whether a hosted control handled the message, and then store its result.

// To the scroll bars, then to the items. Only the messages that a windowless control needs are routed.
bool route_item_message(ZriControlBase& control, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result);
// Keys go to the focused item, everything else to the items under the pointer.
bool route_to_items(ZriControlBase& control, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result);
bool route_to_scrollbar_layer(ZriControlBase& control, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result);

// --- Item events

// The items under a client point, innermost and topmost first, through all hosted controls. An item that `descend`
// refuses is passed over with everything below it; an empty `descend` means `accept`.
std::vector<ItemPtr> items_at_point(const ZriControlBase& control, POINT point, const ItemPredicate& accept,
                                    const ItemPredicate& descend = {});

using ItemEventHandler = std::function<int(ZriControlBase& control, const ItemPtr& item)>;

// The hosted controls along a path of items, which runs from an item outwards.
std::vector<ControlPtr> control_chain_of_path(const ZriControlBase& control, const std::vector<ItemPtr>& path);
// The caller's path must be its own copy. Returns the results of the handler, combined; EventHandled ends the dispatch.
// When a hosted control has changed the item or raised its signal, the top control is called with its mouse input
// suspended, so that nothing happens twice.
int dispatch_to_controls(ZriControlBase& control, const std::vector<ItemPtr>& path, const ItemEventHandler& handler);

// --- Lists

// The items of `first` that are not in `second`, and those of `second` that are not in `first`.
std::pair<std::vector<ItemPtr>, std::vector<ItemPtr>> item_list_difference(const std::vector<ItemPtr>& first,
                                                                           const std::vector<ItemPtr>& second);
// The rectangle of the item at the path if it has any of the state bits, else an empty one. The list may be null.
RECT item_rect_if_state(const ItemListPtr& items, const std::wstring& path, uint8_t stateBits);

} // namespace ZRILibrary
