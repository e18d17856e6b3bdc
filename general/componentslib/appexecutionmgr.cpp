#include "general/componentslib/appexecutionmgr.h"

#include "general/componentslib/componentlookup.h"
#include "general/componentslib/objectmodel/tracedoperation.h"

CAppExecutionMgr::StartedParts::~StartedParts()
{
    runningReport.reset();
    while (!subscribers.empty())
        subscribers.pop_back();
    while (!scopeGuards.empty())
        scopeGuards.pop_back();
}

HRESULT CAppExecutionMgr::GetCurrentAppState(int32_t* state)
{
    return TracedOperation(L"CAppExecutionMgr::GetCurrentAppState", [&] {
        CheckPointerOrThrow(state);
        *state = m_state;
    });
}

HRESULT CAppExecutionMgr::AppStart()
{
    return TracedOperation(L"CAppExecutionMgr::AppStart", [this] { ProceedToState(AppStarted); });
}

HRESULT CAppExecutionMgr::AppSetRunning()
{
    return TracedOperation(L"CAppExecutionMgr::AppSetRunning", [this] { ProceedToState(AppRunning); });
}

HRESULT CAppExecutionMgr::AppStop()
{
    return TracedOperation(L"CAppExecutionMgr::AppStop", [this] { ProceedToState(AppStopped); });
}

HRESULT CAppExecutionMgr::Shutdown()
{
    return TracedOperation(L"CAppExecutionMgr::Shutdown", [this] { return AppStop(); });
}

void CAppExecutionMgr::SetAppState(AppExecutionState state)
{
    LOG(INFO, L"Application state: " << AppExecutionStateText(state));
    m_state = state;
}

void CAppExecutionMgr::ProceedToState(AppExecutionState desired)
{
    const TraceScope trace(DBG, L"CAppExecutionMgr::ProceedToState");
    LOG(DBG, L"Current state: " << AppExecutionStateText(m_state));
    LOG(DBG, L"Desired state: " << AppExecutionStateText(desired));

    if (desired >= AppStopping) {
        ++m_stopRequests; // aborts a start that holds the lock
        const std::lock_guard lock(m_transitionMutex);
        if (m_state > AppInitial && m_state < AppStopping)
            DoStop();
        --m_stopRequests;
        return;
    }

    constexpr std::pair<AppExecutionState, void (CAppExecutionMgr::*)()> steps[] = {
        {AppInitialized, &CAppExecutionMgr::DoInitialize},
        {AppStarted, &CAppExecutionMgr::DoStart},
        {AppRunning, &CAppExecutionMgr::DoReportRunning},
    };
    const std::lock_guard lock(m_transitionMutex);
    for (const auto& [state, step] : steps) {
        if (m_stopRequests > 0)
            return;
        const AppExecutionState current = m_state;
        if (desired < state || current >= state)
            continue;
        try {
            (this->*step)();
        } catch (...) {
            SetAppState(current);
            throw;
        }
    }
}

void CAppExecutionMgr::DoInitialize()
{
    const TraceScope trace(DBG, L"CAppExecutionMgr::DoInitialize");
    SetAppState(AppInitializing);
    {
        // Release the scopes that an earlier failed start left entered.
        const StartedParts failedStart(std::move(m_started));
    }
    LoadConfig();

    StartedParts started;
    {
        const TraceScope scopes(INFO, L"Initializing global scopes");
        for (const std::wstring& tag : m_config.globalScopeTags) {
            CComponentPtr<IInstancesContainer> container;
            HRX hr = ComponentsLibCreateContainer(tag.c_str(), &container);
            CComponentPtr<IComponentBase> guard;
            hr = ComponentsLibEnterScope(container.Get(), 0, &guard);
            started.scopeGuards.push_back(std::move(guard));
        }
    }
    {
        const TraceScope subscribers(INFO, L"Activating app-events subscribers");
        for (const std::wstring& name : m_config.subscribers)
            started.subscribers.push_back(GetNamedInstanceAs<IAppEventsSubscriber>(name.c_str()));
    }
    m_started = std::move(started);
    SetAppState(AppInitialized);
    ReportNewStateSync(AppInitialized);
}

void CAppExecutionMgr::LoadConfig()
{
    const TraceScope trace(DBG, L"CAppExecutionMgr::LoadConfig");
    m_config = LoadAppExecutionConfig();
    m_errors.Reset();
}

void CAppExecutionMgr::DoStart()
{
    const TraceScope trace(DBG, L"CAppExecutionMgr::DoStart");
    for (const AppExecutionState state : {AppStarting, AppStarted}) {
        SetAppState(state);
        ReportNewStateSync(state);
    }
}

void CAppExecutionMgr::DoStop()
{
    const TraceScope trace(DBG, L"CAppExecutionMgr::DoStop");
    {
        StartedParts started(std::move(m_started));
        started.runningReport.reset(); // waits for a report in progress
        SetAppState(AppStopping);
        m_appStateSubscribers.Fire(
            [](IAppEventsSubscriber& subscriber) { return subscriber.OnNewAppState(AppStopping); }, true);
    }
    SetAppState(AppStopped);
    SetAppState(AppInitial);
}

HRESULT CAppExecutionMgr::ReportRecoverableError(const wchar_t* source, IHVNode* errorInfo)
{
    return TracedOperation(L"CAppExecutionMgr::ReportRecoverableError", [&] {
        CheckPointerOrThrow(source);
        LOG(DBG, L"Source=" << source);
        LOG(DBG, L"ErrorInfo=" << errorInfo);
        m_errors.ReportRecoverable(source, errorInfo);
    });
}

HRESULT CAppExecutionMgr::ReportFatalError(const wchar_t* source, IHVNode* errorInfo)
{
    return TracedOperation(L"CAppExecutionMgr::ReportFatalError", [&] {
        CheckPointerOrThrow(source);
        LOG(DBG, L"Source=" << source);
        LOG(DBG, L"ErrorInfo=" << errorInfo);
        m_errors.ReportFatal(errorInfo);
    });
}

HRESULT CAppExecutionMgr::Subscribe(REFIID interfaceId, IComponentBase* subscriber)
{
    return TracedOperation(L"CAppExecutionMgr::Subscribe",
                           [&] { return GetEventSource(interfaceId).Subscribe(subscriber); });
}

HRESULT CAppExecutionMgr::Unsubscribe(REFIID interfaceId, IComponentBase* subscriber)
{
    return TracedOperation(L"CAppExecutionMgr::Unsubscribe",
                           [&] { return GetEventSource(interfaceId).Unsubscribe(subscriber); });
}

AppEventSourceBase& CAppExecutionMgr::GetEventSource(REFIID interfaceId)
{
    if (interfaceId == IAppEventsSubscriber::InterfaceId)
        return m_appStateSubscribers;
    if (interfaceId == IAppErrorStateSubscriber::InterfaceId)
        return m_errors.GetSubscribers();
    ThrowHR(E_NOINTERFACE);
}
