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

    const std::lock_guard lock(m_mutex);
    LOG(DBG, L"Previous state:" << m_state);
    LOG(DBG, L"Previous active errors: " << HVNodeDump(m_activeErrors));
    if (!ReplaceError(key, copy) || m_state == AppFatalError)
        return;
    const AppErrorState state = m_activeErrors.GetChildCount() > 0 ? AppRecoverableError : AppWithoutError;
    if (state != m_state)
        ChangeState(state);
}

// False when nothing had to be changed.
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
    const std::lock_guard lock(m_mutex);
    if (m_state == AppFatalError)
        return;
    m_activeErrors = copy;
    ChangeState(AppFatalError);
}

void AppErrors::ChangeState(AppErrorState state)
{
    const AppErrorState previous = std::exchange(m_state, state);
    const HVNodePtr errors = m_activeErrors; // a subscriber's own report may put others in their place
    LOG(DBG, L"New state:" << state);
    LOG(DBG, L"New activeErrors: " << HVNodeDump(errors));
    m_subscribers.Fire([&](IAppErrorStateSubscriber& subscriber) {
        return subscriber.OnErrorStateChanged(previous, state, errors.Get());
    });
}

void AppErrors::Reset()
{
    const std::lock_guard lock(m_mutex);
    m_state = AppWithoutError;
    m_activeErrors.Release();
}
