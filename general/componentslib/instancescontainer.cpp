#include "general/componentslib/instancescontainer.h"

#include "general/componentslib/componentlookup.h"
#include "general/componentslib/tracedoperation.h"

#include <algorithm>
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

        Entry entry; // holds the former instance after the exchange, and releases it without the lock
        if (instance && (flags & Weak))
            entry.weakReference = QueryWeakReference(instance);
        else
            entry.instance = instance;
        {
            const std::lock_guard lock(m_mutex);
            if (instance) {
                entry.registration = ++m_registrations;
                std::swap(m_entries[name], entry);
            } else if (const auto found = m_entries.find(std::wstring_view(name)); found != m_entries.end()) {
                entry = std::move(found->second);
                m_entries.erase(found);
            }
        }
        if (previous)
            *previous = entry.Resolve().Detach();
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
            const auto found = m_entries.find(std::wstring_view(name));
            if (found == m_entries.end())
                return HRESULT_FROM_WIN32(ERROR_NOT_FOUND);
            entry = found->second;
        }
        const CComponentPtr<IComponentBase> instance = entry.Resolve();
        if (!instance) {
            Forget(name, entry);
            return HRESULT_FROM_WIN32(ERROR_NOT_FOUND);
        }
        HRX hr = instance->QueryInterface(interfaceId, out);
        return S_OK;
    };
    return TracedOperation(L"CInstancesContainer::GetNamedInstance", body, DBG3, DBG3);
}

// Another instance may have got the name in the meantime.
void CInstancesContainer::Forget(std::wstring_view name, const Entry& entry)
{
    const std::lock_guard lock(m_mutex);
    const auto found = m_entries.find(name);
    if (found != m_entries.end() && found->second.registration == entry.registration)
        m_entries.erase(found); // not the last reference: `entry` has another one
}

std::vector<CInstancesContainer::NamedEntry> CInstancesContainer::CopyEntries() const
{
    std::vector<NamedEntry> entries;
    {
        const std::lock_guard lock(m_mutex);
        entries.assign(m_entries.begin(), m_entries.end());
    }
    std::ranges::sort(entries, std::greater(), [](const NamedEntry& entry) { return entry.second.registration; });
    return entries;
}

HRESULT CInstancesContainer::Shutdown()
{
    const auto body = [&] {
        m_shuttingDown = true;
        std::vector<CComponentPtr<IShutdown>> asked;
        while (ShutdownInstances(CopyEntries(), asked)) {
        }
        while (const std::optional<NamedEntry> newest = TakeNewest()) {
            ShutdownInstances({*newest}, asked); // it may have come in just now
            LOG(DBG, L"Releasing '" << newest->first << L"'");
        }
    };
    return TracedOperation(L"CInstancesContainer::Shutdown", body, DBG3, DBG3);
}

// The last of the entries first. False when there was none left that had not been asked.
bool CInstancesContainer::ShutdownInstances(const std::vector<NamedEntry>& entries,
                                            std::vector<CComponentPtr<IShutdown>>& asked)
{
    std::vector<std::pair<std::wstring, CComponentPtr<IShutdown>>> pending;
    for (const auto& [name, entry] : entries) {
        CComponentPtr<IShutdown> instance;
        if (FAILED(entry.Resolve().QueryInterface(instance)) || std::ranges::count(asked, instance) != 0)
            continue;
        asked.push_back(instance);
        pending.emplace_back(name, instance);
    }
    for (const auto& [name, instance] : std::views::reverse(pending)) {
        LOG(DBG, L"Shutting down '" << name << L"'");
        if (const HRES result = instance->Shutdown(); result.Failed())
            LOG(DBG, L"Shutdown failed for a component: " << result);
    }
    return !pending.empty();
}

std::optional<CInstancesContainer::NamedEntry> CInstancesContainer::TakeNewest()
{
    const std::lock_guard lock(m_mutex);
    const auto newest =
        std::ranges::max_element(m_entries, {}, [](const auto& item) { return item.second.registration; });
    if (newest == m_entries.end())
        return std::nullopt;
    NamedEntry taken(newest->first, std::move(newest->second));
    m_entries.erase(newest);
    return taken;
}
