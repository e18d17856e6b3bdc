#pragma once
// A value between a minimum and a maximum, shown as the filled part of a track ("progressbar.xml"); tag "progressbar".
//
// Properties: "min_value", "max_value", "value". With a maximum of 0 or less, the range ends at the track's width.
// Every change raises "int_value_changed", "PercentChanged" and "string_value_changed" ("25 %"), in this order.

#include "common/zri/zri_control.h"

namespace ZRILibrary {

class CZriProgressBar : public ZriControl {
public:
    // Slots. The maximum wins in a reversed range.
    void SetValue(int32_t value) { UpdateValue(value, false); }
    void SetMinValue(int32_t minimum);
    void SetMaxValue(int32_t maximum);

    int32_t GetIntValue() override { return m_value; }
    void SetIntValue(int32_t value) override { SetValue(value); }

    ControlPtr clone() override { return clone_as<CZriProgressBar>(); }
    bool load_own_layout(const HVNodePtr& node, ZriLoader& loader) override;
    bool on_init() override; // throws E_FAIL without the items "track" and "progress"
    void set_rect(const RECT& rect, bool update) override;
    void update_layout(bool full) override;

private:
    void UpdateValue(int32_t requested, bool force); // `force` resizes the filled part even when the value stays
    void resize_progress();
    void announce_value();
    int32_t track_width() const;
    int32_t effective_maximum() const;
    int64_t range() const { return int64_t(effective_maximum()) - m_minimum; }

    ItemWeakPtr m_progress;
    ItemWeakPtr m_track;
    int32_t m_value = 0;
    int32_t m_minimum = 0;
    int32_t m_maximum = 0;
    SignalObject m_signalObject{this, L"CZriProgressBar"};
};

} // namespace ZRILibrary
