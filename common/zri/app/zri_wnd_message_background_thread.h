#pragma once
// The background message thread. It owns a message window and runs each signal sent there on a separate worker thread,
// so that a slow signal does not block the others.

#include "common/zri/app/zri_thread_controller.h"
#include "common/zri/app/zri_wnd_message_base.h"

namespace ZRILibrary {

class CWndMessageBackgroundThread final : public CWndMessageBase {
public:
    // The thread function; runs until the window receives ZRM_QUIT. Sets `started` to the window, or to null if it
    // could not be created. Returns the exit code.
    static int gui_worker_thread_proc(std::promise<HWND> started);

    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map) override;

protected:
    LONG CallSignal(zri::signals::SignalBatchPtr batch) override;

private:
    LRESULT OnZriMessage(WPARAM wParam, LPARAM code);

    const HWND m_created = Create({L"ORVANTIS_HWND_MESSAGE_BACKGROUND_THREAD", {}}, HWND_MESSAGE);
    ThreadController m_workers{m_created};
};

} // namespace ZRILibrary
