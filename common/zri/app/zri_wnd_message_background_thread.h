#pragma once
// The background message thread. It owns a message window; every signal that is to run there runs on a worker thread of
// its own, so one that takes long holds up nobody.

#include "common/zri/app/zri_thread_controller.h"
#include "common/zri/app/zri_wnd_message_base.h"

namespace ZRILibrary {

class CWndMessageBackgroundThread final : public CWndMessageBase {
public:
    // The thread's body, until the window is sent ZRM_QUIT. Sets `started` to the window, or to null when there is
    // none. Answers the exit code.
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
