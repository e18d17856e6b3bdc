#pragma once
// The system's date and time picker as a control; tag "datetime_picker".
//
// Properties: "style_flags" (DTS_* names), "format", and the window styles. A change by the user raises
// "string_value_changed" and then "node_value_changed".
//
// In the node value, a date is a FILETIME count of what the picker shows, without any change of time zone.

#include "common/zri/graphics/gdi_scopes.h"
#include "common/zri/zri_window_control.h"

namespace ZRILibrary {

class DateTimePickerCtrl final : public ZriControlWindow {
public:
    DateTimePickerCtrl();
    ~DateTimePickerCtrl() override;

    std::wstring GetStringValue() override; // empty without a window
    // A node with the attribute "value"; empty while the picker shows no date.
    HVNodePtr GetNodeValue() override;
    // Applies those of "value" (0: no date), "format", "min_date_time_value" and "max_date_time_value" that are
    // present.
    void SetNodeValue(const HVNodePtr& node) override;

    // These send DTM_SETSYSTEMTIME and DTM_SETRANGE. They return 0 without a window.
    LRESULT SetSystemTime(WPARAM flag, const SYSTEMTIME* time);
    LRESULT SetRange(WPARAM flags, const SYSTEMTIME& earliest, const SYSTEMTIME& latest);

    ControlPtr clone() override { return clone_as<DateTimePickerCtrl>(); }
    bool on_init() override;
    void create_scrollbars() override {}
    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map = 0) override;

private:
    LRESULT send_to_picker(UINT message, WPARAM wParam, const void* data);
    void apply_format(const HVNodePtr& node);
    LRESULT OnDateTimeChange();

    GdiObjectPtr m_font;
};

} // namespace ZRILibrary
