// The cost of an idle window: the time until the program's first window is painted (100 ms at most), and the processor
// time while it waits with a blinking caret (0.2 % at most). Fails if either is exceeded.

#include "tests/windowdemo/demowindow.h"
#include "tests/windowdemo/look.h"

#include <sys/resource.h>

#include <chrono>
#include <cstdio>

namespace {

using Seconds = std::chrono::duration<double>;
using Clock = std::chrono::steady_clock;

constexpr auto IdleTime = std::chrono::seconds(10);

double ProcessorSeconds()
{
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    return double(usage.ru_utime.tv_sec + usage.ru_stime.tv_sec) +
           double(usage.ru_utime.tv_usec + usage.ru_stime.tv_usec) / 1e6;
}

void RunUntilIdle(CMessageLoop& loop)
{
    MSG message;
    while (PeekMessageW(&message, nullptr, 0, 0, PM_NOREMOVE) && loop.RunOnce(message)) {
    }
}

void RunFor(CMessageLoop& loop, std::chrono::milliseconds time)
{
    SetTimer(nullptr, 0, UINT(time.count()), [](HWND, UINT, UINT_PTR id, DWORD) {
        KillTimer(nullptr, id);
        PostQuitMessage(0);
    });
    loop.Run();
}

} // namespace

int main()
{
    SetListener([](const std::wstring&) {});
    CMessageLoop loop;
    DemoWindow window(loop);

    const Clock::time_point start = Clock::now();
    if (!window.Open()) {
        std::fprintf(stderr, "There is no window: error %u\n", GetLastError());
        return 1;
    }
    RunUntilIdle(loop);
    const double opening = Seconds(Clock::now() - start).count() * 1000;
    std::printf("first window painted after %.1f ms\n", opening);

    RunFor(loop, std::chrono::seconds(1)); // let the start-up work finish
    const double before = ProcessorSeconds();
    RunFor(loop, IdleTime);
    const double idle = (ProcessorSeconds() - before) / Seconds(IdleTime).count() * 100;
    std::printf("processor time while idle: %.3f %%\n", idle);
    return opening <= 100 && idle <= 0.2 ? 0 : 1;
}
