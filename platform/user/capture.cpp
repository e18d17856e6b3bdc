// Which window has the mouse, and who is told when the pointer leaves.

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

void GrabMouse(HWND handle, bool grab)
{
    const WindowPtr window = FindWindowObject(handle);
    if (window && window->Root().native)
        window->Root().native->GrabMouse(grab);
}

HWND MoveCapture(InputState& input, HWND window)
{
    const HWND before = std::exchange(input.capture, window);
    if (before == window)
        return before;
    GrabMouse(before, false);
    GrabMouse(window, true);
    if (before)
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
    const WindowPtr window = FindWindowObject(input->capture);
    // The pointer may be somewhere else by now: a move to where it is settles who is under it.
    InputRecord move{.kind = InputRecord::Kind::MouseMove};
    move.window = window ? window->Root().handle : nullptr;
    move.point = input->pointer;
    move.held = input->held;
    move.alt = input->alt;
    MoveCapture(*input, nullptr);
    if (input->hover.window && input->records.empty())
        AppendInput(move);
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
