#include "platform/process.h"

#include <cxxabi.h>
#include <unistd.h>
#include <unwind.h>

#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <exception>
#include <fstream>
#include <string>
#include <typeinfo>

// Both ids are cached, because every log line needs them. That is safe: none of this code runs in a forked child.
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

// Unwinds directly, because sanitizers add a frame of their own around backtrace().
__attribute__((noinline)) unsigned CaptureStackBackTrace(unsigned skip, unsigned count, void** frames)
{
    StackCapture capture{skip + 1, count, frames}; // skip this function's own frame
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
