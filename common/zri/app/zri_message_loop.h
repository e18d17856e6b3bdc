#pragma once
// Loops within the thread's main loop: code that waits for something keeps its thread alive meanwhile.

#include "platform/messages.h"

#include <chrono>
#include <functional>
#include <future>

namespace ZRILibrary {

// Runs the thread's messages, with the filters and idle handlers of its registered loop. Ends before a message when
// `stop_test` answers true, and after one that `message_test` accepts. WM_QUIT ends it too, and the loops around it.
// Answers the wParam of the last message.
int run_message_loop(const std::function<bool(const MSG&)>& message_test, const std::function<bool()>& stop_test);

// Runs the signals that wait in this thread's queue, with all other messages meanwhile. Returns at once when none does.
void pump_pending_signal_batches();

// Runs what other threads have sent to this thread's windows, and takes nothing that was posted.
void answer_sent_messages();

// Waits for the end of something on another thread, which may be waiting for this one meanwhile.
template <class Result>
void wait_answering(const std::future<Result>& end)
{
    // No message tells of the end: a loop within a handler could take it away.
    while (end.wait_for(std::chrono::milliseconds(1)) != std::future_status::ready)
        answer_sent_messages();
}

} // namespace ZRILibrary
