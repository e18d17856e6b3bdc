#pragma once
// The application: the threads and message windows that deliver signals and asynchronous calls.
//
//     ZRILibrary::get_application().app_start(true); // the calling thread is the UI thread from here on
//     ... its message loop, with the application as a filter ...
//     ZRILibrary::get_application().app_quit();

#include "common/zri/app/zri_wnd_message.h"
#include "platform/messageloop.h"

#include <future>
#include <memory>

namespace ZRILibrary {

// The window layer always works in logical pixels at 96 dpi, whatever the screen's resolution.
struct DpiInfo {
    int scale = 100; // percent
    int initial_scale = 100;
    int mode = 2;
    int dpi_x = 96;
    int dpi_y = 96;
};

class ZriApplication final : public CMessageFilter {
public:
    // Call these two alternately, on the UI thread. Never call them from a slot: app_quit waits for threads that may be
    // waiting for that slot, which would deadlock.

    // Raises "app_start". Without a UI part, as on a console, signals run on the thread that raises them. Returns false
    // if some part could not be created; the reason is logged and the other parts work.
    bool app_start(bool createUiPart);
    // Raises "app_quit", then waits for background work. Delayed signals that are still pending never run, and signals
    // that other threads raise afterwards are dropped.
    void app_quit();

    // Lets the windows detect that the pointer has left them. Never consumes a message.
    BOOL PreTranslateMessage(MSG* message) override;

    const DpiInfo& dpi_info() const { return m_dpiInfo; }

private:
    bool CreateUiWindow();
    bool StartBackgroundThread();
    void StopBackgroundThread();

    const DpiInfo m_dpiInfo;
    std::unique_ptr<CWndMessage> m_uiWindow;
    HWND m_backgroundWindow = nullptr;
    std::future<int> m_backgroundThread;
};

ZriApplication& get_application();

} // namespace ZRILibrary

// The program's one application object, also for the libraries it loads.
extern "C" __attribute__((visibility("default"))) ZRILibrary::ZriApplication* GetZRIApplication();
