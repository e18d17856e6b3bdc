// Mouse capture, and tracking of when the pointer leaves a window.

#include "platform/user/input.h"
#include "platform/user/windowtable.h"

#include <utility>

using namespace User;

HWND GetCapture()
{
    const InputState* const input = CurrentInput();
    return input ? input->capture : nullptr;
}

namespace {

HWND MoveCapture(InputState& input, HWND window)
{
    const HWND before = std::exchange(input.capture, window);
    if (before && before != window)
        SendMessageW(before, WM_CAPTURECHANGED, 0, reinterpret_cast<LPARAM>(window));
    return before;
}

} // namespace

HWND SetCapture(HWND handle)
{
    InputState* const input = CurrentInput();
    const WindowPtr window = FindOwnWindow(handle);
    return input && window && !window->destroying && !window->messageOnly ? MoveCapture(*input, handle) : nullptr;
}

BOOL ReleaseCapture()
{
    InputState* const input = CurrentInput();
    if (!input || !input->capture)
        return TRUE;
    MoveCapture(*input, nullptr);
    if (input->hover.window) // the pointer may have left it meanwhile
        input->windowsChanged = true;
    return TRUE;
}

BOOL TrackMouseEvent(TRACKMOUSEEVENT* track)
{
    InputState* const input = CurrentInput();
    if (!input)
        return FailWith(ERROR_INVALID_PARAMETER);
    InputState::Hover& hover = input->hover;
    if (track->dwFlags & TME_QUERY) {
        track->hwndTrack = hover.window;
        track->dwFlags = hover.window ? TME_LEAVE | (hover.nonClient ? TME_NONCLIENT : 0) : 0;
        return TRUE;
    }
    if (!FindOwnWindow(track->hwndTrack))
        return FALSE;
    if (!(track->dwFlags & TME_CANCEL))
        hover = {track->hwndTrack, (track->dwFlags & TME_NONCLIENT) != 0};
    else if (hover.window == track->hwndTrack)
        hover = {};
    return TRUE;
}
