#include "common/zri/windows/window_timers.h"

#include "platform/window.h"

namespace ZRILibrary {

WindowTimers::~WindowTimers()
{
    if (!IsWindow(m_window))
        return;
    for (UINT_PTR id = FirstId; id < m_nextId; ++id)
        KillTimer(m_window, id);
}

UINT_PTR WindowTimers::start_timer(UINT milliseconds)
{
    return IsWindow(m_window) && SetTimer(m_window, m_nextId, milliseconds, nullptr) ? m_nextId++ : 0;
}

UINT_PTR WindowTimers::restart_timer(UINT_PTR id, UINT milliseconds)
{
    if (!id)
        return start_timer(milliseconds);
    if (!IsWindow(m_window) || id < FirstId || id >= m_nextId)
        return 0;
    KillTimer(m_window, id);
    return SetTimer(m_window, id, milliseconds, nullptr);
}

bool WindowTimers::kill_timer(UINT_PTR id)
{
    return IsWindow(m_window) && KillTimer(m_window, id);
}

} // namespace ZRILibrary
