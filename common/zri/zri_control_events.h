#pragma once
// Item events. Items do not handle input: their control turns it into the events below, and each event becomes a named
// signal of the item, which a layout connects to slots.
//
// A control that needs its own behaviour overrides an event:
//
//     int CZriSlider::fire_onbeforeclick(const ItemPtr& item)
//     {
//         m_dragging = item == m_thumb;
//         return m_dragging ? EventHandled : 0;
//     }

#include "common/zri/zri_forward.h"
#include "platform/types.h"

#include <cstdint>
#include <string>

namespace ZRILibrary {

struct ZriDragInfo;

// Bits of an event's result.
constexpr int EventHandled = 0x01;                  // the event goes to no further item or control
constexpr int EventNoDoubleClick = 0x02;            // a double click that follows counts as a second click
constexpr int EventStateChanged = 0x04;             // the item's state, and so its look, changed
constexpr int EventSignalRaised = 0x08;             // the item's signal was raised
constexpr int EventDragStarted = EventSignalRaised; // of on_drag_begin
constexpr int EventDropped = 0x20;

// The caller keeps the item alive for the length of the call.
class IZriItemEvents {
public:
    virtual ~IZriItemEvents() = default;

    // Gives a "window_slot" item that has neither a window nor a control a plain child window.
    virtual int on_create_item_window(const ItemPtr& item) = 0;

    // Each raises the item's signal of its name. They do nothing unless the control accepts mouse input.
    virtual int fire_onhover(const ItemPtr& item) = 0;
    virtual int fire_onhoverleave(const ItemPtr& item) = 0;
    virtual int fire_onbeforerightclick(const ItemPtr& item) = 0;
    virtual int fire_onbeforeclick(const ItemPtr& item) = 0;
    virtual int fire_onclickrevoked(const ItemPtr& item) = 0; // pressed on the item, released elsewhere
    virtual int fire_onclick(const ItemPtr& item) = 0;
    virtual int fire_onrightclick(const ItemPtr& item) = 0;
    virtual int fire_oncontextmenu(const ItemPtr& item) = 0;
    virtual int fire_ondblclick(const ItemPtr& item) = 0; // raises "onclick" when "ondblclick" is not connected
    virtual int fire_onfinishanim(const ItemPtr& item) = 0;

    // The pointer moved while the left button, pressed on an item, is held.
    virtual int on_drag_move(int x, int y) = 0;

    // These two do not depend on mouse input. A state change also raises the signal of each changed bit.
    virtual int fire_onflagschange(const ItemPtr& item, int oldFlags) = 0;
    virtual int fire_onstatechange(const ItemPtr& item, int oldState) = 0;

    // Dragging an item to another place.
    virtual bool can_drag_item(const ZriDragInfo& drag) = 0;
    virtual int on_drag_begin(ZriDragInfo& drag) = 0;       // clones the item, or takes it out of its list
    virtual bool on_drag_over(const ZriDragInfo& drag) = 0; // whether a drop would be accepted here
    virtual int on_drag_feedback(const ZriDragInfo& drag) = 0;
    virtual int on_drop(const ZriDragInfo& drag) = 0;
};

// How an item's signal travels when its connection does not say.
enum class Delivery { Post, Send };

// Raises a signal of the item, with the item as its argument. Returns false when nothing is connected to it.
bool fire_item_event(ZriControlBase& control, const ItemPtr& item, const std::wstring& name,
                     Delivery byDefault = Delivery::Post);

// Raises the signals of one state bit ("on_item_pressed", "on_item_hidden" ...) if that bit has changed.
void fire_item_state_events(ZriControlBase& control, const ItemPtr& item, int oldState, int bit);
const wchar_t* item_state_event_name(int bit, bool isSet); // empty for a bit without a signal

// Raises a signal of a control or of an item with an item as its argument, and waits for the slots.
LONG emit_item_signal(void* sender, const std::wstring& name, const ItemPtr& item);

} // namespace ZRILibrary
