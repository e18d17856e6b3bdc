#include "common/zri/app/zri_wnd_message_background_thread.h"

#include "common/errorhandling/errorhandling.h"
#include "common/zri/app/zri_app_module.h"
#include "common/zri/signals/zri_messages.h"

namespace ZRILibrary {

int CWndMessageBackgroundThread::gui_worker_thread_proc(std::promise<HWND> started)
try {
    const TraceScope trace(DBG, L"ZRI: ZRILibrary::CWndMessageBackgroundThread::gui_worker_thread_proc");
    CWndMessageBackgroundThread window;
    CMessageLoop loop;
    register_message_loop(&loop);
    started.set_value(window.GetWindowHandle());
    const int exitCode = window.GetWindowHandle() ? loop.Run() : 0;
    window.m_workers.wait_all();
    unregister_message_loop();
    return exitCode;
} catch (...) {
    LogCurrentException(L"ZRILibrary::CWndMessageBackgroundThread::gui_worker_thread_proc");
    return 0;
}

BOOL CWndMessageBackgroundThread::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam,
                                                       LRESULT& result, DWORD map)
{
    MessageMap handlers(*this, message, result);
    handlers.On(WM_ZRI_MESSAGE, [&] { return OnZriMessage(wParam, lParam); });
    return handlers.Handled() || CWndMessageBase::ProcessWindowMessage(window, message, wParam, lParam, result, map);
}

// Does not wait for the signal's result.
LONG CWndMessageBackgroundThread::CallSignal(zri::signals::SignalBatchPtr batch)
{
    return m_workers.start(std::move(batch)) ? S_OK : S_FALSE;
}

LRESULT CWndMessageBackgroundThread::OnZriMessage(WPARAM wParam, LPARAM code)
{
    const TraceScope trace(DBG2, L"ZRILibrary::CWndMessageBackgroundThread::OnZriMessage");
    switch (code) {
    case ZRM_WORKER_FINISHED:
        m_workers.remove_finished();
        break;
    case ZRM_QUIT:
        LOG(DBG, L"ZRM_QUIT message received");
        PostQuitMessage(int(wParam));
        LOG(DBG, L"PostQuitMessage(" << wParam << L")");
        break;
    default:
        SetMsgHandled(FALSE);
    }
    return 0;
}

} // namespace ZRILibrary
