#include "common/zri/signals/zri_message_windows.h"

#include "platform/process.h"
#include "platform/window.h"

#include <atomic>

namespace ZRILibrary {

namespace {

struct MessageWindow {
    std::atomic<HWND> window{nullptr};
    std::atomic<DWORD> thread{0}; // kept after the window is destroyed

    void Set(HWND newWindow)
    {
        if (newWindow)
            thread = GetWindowThreadProcessId(newWindow, nullptr);
        window = newWindow;
    }
    HWND GetForThread(DWORD id) const { return thread == id ? window.load() : nullptr; }
};

MessageWindow uiWindow;
MessageWindow backgroundWindow;

} // namespace

void set_ui_message_window(HWND window)
{
    uiWindow.Set(window);
}

void set_background_message_window(HWND window)
{
    backgroundWindow.Set(window);
}

HWND get_ui_message_window()
{
    return uiWindow.window;
}

HWND get_background_message_window()
{
    return backgroundWindow.window;
}

HWND get_current_thread_message_window()
{
    const DWORD thread = GetCurrentThreadId();
    const HWND window = uiWindow.GetForThread(thread);
    return window ? window : backgroundWindow.GetForThread(thread);
}

HWND default_message_window()
{
    return uiWindow.thread ? uiWindow.window : backgroundWindow.window;
}

bool is_ui_thread()
{
    const DWORD thread = uiWindow.thread;
    return !thread || thread == GetCurrentThreadId();
}

void forget_ui_thread()
{
    uiWindow.thread = 0;
}

} // namespace ZRILibrary
