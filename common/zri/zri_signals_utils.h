#pragma once
// Passing batches between threads. A batch is the lParam of WM_ZRI_SIGNAL, and the receiver of the message owns it.

#include "common/zri/signals/zri_messages.h"
#include "common/zri/zri_signals_batch.h"

namespace zri::signals {

// Takes ownership of the batch in a received message; null if there is none.
SignalBatchPtr adopt_signal(LPARAM lParam);

// Passes the batch to the window's thread. Posts it if the batch's options say so; otherwise sends it, waits, and
// returns the receiver's result. A batch that cannot be delivered never runs and is released, either now (the result is
// S_FALSE) or when the window is destroyed.
LONG hand_to_window(SignalBatchPtr batch, HWND window);

// Runs the batch on this thread and releases it. Never throws: an exception is logged and becomes the result, S_FALSE
// if it is not an HRX.
LONG CallSignal(SignalBatchPtr batch);

// Handles WM_ZRI_SIGNAL for a window that has its own object. Returns the message's result.
LONG ProcessZriSignalBatchMessage(LPARAM lParam, void* object);

// Returns whether a batch is pending in this thread's queue, without removing it.
bool is_signal_pending();

} // namespace zri::signals
