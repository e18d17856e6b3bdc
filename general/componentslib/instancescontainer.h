#pragma once
// Holds the named instances of one scope.
//
// Any thread may call it, and so may its own instances while they are shut down and released: the lock guards the table
// alone, and no instance is called or released under it.

#include "general/componentslib/componentmanagers.h"
#include "general/componentslib/objectmodel/componentobject.h"

#include <list>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <unordered_set>
#include <vector>

class CActivatorsContainer;

class CInstancesContainer : public CComponentObjectBase, public IInstancesContainer {
public:
    using InterfaceMap = Interfaces<IInstancesContainer>;

    // The activators of the scope live as long as any of its containers.
    CInstancesContainer(std::wstring scopeTag, std::shared_ptr<CActivatorsContainer> activators);
    ~CInstancesContainer() override;

    // Asks every instance that is an IShutdown once, also those that come in meanwhile; one that comes later is asked
    // as the container goes. What fails is logged.
    HRESULT Shutdown() override;
    HRESULT GetScopeTag(const wchar_t** tag) override;
    HRESULT SetNamedInstance(const wchar_t* name, IComponentBase* instance, uint32_t flags,
                             IComponentBase** previous) override;
    HRESULT GetNamedInstance(const wchar_t* name, REFIID interfaceId, void** out) override;
    HRESULT IsShuttingDown(BOOL* out) override; // it stays so; instances can still be set and found

private:
    struct Entry {
        CComponentPtr<IComponentBase> Resolve() const; // empty when a weakly held instance is gone

        CComponentPtr<IComponentBase> instance;
        CComponentPtr<IWeakReference> weakReference; // instead of the instance
    };
    using NamedEntry = std::pair<std::wstring, Entry>;
    using Entries = std::list<NamedEntry>;

    // Those that a shutdown has asked. They are kept, so that no later instance has the address of one.
    struct AskedInstances {
        std::vector<CComponentPtr<IShutdown>> instances;
        std::unordered_set<IShutdown*> addresses;
    };

    Entries CopyEntries() const;
    std::optional<NamedEntry> TakeNewest();
    void ForgetDead(std::wstring_view name, const Entry& entry);
    static bool ShutdownInstances(const Entries& entries, AskedInstances& asked);

    const std::wstring m_scopeTag;
    const std::shared_ptr<CActivatorsContainer> m_activators;
    std::atomic<bool> m_shuttingDown{false};
    mutable std::mutex m_mutex;
    Entries m_entries; // the newest first
    std::map<std::wstring, Entries::iterator, std::less<>> m_entriesByName;
};
