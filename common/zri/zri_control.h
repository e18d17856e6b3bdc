#pragma once
// The base of every control, window, dialog and wizard page. A control owns a tree of items, lays it out, scrolls it,
// turns input into item signals and shows popups. A windowless control is drawn in the window of its host.
//
//     #include "common/zri/zri_loader.h" // defines the type that load_layout_file returns
//
//     class CZriSlider : public ZriControl {
//     public:
//         ControlPtr clone() override { return clone_as<CZriSlider>(); }
//         bool load_own_layout(const HVNodePtr&, ZriLoader&) override
//         {
//             load_layout_file(L"slider.xml");
//             return false;
//         }
//         bool on_init() override; // reads get_control_props(), finds its items
//
//     private:
//         SignalObject m_signalObject{this, L"CZriSlider"};
//     };
//
// Life cycle: constructed, loaded (set_load_context, set_properties, load_own_layout, the items of its node),
// initialised (on_init), freed (on_free), destroyed. A control is used on the thread that created it.
//
// A control survives each of its own slots and messages. Other code that raises a signal and then goes on must hold the
// control, because a slot may release it.
//
// Each section below names the source file in controlcore/ that implements it.

#include "common/zri/app/dialog_result.h"
#include "common/zri/controlcore/control_delegate.h"
#include "common/zri/controlcore/input_state.h"
#include "common/zri/controlcore/popup_state.h"
#include "common/zri/controlcore/scroll_state.h"
#include "common/zri/controlcore/scroll_support.h"
#include "common/zri/loader/control_providers.h"
#include "common/zri/loader/load_context.h"
#include "common/zri/zri_control_events.h"
#include "common/zri/zri_signals_impl.h"
#include "general/datalayer/hvnodeptr.h"
#include "platform/messageloop.h"
#include "platform/messagemap.h"

#include <atomic>
#include <string>
#include <vector>

namespace ZRILibrary {

class ZriControlBase : public IZriItemEvents,
                       public IZriChildControlFactory,
                       public ScrollSupport,
                       public MessageHandling,
                       public CMessageFilter,
                       public std::enable_shared_from_this<ZriControlBase> {
public:
    explicit ZriControlBase(std::wstring name = {});
    ~ZriControlBase() override;
    ZriControlBase(const ZriControlBase&) = delete;
    ZriControlBase& operator=(const ZriControlBase&) = delete;

    // --- Life cycle and properties (../zri_control.cpp)

    // The type text that the control was created for.
    const std::wstring& name() const { return m_name; }
    void set_name(std::wstring name) { m_name = std::move(name); }

    // Returns a pointer that owns nothing when the control is not held by a shared pointer.
    ControlPtr safe_shared_from_this();

    // A new, uninitialised control with the same name, properties and load context. See clone_as.
    virtual ControlPtr clone();

    // A copy of the node "control.props"; empty when the control has no properties.
    HVNodePtr get_control_props() const;
    virtual void set_properties(const HVNodePtr& node); // merges them into the existing ones
    void create_storage(const HVNodePtr& node);         // replaces them by a node named "control.props"

    virtual void set_load_context(const ZriLoadContext& context);
    ZriLoadContext& get_load_context() { return m_loadContext; }

    // The item of another control that hosts this one; empty for a top-level control.
    ItemPtr get_host_item() const { return m_hostItem.lock(); }
    void set_host_item(const ItemPtr& item) { m_hostItem = item; }

    // Creates the scroll bars, initialises the items and raises "init". Returns false on failure.
    virtual bool on_init();
    // Removes the items and raises "free". Returns false when the control was not initialised.
    virtual bool on_free();
    bool is_initialized() const { return m_initialized; }

    // The timer service. Without one the timer operations return 0.
    virtual DelegatePtr get_delegate() { return m_delegate; }
    void set_delegate(DelegatePtr delegate) { m_delegate = std::move(delegate); }
    UINT_PTR start_timer(UINT milliseconds);
    UINT_PTR restart_timer(UINT_PTR id, UINT milliseconds);
    bool kill_timer(UINT_PTR id);
    UINT_PTR take_timer_id();

    // --- Value. The base has none; the setters are slots.

    virtual int32_t GetIntValue() { return 0; }
    virtual int64_t GetInt64Value() { return 0; }
    virtual std::wstring GetStringValue() { return {}; }
    virtual HVNodePtr GetNodeValue() { return {}; }
    virtual void SetIntValue([[maybe_unused]] int32_t value) {}
    virtual void SetInt64Value([[maybe_unused]] int64_t value) {}
    virtual void SetStringValue([[maybe_unused]] const std::wstring& value) {}
    virtual void SetNodeValue([[maybe_unused]] const HVNodePtr& value) {}

    // --- Window and painting (control_window.cpp)

    // The window that the control was placed in.
    HWND hwnd() const { return m_hwnd; }
    void set_hwnd(HWND window) { m_hwnd = window; }
    // The control's own window, or hwnd() for a windowless control.
    virtual HWND get_hwnd() const { return m_hwnd; }
    virtual bool is_window() const { return false; } // the control has a live window of its own
    virtual bool is_popup_window() const { return false; }
    HWND find_owner_window() const; // the nearest window that confirms WM_ZRI_QUERY_OWNER

    HWND get_parent() const;
    int get_dlg_ctrl_id() const;
    LONG get_style() const;
    LONG get_ex_style() const;
    HWND set_capture();
    virtual HWND set_focus(); // returns the control's window

    virtual int set_window_text([[maybe_unused]] const std::wstring& text) { return 0; }
    virtual std::wstring get_window_text() { return {}; }
    virtual int get_window_text_length() { return 0; }

    // The control's rectangle, in the client area of its host. It cannot be changed before on_init; with `update` the
    // items are laid out for a changed rectangle even then.
    virtual RECT get_rect() const { return m_rect; }
    virtual void set_rect(const RECT& rect, bool update);
    virtual RECT get_client_rect() const; // starts at (0, 0)
    virtual RECT get_window_rect() const { return get_rect(); }

    virtual bool invalidate(bool erase = true);
    virtual bool update_window();

    // The steps of painting, in the order in which a window runs them.
    virtual void paint_background(PaintContext& context);
    virtual void paint_under_items([[maybe_unused]] PaintContext& context) {}
    virtual void paint(PaintContext& context); // calls draw
    virtual void draw([[maybe_unused]] HDC deviceContext) {}
    virtual void visit_items(PaintContext& context);
    virtual void paint_over_items([[maybe_unused]] PaintContext& context) {}
    virtual void visit_scrollbar_layer(PaintContext& context);

    // --- Items (control_items.cpp). Operations that take a path log a missing item and do nothing else.

    ItemListPtr get_items() const { return m_items; } // never empty
    ZRItemList* get_items_ptr() const { return m_items.get(); }
    void set_items(ItemListPtr items); // shares the list; an empty pointer gives the control a new list

    ItemPtr find_item_by_path(const std::wstring& path, bool logFailure = true) const;
    ControlPtr get_item_control(const std::wstring& path, bool logFailure = true) const;

    // Prepares loaded items: creates their windows, initialises their controls, raises their first state signals.
    void init_items(const ItemListPtr& list);
    void init_item(const ItemPtr& item);
    // Initialises the control that the item hosts. Returns false without one, on failure and when it was initialised.
    static bool init_item_window(const ItemPtr& item, HWND parent, const DelegatePtr& delegate);
    // Takes over the windows and controls of an initialised item that comes from another window.
    void adopt_item(const ItemPtr& item);
    // Called for a windowless control whose item is adopted.
    virtual void move_to_window(HWND window, const DelegatePtr& delegate);

    // With `resize` the item takes the size of its text, whatever its layout says. `window` measures the text.
    void set_item_text(const ItemPtr& item, const std::wstring& text, bool resize = false, HWND window = nullptr);
    void set_item_text_at(const std::wstring& path, const std::wstring& text, bool resize = false);
    // Finds the item by its name anywhere below the list.
    void set_item_text_by_path(const ItemListPtr& list, const std::wstring& name, const std::wstring& text);
    void fit_item_to_content(const ItemPtr& item, bool recursive);
    HWND get_measuring_window() const; // the control's window, else that of its load context

    // `state` holds ZRItemState bits. `silent` raises no item signals; `animated` lets the change start item
    // animations. Returns whether the item's look may have changed.
    bool set_item_state(const ItemPtr& item, uint8_t state, bool on, bool silent = false, bool animated = false);
    bool set_item_state_by_path(const std::wstring& path, uint8_t state, bool on, bool silent = false,
                                bool animated = false);
    bool set_item_visible_state(const ItemPtr& item, bool visible);
    bool set_item_visible_by_path(const std::wstring& path, bool visible);
    void set_item_checked(const ItemPtr& item, bool checked, bool animated = false);

    void add_sub_item(const ItemPtr& item); // appends a copy that is inactive and has no connections
    void clear_sub_items();

    // --- Loading (control_loading.cpp)

    // Called by the loader for a new control, after set_properties, with the node of its item. Returning true tells
    // the loader to skip the state items of that node.
    virtual bool load_own_layout([[maybe_unused]] const HVNodePtr& node, [[maybe_unused]] ZriLoader& loader)
    {
        return false;
    }
    // Asked first for every control type in the control's layouts. The base creates scroll bars.
    ControlPtr create_child_control(const std::wstring& type, const HVNodePtr& node) override;
    // A loader that works for this control: connections default to it, and it is asked first for child controls.
    // The loader keeps the control alive, so the control must not store it.
    std::unique_ptr<ZriLoader> make_loader();
    // Adds the node's item children to the item that its attribute "target_item" names, unless it has them already.
    virtual void load_items(const HVNodePtr& node);

    // --- Links (control_links.cpp). Items keep their target in their custom data. A failure shows a warning box.

    virtual void link_clicked(const std::wstring& url);
    void link_item_clicked(const ItemPtr& item);
    void link_shell_exec(const std::wstring& path, const std::wstring& verb);
    void link_shell_open(const ItemPtr& item);
    void link_shell_explore(const ItemPtr& item);

    // --- Popups (control_popups.cpp, popup_placement.cpp). A popup is an item that hosts a popup window; a control
    // shows at most one.

    virtual void show_popup(const ItemPtr& item);
    virtual void show_dialog(const ItemPtr& item);
    virtual void show_context_menu(const ItemPtr& item);
    // These load the item from the node. They return E_FAIL when it describes no item, and throw when loading fails.
    virtual LONG show_dialog_from_node(const HVNodePtr& node);
    virtual LONG show_context_menu_from_node(const HVNodePtr& node);
    // Initialises the item's popup window under `parent`, or under the root window. Returns whether it is initialised.
    bool create_item_window(const ItemPtr& item, HWND parent = nullptr);

    // The steps behind showing and hiding. `parent` is repainted and told of the popup; it may be null.
    void show_item_popup(const ItemPtr& item, HWND parent);
    bool hide_popup_item(); // leaves the focus alone; returns false without a popup

    // Closes the popup and takes the focus back. `cancel` is for derived controls: the user dismissed the popup.
    virtual void hide_popup(bool cancel);
    virtual LONG close_popup();
    void accept_popup() { hide_popup(false); }
    void reject_popup() { hide_popup(true); }

    virtual bool is_popup_visible() const;
    virtual ItemPtr get_popup_item() const { return m_popup.item; }
    virtual HWND get_popup_hwnd() const;

    void set_popup_target_item(const ItemPtr& item) { m_popup.next_target = item; } // for the popup that opens next
    void set_popup_pos(int32_t x, int32_t y); // in the control's window; (-1, -1): no position
    void move_popup(int32_t screenX, int32_t screenY);
    virtual void update_popup_position();

    // --- Message boxes (control_messages.cpp). They log a failure and never throw. `kind` is a
    // MessageBoxKind (app/message_boxes.h); an unknown one shows the information box.

    // Returns at once; false when the box was not shown, as when another message box is open.
    bool message_box(const std::wstring& text, int kind);
    bool show_error_text(const HRES& error, unsigned formatFlags);
    // `size` counts when it has a width and a height. With `wait` the call returns the user's answer. Beware: the free
    // function message_box_of_kind has the same parameters, but its last one is `noWait`, the opposite.
    DialogResult message_box_of_kind(const std::wstring& text, int kind, SIZE size, bool wait);
    DialogResult show_message_box_by_xml(const std::wstring& text, const std::wstring& layout, SIZE size, bool wait);

    // Slots. These two return 0 when the box was shown, else 1.
    virtual LONG show_message_box(const std::wstring& text, int32_t kind);
    virtual LONG show_error_message_box(const HRES& error);
    // Reads "message", "xmlPath", "width", "height" and "exec". Returns 0: accepted, E_ABORT: cancelled, else E_FAIL.
    virtual LONG show_message_box_from_node(const HVNodePtr& node);

    // --- Layout and scrolling (control_layout.cpp, control_scrolling.cpp). `bar` is SB_HORZ or SB_VERT.
    // The view rectangle is what the visible scroll bars leave of the control's rectangle.

    // Places the items in the view rectangle as it is. Returns their extent.
    virtual RECT layout_items();
    // Shows the scroll bars that the items need now, fits the view rectangle, and places the items in it. With `keep`
    // the items are not measured: their canvas is their extent. Callers ignore the result.
    virtual bool update_scroll_view(bool keep);
    // Call it after a change of items: update_scroll_view if `full`, else layout_items. Derived controls extend it.
    virtual void update_layout(bool full);
    // Does what update_scroll_view does. A window does it as after a change of its size, and is painted as a whole.
    virtual void update_scrollbars();
    // The part of update_scroll_view that leaves a window's client area alone. Returns whether a bar has come or gone.
    bool fit_scroll_view(bool keep);
    RECT get_view_rect() const { return m_scroll.view_rect; }

    virtual RECT calc_layout(const RECT& rect, const RECT& sizeHint);
    virtual RECT calc_layout_for(const RECT& rect);
    RECT calc_layout_rect(const RECT& rect, const RECT& sizeHint); // only measures
    virtual RECT calc_layout_bounds(const RECT& rect);             // only measures

    virtual void create_scrollbars();
    virtual bool update_scroll_size();
    ItemListPtr get_scrollbar_layer() const { return m_scroll.layer; }
    ItemPtr get_scrollbar_item(int bar) const;
    int get_scrollbar_thickness(int bar) const;
    bool is_scrollbar_dragging() const;
    bool refresh_nc_scrollbars(bool children);

    virtual bool SetScrollSize(int width, int height); // of the view; the total size is that of the items
    int SetScrollInfo(int bar, const SCROLLINFO* info, BOOL redraw) override;
    virtual BOOL GetScrollInfo(int bar, SCROLLINFO* info); // returns FALSE without such a bar
    int ScrollWindowEx(int dx, int dy, const RECT* scroll, const RECT* clip, HRGN update, RECT* updateRect,
                       UINT flags) override;
    virtual int SetScrollPos(int bar, int position, bool redraw);
    virtual void SetScrollPos_slot(int32_t bar, int32_t position, bool redraw); // called by the scroll bars
    POINT get_scroll_offset() const { return GetScrollOffset(); }
    void set_scroll_offset_axis(int bar, int offset, bool redraw); // for a control that has scrolled its content itself

    virtual bool ensure_visible(const ItemPtr& item);
    void ensure_item_visible(const ItemPtr& item); // through all hosted controls around the item

    // --- Item events (../zri_control_events.cpp)

    int on_create_item_window(const ItemPtr& item) override;
    int fire_onhover(const ItemPtr& item) override;
    int fire_onhoverleave(const ItemPtr& item) override;
    int fire_onbeforerightclick(const ItemPtr& item) override;
    int fire_onbeforeclick(const ItemPtr& item) override;
    int fire_onclickrevoked(const ItemPtr& item) override;
    int fire_onclick(const ItemPtr& item) override;
    int fire_onrightclick(const ItemPtr& item) override;
    int fire_oncontextmenu(const ItemPtr& item) override;
    int fire_ondblclick(const ItemPtr& item) override;
    int fire_onfinishanim(const ItemPtr& item) override;
    int fire_onflagschange(const ItemPtr& item, int oldFlags) override;
    int fire_onstatechange(const ItemPtr& item, int oldState) override;
    int on_drag_move(int x, int y) override;

    // --- Drag and drop (control_drag.cpp)

    bool can_drag_item(const ZriDragInfo& drag) override;
    int on_drag_begin(ZriDragInfo& drag) override;
    bool on_drag_over(const ZriDragInfo& drag) override;
    int on_drag_feedback(const ZriDragInfo& drag) override;
    int on_drop(const ZriDragInfo& drag) override;
    virtual ZriDragInfo get_drag_info() const;
    virtual ControlPtr get_current_item() { return nullptr; } // the control that a drag starts from

    // --- Messages, mouse and cursors (control_mouse.cpp, control_hover.cpp)

    // TRUE: the message is handled, and `result` is its result.
    virtual BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                                      DWORD map = 0);
    BOOL PreTranslateMessage([[maybe_unused]] MSG* message) override { return FALSE; }

    bool accepts_mouse_input() const { return m_pointer.enabled && !m_pointer.suspended; }
    PointerState& pointer_state() { return m_pointer; }
    const ButtonDrag& get_drag_state() const { return m_pointer.drag; }
    // The items under a client point that the test accepts, innermost and topmost first.
    std::vector<ItemPtr> hit_test_items(int x, int y, const ItemPredicate& test);
    ItemPtr hit_test_item(int x, int y, const ItemPredicate& test);
    virtual int dispatch_mouse_button(POINT point, MouseButton button, ButtonAction action);
    virtual void update_hover(int x, int y, bool setCursor);
    virtual void mouse_leave_all_hovered();
    void reset_focus_and_hover();
    void reset_geometry(); // forgets the pointer's state as well

    Cursors& cursors() { return m_cursors; }
    HCURSOR set_cursor(HCURSOR cursor, bool apply); // returns the previous one
    HCURSOR set_default_cursor(HCURSOR cursor);     // returns the previous one
    void set_hand_cursor();
    void set_arrow_cursor();
    void set_no_cursor();
    void set_size_all_cursor();
    bool apply_cursor();

    // --- Keyboard focus (control_focus.cpp, control_keyboard.cpp)

    ItemPtr get_focus_item() const { return m_focus.item.lock(); }
    FocusState& focus_state() { return m_focus; }
    ItemPtr change_kbd_focus(const ItemPtr& item, bool byTab = false); // returns the previous focus item
    void set_kbd_focus_by_path(const std::wstring& path, bool byTab = false);
    void clear_focus(bool all); // all: in the hosted controls too
    ItemPtr focus_next_item(const ItemPtr& start, bool reverse = false);
    bool can_take_focus(const ItemPtr& item) const;
    virtual void on_focus_changed(bool hasFocus, bool takeFocus);
    bool translate_key(MSG* message); // returns whether the key is handled

protected:
    // The body of clone() for a derived control, which adds its own members to the result.
    template <class Control>
    std::shared_ptr<Control> clone_as()
    {
        auto copy = std::make_shared<Control>();
        copy_setup_to(*copy);
        return copy;
    }

    // The body of load_own_layout: adds the items of a layout file, or of one of its nodes, to the control's items.
    // Throws HRX. Returns the loader, for controls that take templates from the same document.
    std::unique_ptr<ZriLoader> load_layout_file(const std::wstring& file, const std::wstring& nodePath = {});

    void on_scrolled() override;
    virtual bool can_show_popup([[maybe_unused]] const ItemPtr& item) { return true; }
    virtual void connect_popup_signals(const ItemPtr& item);

    DWORD owner_thread() const { return m_ownerThread; }

    PointerState m_pointer;
    FocusState m_focus;
    Cursors m_cursors;
    ScrollState m_scroll;
    PopupState m_popup;

private:
    void copy_setup_to(ZriControlBase& copy);

    std::wstring m_name;
    HVNodePtr m_properties; // not in a storage, which logs what it holds: a value may be a password
    ZriLoadContext m_loadContext;
    std::shared_ptr<ZriProviderList> m_ownProviders; // only for a control whose context has no provider chain
    ItemWeakPtr m_hostItem;
    ItemListPtr m_items;
    DelegatePtr m_delegate;
    HWND m_hwnd = nullptr;
    RECT m_rect{};
    const DWORD m_ownerThread;
    std::atomic<bool> m_initialized = false;
};

// A control with the slots that every layout can use (zri_control_slots.h). Its tag is "zri_control".
class ZriControl : public ZriControlBase {
public:
    ZriControl();
    ~ZriControl() override;

    // The item that the "target_item_..." slots work on.
    ItemPtr slot_target_item() const { return m_slotTarget.lock(); }
    void set_slot_target_item(const std::wstring& path) { m_slotTarget = find_item_by_path(path); }

private:
    ItemWeakPtr m_slotTarget;
    SignalObject m_signalObject{this, L"ZriControl"};
};

} // namespace ZRILibrary
