// The host, and the one thread that owns the display.

#include "platform/neverdestroyed.h"
#include "platform/process.h"
#include "platform/user/input.h"

#include <atomic>
#include <mutex>

namespace User {

namespace {

std::atomic<WindowHostFactory> factory = nullptr;
std::atomic<DWORD> hostThread = 0;
WindowHost* host = nullptr; // written once, before hostThread

} // namespace

void SetWindowHostFactory(WindowHostFactory newFactory)
{
    factory = newFactory;
    hostThread = 0; // a test may replace an earlier host
    host = nullptr;
}

WindowHost* CurrentHost()
{
    return hostThread == GetCurrentThreadId() ? host : nullptr;
}

WindowHost* StartHost()
{
    static std::mutex starting;
    const std::lock_guard lock(starting);
    if (!hostThread && factory) {
        host = factory.load()();
        if (host) {
            hostThread = GetCurrentThreadId();
            *CurrentInput() = {};
            CurrentInput()->pointer = host->PointerPosition();
        }
    }
    return CurrentHost();
}

InputState* CurrentInput()
{
    static NeverDestroyed<InputState> state;
    return CurrentHost() ? state.Get() : nullptr;
}

} // namespace User
