#include "platform/messageloop.h"

#include "platform/process.h"
#include "platform/user/dispatch.h"

namespace {

// Mouse moves, painting and caret blinking do not trigger idle work.
bool MakesIdleWork(UINT message)
{
    constexpr UINT blinkingCaret = 0x0118;
    return message != WM_MOUSEMOVE && message != WM_NCMOUSEMOVE && message != WM_PAINT && message != blinkingCaret;
}

template <typename Call>
bool CallCatching(const wchar_t* who, UINT message, const Call& call)
{
    try {
        return call() != FALSE;
    } catch (...) {
        User::ReportProcedureException(who, message);
        return false;
    }
}

} // namespace

int CMessageLoop::Run()
{
    MSG message;
    while (RunOnce(message)) {
    }
    return int(message.wParam);
}

BOOL CMessageLoop::RunOnce(MSG& message)
{
    while (m_idleDue && !PeekMessageW(&message, nullptr, 0, 0, PM_NOREMOVE))
        m_idleDue = WorkIdly();
    if (!GetMessageW(&message, nullptr, 0, 0))
        return FALSE;
    m_idleDue = m_idleDue || MakesIdleWork(message.message);
    if (!PreTranslateMessage(&message)) {
        TranslateMessage(&message);
        DispatchMessageW(&message);
    }
    return TRUE;
}

BOOL CMessageLoop::PreTranslateMessage(MSG* message)
{
    return m_filters.AskEach([message](CMessageFilter& filter) {
        return CallCatching(L"message filter", message->message, [&] { return filter.PreTranslateMessage(message); });
    });
}

// Returns true if there is more idle work.
bool CMessageLoop::WorkIdly()
{
    bool more = false;
    m_idleHandlers.AskEach([&more](CIdleHandler& handler) {
        more |= CallCatching(L"idle handler", WM_NULL, [&] { return handler.OnIdle(); });
        return false;
    });
    return more;
}

HRESULT CAppModule::Init(Module* resources)
{
    const std::lock_guard lock(m_lock);
    m_ready = true;
    m_resources = resources;
    return S_OK;
}

void CAppModule::Term()
{
    const std::lock_guard lock(m_lock);
    m_ready = false;
    m_resources = nullptr;
    m_loops.clear();
}

BOOL CAppModule::IsReady() const
{
    const std::lock_guard lock(m_lock);
    return m_ready;
}

BOOL CAppModule::AddMessageLoop(CMessageLoop* loop)
{
    const std::lock_guard lock(m_lock);
    return m_ready && m_loops.emplace(GetCurrentThreadId(), loop).second;
}

BOOL CAppModule::RemoveMessageLoop()
{
    const std::lock_guard lock(m_lock);
    return m_loops.erase(GetCurrentThreadId()) != 0;
}

CMessageLoop* CAppModule::GetMessageLoop(DWORD thread) const
{
    const std::lock_guard lock(m_lock);
    const auto found = m_loops.find(thread);
    return found == m_loops.end() ? nullptr : found->second;
}

Module* CAppModule::GetResourceInstance() const
{
    const std::lock_guard lock(m_lock);
    return m_resources;
}
