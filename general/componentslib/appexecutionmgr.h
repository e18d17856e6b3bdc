#pragma once
// Starts and stops the application, and notifies subscribers of every state. It is the instance "Base.AppExecutionMgr";
// its configuration is described in appexecutionconfig.h.
//
// A start enters the global scopes and looks up the configured subscribers; a stop releases them. The state Running is
// reported in the background, and retried until every recipient has succeeded.

#include "common/helpers/asyncaction.h"
#include "general/componentslib/apperrors.h"
#include "general/componentslib/appexecutionconfig.h"
#include "general/componentslib/objectmodel/componentobject.h"

#include <memory>
#include <mutex>
#include <string>
#include <vector>

// Thread-safe. Requests run one at a time, including their notifications; a request from another thread waits, but a
// stop aborts a running start. A subscriber or instance may make a request during a notification, except during that of
// Running: a stop waits for that notification and would deadlock.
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
    // Both process their list until a stop is requested, and remove the items that succeeded. A failure is thrown, or
    // logged and added to the errors.
    void NotifySubscribersOnNewState(AppExecutionState state, std::vector<SubscriberPtr>& subscribers,
                                     bool throwOnFailure) const;
    void ActivateInstancesOnNewState(AppExecutionState state, std::vector<std::wstring>& names, bool throwOnFailure,
                                     HVNodePtr* errors = nullptr) const;

    AppEventSource<IAppEventsSubscriber> m_appStateSubscribers;
    AppErrors m_errors;
    std::atomic<AppExecutionState> m_state{AppInitial};
    std::atomic<int> m_stopRequests{0};     // pending or running; they abort a start and its report
    std::recursive_mutex m_transitionMutex; // held for a whole request; guards the members below
    AppExecutionConfig m_config;            // also read by the Running report, which ends before a change
    StartedParts m_started;
};
