#include "platform/qt/controls/toolwatch.h"

#include "platform/messages.h"
#include "platform/qt/controls/tooltipcontrol.h"

#include <unordered_map>

namespace QtLayer {

namespace {

struct Watch {
    WNDPROC previous;
    HWND tooltip;
};

// Tooltips live on the thread of their tools.
thread_local std::unordered_map<HWND, Watch> Watches;

bool ConcernsTooltip(UINT message)
{
    const bool mouse = message >= WM_MOUSEFIRST && message <= WM_MOUSELAST;
    return mouse || message == WM_MOUSELEAVE || message == WM_KEYDOWN;
}

// The tool also receives the WM_MOUSELEAVE, even if it did not request one.
void AskForLeaving(HWND tool)
{
    TRACKMOUSEEVENT track{sizeof(TRACKMOUSEEVENT), TME_QUERY, tool, 0};
    if (TrackMouseEvent(&track) && track.dwFlags & TME_LEAVE)
        return;
    track = {sizeof(TRACKMOUSEEVENT), TME_LEAVE, tool, 0};
    TrackMouseEvent(&track);
}

LRESULT WatchingProcedure(HWND tool, UINT message, WPARAM wParam, LPARAM lParam)
{
    const auto found = Watches.find(tool);
    if (found == Watches.end())
        return DefWindowProcW(tool, message, wParam, lParam);
    const Watch watch = found->second;
    if (message == WM_NCDESTROY)
        Watches.erase(found);
    if (ConcernsTooltip(message) && watch.tooltip) {
        if (message == WM_MOUSEMOVE)
            AskForLeaving(tool);
        if (const auto control = std::dynamic_pointer_cast<TooltipControl>(SystemControls::Find(watch.tooltip)))
            control->ToolMessage(message);
    }
    return CallWindowProcW(watch.previous, tool, message, wParam, lParam);
}

} // namespace

void WatchTool(HWND tool, HWND tooltip)
{
    if (!IsWindow(tool))
        return;
    const auto found = Watches.find(tool);
    if (found != Watches.end()) {
        found->second.tooltip = tooltip;
        return;
    }
    const LONG_PTR previous = GetWindowLongPtrW(tool, GWLP_WNDPROC);
    Watches[tool] = {reinterpret_cast<WNDPROC>(previous), tooltip};
    SetWindowLongPtrW(tool, GWLP_WNDPROC, reinterpret_cast<LONG_PTR>(&WatchingProcedure));
}

void UnwatchTool(HWND tool, HWND tooltip)
{
    const auto found = Watches.find(tool);
    if (found == Watches.end() || found->second.tooltip != tooltip)
        return;
    // If the window was subclassed again meanwhile, that procedure still calls this one, so it must stay installed.
    found->second.tooltip = nullptr;
    if (GetWindowLongPtrW(tool, GWLP_WNDPROC) != reinterpret_cast<LONG_PTR>(&WatchingProcedure))
        return;
    SetWindowLongPtrW(tool, GWLP_WNDPROC, reinterpret_cast<LONG_PTR>(found->second.previous));
    Watches.erase(found);
}

} // namespace QtLayer
