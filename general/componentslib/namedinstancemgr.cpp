#include "general/componentslib/namedinstancemgr.h"

#include "general/componentslib/activatorscontainer.h"
#include "general/componentslib/componentslib.h"
#include "general/componentslib/instanceactivators.h"
#include "general/componentslib/instancescontainer.h"
#include "general/componentslib/objectmodel/tracedoperation.h"

#include <algorithm>
#include <optional>
#include <ranges>

namespace {

constexpr const wchar_t* DefaultScopeTag = L"Global";

const wchar_t* OrDefault(const wchar_t* scopeTag)
{
    return scopeTag ? scopeTag : DefaultScopeTag;
}

std::wstring DescribeSearch(IInstancesContainer& container)
{
    const wchar_t* scopeTag = nullptr;
    container.GetScopeTag(&scopeTag);
    TextStream text;
    text << L"Looking in scope: " << scopeTag << L" (container: " << &container << L')';
    return text.TakeText();
}

// Releasing the last reference leaves the scope.
class CScopeGuardObject : public CComponentObjectBase {
public:
    using InterfaceMap = Interfaces<IComponentBase>;

    explicit CScopeGuardObject(INamedInstanceMgr* manager) : m_manager(manager) {}
    ~CScopeGuardObject() override
    {
        if (const HRES result = m_manager->ExitScope(this); result.Failed())
            LogFailed(L"`anonymous-namespace'::CScopeGuardObject::~CScopeGuardObject", result);
    }

private:
    const CComponentPtr<INamedInstanceMgr> m_manager;
};

} // namespace

HRESULT CNamedInstanceMgr::CreateContainer(const wchar_t* scopeTag, IInstancesContainer** container)
{
    return TracedOperation(L"CNamedInstanceMgr::CreateContainer", [&] {
        LOG(DBG, L"ScopeTag=" << scopeTag);
        CheckPointerOrThrow(scopeTag);
        CheckPointerOrThrow(container);
        *container =
            CreateComponent<IInstancesContainer, CInstancesContainer>(scopeTag, GetActivators(scopeTag)).Detach();
    });
}

HRESULT CNamedInstanceMgr::EnterScope(IInstancesContainer* container, int32_t threadRelated, IComponentBase** guard)
{
    return TracedOperation(L"CNamedInstanceMgr::EnterScope", [&] {
        LOG(DBG, L"Container=" << container);
        LOG(DBG, L"ThreadRelated=" << int32_t(threadRelated != 0));
        CheckPointerOrThrow(container);
        CheckPointerOrThrow(guard);
        if (m_shuttingDown)
            ThrowHR(COMPONENTS_E_SHUTTING_DOWN);
        if (threadRelated != 0)
            ThrowHR(E_NOTIMPL);
        const wchar_t* tag = nullptr;
        HRX hr = container->GetScopeTag(&tag);
        LOG(DBG, L"ScopeTag=" << tag);

        const ActivatorsPtr activators = GetActivators(tag);
        // Create the guard before the scope is published, because any thread that finds the scope may leave it.
        CComponentPtr<IComponentBase> newGuard = CreateComponent<IComponentBase, CScopeGuardObject>(this);
        {
            const std::lock_guard lock(m_mutex);
            if (m_shuttingDown)
                ThrowHR(COMPONENTS_E_SHUTTING_DOWN);
            if (std::ranges::find(m_scopes, tag, &EnteredScope::tag) != m_scopes.end())
                ThrowHR(COMPONENTS_E_SCOPE_ENTERED);
            m_scopes.push_back({{container, activators}, tag, newGuard.Get()});
        }
        activators->ProcessAutoActivate(*container);
        LOG(DBG, L"result: ScopeGuard=" << newGuard.Get());
        *guard = newGuard.Detach();
    });
}

HRESULT CNamedInstanceMgr::ExitScope(IComponentBase* guard)
{
    return TracedOperation(L"CNamedInstanceMgr::ExitScope", [&] {
        LOG(DBG, L"ScopeGuard=" << guard);
        CComponentPtr<IInstancesContainer> container;
        {
            const std::lock_guard lock(m_mutex);
            const auto scope = std::ranges::find(m_scopes, guard, &EnteredScope::guard);
            if (guard && scope != m_scopes.end()) {
                container = scope->container;
                scope->guard = nullptr;
            }
        }
        if (!container) {
            LOG(DBG, L"ScopeGuard is already released");
            return S_FALSE;
        }
        // The scope stays entered while its instances are shut down, because they may still need each other.
        LOG(DBG, L"Shutting down container: " << container.Get());
        container->Shutdown();
        const std::lock_guard lock(m_mutex);
        std::erase_if(m_scopes, [&](const EnteredScope& scope) { return scope.container == container; });
        return S_OK;
    });
}

HRESULT CNamedInstanceMgr::Shutdown()
{
    return TracedOperation(L"CNamedInstanceMgr::Shutdown", [&] {
        std::vector<EnteredScope> scopes;
        {
            const std::lock_guard lock(m_mutex);
            m_shuttingDown = true;
            scopes = m_scopes;
        }
        for (const EnteredScope& scope : std::views::reverse(scopes)) {
            LOG(DBG, L"Shutting down container: " << scope.container.Get() << L" ScopeTag: '" << scope.tag << L"'");
            ExitScope(scope.guard);
        }
        while (!scopes.empty())
            scopes.pop_back(); // releases the containers, the newest first
        decltype(m_activators) activators;
        const std::lock_guard lock(m_mutex);
        activators.swap(m_activators);
    });
}

HRESULT CNamedInstanceMgr::GetScopeContainer(const wchar_t* scopeTag, IInstancesContainer** container)
{
    return TracedOperation(L"CNamedInstanceMgr::GetScopeContainer", [&] {
        LOG(DBG, L"ScopeTag=" << scopeTag);
        CheckPointerOrThrow(container);
        CComponentPtr<IInstancesContainer> found = FindScope(OrDefault(scopeTag)).container;
        LOG(DBG, L"result: container=" << found.Get());
        *container = found.Detach();
    });
}

HRESULT CNamedInstanceMgr::AddConfiguration(IHVNode* instances)
{
    return TracedOperation(L"CNamedInstanceMgr::AddConfiguration", [&] {
        CheckPointerOrThrow(instances);
        const HVNodePtr node(instances);
        if (node.GetName() == L"Instances")
            node.ForEachChild([this](const HVNodePtr& child) { AddInstanceInfo(child); });
        else
            AddInstanceInfo(node);
    });
}

void CNamedInstanceMgr::AddInstanceInfo(const HVNodePtr& declaration)
{
    if (declaration.GetType() == L"InstanceInfo")
        GetActivators(declaration.GetStringAttributeOrDefault(L"ScopeTag", DefaultScopeTag))
            ->AddInstanceInfo(declaration);
}

HRESULT CNamedInstanceMgr::SetNamedInstance(const wchar_t* name, const wchar_t* scopeTag, IComponentBase* instance,
                                            uint32_t flags, IComponentBase** previous)
{
    return TracedOperation(L"CNamedInstanceMgr::SetNamedInstance", [&] {
        LOG(DBG, L"InstanceName=" << name);
        LOG(DBG, L"ScopeTag=" << scopeTag);
        LOG(DBG, L"NewInstance=" << instance);
        LOG(DBG, L"Options=" << flags);
        CheckPointerOrThrow(name);
        if (m_shuttingDown)
            ThrowHR(COMPONENTS_E_SHUTTING_DOWN);
        HRX hr = FindScope(OrDefault(scopeTag)).container->SetNamedInstance(name, instance, flags, previous);
    });
}

HRESULT CNamedInstanceMgr::GetNamedInstance(const wchar_t* name, const wchar_t* scopeTag, REFIID interfaceId,
                                            void** out)
{
    const TraceScope trace(DBG2, L"CNamedInstanceMgr::GetNamedInstance");
    try {
        if (IsLogEnabled(DBG2)) { // checked once: this runs for every signal
            LOG(DBG2, L"InstanceName=" << name);
            LOG(DBG2, L"ScopeTag=" << scopeTag);
            LOG(DBG2, L"iid=" << interfaceId);
        }
        CheckPointerOrThrow(name);
        CheckPointerOrThrow(out);
        CComponentPtr<IComponentBase> instance =
            scopeTag ? FindOrActivate(FindScope(scopeTag), name, interfaceId) : FindInEveryScope(name, interfaceId);
        if (!instance)
            ThrowHR(HRESULT_FROM_WIN32(ERROR_NOT_FOUND));
        LOG(DBG2, L"result: instance=" << instance.Get());
        *out = instance.Detach();
        return S_OK;
    } catch (...) {
        return ReportFailedOperation(std::wstring(L"GetNamedInstance(") + (name ? name : L"(null)") + L")", DBG);
    }
}

CComponentPtr<IComponentBase> CNamedInstanceMgr::FindInEveryScope(const wchar_t* name, REFIID interfaceId) const
{
    std::vector<Scope> scopes;
    {
        const std::lock_guard lock(m_mutex);
        scopes.assign(m_scopes.rbegin(), m_scopes.rend());
    }
    for (const Scope& scope : scopes)
        if (CComponentPtr<IComponentBase> instance = FindOrActivate(scope, name, interfaceId))
            return instance;
    return {};
}

CComponentPtr<IComponentBase> CNamedInstanceMgr::FindOrActivate(const Scope& scope, const wchar_t* name,
                                                                REFIID interfaceId) const
{
    std::optional<TraceScope> trace;
    if (IsLogEnabled(DBG2))
        trace.emplace(DBG2, DescribeSearch(*scope.container));
    CComponentPtr<IComponentBase> instance;
    // Not an HRES: a miss is expected here, and recording call sites would be wasted time.
    const HRESULT found = scope.container->GetNamedInstance(name, interfaceId, reinterpret_cast<void**>(&instance));
    if (SUCCEEDED(found))
        return instance;
    if (found != HRESULT_FROM_WIN32(ERROR_NOT_FOUND))
        HRX hr = found;

    LOG(DBG2, L"No such instance in container - trying to activate");
    const std::shared_ptr<IInstanceActivator> activator = scope.activators->GetActivator(name);
    if (!activator) {
        LOG(DBG2, L"No activation policy found");
        return {};
    }
    if (m_shuttingDown)
        ThrowHR(COMPONENTS_E_SHUTTING_DOWN);
    return activator->Activate(*scope.container, interfaceId);
}

CNamedInstanceMgr::Scope CNamedInstanceMgr::FindScope(std::wstring_view tag) const
{
    {
        const std::lock_guard lock(m_mutex);
        const auto scope = std::ranges::find(m_scopes, tag, &EnteredScope::tag);
        if (scope != m_scopes.end())
            return *scope;
    }
    LOG(ERR, L"No active instances container for the scope: " << tag);
    ThrowHR(COMPONENTS_E_NO_CONTAINER);
}

CNamedInstanceMgr::ActivatorsPtr CNamedInstanceMgr::GetActivators(const std::wstring& scopeTag)
{
    const std::lock_guard lock(m_mutex);
    ActivatorsPtr& activators = m_activators[scopeTag];
    if (!activators)
        activators = std::make_shared<CActivatorsContainer>();
    return activators;
}
