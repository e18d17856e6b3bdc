#include "general/componentslib/instanceactivators.h"

#include "common/errorhandling/errorhandling.h"
#include "general/componentslib/componentslib.h"
#include "general/datalayer/nodedump.h"

#include <mutex>

namespace {

CComponentPtr<IComponentBase> CreateInstance(const std::wstring& alias, const HVNodePtr& configuration,
                                             REFIID interfaceId)
{
    CComponentPtr<IComponentBase> instance;
    HRX hr = ComponentsLibCreateInstanceByAlias(alias.c_str(), configuration.Get(), interfaceId,
                                                reinterpret_cast<void**>(&instance));
    return instance;
}

std::mutex turnsMutex; // guards the Turn locks of all activators; never held while anything is created or released

} // namespace

struct CPermanentActivator::Thread {
    static thread_local Thread current;

    const CPermanentActivator* awaited = nullptr; // the activator whose lock it is waiting for
};

thread_local CPermanentActivator::Thread CPermanentActivator::Thread::current;

// Lock for one activator. Throws ERROR_INVALID_STATE instead of deadlocking, even if the cycle spans several threads.
class CPermanentActivator::Turn {
public:
    explicit Turn(CPermanentActivator& activator) : m_activator(activator)
    {
        std::unique_lock lock(turnsMutex);
        while (m_activator.m_thread) {
            for (const CPermanentActivator* next = &m_activator; next && next->m_thread; next = next->m_thread->awaited)
                if (next->m_thread == &Thread::current)
                    ThrowHR(HRESULT_FROM_WIN32(ERROR_INVALID_STATE));
            Thread::current.awaited = &m_activator;
            m_activator.m_turnEnded.wait(lock);
            Thread::current.awaited = nullptr;
        }
        m_activator.m_thread = &Thread::current;
    }

    ~Turn()
    {
        const std::lock_guard lock(turnsMutex);
        m_activator.m_thread = nullptr;
        m_activator.m_turnEnded.notify_all();
    }

    Turn(const Turn&) = delete;
    Turn& operator=(const Turn&) = delete;

private:
    CPermanentActivator& m_activator;
};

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

    CComponentPtr<IComponentBase> instance; // if registration fails, it is released after the lock
    const Turn turn(*this);
    const HRES found =
        container.GetNamedInstance(m_instanceName.c_str(), interfaceId, reinterpret_cast<void**>(&instance));
    found.ThrowIfFailedExcept(HRESULT_FROM_WIN32(ERROR_NOT_FOUND));
    if (found.Failed()) {
        BOOL shuttingDown = FALSE;
        HRX hr = container.IsShuttingDown(&shuttingDown);
        if (shuttingDown)
            ThrowHR(COMPONENTS_E_SHUTTING_DOWN);
        instance = CreateInstance(m_componentAlias, m_configuration, interfaceId);
        hr = container.SetNamedInstance(m_instanceName.c_str(), instance.Get(), m_registration, nullptr);
    }
    LOG(DBG2, L"result: instance=" << instance.Get());
    return instance;
}
