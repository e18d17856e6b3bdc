#pragma once
// An item: one thing that a control draws or reacts to, and a node of the control's item tree.
//
//     const ItemPtr row = list.insert_clone(rowTemplate);
//     row->find_child(L"title")->set_text(L"Disk 1");
//
// Items are always held by shared pointer and belong to the thread of their window. An item does not know its parent:
// see the searches of ZRItemList. Its state changes through zri_statemgmt.h, its text through set_zri_item_text.

#include "common/zri/items/item_props.h"
#include "common/zri/layouts/layout_item.h"
#include "common/zri/zri_signals_impl.h"
#include "general/datalayer/hvnodeptr.h"

#include <string_view>

namespace ZRILibrary {

namespace ZRItemState {
constexpr uint8_t pressed = 0x1; // also called checked
constexpr uint8_t disable = 0x2;
constexpr uint8_t hovered = 0x4;
constexpr uint8_t visible = 0x8;
} // namespace ZRItemState

// Whether an item may be dragged, and what a drop onto it does.
namespace DragDrop {
constexpr uint8_t move = 0x1;
constexpr uint8_t copy = 0x2;
constexpr uint8_t insert = 0x4;
constexpr uint8_t replace = 0x8;
constexpr uint8_t add = 0x10;
} // namespace DragDrop

constexpr uint8_t no_key = 7;
constexpr uint8_t key_needs_focus = 0x80; // in `key`: the key acts only while the item has the keyboard focus

struct ZRItem {
    static ItemPtr make_named(std::wstring name = {});

    ZRItem() = default;
    // Frees the hosted control, or else destroys the item's window. A copy leaves its source's window alone.
    ~ZRItem();
    ZRItem(const ZRItem&) = delete;
    ZRItem& operator=(const ZRItem&) = delete;

    uint16_t get_class() const { return props.item_class; }
    bool has_class(uint16_t anyOf) const { return props.item_class & anyOf; }
    const RECT& rect() const { return props.rect; }
    POINT get_pos() const { return {props.rect.left, props.rect.top}; }
    SIZE get_size() const { return {get_width(), get_height()}; }
    LONG get_width() const { return props.width(); }
    LONG get_height() const { return props.height(); }
    LONG get_layout_width() const { return layout.rect.right - layout.rect.left; }
    LONG get_layout_height() const { return layout.rect.bottom - layout.rect.top; }
    int32_t get_flags() const { return props.flags; }
    HWND get_hwnd() const { return hwnd; }
    bool has_window() const; // `hwnd` is a live window
    // The children are painted and walked as part of this tree.
    bool is_drawn_item() const { return !has_class(ItemClass::window_slot | ItemClass::not_set); }
    bool test_state(uint8_t anyOf) const { return state & anyOf; }
    bool is_visible() const { return test_state(ZRItemState::visible); }
    bool is_enabled() const { return !test_state(ZRItemState::disable); }
    bool is_checked() const { return test_state(ZRItemState::pressed); }
    bool is_hovered() const { return test_state(ZRItemState::hovered); }
    bool is_active() const { return active; }
    // The text of the hosted control, else that of the window, else the item's own.
    std::wstring get_window_text() const;

    // These write both property sets, so the value outlasts a change of state.
    void set_class(uint16_t code);
    void set_font(HFONT font);
    void set_text(const std::wstring& text);
    void set_color(COLORREF color);

    void set_raw_state(uint8_t bits, bool on); // changes neither the look nor any window
    void set_visible(bool on); // the windows of the subtree follow, but stay hidden inside a hidden item
    void hide_windows();       // those of the subtree, until the next set_visible

    // Geometry, in both property sets. With `sync` the window, the control or the children follow (sync_window).
    void set_rect(const RECT& rect, bool sync);
    void set_size(LONG width, LONG height, bool sync);
    void set_width(LONG width, bool sync);
    void set_height(LONG height, bool sync);
    void move_to(LONG x, LONG y, bool sync);
    void offset(LONG dx, LONG dy, bool sync);
    void grow(LONG dx, LONG dy); // always synchronises
    // Moves the window to the item's rectangle; else hands that to the hosted control; else lays the children out.
    void sync_window();
    void move_windows(); // those of the subtree, after a control around them has scrolled
    // With DT_ALIGN_TEXT the item takes the size of its text, as measured on the window.
    void fit_to_text(HWND window);

    // The designed rectangle, from which every layout pass starts. The size setters also resize the item.
    void set_layout_rect(const RECT& rect) { layout.rect = rect; }
    void move_layout_rect(LONG x, LONG y);
    void set_layout_width(LONG width, bool sync = true);
    void set_layout_height(LONG height, bool sync = true);
    void set_layout_size(SIZE size, bool sync = true);
    void set_layout_margins(const RECT& margins);

    bool has_children() const;
    size_t child_count() const;
    ZRItemList& ensure_children(); // creates the list on first use
    ItemPtr add_child(std::wstring childName);
    ItemPtr add_child_clone(const ItemPtr& source); // empty for an empty source
    ItemPtr child_at(size_t index) const;
    ItemPtr find_in_children(std::wstring_view childName) const; // direct children only
    ItemPtr find_child(std::wstring_view childName) const;       // anywhere below, depth first
    bool has_descendant(const ItemPtr& item) const;
    void set_children(ItemListPtr list); // a hosted control gets the same list
    void clear_children();
    // An item and its control have one list between them: the item's when it has children, else the control's.
    void share_children_with_control();

    // Makes `target` a deep copy: looks, state items, children, control and connections; not the hovered bit.
    void copy_to(const ItemPtr& target) const;

    // A detached item has lost its connections and raises no signals; so do its copies.
    bool is_attached() const { return m_signalGuard.is_attached(); }
    void detach_signal_owner(bool recursive);

    std::wstring name;
    ZRItemProps loaded_props; // the plain look, to which changes of state return
    ZRItemProps props;        // the look in effect: what is painted and hit
    ZRItemLayout layout;
    uint8_t state = ZRItemState::visible;
    uint8_t key = no_key; // the virtual key that clicks the item
    uint8_t groupid = 0;  // items with the same non-zero value are radio buttons
    uint8_t drag_drop = 0;
    bool active = false;        // takes clicks and the keyboard focus
    bool data_required = false; // the control is asked for a window when it initialises the item
    bool calc_width = false;    // the width follows the content
    bool calc_height = false;
    uint16_t copy_options = CopyOption::image | CopyOption::text; // what this item contributes as a state item
    uint16_t animation = 0;                                       // the groups that are animated on hover
    int16_t framedelay = 0;                                       // milliseconds, as a frame of a movie
    HWND hwnd = nullptr;                                          // the item's own child window
    std::wstring customdata;
    std::wstring hover_target;
    HVNodePtr data;
    ItemListPtr children; // null until the first child is added
    ItemPtr hover_item;   // state items: the looks while hovered, disabled and pressed
    ItemPtr disabled_item;
    ItemPtr pressed_item;
    ItemPtr onload_item; // merged into this item by the loader, then dropped
    ControlPtr window_control;

private:
    friend class ZRItemList;

    void copy_fields_to(ZRItem& target) const;
    void copy_control_to(const ItemPtr& target) const;
    template <class Change>
    void change_rects(bool sync, Change&& change);

    uint32_t m_listCount = 0;        // how many lists hold the item; at 0 a list need not search for a duplicate
    HWND m_borrowedWindow = nullptr; // the window of the item that this one was copied from
    SignalObjectGuard m_signalGuard{this};
};

// Returns a new deep copy; empty for an empty source.
ItemPtr clone_item(const ItemPtr& source);
// Puts a new item into an empty state-item slot: ensure_state_item(item->hover_item).
const ItemPtr& ensure_state_item(ItemPtr& slot);

} // namespace ZRILibrary
