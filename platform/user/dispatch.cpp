#include "platform/user/dispatch.h"

#include "platform/clock.h"
#include "platform/neverdestroyed.h"
#include "platform/process.h"
#include "platform/user/painting.h"
#include "platform/user/windowtable.h"

#include <atomic>
#include <map>

namespace User {

namespace {

std::atomic<ProcedureExceptionHook> exceptionHook = nullptr;

struct UndeliveredHooks {
    std::mutex lock;
    std::map<UINT, UndeliveredMessageHook> hooks;
};

UndeliveredHooks& Undelivered()
{
    static NeverDestroyed<UndeliveredHooks> hooks;
    return *hooks;
}

UndeliveredMessageHook FindUndeliveredHook(UINT message)
{
    UndeliveredHooks& all = Undelivered();
    const std::lock_guard lock(all.lock);
    const auto found = all.hooks.find(message);
    return found == all.hooks.end() ? nullptr : found->second;
}

void RunTimerProcedure(const MSG& message)
{
    try {
        reinterpret_cast<TIMERPROC>(message.lParam)(message.hwnd, WM_TIMER, message.wParam, GetTickCount());
    } catch (...) {
        ReportProcedureException(L"timer procedure", WM_TIMER);
    }
}

} // namespace

void ReportProcedureException(const wchar_t* where, UINT message)
{
    if (const ProcedureExceptionHook hook = exceptionHook)
        hook(where, message);
    else
        ReportUnhandledException();
}

void ReleaseUndelivered(const MSG& message)
{
    const UndeliveredMessageHook hook = FindUndeliveredHook(message.message);
    if (!hook)
        return;
    try {
        hook(message);
    } catch (...) {
        ReportProcedureException(L"undelivered message", message.message);
    }
}

LRESULT CallWindow(const WindowPtr& window, UINT message, WPARAM wParam, LPARAM lParam)
{
    if (window->ended)
        return 0;
    const WindowPtr held = window;
    try {
        return held->procedure.load()(held->handle, message, wParam, lParam);
    } catch (...) {
        ReportProcedureException(L"window procedure", message);
        // An exception in WM_CREATE fails the creation.
        return message == WM_CREATE ? -1 : 0;
    }
}

bool CallWindow(HWND handle, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result)
{
    const WindowPtr window = FindWindowObject(handle);
    if (!window)
        return false;
    result = CallWindow(window, message, wParam, lParam);
    return true;
}

} // namespace User

using namespace User;

void SetProcedureExceptionHook(ProcedureExceptionHook hook)
{
    exceptionHook = hook;
}

void SetUndeliveredMessageHook(UINT message, UndeliveredMessageHook hook)
{
    UndeliveredHooks& all = Undelivered();
    const std::lock_guard lock(all.lock);
    all.hooks[message] = hook;
}

BOOL PostMessageW(HWND handle, UINT message, WPARAM wParam, LPARAM lParam)
{
    const MSG posted = {handle, message, wParam, lParam, 0, {}};
    if (!handle)
        return MessageQueue::Current().Post(posted) || FailWith(ERROR_INVALID_STATE);
    const WindowPtr window = FindWindowObject(handle);
    return (window && window->queue->Post(posted)) || FailWith(ERROR_INVALID_WINDOW_HANDLE);
}

BOOL PostThreadMessageW(DWORD thread, UINT message, WPARAM wParam, LPARAM lParam)
{
    const std::shared_ptr<MessageQueue> queue = MessageQueue::Of(thread);
    return (queue && queue->Post({nullptr, message, wParam, lParam, 0, {}})) || FailWith(ERROR_NOT_FOUND);
}

BOOL TrySendMessage(HWND handle, UINT message, WPARAM wParam, LPARAM lParam, LRESULT* result)
{
    *result = 0;
    const WindowPtr window = FindWindowObject(handle);
    if (!window)
        return FailWith(ERROR_INVALID_WINDOW_HANDLE);
    MessageQueue& own = MessageQueue::Current();
    if (window->queue.get() == &own) {
        *result = CallWindow(window, message, wParam, lParam);
        return TRUE;
    }
    const auto sent =
        std::make_shared<SentMessage>(SentMessage{handle, message, wParam, lParam, own.shared_from_this()});
    if (!window->queue->Send(sent))
        return FailWith(ERROR_INVALID_WINDOW_HANDLE);
    // If the window was destroyed just before this message was queued, cancel the message or the wait would never end.
    if (!IsWindow(handle))
        window->queue->ForgetWindow(handle);
    if (!own.WaitForReply(*sent))
        return FailWith(ERROR_INVALID_WINDOW_HANDLE);
    *result = sent->result;
    return TRUE;
}

LRESULT SendMessageW(HWND window, UINT message, WPARAM wParam, LPARAM lParam)
{
    LRESULT result;
    TrySendMessage(window, message, wParam, lParam, &result);
    return result;
}

LRESULT DispatchMessageW(const MSG* message)
{
    if (message->message == WM_TIMER && message->lParam) {
        if (!message->hwnd || IsWindow(message->hwnd))
            RunTimerProcedure(*message);
        return 0;
    }
    LRESULT result = 0;
    // If there is no window, or it was destroyed after the message was retrieved, release the message's payload.
    if (!CallWindow(message->hwnd, message->message, message->wParam, message->lParam, result))
        ReleaseUndelivered(*message);
    if (message->message == WM_PAINT)
        DelayRepaint(message->hwnd);
    return result;
}

void PostQuitMessage(int exitCode)
{
    MessageQueue::Current().PostQuit(exitCode);
}

UINT_PTR SetTimer(HWND handle, UINT_PTR id, UINT milliseconds, TIMERPROC procedure)
{
    // Far above the ids that windows choose, and still a positive 32-bit number.
    static std::atomic<uint32_t> nextId = 0x01000000;
    if (!handle || !id)
        id = nextId++;
    if (!handle)
        return MessageQueue::Current().SetTimer(nullptr, id, milliseconds, procedure) ? id : 0;
    const WindowPtr window = FindWindowObject(handle);
    if (window && window->queue->SetTimer(handle, id, milliseconds, procedure))
        return id;
    FailWith(ERROR_INVALID_WINDOW_HANDLE);
    return 0;
}

BOOL KillTimer(HWND handle, UINT_PTR id)
{
    if (!handle)
        return MessageQueue::Current().KillTimer(nullptr, id) || FailWith(ERROR_NOT_FOUND);
    const WindowPtr window = FindWindowObject(handle);
    return (window && window->queue->KillTimer(handle, id)) || FailWith(ERROR_NOT_FOUND);
}
