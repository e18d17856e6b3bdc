#pragma once
// Knows how the configured instances of one scope come into being. It outlives the scope's containers, which come and
// go. Any thread may call it; what fails is thrown as HRX.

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
    // A node of type "InstanceInfo" that is named after its instance. The last one of a name counts. `Component` has
    // the alias of the component; its configuration is the child "Configuration", or lies in the configuration storage
    // at `ConfigurationPath`. `Activation` tells when the instance is made and who keeps it:
    //     Instant       as the scope is entered; the container (this is the default)
    //     Deferred      when somebody asks for it; the container
    //     DeferredWeak  when somebody asks for it; those who asked
    //     Transient     whenever somebody asks, a new one; the one who asked
    void AddInstanceInfo(const HVNodePtr& declaration);

    void ProcessAutoActivate(IInstancesContainer& container); // makes the instant ones, as far as none fails
    std::shared_ptr<IInstanceActivator> GetActivator(std::wstring_view instanceName) const; // empty: not configured

private:
    using ActivatorPtr = std::shared_ptr<IInstanceActivator>;

    void Store(const std::wstring& instanceName, ActivatorPtr activator, bool instant);

    mutable std::mutex m_mutex; // never held while anything is created or released
    std::map<std::wstring, ActivatorPtr, std::less<>> m_activators;
    std::vector<ActivatorPtr> m_instantActivators; // in the order of their declarations
};
