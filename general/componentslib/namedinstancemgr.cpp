#include "general/componentslib/namedinstancemgr.h"

#include "general/componentslib/activatorscontainer.h"
#include "general/componentslib/componentslib.h"
#include "general/componentslib/instanceactivators.h"
#include "general/componentslib/instancescontainer.h"
#include "general/componentslib/tracedoperation.h"

#include <algorithm>
#include <optional>
#include <ranges>

namespace {

constexpr const wchar_t* DefaultScopeTag = L"Global";

const wchar_t* OrDefault(const wchar_t* scopeTag)
{
    return scopeTag ? scopeTag : DefaultScopeTag;
}

std::wstring DescribeSearch(const IInstancesContainer& container, const wchar_t* scopeTag)
{
    TextStream text;
    text << L"Looking in scope: " << scopeTag << L" (container: " << &container << L')';
    return text.TakeText();
}

// The last reference to it leaves the scope.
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

        const std::shared_ptr<CActivatorsContainer> activators = GetActivators(tag);
        // Made before the scope is known: whoever finds the scope can leave it.
        CComponentPtr<IComponentBase> newGuard = CreateComponent<IComponentBase, CScopeGuardObject>(this);
        {
            const std::lock_guard lock(m_mutex);
            if (m_shuttingDown)
                ThrowHR(COMPONENTS_E_SHUTTING_DOWN);
            if (std::ranges::find(m_scopes, tag, &EnteredScope::tag) != m_scopes.end())
                ThrowHR(COMPONENTS_E_SCOPE_ENTERED);
            m_scopes.push_back({tag, container, newGuard.Get()});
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
        ContainerPtr container;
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
        // The scope stays while its instances are shut down: they may still need each other.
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
        ContainerPtr found = FindContainer(OrDefault(scopeTag));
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
        HRX hr = FindContainer(OrDefault(scopeTag))->SetNamedInstance(name, instance, flags, previous);
    });
}

HRESULT CNamedInstanceMgr::GetNamedInstance(const wchar_t* name, const wchar_t* scopeTag, REFIID interfaceId,
                                            void** out)
{
    const TraceScope trace(DBG2, L"CNamedInstanceMgr::GetNamedInstance");
    try {
        if (IsLogEnabled(DBG2)) { // asked once: every signal comes this way
            LOG(DBG2, L"InstanceName=" << name);
            LOG(DBG2, L"ScopeTag=" << scopeTag);
            LOG(DBG2, L"iid=" << interfaceId);
        }
        CheckPointerOrThrow(name);
        CheckPointerOrThrow(out);
        CComponentPtr<IComponentBase> instance = scopeTag ? FindOrActivate(*FindContainer(scopeTag), name, interfaceId)
                                                          : FindInEveryScope(name, interfaceId);
        if (!instance)
            ThrowHR(HRESULT_FROM_WIN32(ERROR_NOT_FOUND));
        LOG(DBG2, L"result: instance=" << instance.Get());
        *out = instance.Detach();
        return S_OK;
    } catch (...) {
        const std::wstring operation = std::wstring(L"GetNamedInstance(") + (name ? name : L"(null)") + L")";
        return ReportFailedOperation(operation.c_str(), DBG, std::source_location::current());
    }
}

CComponentPtr<IComponentBase> CNamedInstanceMgr::FindInEveryScope(const wchar_t* name, REFIID interfaceId) const
{
    std::vector<ContainerPtr> containers;
    {
        const std::lock_guard lock(m_mutex);
        containers.reserve(m_scopes.size());
        for (const EnteredScope& scope : std::views::reverse(m_scopes))
            containers.push_back(scope.container);
    }
    for (const ContainerPtr& container : containers)
        if (CComponentPtr<IComponentBase> instance = FindOrActivate(*container, name, interfaceId))
            return instance;
    return {};
}

CComponentPtr<IComponentBase> CNamedInstanceMgr::FindOrActivate(IInstancesContainer& container, const wchar_t* name,
                                                                REFIID interfaceId) const
{
    const wchar_t* tag = nullptr;
    HRX hr = container.GetScopeTag(&tag);
    std::optional<TraceScope> trace;
    if (IsLogEnabled(DBG2))
        trace.emplace(DBG2, DescribeSearch(container, tag));
    CComponentPtr<IComponentBase> instance;
    // Not kept as an HRES: a miss is no failure, and need not pay for the call sites of one.
    const HRESULT found = container.GetNamedInstance(name, interfaceId, reinterpret_cast<void**>(&instance));
    if (SUCCEEDED(found))
        return instance;
    if (found != HRESULT_FROM_WIN32(ERROR_NOT_FOUND))
        hr = found;

    LOG(DBG2, L"No such instance in container - trying to activate");
    const std::shared_ptr<IInstanceActivator> activator = FindActivator(tag, name);
    if (!activator) {
        LOG(DBG2, L"No activation policy found");
        return {};
    }
    if (m_shuttingDown)
        ThrowHR(COMPONENTS_E_SHUTTING_DOWN);
    return activator->Activate(container, interfaceId);
}

CNamedInstanceMgr::ContainerPtr CNamedInstanceMgr::FindContainer(std::wstring_view scopeTag) const
{
    {
        const std::lock_guard lock(m_mutex);
        const auto scope = std::ranges::find(m_scopes, scopeTag, &EnteredScope::tag);
        if (scope != m_scopes.end())
            return scope->container;
    }
    LOG(ERR, L"No active instances container for the scope: " << scopeTag);
    ThrowHR(COMPONENTS_E_NO_CONTAINER);
}

std::shared_ptr<CActivatorsContainer> CNamedInstanceMgr::GetActivators(const std::wstring& scopeTag)
{
    const std::lock_guard lock(m_mutex);
    std::shared_ptr<CActivatorsContainer>& activators = m_activators[scopeTag];
    if (!activators)
        activators = std::make_shared<CActivatorsContainer>();
    return activators;
}

std::shared_ptr<IInstanceActivator> CNamedInstanceMgr::FindActivator(std::wstring_view scopeTag,
                                                                     const wchar_t* name) const
{
    std::shared_ptr<CActivatorsContainer> activators;
    {
        const std::lock_guard lock(m_mutex);
        const auto found = m_activators.find(scopeTag);
        if (found == m_activators.end())
            return nullptr;
        activators = found->second;
    }
    return activators->GetActivator(name);
}
