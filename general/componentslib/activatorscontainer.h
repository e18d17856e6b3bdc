#pragma once
// Holds the activators of one scope's configured instances. It outlives the scope's containers. Thread-safe; failures
// throw HRX.

#include "general/componentslib/componentmanagers.h"
#include "general/datalayer/hvnodeptr.h"

#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

class IInstanceActivator;

class CActivatorsContainer {
public:
    // Takes a node of type "InstanceInfo" that is named after its instance; of duplicate names the last wins.
    // `Component` is the alias of the component. Its configuration is the child "Configuration", or the node at
    // `ConfigurationPath` in the configuration storage. `Activation` sets when the instance is created and what owns
    // it:
    //     Instant       when the scope is entered; owned by the container (the default)
    //     Deferred      on the first request; owned by the container
    //     DeferredWeak  on request, if none is alive; owned by the callers
    //     Transient     on every request; owned by the caller
    void AddInstanceInfo(const HVNodePtr& declaration);

    void ProcessAutoActivate(IInstancesContainer& container); // creates the Instant instances; stops at a failure
    std::shared_ptr<IInstanceActivator> GetActivator(std::wstring_view instanceName) const; // null if not configured

private:
    using ActivatorPtr = std::shared_ptr<IInstanceActivator>;

    void Store(const std::wstring& instanceName, ActivatorPtr activator, bool instant);

    mutable std::mutex m_mutex; // never held while anything is created or released
    std::map<std::wstring, ActivatorPtr, std::less<>> m_activators;
    std::vector<ActivatorPtr> m_instantActivators; // in the order of their declarations
};
