#pragma once
// The configuration of one module library: its path, its components and their aliases. Loads the library on first use.

#include "common/helpers/componentptr.h"
#include "general/componentslib/moduleholder.h"
#include "general/datalayer/hvnodeptr.h"

#include <atomic>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

class CModuleInfo {
public:
    using ComponentIds = std::set<GUID, GuidLess>;
    using Aliases = std::map<std::wstring, GUID>;

    explicit CModuleInfo(const HVNodePtr& configuration); // a child of the node "Modules"; throws HRX

    const std::wstring& GetModulePath() const { return m_modulePath; } // as configured
    const ComponentIds& GetComponentIds() const { return m_componentIds; }
    const Aliases& GetAliases() const { return m_aliases; }
    // If false, the components are built into the program and the library is never loaded.
    bool IsForceExternalLoad() const { return m_forceExternalLoad; }

    // Loads the library if it is not loaded yet. Throws HRX on failure; the next call tries again. The modules manager
    // serialises the loading and unloading of libraries.
    CModuleHolder& GetModuleHolder();
    IComponentsModule* GetLoadedModule() const { return m_loadedModule; } // thread-safe; null until loaded
    std::vector<std::wstring> GetCandidatePaths() const;                  // in search order

private:
    std::unique_ptr<CModuleHolder> LoadModule() const;

    std::wstring m_modulePath;
    ComponentIds m_componentIds;
    Aliases m_aliases;
    bool m_forceExternalLoad = false;

    std::unique_ptr<CModuleHolder> m_holder;
    std::atomic<IComponentsModule*> m_loadedModule{nullptr};
};
