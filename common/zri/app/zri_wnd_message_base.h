#pragma once
// The base of the message windows of the UI thread and the background thread. An arriving signal is delayed by its
// time-out, forwarded to its target window, or run.

#include "common/zri/zri_signals_batch.h"
#include "platform/windowimpl.h"

namespace ZRILibrary {

class CWndMessageBase : public CWindowImpl, public MessageHandling {
public:
    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map) override;

protected:
    // Runs a signal that is addressed to this window. The result is returned to the sending thread.
    virtual LONG CallSignal(zri::signals::SignalBatchPtr batch) = 0;

private:
    LONG OnZriSignal(zri::signals::SignalBatchPtr batch);
};

} // namespace ZRILibrary
