#include "general/componentslib/apperrors.h"

#include "common/errorhandling/errorhandling.h"
#include "general/componentslib/configurationnodes.h"
#include "general/datalayer/errornodes.h"
#include "general/datalayer/nodedump.h"

void AppErrors::ReportRecoverable(std::wstring_view source, const HVNodePtr& error)
{
    const std::wstring key = MakeErrorSourceKey(source);
    HVNodePtr copy;
    if (error) {
        copy = error.Clone();
        copy.SetName(NodeNameKind::OwnName, key);
    }

    {
        const std::lock_guard lock(m_mutex);
        LOG(DBG, L"Previous state:" << m_state);
        LOG(DBG, L"Previous active errors: " << HVNodeDump(m_activeErrors));
        if (!ReplaceError(key, copy) || m_state == AppFatalError)
            return;
        ChangeState(m_activeErrors.GetChildCount() > 0 ? AppRecoverableError : AppWithoutError);
    }
    NotifySubscribers();
}

// Returns false if nothing changed.
bool AppErrors::ReplaceError(const std::wstring& key, const HVNodePtr& error)
{
    const HVNodePtr existing = m_activeErrors ? m_activeErrors.GetChild(key) : HVNodePtr();
    if (!existing && !error)
        return false;
    if (existing && error && NodeChildrenEqual(existing, error, CompareWithoutTopName | CompareOwnNames))
        return false;
    if (existing)
        m_activeErrors.RemoveChild(existing);
    if (error && !m_activeErrors)
        m_activeErrors = make_node(nullptr);
    if (error)
        m_activeErrors.AddChild(error);
    return true;
}

void AppErrors::ReportFatal(const HVNodePtr& error)
{
    const HVNodePtr copy = error ? error.Clone() : HVNodePtr();
    {
        const std::lock_guard lock(m_mutex);
        if (m_state == AppFatalError)
            return;
        m_activeErrors = copy;
        ChangeState(AppFatalError);
    }
    NotifySubscribers();
}

void AppErrors::ChangeState(AppErrorState state)
{
    if (state == m_state)
        return;
    LOG(DBG, L"New state:" << state);
    LOG(DBG, L"New activeErrors: " << HVNodeDump(m_activeErrors));
    m_untold.push_back({m_state, state, m_activeErrors});
    m_state = state;
}

void AppErrors::NotifySubscribers()
{
    std::unique_lock lock(m_mutex);
    if (m_notifying)
        return;
    m_notifying = true;
    while (!m_untold.empty()) {
        const StateChange change = std::move(m_untold.front());
        m_untold.pop_front();
        lock.unlock();
        m_subscribers.Fire([&](IAppErrorStateSubscriber& subscriber) {
            return subscriber.OnErrorStateChanged(change.previous, change.state, change.activeErrors.Get());
        });
        lock.lock();
    }
    m_notifying = false;
}

void AppErrors::Reset()
{
    const std::lock_guard lock(m_mutex);
    m_state = AppWithoutError;
    m_activeErrors.Release();
}
