#pragma once
// The errors that the components of an application have reported and not cleared yet, and those who are told when the
// application gets into an error state or out of it.
//
// Any thread may report, also a subscriber while it is told. Every subscriber sees the states in their order: a change
// that comes while another is being told is told after it, by the thread that is at it, and the report does not wait.

#include "general/componentslib/appeventsources.h"
#include "general/componentslib/appexecution.h"
#include "general/datalayer/hvnodeptr.h"

#include <deque>
#include <mutex>
#include <string>

class AppErrors {
public:
    using Subscribers = AppEventSource<IAppErrorStateSubscriber>;

    // Each source has one error at a time; an empty node clears it. Subscribers are told when the first error comes and
    // when the last one goes.
    void ReportRecoverable(std::wstring_view source, const HVNodePtr& error);
    void ReportFatal(const HVNodePtr& error); // the first one stays until the reset
    void Reset();                             // nobody is told

    Subscribers& GetSubscribers() { return m_subscribers; }

private:
    struct StateChange {
        AppErrorState previous;
        AppErrorState state;
        HVNodePtr activeErrors;
    };

    bool ReplaceError(const std::wstring& key, const HVNodePtr& error);
    void ChangeState(AppErrorState state);
    void TellSubscribers();

    std::mutex m_mutex; // never held while a subscriber is called
    AppErrorState m_state = AppWithoutError;
    HVNodePtr m_activeErrors; // its children are the errors, each named after its source; or else the fatal error
    std::deque<StateChange> m_untold;
    bool m_telling = false; // a thread is at it, and takes what comes meanwhile
    Subscribers m_subscribers;
};
