#pragma once
// The errors that components have reported and not yet cleared, and the subscribers that are notified when the
// application enters or leaves an error state.
//
// Any thread may report, including a subscriber during a notification. Every subscriber sees the states in order: a
// change reported during a notification is queued and delivered by the thread that is already notifying, so the
// reporting call does not block.

#include "general/componentslib/appeventsources.h"
#include "general/componentslib/appexecution.h"
#include "general/datalayer/hvnodeptr.h"

#include <deque>
#include <mutex>
#include <string>

class AppErrors {
public:
    using Subscribers = AppEventSource<IAppErrorStateSubscriber>;

    // Each source has at most one error; a null node clears it. Subscribers are notified when the first error is
    // reported and when the last one is cleared.
    void ReportRecoverable(std::wstring_view source, const HVNodePtr& error);
    void ReportFatal(const HVNodePtr& error); // the first is kept until Reset
    void Reset();                             // does not notify subscribers

    Subscribers& GetSubscribers() { return m_subscribers; }

private:
    struct StateChange {
        AppErrorState previous;
        AppErrorState state;
        HVNodePtr activeErrors;
    };

    bool ReplaceError(const std::wstring& key, const HVNodePtr& error);
    void ChangeState(AppErrorState state);
    void NotifySubscribers();

    std::mutex m_mutex; // never held while a subscriber is called
    AppErrorState m_state = AppWithoutError;
    HVNodePtr m_activeErrors; // one child per error, named after its source; or the fatal error
    std::deque<StateChange> m_untold;
    bool m_notifying = false; // a thread is notifying, and also delivers queued changes
    Subscribers m_subscribers;
};
