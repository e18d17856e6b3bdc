#pragma once
// The errors that the components of an application have reported and not cleared yet, and those who are told when the
// application gets into an error state or out of it.
//
// Any thread may report. Reports come one after the other, each with its notifications, so that every subscriber sees
// the states in their order: a subscriber may report something itself, but must not wait for a thread that does, nor
// start or stop the application.

#include "general/componentslib/appeventsources.h"
#include "general/componentslib/appexecution.h"
#include "general/datalayer/hvnodeptr.h"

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
    bool ReplaceError(const std::wstring& key, const HVNodePtr& error);
    void ChangeState(AppErrorState state);

    std::recursive_mutex m_mutex;
    AppErrorState m_state = AppWithoutError;
    HVNodePtr m_activeErrors; // its children are the errors, each named after its source; or else the fatal error
    Subscribers m_subscribers;
};
