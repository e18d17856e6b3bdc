#include "platform/sync.h"

#include <cxxabi.h>
#include <time.h>
#include <unistd.h>
#include <unwind.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <exception>
#include <fstream>
#include <string>
#include <thread>
#include <typeinfo>

// Every log line asks for both ids. The system is asked once: nothing of this program runs in a forked child.
DWORD GetCurrentProcessId()
{
    static const DWORD id = DWORD(getpid());
    return id;
}

uint64_t GetProcessMemory()
{
    uint64_t total = 0;
    uint64_t resident = 0;
    std::ifstream("/proc/self/statm") >> total >> resident;
    return resident * uint64_t(sysconf(_SC_PAGESIZE));
}

DWORD GetCurrentThreadId()
{
    thread_local const DWORD id = DWORD(gettid());
    return id;
}

DWORD GetTickCount()
{
    return std::max(DWORD(GetTickCount64()), DWORD(1)); // callers keep 0 for "never"
}

uint64_t GetTickCount64()
{
    timespec now;
    clock_gettime(CLOCK_MONOTONIC_COARSE, &now); // asked before every log line: a few milliseconds are exact enough
    return uint64_t(now.tv_sec) * 1000 + uint64_t(now.tv_nsec) / 1'000'000;
}

void Sleep(DWORD milliseconds)
{
    if (milliseconds == 0)
        std::this_thread::yield();
    else
        std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

// Steps of 100 ns: callers multiply differences by 100,000 and stay within 64 bits.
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

namespace {

struct StackCapture {
    unsigned skip;
    unsigned wanted;
    void** frames;
    unsigned captured = 0;
};

_Unwind_Reason_Code CaptureFrame(_Unwind_Context* context, void* argument)
{
    StackCapture& capture = *static_cast<StackCapture*>(argument);
    if (capture.captured == capture.wanted)
        return _URC_END_OF_STACK;
    if (capture.skip > 0)
        --capture.skip;
    else
        capture.frames[capture.captured++] = reinterpret_cast<void*>(_Unwind_GetIP(context));
    return _URC_NO_REASON;
}

} // namespace

// Unwinds itself: sanitizers put a frame of theirs around backtrace().
__attribute__((noinline)) unsigned CaptureStackBackTrace(unsigned skip, unsigned count, void** frames)
{
    StackCapture capture{skip + 1, count, frames}; // the first is this function's own
    _Unwind_Backtrace(CaptureFrame, &capture);
    return capture.captured;
}

void ReportUnhandledException()
{
    std::string text = "unknown exception";
    try {
        if (const std::type_info* type = abi::__cxa_current_exception_type()) {
            int status = 0;
            char* const name = abi::__cxa_demangle(type->name(), nullptr, nullptr, &status);
            text = name ? name : type->name();
            free(name);
        }
        if (std::current_exception())
            throw;
    } catch (const std::exception& error) {
        text += std::string(": ") + error.what();
    } catch (...) {
    }
    fprintf(stderr, "Unhandled exception: %s\n", text.c_str());
}

namespace {

std::atomic<DebugOutputHook> debugOutputHook = nullptr;

} // namespace

void OutputDebugStringW(const wchar_t* text)
{
    if (const DebugOutputHook hook = debugOutputHook)
        hook(text);
}

DebugOutputHook SetDebugOutputHook(DebugOutputHook hook)
{
    return debugOutputHook.exchange(hook);
}
