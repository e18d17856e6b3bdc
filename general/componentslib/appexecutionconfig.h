#pragma once
// What the configuration says about an application's start: the node \Configuration\AppExecution of the configuration
// storage. Everything in it is optional.
//
//     GlobalScopes                     nodes of type ScopeTagItem: the scopes that a start enters
//     AppEventSubscribers              nodes of type InstanceItem: instances that are told of every new state
//     ActivateOnStarting               nodes of type InstanceItem: instances that are made for this state
//     ActivateOnRunning                the same
//     EnsurePerHostUniqueness          nodes of type PerHostUniqueId
//     ReportRunningMinRetryIntervalS   attribute: seconds until a failed report of the running state is repeated
//     ReportRunningMaxRetryIntervalS   attribute: the seconds double with each failure up to this
//     ReportRunningWarningTimeoutS     attribute: after so many seconds of failures they count as an error
//
// The name of each node is what counts. They are taken in the order of their attribute Priority, the lowest first.

#include <chrono>
#include <cstdint>
#include <map>
#include <string>
#include <vector>

struct AppExecutionConfig {
    std::vector<std::wstring> globalScopeTags{L"Global"};
    std::map<int32_t, std::vector<std::wstring>> activations; // instance names by AppExecutionState
    std::vector<std::wstring> subscribers;
    std::vector<std::wstring> perHostUniqueIds; // nobody acts on them yet
    std::chrono::seconds minimumRetryInterval{10};
    std::chrono::seconds maximumRetryInterval{60}; // the minimum wins
    std::chrono::seconds warningTimeout{300};
};

// Throws HRX when there is no configuration storage or a value cannot be read.
AppExecutionConfig LoadAppExecutionConfig();
