#pragma once
// Signals that a message window holds back for their time-out, or hands on to the window they are meant for.

#include "common/zri/zri_signals_batch.h"

namespace ZRILibrary {

// Delivers the batch when the time has passed, through the calling thread, which must run messages. A batch that still
// waits when the application quits never runs.
void delay_signal(zri::signals::SignalBatchPtr batch, UINT milliseconds);
void clear_delayed_signals();

} // namespace ZRILibrary

// Hands the batch to its target window, else to `fallback`, and answers nothing. Without either it comes back. A batch
// that does not reach its window is released.
zri::signals::SignalBatchPtr ForwardSignal(zri::signals::SignalBatchPtr batch, HWND fallback);
