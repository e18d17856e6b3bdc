#include "general/componentslib/instancescontainer.h"

#include "general/componentslib/componentlookup.h"
#include "general/componentslib/objectmodel/tracedoperation.h"

#include <ranges>

CComponentPtr<IComponentBase> CInstancesContainer::Entry::Resolve() const
{
    return weakReference ? ResolveWeakReference<IComponentBase>(weakReference) : instance;
}

CInstancesContainer::CInstancesContainer(std::wstring scopeTag, std::shared_ptr<CActivatorsContainer> activators)
    : m_scopeTag(std::move(scopeTag))
    , m_activators(std::move(activators))
{
}

CInstancesContainer::~CInstancesContainer()
{
    const TraceScope trace(DBG3, L"CInstancesContainer::~CInstancesContainer");
    if (m_shuttingDown)
        Shutdown(); // for instances that were still being created when the scope ended
    while (TakeNewest()) {
    }
}

HRESULT CInstancesContainer::GetScopeTag(const wchar_t** tag)
{
    return InterfaceBody([&] {
        CheckPointerOrThrow(tag);
        *tag = m_scopeTag.c_str();
    });
}

HRESULT CInstancesContainer::IsShuttingDown(BOOL* out)
{
    if (!out)
        return E_POINTER;
    *out = m_shuttingDown;
    return S_OK;
}

HRESULT CInstancesContainer::SetNamedInstance(const wchar_t* name, IComponentBase* instance, uint32_t flags,
                                              IComponentBase** previous)
{
    const auto body = [&] {
        CheckPointerOrThrow(name);
        LOG(DBG3, L"InstanceName: " << name);
        if (flags & ~uint32_t(Weak))
            ThrowHR(E_NOTIMPL);

        Entries added;
        if (instance && (flags & Weak))
            added.push_back({name, {nullptr, QueryWeakReference(instance)}});
        else if (instance)
            added.push_back({name, {instance, nullptr}});
        Entries former; // released without the lock
        {
            const std::lock_guard lock(m_mutex);
            if (const auto known = m_entriesByName.find(std::wstring_view(name)); known != m_entriesByName.end()) {
                former.splice(former.begin(), m_entries, known->second);
                if (instance)
                    known->second = added.begin();
                else
                    m_entriesByName.erase(known);
            } else if (instance) {
                m_entriesByName.emplace(name, added.begin());
            }
            m_entries.splice(m_entries.begin(), added);
        }
        if (previous)
            *previous = former.empty() ? nullptr : former.front().second.Resolve().Detach();
    };
    return TracedOperation(L"CInstancesContainer::SetNamedInstance", body, DBG3, DBG3);
}

HRESULT CInstancesContainer::GetNamedInstance(const wchar_t* name, REFIID interfaceId, void** out)
{
    const auto body = [&] {
        LOG(DBG3, L"InstanceName: " << name);
        CheckPointerOrThrow(name);
        CheckPointerOrThrow(out);
        Entry entry;
        {
            const std::lock_guard lock(m_mutex);
            const auto found = m_entriesByName.find(std::wstring_view(name));
            if (found == m_entriesByName.end())
                return HRESULT_FROM_WIN32(ERROR_NOT_FOUND);
            entry = found->second->second;
        }
        const CComponentPtr<IComponentBase> instance = entry.Resolve();
        if (!instance) {
            ForgetDead(name, entry);
            return HRESULT_FROM_WIN32(ERROR_NOT_FOUND);
        }
        HRX hr = instance->QueryInterface(interfaceId, out);
        return S_OK;
    };
    return TracedOperation(L"CInstancesContainer::GetNamedInstance", body, DBG3, DBG3);
}

// Removes the entry unless another instance has taken the name meanwhile.
void CInstancesContainer::ForgetDead(std::wstring_view name, const Entry& entry)
{
    const std::lock_guard lock(m_mutex);
    const auto found = m_entriesByName.find(name);
    if (found == m_entriesByName.end() || found->second->second.weakReference != entry.weakReference)
        return;
    m_entries.erase(found->second); // not the last reference: `entry` has another
    m_entriesByName.erase(found);
}

CInstancesContainer::Entries CInstancesContainer::CopyEntries() const
{
    const std::lock_guard lock(m_mutex);
    return m_entries;
}

HRESULT CInstancesContainer::Shutdown()
{
    const auto body = [&] {
        m_shuttingDown = true;
        AskedInstances asked;
        while (ShutdownInstances(CopyEntries(), asked)) {
        }
        while (const std::optional<NamedEntry> newest = TakeNewest()) {
            ShutdownInstances({*newest}, asked); // it may have been added just now
            LOG(DBG, L"Releasing '" << newest->first << L"'");
        }
    };
    return TracedOperation(L"CInstancesContainer::Shutdown", body, DBG3, DBG3);
}

// Shuts down the entries in reverse order. Returns false if all of them had already been shut down.
bool CInstancesContainer::ShutdownInstances(const Entries& entries, AskedInstances& asked)
{
    std::vector<std::pair<std::wstring, CComponentPtr<IShutdown>>> pending;
    for (const auto& [name, entry] : entries) {
        CComponentPtr<IShutdown> instance;
        if (FAILED(entry.Resolve().QueryInterface(instance)) || !asked.addresses.insert(instance.Get()).second)
            continue;
        asked.instances.push_back(instance);
        pending.emplace_back(name, instance);
    }
    for (const auto& next : std::views::reverse(pending)) {
        LOG(DBG, L"Shutting down '" << next.first << L"'");
        if (const HRES result = InterfaceBody([&] { HRX hr = next.second->Shutdown(); }); result.Failed())
            LOG(DBG, L"Shutdown failed for a component: " << result);
    }
    return !pending.empty();
}

std::optional<CInstancesContainer::NamedEntry> CInstancesContainer::TakeNewest()
{
    const std::lock_guard lock(m_mutex);
    if (m_entries.empty())
        return std::nullopt;
    NamedEntry newest = std::move(m_entries.front());
    m_entries.pop_front();
    m_entriesByName.erase(newest.first);
    return newest;
}
