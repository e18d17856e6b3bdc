#pragma once
// How a configured instance comes into being when its container does not have it. Any thread may call an activator.

#include "common/helpers/componentptr.h"
#include "general/componentslib/componentmanagers.h"
#include "general/datalayer/hvnodeptr.h"

#include <condition_variable>
#include <string>

class IInstanceActivator {
public:
    virtual ~IInstanceActivator() = default;
    // The result is the interface that was asked for. A failure is thrown as HRX.
    virtual CComponentPtr<IComponentBase> Activate(IInstancesContainer& container, REFIID interfaceId) = 0;
};

// Makes a new instance for everybody who asks. The container never sees it.
class CTransientActivator final : public IInstanceActivator {
public:
    CTransientActivator(std::wstring componentAlias, HVNodePtr configuration);

    CComponentPtr<IComponentBase> Activate(IInstancesContainer& container, REFIID interfaceId) override;

private:
    const std::wstring m_componentAlias;
    const HVNodePtr m_configuration;
};

// Makes one instance and sets it in the container. Whoever asks meanwhile, on another thread, waits for it: an instance
// must not wait for such a thread while it is created.
class CPermanentActivator final : public IInstanceActivator {
public:
    CPermanentActivator(std::wstring instanceName, std::wstring componentAlias, HVNodePtr configuration,
                        IInstancesContainer::Flags registration);

    // COMPONENTS_E_SHUTTING_DOWN when the container is ending and does not have the instance; ERROR_INVALID_STATE, as
    // an HRESULT, when the instance needs itself to be created, also by way of others that other threads create.
    CComponentPtr<IComponentBase> Activate(IInstancesContainer& container, REFIID interfaceId) override;

private:
    struct Thread;
    class Turn;

    const std::wstring m_instanceName;
    const std::wstring m_componentAlias;
    const HVNodePtr m_configuration;
    const IInstancesContainer::Flags m_registration;
    Thread* m_thread = nullptr; // whose turn it is, from the look-up to the registration
    std::condition_variable m_turnEnded;
};
