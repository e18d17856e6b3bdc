#pragma once
// The configuration of the application's start: the node \Configuration\AppExecution of the configuration storage.
// Everything in it is optional.
//
//     GlobalScopes                     nodes of type ScopeTagItem: the scopes that a start enters
//     AppEventSubscribers              nodes of type InstanceItem: instances that are notified of every new state
//     ActivateOnStarting               nodes of type InstanceItem: instances that are created for this state
//     ActivateOnRunning                the same
//     EnsurePerHostUniqueness          nodes of type PerHostUniqueId
//     ReportRunningMinRetryIntervalS   attribute: seconds until a failed report of the running state is retried
//     ReportRunningMaxRetryIntervalS   attribute: the interval doubles with each failure up to this limit
//     ReportRunningWarningTimeoutS     attribute: seconds of failures after which an error is reported
//
// Each node's name is its value. The nodes are processed in ascending order of their attribute Priority.

#include <chrono>
#include <cstdint>
#include <map>
#include <string>
#include <vector>

struct AppExecutionConfig {
    std::vector<std::wstring> globalScopeTags{L"Global"};
    std::map<int32_t, std::vector<std::wstring>> activations; // instance names by AppExecutionState
    std::vector<std::wstring> subscribers;
    std::vector<std::wstring> perHostUniqueIds; // currently unused
    std::chrono::seconds minimumRetryInterval{10};
    std::chrono::seconds maximumRetryInterval{60}; // the minimum takes precedence
    std::chrono::seconds warningTimeout{300};
};

// Throws HRX when there is no configuration storage or a value cannot be read.
AppExecutionConfig LoadAppExecutionConfig();
