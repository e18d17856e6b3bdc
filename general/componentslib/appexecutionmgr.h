#pragma once
// Takes the application up to Running and back down, and tells others of every state. It is the instance
// "Base.AppExecutionMgr"; appexecutionconfig.h has its configuration.
//
// On the way up it enters the global scopes and finds the configured subscribers, and on the way down releases them.
// The report of the state Running goes on in the background and is repeated until everybody has taken it.

#include "common/helpers/asyncaction.h"
#include "general/componentslib/apperrors.h"
#include "general/componentslib/appexecutionconfig.h"
#include "general/componentslib/objectmodel/componentobject.h"

#include <memory>
#include <mutex>
#include <string>
#include <vector>

// Any thread may call it. One request runs at a time, with all that it calls; another thread's waits for its end, but a
// stop cuts a running start short. A subscriber or instance that is told of a state may make a request itself, except
// when it is told of Running: a stop waits for the end of that report.
class CAppExecutionMgr : public CComponentObjectBase,
                         public IAppExecutionState,
                         public IAppExecutionControl,
                         public IShutdown,
                         public IAppEventSources {
public:
    using InterfaceMap = Interfaces<IAppExecutionState, IAppExecutionControl, IShutdown, IAppEventSources>;

    HRESULT GetCurrentAppState(int32_t* state) override;
    HRESULT ReportRecoverableError(const wchar_t* source, IHVNode* errorInfo) override;
    HRESULT ReportFatalError(const wchar_t* source, IHVNode* errorInfo) override;

    HRESULT AppStart() override;
    HRESULT AppSetRunning() override;
    HRESULT AppStop() override;
    HRESULT Shutdown() override;

    HRESULT Subscribe(REFIID interfaceId, IComponentBase* subscriber) override;
    HRESULT Unsubscribe(REFIID interfaceId, IComponentBase* subscriber) override;

private:
    using SubscriberPtr = CComponentPtr<IAppEventsSubscriber>;

    // What a start acquires. It is released in the reverse order.
    struct StartedParts {
        StartedParts() = default;
        StartedParts(StartedParts&&) = default;
        StartedParts& operator=(StartedParts&&) = default;
        ~StartedParts();

        std::vector<CComponentPtr<IComponentBase>> scopeGuards;
        std::vector<SubscriberPtr> subscribers;
        std::unique_ptr<AsyncAction> runningReport;
    };
    struct ReportRunningContext;

    void ProceedToState(AppExecutionState desired);
    void SetAppState(AppExecutionState state);
    void DoInitialize();
    void LoadConfig();
    void DoStart();
    void DoReportRunning();
    void DoStop();
    AppEventSourceBase& GetEventSource(REFIID interfaceId);

    void ReportNewStateSync(AppExecutionState state); // throws the first failure of a configured subscriber or instance
    void ReportRunningAsync(AsyncAction& action, ReportRunningContext& context);
    // Both walk their list until a stop is requested, and take out what has succeeded. A failure is thrown, or logged
    // and added to the errors.
    void NotifySubscribersOnNewState(AppExecutionState state, std::vector<SubscriberPtr>& subscribers,
                                     bool throwOnFailure) const;
    void ActivateInstancesOnNewState(AppExecutionState state, std::vector<std::wstring>& names, bool throwOnFailure,
                                     HVNodePtr* errors = nullptr) const;

    AppEventSource<IAppEventsSubscriber> m_appStateSubscribers;
    AppErrors m_errors;
    std::atomic<AppExecutionState> m_state{AppInitial};
    std::atomic<int> m_stopRequests{0};     // waiting or in progress: they cut a start and its report short
    std::recursive_mutex m_transitionMutex; // held through a whole request; guards what follows
    AppExecutionConfig m_config;            // the running report reads it too, but ends before it changes
    StartedParts m_started;
};
