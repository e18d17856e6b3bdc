#pragma once
// Nested message loops, which keep a thread responsive while it waits.

#include "platform/messages.h"

#include <chrono>
#include <functional>
#include <future>

namespace ZRILibrary {

// Processes the thread's messages, with the filters and idle handlers of its registered loop. Exits before a message if
// `stop_test` returns true, and after a message for which `message_test` returns true. WM_QUIT exits this loop and the
// enclosing ones. Returns the wParam of the last message.
int run_message_loop(const std::function<bool(const MSG&)>& message_test, const std::function<bool()>& stop_test);

// Processes messages until no signal is pending in this thread's queue. Returns immediately if none is.
void pump_pending_signal_batches();

// Processes the messages that other threads have sent to this thread's windows. Posted messages stay in the queue.
void process_sent_messages();

// Waits for work on another thread, and processes sent messages meanwhile so that the two threads cannot deadlock.
template <class Result>
void wait_processing_sent_messages(const std::future<Result>& end)
{
    // Poll instead of waiting for a completion message: a nested loop in a handler could consume that message.
    while (end.wait_for(std::chrono::milliseconds(1)) != std::future_status::ready)
        process_sent_messages();
}

} // namespace ZRILibrary
