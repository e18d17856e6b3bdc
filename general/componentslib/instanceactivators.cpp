#include "general/componentslib/instanceactivators.h"

#include "common/errorhandling/errorhandling.h"
#include "general/componentslib/componentslib.h"
#include "general/datalayer/nodedump.h"

namespace {

CComponentPtr<IComponentBase> CreateInstance(const std::wstring& alias, const HVNodePtr& configuration,
                                             REFIID interfaceId)
{
    CComponentPtr<IComponentBase> instance;
    HRX hr = ComponentsLibCreateInstanceByAlias(alias.c_str(), configuration.Get(), interfaceId,
                                                reinterpret_cast<void**>(&instance));
    return instance;
}

struct CreationMark {
    explicit CreationMark(bool& creating) : m_creating(creating) { m_creating = true; }
    ~CreationMark() { m_creating = false; }

private:
    bool& m_creating;
};

} // namespace

CTransientActivator::CTransientActivator(std::wstring componentAlias, HVNodePtr configuration)
    : m_componentAlias(std::move(componentAlias))
    , m_configuration(std::move(configuration))
{
}

CComponentPtr<IComponentBase> CTransientActivator::Activate(IInstancesContainer&, REFIID interfaceId)
{
    const TraceScope trace(DBG2, L"Activating transient instance of ComponentId=" + m_componentAlias);
    LOG(DBG3, L"IID=" << interfaceId);
    LOG(DBG2, L"Config (top node): " << HVNodeDump(m_configuration, false));
    CComponentPtr<IComponentBase> instance = CreateInstance(m_componentAlias, m_configuration, interfaceId);
    LOG(DBG2, L"activated instance=" << instance.Get());
    return instance;
}

CPermanentActivator::CPermanentActivator(std::wstring instanceName, std::wstring componentAlias,
                                         HVNodePtr configuration, IInstancesContainer::Flags registration)
    : m_instanceName(std::move(instanceName))
    , m_componentAlias(std::move(componentAlias))
    , m_configuration(std::move(configuration))
    , m_registration(registration)
{
}

CComponentPtr<IComponentBase> CPermanentActivator::Activate(IInstancesContainer& container, REFIID interfaceId)
{
    const TraceScope trace(DBG2, L"Activating permanent instance '" + m_instanceName + L"'");
    const wchar_t* scopeTag = nullptr;
    container.GetScopeTag(&scopeTag);
    LOG(DBG2, L"Container=" << &container);
    LOG(DBG2, L"ScopeTag=" << scopeTag);
    LOG(DBG2, L"Componentid=" << m_componentAlias);
    LOG(DBG3, L"IID=" << interfaceId);
    LOG(DBG2, L"Config (top node): " << HVNodeDump(m_configuration, false));

    CComponentPtr<IComponentBase> instance; // one that cannot be registered is released after the lock
    const std::lock_guard lock(m_mutex);
    const HRES found =
        container.GetNamedInstance(m_instanceName.c_str(), interfaceId, reinterpret_cast<void**>(&instance));
    found.ThrowIfFailedExcept(HRESULT_FROM_WIN32(ERROR_NOT_FOUND));
    if (found.Failed()) {
        BOOL shuttingDown = FALSE;
        HRX hr = container.IsShuttingDown(&shuttingDown);
        if (shuttingDown)
            ThrowHR(COMPONENTS_E_SHUTTING_DOWN);
        if (m_creating)
            ThrowHR(HRESULT_FROM_WIN32(ERROR_INVALID_STATE));
        const CreationMark mark(m_creating);
        instance = CreateInstance(m_componentAlias, m_configuration, interfaceId);
        hr = container.SetNamedInstance(m_instanceName.c_str(), instance.Get(), m_registration, nullptr);
    }
    LOG(DBG2, L"result: instance=" << instance.Get());
    return instance;
}
