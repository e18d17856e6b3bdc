#pragma once
// The application with its threads; the test runs on the UI thread.

#include "common/zri/app/zri_message_loop.h"
#include "common/zri/zri_app.h"
#include "platform/clock.h"
#include "tests/zri/signals/signalfixture.h"

#include <chrono>

class Application : public Signals {
protected:
    Application() { EXPECT_TRUE(ZRILibrary::get_application().app_start(true)); }
    ~Application() override { ZRILibrary::get_application().app_quit(); }

    // Processes the thread's messages until the condition holds. Returns false after ten seconds.
    template <class Test>
    static bool RunUntil(const Test& happened)
    {
        using Clock = std::chrono::steady_clock;
        const Clock::time_point end = Clock::now() + std::chrono::seconds(10);
        while (!happened() && Clock::now() < end) {
            MessageWindow::RunPending();
            Sleep(1);
        }
        return happened();
    }
};
