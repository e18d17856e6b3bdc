#pragma once
// Holds the named instances of one scope.
//
// Thread-safe. Its own instances may call it while they are shut down and released: the lock guards only the table, and
// no instance is called or released while it is held.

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

    // Calls Shutdown once on every instance that implements IShutdown, including instances added during the call.
    // Instances added later are shut down when the container is destroyed. Failures are logged.
    HRESULT Shutdown() override;
    HRESULT GetScopeTag(const wchar_t** tag) override;
    HRESULT SetNamedInstance(const wchar_t* name, IComponentBase* instance, uint32_t flags,
                             IComponentBase** previous) override;
    HRESULT GetNamedInstance(const wchar_t* name, REFIID interfaceId, void** out) override;
    HRESULT IsShuttingDown(BOOL* out) override; // never reset; instances can still be set and found

private:
    struct Entry {
        CComponentPtr<IComponentBase> Resolve() const; // null if a weakly held instance was destroyed

        CComponentPtr<IComponentBase> instance;
        CComponentPtr<IWeakReference> weakReference; // instead of the instance
    };
    using NamedEntry = std::pair<std::wstring, Entry>;
    using Entries = std::list<NamedEntry>;

    // The instances that have been shut down. They are kept alive, so that no later instance reuses their addresses.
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
