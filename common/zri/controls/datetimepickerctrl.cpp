#include "common/zri/controls/datetimepickerctrl.h"

#include "common/zri/graphics/fonts.h"
#include "common/zri/markup/attributes.h"
#include "common/zri/signals/zri_messages.h"
#include "common/zri/windows/window_styles.h"
#include "common/zri/zri_signals_batch.h"
#include "platform/clock.h"
#include "platform/controls.h"

#include <bit>

namespace ZRILibrary {
namespace {

constexpr WindowClass picker_class{L"ZRIDateTimePicker", ChildStyle, L"SysDateTimePick32"};
constexpr int font_points = 10;
constexpr SYSTEMTIME earliest_date{1753, 1, 0, 2, 0, 0, 0, 0};

constexpr FlagName style_names[] = {
    {L"DTS_UPDOWN", DTS_UPDOWN},
    {L"DTS_SHOWNONE", DTS_SHOWNONE},
    {L"DTS_SHORTDATEFORMAT", DTS_SHORTDATEFORMAT},
    {L"DTS_LONGDATEFORMAT", DTS_LONGDATEFORMAT},
    {L"DTS_SHORTDATECENTURYFORMAT", DTS_SHORTDATECENTURYFORMAT},
    {L"DTS_TIMEFORMAT", DTS_TIMEFORMAT},
    {L"DTS_APPCANPARSE", DTS_APPCANPARSE},
    {L"DTS_RIGHTALIGN", DTS_RIGHTALIGN},
};

// A failed conversion, or any time of the day on which FILETIME begins.
bool is_empty_systemtime(const SYSTEMTIME& time)
{
    constexpr int first_year = 1601;
    return time.wYear == 0 || (time.wYear == first_year && time.wMonth == 1 && time.wDay == 1);
}

// Returns false when the attribute is absent, and throws when it is no number.
bool read_systemtime_attribute(const HVNodePtr& node, const wchar_t* name, SYSTEMTIME& time)
{
    if (!node.HasAttribute(name))
        return false;
    const auto count = std::bit_cast<FILETIME>(node.GetULongLongAttribute(name));
    if (!FileTimeToSystemTime(&count, &time))
        time = {};
    return true;
}

} // namespace

DateTimePickerCtrl::DateTimePickerCtrl() : ZriControlWindow(picker_class)
{
    create_font(m_font, L"Segoe UI", font_points);
}

// The window goes before the font that it uses.
DateTimePickerCtrl::~DateTimePickerCtrl()
{
    DestroyWindow(GetWindowHandle());
}

bool DateTimePickerCtrl::on_init()
{
    const HVNodePtr props = get_control_props();
    const WindowStyles styles = read_window_styles(props);
    uint32_t pickerStyle = 0;
    read_flags_attribute(props, L"style_flags", style_names, pickerStyle);
    if (!Create(picker_class, hwnd(), styles.style | pickerStyle, styles.extended))
        return false;
    SendMessageW(get_hwnd(), WM_SETFONT, reinterpret_cast<WPARAM>(m_font.get()), 1);
    apply_format(props);
    SetRange(GDTR_MIN, earliest_date, {});
    return ZriControlWindow::on_init();
}

LRESULT DateTimePickerCtrl::send_to_picker(UINT message, WPARAM wParam, const void* data)
{
    return is_window() ? SendMessageW(get_hwnd(), message, wParam, reinterpret_cast<LPARAM>(data)) : 0;
}

LRESULT DateTimePickerCtrl::SetSystemTime(WPARAM flag, const SYSTEMTIME* time)
{
    return send_to_picker(DTM_SETSYSTEMTIME, flag, time);
}

LRESULT DateTimePickerCtrl::SetRange(WPARAM flags, const SYSTEMTIME& earliest, const SYSTEMTIME& latest)
{
    const SYSTEMTIME range[] = {earliest, latest};
    return send_to_picker(DTM_SETRANGE, flags, range);
}

void DateTimePickerCtrl::apply_format(const HVNodePtr& node)
{
    if (node && node.HasAttribute(L"format"))
        send_to_picker(DTM_SETFORMATW, 0, get_string_attribute(node, L"format").c_str());
}

std::wstring DateTimePickerCtrl::GetStringValue()
{
    return is_window() ? get_window_text() : std::wstring();
}

HVNodePtr DateTimePickerCtrl::GetNodeValue()
{
    SYSTEMTIME time{};
    if (!is_window() || SendMessageW(get_hwnd(), DTM_GETSYSTEMTIME, 0, reinterpret_cast<LPARAM>(&time)) != GDT_VALID)
        return {};
    FILETIME count{};
    SystemTimeToFileTime(&time, &count);
    HVNodePtr node = make_node(L"value", L"datetime");
    node.SetLongLongAttribute(L"value", std::bit_cast<int64_t>(count));
    return node;
}

void DateTimePickerCtrl::SetNodeValue(const HVNodePtr& node)
{
    if (!node || !is_window())
        return;
    if (SYSTEMTIME time{}; read_systemtime_attribute(node, L"value", time)) {
        const bool empty = is_empty_systemtime(time);
        SetSystemTime(empty ? GDT_NONE : GDT_VALID, empty ? nullptr : &time);
    }
    apply_format(node);

    SYSTEMTIME earliest{};
    SYSTEMTIME latest{};
    const WPARAM limits = (read_systemtime_attribute(node, L"min_date_time_value", earliest) ? GDTR_MIN : 0) |
                          (read_systemtime_attribute(node, L"max_date_time_value", latest) ? GDTR_MAX : 0);
    if (limits)
        SetRange(limits, earliest, latest);
}

LRESULT DateTimePickerCtrl::OnDateTimeChange()
{
    zri::signals::emit_signal<std::wstring>(this, L"string_value_changed", GetStringValue());
    zri::signals::emit_signal<HVNodePtr>(this, L"node_value_changed", GetNodeValue());
    return 1;
}

// The system control handles its own input and painting, so the base gets only WM_SETFOCUS.
BOOL DateTimePickerCtrl::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                                              DWORD map)
{
    if (map != 0)
        return FALSE;
    if (message == WM_SETFOCUS)
        return ZriControlWindow::ProcessWindowMessage(window, message, wParam, lParam, result, map);
    MessageMap handlers(*this, message, result);
    handlers.If(message == OCM_NOTIFY && int(reinterpret_cast<const NMHDR*>(lParam)->code) == DTN_DATETIMECHANGE,
                [&] { return OnDateTimeChange(); });
    // Return, Escape and the arrow keys belong to an open calendar.
    handlers.On(WM_ZRI_QUERY_KEY, [&] { return wParam != VK_TAB && send_to_picker(DTM_GETMONTHCAL, 0, nullptr) != 0; });
    return handlers.Handled() || HandleReflectedByDefault(window, message, wParam, lParam, result);
}

} // namespace ZRILibrary
