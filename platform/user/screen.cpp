// Monitors, and the pointer's position on them. A monitor's handle is its number, counted from 1.

#include "platform/user/input.h"
#include "platform/user/windowtable.h"

#include <algorithm>

using namespace User;

namespace {

std::vector<Monitor> AllMonitors()
{
    WindowHost* const host = StartHost();
    return host ? host->Monitors() : std::vector<Monitor>{};
}

int64_t Distance(const RECT& rect, POINT point)
{
    const int64_t dx = std::max({rect.left - point.x, point.x - rect.right + 1, 0});
    const int64_t dy = std::max({rect.top - point.y, point.y - rect.bottom + 1, 0});
    return dx * dx + dy * dy;
}

} // namespace

HMONITOR MonitorFromPoint(POINT point, DWORD flags)
{
    const std::vector<Monitor> monitors = AllMonitors();
    const auto found = std::ranges::min_element(monitors, {}, [=](const Monitor& monitor) {
        const int64_t distance = Distance(monitor.whole, point);
        return flags == MONITOR_DEFAULTTOPRIMARY && distance ? int64_t(!monitor.primary) + 1 : distance;
    });
    if (found == monitors.end() || (flags == MONITOR_DEFAULTTONULL && Distance(found->whole, point)))
        return nullptr;
    return reinterpret_cast<HMONITOR>(uintptr_t(found - monitors.begin()) + 1);
}

HMONITOR MonitorFromWindow(HWND window, DWORD flags)
{
    RECT rect{};
    GetWindowRect(window, &rect);
    return MonitorFromPoint({(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2}, flags);
}

BOOL GetMonitorInfoW(HMONITOR handle, MONITORINFO* info)
{
    const std::vector<Monitor> monitors = AllMonitors();
    const size_t index = size_t(reinterpret_cast<uintptr_t>(handle)) - 1;
    if (index >= monitors.size())
        return FailWith(ERROR_INVALID_HANDLE);
    const Monitor& monitor = monitors[index];
    info->rcMonitor = monitor.whole;
    info->rcWork = monitor.work;
    info->dwFlags = monitor.primary ? MONITORINFOF_PRIMARY : 0;
    return TRUE;
}

BOOL GetCursorPos(POINT* point)
{
    const InputState* const input = CurrentInput();
    if (!input)
        return FailWith(ERROR_REQUIRES_INTERACTIVE_WINDOWSTATION);
    *point = input->pointer;
    return TRUE;
}
