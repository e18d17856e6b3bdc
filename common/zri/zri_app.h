#pragma once
// The application: the threads and message windows through which signals and asynchronous calls travel.
//
//     ZRILibrary::get_application().app_start(true); // the calling thread is the UI thread from here on
//     ... its message loop, with the application as a filter ...
//     ZRILibrary::get_application().app_quit();

#include "common/zri/app/zri_wnd_message.h"
#include "platform/messageloop.h"

#include <future>
#include <memory>

namespace ZRILibrary {

// The window layer shows layouts pixel for pixel, as on a screen of 96 dots an inch, whatever the real one has.
struct DpiInfo {
    int scale = 100; // percent
    int initial_scale = 100;
    int mode = 2;
    int dpi_x = 96;
    int dpi_y = 96;
};

class ZriApplication final : public CMessageFilter {
public:
    // Both are for the UI thread, in turns. No slot calls them: app_quit waits for threads that may wait for that slot.

    // Without a UI part, as on a console, signals run on the thread that raises them. Raises "app_start". False: some
    // part could not be made, and the log tells why; the rest works.
    bool app_start(bool createUiPart);
    // Raises "app_quit", then waits for what runs in the background. Signals that still wait for their time-out never
    // run, and those that other threads raise from here on go nowhere.
    void app_quit();

    // Lets the windows know when the pointer leaves them; takes no message.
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
