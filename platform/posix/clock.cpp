#include "platform/clock.h"

#include <time.h>

#include <algorithm>
#include <chrono>
#include <thread>

DWORD GetTickCount()
{
    return std::max(DWORD(GetTickCount64()), DWORD(1)); // callers use 0 for "never"
}

uint64_t GetTickCount64()
{
    timespec now;
    clock_gettime(CLOCK_MONOTONIC_COARSE, &now); // called for every log line; a few milliseconds' precision suffices
    return uint64_t(now.tv_sec) * 1000 + uint64_t(now.tv_nsec) / 1'000'000;
}

void Sleep(DWORD milliseconds)
{
    if (milliseconds == 0)
        std::this_thread::yield();
    else
        std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

// Units of 100 ns, so that callers can multiply differences by 100,000 without overflowing 64 bits.
int64_t QueryPerformanceCounter()
{
    timespec now;
    clock_gettime(CLOCK_MONOTONIC, &now);
    return int64_t(now.tv_sec) * 10'000'000 + now.tv_nsec / 100;
}

int64_t QueryPerformanceFrequency()
{
    return 10'000'000;
}
