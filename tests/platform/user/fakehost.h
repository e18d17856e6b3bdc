#pragma once
// A fake window host: native windows that only record the calls made to them, and a pump that sleeps on a condition
// variable. The test appends the input itself.

#include "platform/user/input.h"

#include <chrono>
#include <condition_variable>
#include <mutex>

struct FakeWindow : User::NativeWindow {
    explicit FakeWindow(HWND window) : handle(window) { GetWindowRect(window, &place); }

    void Place(const RECT& rect) override { place = rect; }
    RECT Place() const override { return place; }
    void Show(bool) override { shown = true; }
    void Hide() override { shown = false; }
    void Minimize() override {}
    void Restore() override {}
    void Raise() override {}
    void Activate() override {}
    void Demand() override {}
    void SetTitle(const std::wstring& text) override { title = text; }
    void SetOpacity(BYTE) override {}
    void PixelsChanged(const RECT&) override {}
    void ShowPixelsNow() override {}

    HWND handle;
    RECT place{};
    bool shown = false;
    std::wstring title;
};

class FakePump : public User::MessagePump {
public:
    void Work() override {}

    void Wait(int milliseconds) override
    {
        std::unique_lock lock(m_lock);
        const auto woken = [this] { return m_woken; };
        if (milliseconds < 0)
            m_wake.wait(lock, woken);
        else
            m_wake.wait_for(lock, std::chrono::milliseconds(milliseconds), woken);
        m_woken = false;
    }

    void Wake() override
    {
        {
            const std::lock_guard lock(m_lock);
            m_woken = true;
        }
        m_wake.notify_all();
    }

private:
    std::mutex m_lock;
    std::condition_variable m_wake;
    bool m_woken = false;
};

class FakeHost : public User::WindowHost {
public:
    // Replaces the program's host until the process exits. The calling thread becomes the UI thread.
    static void Install()
    {
        User::SetWindowHostFactory([]() -> User::WindowHost* {
            static FakeHost host;
            return &host;
        });
    }

    User::MessagePump& Pump() override { return m_pump; }
    std::unique_ptr<User::NativeWindow> CreateNativeWindow(HWND window) override
    {
        return std::make_unique<FakeWindow>(window);
    }
    std::vector<User::Monitor> Monitors() override
    {
        return {{{0, 0, 1000, 800}, {0, 0, 1000, 760}, true}, {{1000, 0, 2000, 800}, {1000, 0, 2000, 800}, false}};
    }
    POINT PointerPosition() override { return {}; }
    void ShowCursor(HCURSOR) override {}
    void PaintDefault(HWND window) override { ValidateRect(window, nullptr); }
    void EraseBackground(HWND, HDC, HBRUSH) override {}
    void PrintChild(HWND child, HDC context, POINT, LPARAM flags) override
    {
        SendMessageW(child, WM_PRINT, reinterpret_cast<WPARAM>(context), flags);
    }

private:
    FakePump m_pump;
};
