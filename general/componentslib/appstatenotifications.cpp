// State notifications of the application execution manager: synchronous, or in the background for Running.

#include "common/errorhandling/errorhandling.h"
#include "general/componentslib/appexecutionmgr.h"
#include "general/componentslib/componentlookup.h"
#include "general/datalayer/errornodes.h"
#include "general/datalayer/nodedump.h"

#include <algorithm>

using namespace std::chrono_literals;

namespace {

// The source of the error that the manager reports itself.
constexpr const wchar_t* RunningReportSourceId = L"{1A19B803-FE39-47B0-B843-DCCAB7F7D55D}";

// Calls `action` for every item until a stop is requested, and removes those for which it succeeds.
template <class Item, class Action, class OnFailure>
void ForEachPending(std::vector<Item>& items, const std::atomic<int>& stopRequests, Action action, OnFailure onFailure)
{
    for (auto item = items.begin(); item != items.end() && stopRequests == 0;) {
        if (const HRES result = action(*item); result.Succeeded())
            item = items.erase(item);
        else
            onFailure(*item++, result);
    }
}

} // namespace

void CAppExecutionMgr::ReportNewStateSync(AppExecutionState state)
{
    const TraceScope trace(DBG, L"CAppExecutionMgr::ReportNewStateSync");
    std::vector<SubscriberPtr> subscribers = m_started.subscribers;
    std::vector<std::wstring> names = m_config.activations[state];
    m_appStateSubscribers.Fire([&](IAppEventsSubscriber& subscriber) { return subscriber.OnNewAppState(state); });
    NotifySubscribersOnNewState(state, subscribers, true);
    ActivateInstancesOnNewState(state, names, true);
}

void CAppExecutionMgr::NotifySubscribersOnNewState(AppExecutionState state, std::vector<SubscriberPtr>& subscribers,
                                                   bool throwOnFailure) const
{
    if (subscribers.empty())
        return;
    const std::wstring stateText = AppExecutionStateText(state);
    const TraceScope trace(INFO, L"Sending out app-event notifications for state '" + stateText + L"'");
    ForEachPending(
        subscribers, m_stopRequests, [&](const SubscriberPtr& subscriber) { return subscriber->OnNewAppState(state); },
        [&](const SubscriberPtr&, const HRES& error) {
            LOG(throwOnFailure ? ERR : WARN, L"Sending app-event for state '" << stateText << L"' failed: " << error);
            if (throwOnFailure)
                error.ThrowIfFailed();
        });
}

void CAppExecutionMgr::ActivateInstancesOnNewState(AppExecutionState state, std::vector<std::wstring>& names,
                                                   bool throwOnFailure, HVNodePtr* errors) const
{
    if (names.empty())
        return;
    const TraceScope trace(INFO, L"Activating instances for state '" + AppExecutionStateText(state) + L"'");
    const auto activate = [](const std::wstring& name) {
        LOG(INFO, L"Activating '" << name << L"'");
        CComponentPtr<IComponentBase> instance; // the look-up creates it
        return ComponentsLibGetNamedInstance(name.c_str(), nullptr, IComponentBase::InterfaceId,
                                             reinterpret_cast<void**>(&instance));
    };
    ForEachPending(names, m_stopRequests, activate, [&](const std::wstring& name, const HRES& error) {
        LOG(throwOnFailure ? ERR : WARN, L"Activating '" << name << L"' failed: " << error);
        if (throwOnFailure)
            error.ThrowIfFailed();
        if (!errors)
            return;
        if (!*errors)
            *errors = ErrorToNode(COMPONENTS_E_START_FAILED);
        errors->AddChild(ErrorToNode(error, name));
    });
}

struct CAppExecutionMgr::ReportRunningContext {
    std::vector<SubscriberPtr> pendingSubscribers;
    std::vector<std::wstring> pendingActivations;
    std::chrono::steady_clock::time_point start = std::chrono::steady_clock::now();
    bool failureReported = false;
};

void CAppExecutionMgr::DoReportRunning()
{
    const TraceScope trace(DBG, L"CAppExecutionMgr::DoReportRunning");
    SetAppState(AppRunning);
    const auto context = std::make_shared<ReportRunningContext>();
    context->pendingSubscribers = m_started.subscribers;
    context->pendingActivations = m_config.activations[AppRunning];
    m_started.runningReport = std::make_unique<AsyncAction>(
        0s, [this, context](AsyncAction& action) { ReportRunningAsync(action, *context); });
}

void CAppExecutionMgr::ReportRunningAsync(AsyncAction& action, ReportRunningContext& context)
{
    const TraceScope trace(DBG, L"ReportRunningAsync");
    HVNodePtr errors;
    NotifySubscribersOnNewState(AppRunning, context.pendingSubscribers, false);
    ActivateInstancesOnNewState(AppRunning, context.pendingActivations, false, &errors);

    if (context.pendingSubscribers.empty() && context.pendingActivations.empty()) {
        if (context.failureReported) {
            LOG(INFO, L"ReportRunning succeeded - recovered from error state");
            ReportRecoverableError(RunningReportSourceId, nullptr);
            context.failureReported = false;
        }
        action.SetInterval(0s);
        LOG(DBG, L"ReportRunningAsync: complete");
        return;
    }

    if (std::chrono::steady_clock::now() - context.start > m_config.warningTimeout) {
        LOG(context.failureReported ? DBG : INFO, L"ReportRunning failed - reporting failure: " << HVNodeDump(errors));
        ReportRecoverableError(RunningReportSourceId, errors.Get());
        context.failureReported = true;
    }
    const auto interval = std::chrono::duration_cast<std::chrono::seconds>(action.GetInterval());
    const auto delay =
        std::max(std::min(std::max(interval * 2, 1s), m_config.maximumRetryInterval), m_config.minimumRetryInterval);
    action.SetInterval(delay);
    LOG(DBG, L"ReportRunningAsync: scheduled for retrying in " << delay.count() << L" sec");
}
