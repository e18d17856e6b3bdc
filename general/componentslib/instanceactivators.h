#pragma once
// Activators create a configured instance when its container does not have it. They are thread-safe.

#include "common/helpers/componentptr.h"
#include "general/componentslib/componentmanagers.h"
#include "general/datalayer/hvnodeptr.h"

#include <condition_variable>
#include <string>

class IInstanceActivator {
public:
    virtual ~IInstanceActivator() = default;
    // Returns the requested interface. Throws HRX on failure.
    virtual CComponentPtr<IComponentBase> Activate(IInstancesContainer& container, REFIID interfaceId) = 0;
};

// Creates a new instance for each request, and does not store it in the container.
class CTransientActivator final : public IInstanceActivator {
public:
    CTransientActivator(std::wstring componentAlias, HVNodePtr configuration);

    CComponentPtr<IComponentBase> Activate(IInstancesContainer& container, REFIID interfaceId) override;

private:
    const std::wstring m_componentAlias;
    const HVNodePtr m_configuration;
};

// Creates one instance and stores it in the container. Other threads that request it meanwhile block, so the instance
// must not wait for such a thread during its creation.
class CPermanentActivator final : public IInstanceActivator {
public:
    CPermanentActivator(std::wstring instanceName, std::wstring componentAlias, HVNodePtr configuration,
                        IInstancesContainer::Flags registration);

    // Throws COMPONENTS_E_SHUTTING_DOWN if the container is shutting down and does not have the instance. Throws
    // ERROR_INVALID_STATE, as an HRESULT, instead of deadlocking on a circular dependency, even one that spans threads.
    CComponentPtr<IComponentBase> Activate(IInstancesContainer& container, REFIID interfaceId) override;

private:
    struct Thread;
    class Turn;

    const std::wstring m_instanceName;
    const std::wstring m_componentAlias;
    const HVNodePtr m_configuration;
    const IInstancesContainer::Flags m_registration;
    Thread* m_thread = nullptr; // holds the activator's lock from look-up to registration
    std::condition_variable m_turnEnded;
};
