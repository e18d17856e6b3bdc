// Message retrieval. Only this file defines the order of priority.

#include "platform/clock.h"
#include "platform/user/input.h"
#include "platform/user/painting.h"
#include "platform/user/windowtable.h"

namespace User {

namespace {

using Clock = std::chrono::steady_clock;

// The longest time without processing system events, so that a flood of posted messages cannot freeze the screen.
constexpr std::chrono::milliseconds longestPumpPause{8};

MessagePump* OwnPump()
{
    WindowHost* const host = CurrentHost();
    return host ? &host->Pump() : nullptr;
}

void WorkPump(MessagePump* pump, std::chrono::milliseconds pause = {})
{
    static Clock::time_point last; // only one thread has a pump
    if (!pump || Clock::now() - last < pause)
        return;
    pump->Work();
    last = Clock::now();
}

bool TakeMessage(const MessageFilter& filter, bool remove, bool always, MSG& message)
{
    MessageQueue& queue = MessageQueue::Current();
    MessagePump* const pump = OwnPump();
    queue.RunSentMessages();
    if (queue.TakePosted(filter, remove, message)) {
        WorkPump(pump, longestPumpPause);
        return true;
    }
    if ((always || filter.TakesNumber(WM_QUIT)) && queue.TakeQuit(remove, message))
        return true;
    WorkPump(pump);
    return TakeInput(filter, remove, message) || TakePaint(filter, message) ||
           queue.TakeTimer(filter, remove, message) || TakeRestingPointer(filter, remove, message);
}

// Input messages already have their own time and position.
void Stamp(MSG& message)
{
    const InputState* const input = CurrentInput();
    if (!message.time) {
        message.time = GetTickCount();
        message.pt = input ? input->pointer : POINT{};
    }
}

} // namespace

} // namespace User

using namespace User;

BOOL PeekMessageW(MSG* message, HWND window, UINT first, UINT last, UINT remove)
{
    if (!TakeMessage({window, first, last}, remove & PM_REMOVE, false, *message))
        return FALSE;
    Stamp(*message);
    return TRUE;
}

BOOL GetMessageW(MSG* message, HWND window, UINT first, UINT last)
{
    if (window && !IsWindow(window)) {
        FailWith(ERROR_INVALID_WINDOW_HANDLE);
        return -1;
    }
    const MessageFilter filter = {window, first, last};
    MessageQueue& queue = MessageQueue::Current();
    for (uint64_t seen = queue.Arrivals(); !TakeMessage(filter, true, true, *message); seen = queue.Arrivals())
        queue.Rest(seen, filter, OwnPump(), NextPaint(filter));
    Stamp(*message);
    return message->message != WM_QUIT;
}
