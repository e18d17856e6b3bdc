#pragma once
// A whole number between a minimum and a maximum, shown as a thumb on a track; tag "slider". It is made of the items of
// "slider.xml", and may have a step button at each end and a dial of notches beside the track.
//
// Properties: "orientation" (vertical by default), "min_value", "max_value", "value", "notch_step", "thumb_size",
// "show_buttons", "show_dial". With a maximum of 0 or less, the range ends at the number of pixels that the thumb can
// travel. Signal: "int_value_changed".

#include "common/zri/zri_control.h"

namespace ZRILibrary {

struct LayoutAxis;

class CZriSlider : public ZriControl {
public:
    // Keeps the value within the range; the minimum wins in a reversed one. `force` places the thumb even when the
    // value stays, and `silent` raises no signal.
    void set_value(int64_t value, bool force, bool silent);

    // Slots.
    void SetValue(int32_t value) { set_value(value, false, false); }
    void SetMinValue(int32_t minimum) { set_limit(m_minimum, minimum); }
    void SetMaxValue(int32_t maximum) { set_limit(m_maximum, maximum); }
    void SetNotchStep(int32_t step); // kept between 1 and the length of the range

    int32_t GetIntValue() override { return m_value; }
    void SetIntValue(int32_t value) override { SetValue(value); }
    void SetStringValue(const std::wstring& text) override; // ignores a text that is no 32-bit number

    ControlPtr clone() override;
    bool load_own_layout(const HVNodePtr& node, ZriLoader& loader) override;
    bool on_init() override; // throws E_FAIL when an item of the layout is missing
    void set_rect(const RECT& rect, bool update) override;
    void update_layout(bool full) override;

    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map = 0) override;
    int fire_onbeforeclick(const ItemPtr& item) override;
    int fire_onclickrevoked(const ItemPtr& item) override;
    int fire_onclick(const ItemPtr& item) override;
    int on_drag_move(int x, int y) override;

private:
    ItemPtr required_item(std::wstring_view name) const;
    void read_properties(const HVNodePtr& props);
    void set_orientation(bool showButtons);
    void show_button(std::wstring_view name, bool visible);
    void set_limit(int32_t& limit, int32_t value);

    const LayoutAxis& axis() const;
    int track_length() const;
    int thumb_length() const;
    int thumb_travel() const;
    int32_t effective_maximum() const;
    // Positions count from the start of the track to the thumb's leading edge.
    int position_from_value(int64_t value) const;
    int64_t value_from_position(int offset) const;
    void place_thumb();

    int64_t next_notch(int64_t value, bool up) const;
    bool notches_fit() const;
    void add_notch(int64_t value);
    void rebuild_dial();

    void move_thumb_to(POINT point);
    bool on_key_down(WPARAM key); // returns whether the slider takes the key

    ItemPtr m_track; // empty until the slider is initialised, as are the next three
    ItemPtr m_thumb;
    ItemPtr m_leadingSpacer; // its length moves the thumb
    ItemPtr m_dial;
    ItemPtr m_horizontalNotch; // templates; clones of the slider share them
    ItemPtr m_verticalNotch;

    int32_t m_value = 0;
    int32_t m_minimum = 0;
    int32_t m_maximum = 0;
    int32_t m_notchStep = 1;
    bool m_horizontal = false;
    bool m_showDial = true;
    bool m_dragging = false;
    SignalObject m_signalObject{this, L"CZriSlider"};
};

} // namespace ZRILibrary
