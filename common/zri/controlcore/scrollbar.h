#pragma once
// A scroll bar, made of the items of "scrollbar.xml". It draws the position that its owner has (scroll_support.h), and
// requests changes of it. Only a bar without an owner has a position of its own.
//
// Properties: "orientation" (vertical by default). For a bar without an owner: "content_size", "page_size",
// "scroll_pos".

#include "common/zri/zri_control.h"

namespace ZRILibrary {

struct LayoutAxis;

class ZriScrollbar final : public ZriControl {
public:
    ZriScrollbar();

    // The control whose SetScrollPos_slot is called; may be null. It resets this when it is destroyed.
    void set_owner(ZriControlBase* owner) { m_owner = owner; }
    void show_position(); // called by the owner when its position or sizes have changed

    int get_position() const { return get_values().position; }
    int get_largest_position() const { return get_values().last(); }
    int get_page() const { return get_values().page; }
    bool is_dragging() const { return m_dragging; }

    void set_position(int position); // kept between 0 and the largest position

    // For a bar without an owner.
    void set_content_size(int size); // 0 or less: the range is the free length of the track
    void set_page(int page);
    void set_line_step(int step) { m_own.line = step; }

    int32_t GetIntValue() override { return get_position(); }
    void SetIntValue(int32_t value) override { set_position(value); }

    ControlPtr clone() override { return clone_as<ZriScrollbar>(); }
    bool load_own_layout(const HVNodePtr& node, ZriLoader& loader) override;
    bool on_init() override;
    bool on_free() override;
    void set_rect(const RECT& rect, bool update) override;

    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map) override;
    int fire_onbeforeclick(const ItemPtr& item) override;
    int fire_onclickrevoked(const ItemPtr& item) override;
    int fire_onclick(const ItemPtr& item) override;
    int fire_ondblclick(const ItemPtr& item) override;
    int on_drag_move(int x, int y) override;

private:
    const LayoutAxis& axis() const;
    int track_length() const { return m_trackEnd - m_trackStart; }
    int thumb_start() const;
    int thumb_length() const;
    ScrollAxis get_values() const;

    bool update_thumb(); // returns whether it has moved
    void repaint();

    int pointer_on_axis() const;
    bool step_for(const ZRItem& item); // returns false for an item that is neither an arrow nor the track
    void start_repeating(const ItemPtr& item, UINT milliseconds);
    void stop_repeating();
    void repeat_step();
    void end_press();
    BOOL process_mouse_message(UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result);

    ZriControlBase* m_owner = nullptr;
    bool m_vertical = true;
    ScrollAxis m_own{.position = 330, .page = 40};

    ItemPtr m_thumb;
    int m_trackStart = 0; // along the bar
    int m_trackEnd = 0;

    POINT m_mousePoint{}; // among the items, which the cursor position is not when a host is scrolled
    bool m_dragging = false;
    int m_dragOffset = 0; // from the thumb's start to the pointer
    ItemWeakPtr m_repeatItem;
    UINT_PTR m_timerId = 0;
};

} // namespace ZRILibrary
