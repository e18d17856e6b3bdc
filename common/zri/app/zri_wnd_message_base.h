#pragma once
// What the message windows of the UI thread and of the background thread have in common: signals that arrive there are
// held back for their time-out, handed on to the window they are meant for, or run.

#include "common/zri/zri_signals_batch.h"
#include "platform/windowimpl.h"

namespace ZRILibrary {

class CWndMessageBase : public CWindowImpl, public MessageHandling {
public:
    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map) override;

protected:
    // Runs a signal that is to be run here; its answer goes to the thread that sent it.
    virtual LONG CallSignal(zri::signals::SignalBatchPtr batch) = 0;

private:
    LONG OnZriSignal(zri::signals::SignalBatchPtr batch);
};

} // namespace ZRILibrary
