#pragma once
// Loops within the thread's main loop: code that waits for something keeps its thread alive meanwhile.

#include "platform/messages.h"

#include <functional>

namespace ZRILibrary {

// Runs the thread's messages, with the filters and idle handlers of its registered loop. Ends before a message when
// `stop_test` answers true, and after one that `message_test` accepts. WM_QUIT ends it too, and the loops around it.
// Answers the wParam of the last message.
int run_message_loop(const std::function<bool(const MSG&)>& message_test, const std::function<bool()>& stop_test);

// Runs the signals that wait in this thread's queue, with all other messages meanwhile. Returns at once when none does.
void pump_pending_signal_batches();

// Waits for other threads, which may be waiting for this one: what they send to its windows is answered. Of the posted
// messages only WM_ZRI_MESSAGE is taken, up to the one that `last` accepts.
void answer_messages_until(const std::function<bool(const MSG&)>& last);

} // namespace ZRILibrary
