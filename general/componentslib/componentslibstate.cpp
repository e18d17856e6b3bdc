#include "general/componentslib/componentslibstate.h"

#include "general/componentslib/appexecution.h"
#include "general/componentslib/componentslib.h"
#include "general/componentslib/componentsmgr.h"
#include "general/componentslib/objectmodel/tracedoperation.h"
#include "platform/neverdestroyed.h"
#include "platform/process.h"

#include <cstdlib>

namespace {

constexpr uint32_t KnownOptions = OnlyIncrementUsageCounter | LoadDefaultConfiguration | SetAppRunning |
                                  FailIfAlreadyInitialized | ConfigurationFromResourcesOnly;

// Never destroyed: threads may still call the library while the process exits.
CComponentsLibState& GetLibraryState()
{
    static NeverDestroyed<CComponentsLibState> state;
    return *state;
}

// Only warns, and does not shut down at process exit: what the components depend on may already be destroyed.
const struct ExitCheck {
    ~ExitCheck()
    {
        if (GetLibraryState().GetComponentsMgr())
            LOG(WARN, L"ComponentsLib was not properly shut down");
    }
} exitCheck;

// Wraps the library's entry points. The managers convert components' exceptions to HRESULTs, so an exception that gets
// this far means that the library's state is unknown, and the process is aborted.
template <class Body>
auto GuardedCall(Body&& body)
{
    try {
        return body();
    } catch (...) {
        LogCurrentException(L"ComponentsLib");
        ReportUnhandledException();
        abort();
    }
}

template <class Manager, class Body>
HRESULT CallManager(CComponentPtr<Manager> (CComponentsLibState::*getManager)() const, Body&& body)
{
    return GuardedCall([&] {
        const CComponentPtr<Manager> manager = (GetLibraryState().*getManager)();
        return manager ? body(*manager) : COMPONENTS_E_NOT_INITIALIZED;
    });
}

template <class Body>
HRESULT CallNamedInstanceMgr(Body&& body)
{
    return CallManager(&CComponentsLibState::GetNamedInstanceMgr, body);
}

} // namespace

HRESULT CComponentsLibState::Initialize(IHVNode* configuration, uint32_t options)
{
    return TracedOperation(L"CComponentsLibState::Initialize", [&] {
        LOG(DBG, L"Options: " << options);
        if (options & ~KnownOptions)
            ThrowHR(E_INVALIDARG);
        const std::lock_guard lock(m_initializationMutex);
        LOG(DBG, L"InitCounter: " << m_initCounter);
        if (m_initCounter > 0) {
            LOG(DBG, L"Already initialized");
            if (options & FailIfAlreadyInitialized)
                ThrowHR(COMPONENTS_E_ALREADY_INITIALIZED);
            ++m_initCounter;
            return S_FALSE;
        }

        const TraceScope trace(INFO, L"Initializing components");
        ++m_initCounter;
        const CComponentPtr<IComponentsMgr> manager = CreateComponentsMgr(options);
        RunPostInitSteps(*manager, configuration, options);
        return S_OK;
    });
}

CComponentPtr<IComponentsMgr> CComponentsLibState::CreateComponentsMgr(uint32_t options)
{
    try {
        if (options & OnlyIncrementUsageCounter) {
            LOG(DBG, L"Cannot initialize due to 'OnlyIncrementUsageCounter' flag");
            ThrowHR(COMPONENTS_E_NOT_INITIALIZED);
        }
        if (GetComponentsMgr()) // called by a component during shutdown
            ThrowHR(COMPONENTS_E_SHUTTING_DOWN);
        CComponentPtr<IComponentsMgr> manager = CreateComponent<IComponentsMgr, CComponentsMgr>(options);
        CComponentPtr<INamedInstanceMgr> namedInstanceMgr;
        HRX hr = manager->GetNamedInstance(L"Base.NamedInstancesMgr", L"Base", INamedInstanceMgr::InterfaceId,
                                           reinterpret_cast<void**>(&namedInstanceMgr));
        LOG(DBG, L"Making ComponentsMgr available to clients");
        SetComponentsMgr(manager, namedInstanceMgr);
        return manager;
    } catch (...) {
        --m_initCounter;
        LOG(DBG, L"InitCounter reverted to: " << m_initCounter);
        throw;
    }
}

void CComponentsLibState::RunPostInitSteps(IComponentsMgr& manager, IHVNode* configuration, uint32_t options)
{
    try {
        if (configuration || options & LoadDefaultConfiguration) {
            const TraceScope trace(INFO, L"Post-init step: loading initial configuration");
            HRX hr = manager.LoadConfiguration(configuration);
        }
        if (options & SetAppRunning) {
            CComponentPtr<IAppExecutionControl> application;
            HRX hr = manager.GetNamedInstance(L"Base.AppExecutionMgr", nullptr, IAppExecutionControl::InterfaceId,
                                              reinterpret_cast<void**>(&application));
            hr = application->AppSetRunning();
        }
    } catch (...) {
        LOG(ERR, L"Post-init steps failed: " << CurrentExceptionText().Format());
        Shutdown();
        throw;
    }
}

void CComponentsLibState::Shutdown()
{
    const TraceScope trace(DBG, L"CComponentsLibState::Shutdown");
    const std::lock_guard lock(m_initializationMutex);
    LOG(DBG, L"InitCounter: " << m_initCounter);
    if (m_initCounter == 0 || --m_initCounter > 0) // 0: not initialised
        return;

    const TraceScope shutdown(INFO, L"Shutting down components");
    const CComponentPtr<IComponentsMgr> manager = GetComponentsMgr();
    const HRES result = manager->Shutdown();
    if (result.Failed())
        LogFailed(L"CComponentsLibState::Shutdown", result);
    SetComponentsMgr(nullptr, nullptr);
}

CComponentPtr<IComponentsMgr> CComponentsLibState::GetComponentsMgr() const
{
    const std::lock_guard lock(m_managerMutex);
    return m_componentsMgr;
}

CComponentPtr<INamedInstanceMgr> CComponentsLibState::GetNamedInstanceMgr() const
{
    const std::lock_guard lock(m_managerMutex);
    return m_namedInstanceMgr;
}

void CComponentsLibState::SetComponentsMgr(CComponentPtr<IComponentsMgr> manager,
                                           CComponentPtr<INamedInstanceMgr> namedInstanceMgr)
{
    const std::lock_guard lock(m_managerMutex);
    m_componentsMgr.Swap(manager); // the old ones are released after the lock
    m_namedInstanceMgr.Swap(namedInstanceMgr);
}

HRESULT ComponentsLibInitialize(IHVNode* configuration, uint32_t options)
{
    return GuardedCall([&] { return GetLibraryState().Initialize(configuration, options); });
}

void ComponentsLibShutdown()
{
    GuardedCall([] { GetLibraryState().Shutdown(); });
}

HRESULT ComponentsLibCreateInstanceByAlias(const wchar_t* alias, IHVNode* configuration, REFIID interfaceId, void** out)
{
    return CallManager(&CComponentsLibState::GetComponentsMgr, [&](IComponentsMgr& manager) {
        return manager.CreateInstanceByAlias(alias, configuration, interfaceId, out);
    });
}

HRESULT ComponentsLibCreateContainer(const wchar_t* scopeTag, IInstancesContainer** container)
{
    return CallNamedInstanceMgr(
        [&](INamedInstanceMgr& manager) { return manager.CreateContainer(scopeTag, container); });
}

HRESULT ComponentsLibEnterScope(IInstancesContainer* container, int32_t threadRelated, IComponentBase** guard)
{
    return CallNamedInstanceMgr(
        [&](INamedInstanceMgr& manager) { return manager.EnterScope(container, threadRelated, guard); });
}

HRESULT ComponentsLibSetNamedInstance(const wchar_t* name, const wchar_t* scopeTag, IComponentBase* instance,
                                      uint32_t flags, IComponentBase** previous)
{
    return CallNamedInstanceMgr([&](INamedInstanceMgr& manager) {
        return manager.SetNamedInstance(name, scopeTag, instance, flags, previous);
    });
}

HRESULT ComponentsLibGetNamedInstance(const wchar_t* name, const wchar_t* scopeTag, REFIID interfaceId, void** out)
{
    return CallNamedInstanceMgr(
        [&](INamedInstanceMgr& manager) { return manager.GetNamedInstance(name, scopeTag, interfaceId, out); });
}
