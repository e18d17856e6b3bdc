#include "common/zri/zri_app.h"

#include "common/errorhandling/errorhandling.h"
#include "common/zri/app/zri_delayed_signals.h"
#include "common/zri/app/zri_message_loop.h"
#include "common/zri/app/zri_wnd_message_background_thread.h"
#include "common/zri/signals/zri_message_windows.h"
#include "common/zri/signals/zri_messages.h"
#include "platform/neverdestroyed.h"
#include "platform/text.h"

#include <clocale>

ZRILibrary::ZriApplication* GetZRIApplication()
{
    // Never destroyed: a program that exits without app_quit must not wait for its threads.
    static NeverDestroyed<ZRILibrary::ZriApplication> application;
    return application.Get();
}

namespace ZRILibrary {

namespace {

void LogProcedureException(const wchar_t* where, UINT message)
{
    LogCurrentException(FormatText(L"ZRI: %s (message %u)", where, message));
}

} // namespace

ZriApplication& get_application()
{
    return *GetZRIApplication();
}

bool ZriApplication::app_start(bool createUiPart)
{
    setlocale(LC_ALL, "");
    SetProcedureExceptionHook(LogProcedureException);
    if (!createUiPart)
        forget_ui_thread();
    const bool hasUiPart = !createUiPart || CreateUiWindow();
    const bool hasBackground = StartBackgroundThread();
    zri::signals::emit_signal(this, L"app_start");
    return hasUiPart && hasBackground;
}

void ZriApplication::app_quit()
{
    clear_delayed_signals();
    zri::signals::emit_signal(this, L"app_quit");
    set_ui_message_window(nullptr);
    set_background_message_window(nullptr);
    m_uiWindow.reset();
    StopBackgroundThread();
    clear_delayed_signals(); // those that arrived meanwhile
}

BOOL ZriApplication::PreTranslateMessage(MSG* message)
{
    if (message->message == WM_MOUSEMOVE && m_uiWindow)
        m_uiWindow->StartHoverTimer();
    return FALSE;
}

bool ZriApplication::CreateUiWindow()
{
    m_uiWindow = std::make_unique<CWndMessage>();
    const HWND window = m_uiWindow->Create();
    if (!window) {
        LogFailed(L"ZRILibrary::ZriApplication::app_start", HRES(FALSE));
        return false;
    }
    m_uiWindow->StartHoverTimer();
    set_ui_message_window(window);
    return true;
}

// Waits until the background window exists or has failed, so that an immediate app_quit can stop the thread.
bool ZriApplication::StartBackgroundThread()
{
    std::promise<HWND> started;
    std::future<HWND> window = started.get_future();
    try {
        m_backgroundThread =
            std::async(std::launch::async, CWndMessageBackgroundThread::gui_worker_thread_proc, std::move(started));
        m_backgroundWindow = window.get();
    } catch (...) {
        LogCurrentException(L"ZRILibrary::ZriApplication::app_start");
        m_backgroundWindow = nullptr;
    }
    set_background_message_window(m_backgroundWindow);
    return m_backgroundWindow != nullptr;
}

void ZriApplication::StopBackgroundThread()
{
    if (!m_backgroundThread.valid())
        return;
    if (m_backgroundWindow) {
        LOG(DBG, L"ZRM_QUIT message sending...");
        SendMessageW(m_backgroundWindow, WM_ZRI_MESSAGE, 0, ZRM_QUIT);
        LOG(DBG, L"ZRM_QUIT message sent");
    }
    wait_processing_sent_messages(m_backgroundThread);
    m_backgroundThread.get();
}

} // namespace ZRILibrary
