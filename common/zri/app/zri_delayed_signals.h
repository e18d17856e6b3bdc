#pragma once
// Signals that a message window delays by their time-out, or forwards to their target window.

#include "common/zri/zri_signals_batch.h"

namespace ZRILibrary {

// Delivers the batch after the delay, through the calling thread, which must run a message loop. A batch that is still
// pending when the application quits never runs.
void delay_signal(zri::signals::SignalBatchPtr batch, UINT milliseconds);
void clear_delayed_signals();

} // namespace ZRILibrary

// Forwards the batch to its target window, or else to `fallback`, and returns null. Returns the batch if there is
// neither. A batch that cannot be delivered is released.
zri::signals::SignalBatchPtr ForwardSignal(zri::signals::SignalBatchPtr batch, HWND fallback);
