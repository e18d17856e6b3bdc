#pragma once
// A text box for a whole number, with buttons that step it up and down ("spinedit.xml"); tag "spin_edit". The value is
// the text of the inner edit control; a text that is no number counts as 0.
//
// Properties: "value" and "step". All properties also go to the inner edit, whose signal "string_value_changed" and
// whose slots for limits, selection and tooltip are reached through this control.

#include "common/zri/controls/part_connections.h"
#include "common/zri/zri_control.h"

namespace ZRILibrary {

class SpinEditCtrl : public ZriControl {
public:
    // These stop at the limits of 64 bits. Other limits are for the inner edit to check.
    void StepUp() { add_to_value(m_step); }
    void StepDown() { add_to_value(-int64_t(m_step)); }

    // Without an inner edit the value is 0 or empty, and cannot be set.
    int32_t GetIntValue() override;
    int64_t GetInt64Value() override;
    std::wstring GetStringValue() override;
    void SetIntValue(int32_t value) override { SetInt64Value(value); }
    void SetInt64Value(int64_t value) override { SetStringValue(std::to_wstring(value)); }
    void SetStringValue(const std::wstring& text) override;
    std::wstring get_window_text() override { return GetStringValue(); }
    int get_window_text_length() override { return int(GetStringValue().size()); }

    ControlPtr clone() override;
    bool load_own_layout(const HVNodePtr& node, ZriLoader& loader) override;
    bool on_init() override;
    int fire_onclick(const ItemPtr& item) override;

private:
    void add_to_value(int64_t amount);

    ControlPtr m_edit;
    PartConnections m_parts;
    int32_t m_step = 1;
};

} // namespace ZRILibrary
