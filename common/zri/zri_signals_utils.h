#pragma once
// Batches on their way between threads. A batch travels as the lParam of WM_ZRI_SIGNAL and belongs to whoever received
// the message.

#include "common/zri/signals/zri_messages.h"
#include "common/zri/zri_signals_batch.h"

namespace zri::signals {

// The batch of a received message; empty when it carries none.
SignalBatchPtr adopt_signal(LPARAM lParam);

// Hands the batch to the thread of a window: posted when the batch says so, else sent, which waits and answers what the
// receiver answers. A batch that cannot be delivered is released, now or when the window goes, and never runs: S_FALSE.
LONG hand_to_window(SignalBatchPtr batch, HWND window);

// Runs the batch on this thread and releases it. Nothing escapes: a failure is logged and is the result, S_FALSE for an
// exception that is no HRX.
LONG CallSignal(SignalBatchPtr batch);

// WM_ZRI_SIGNAL of a window that has an object of its own; answers the message's result.
LONG ProcessZriSignalBatchMessage(LPARAM lParam, void* object);

// Whether a batch waits in this thread's queue; it stays there.
bool is_signal_pending();

} // namespace zri::signals
