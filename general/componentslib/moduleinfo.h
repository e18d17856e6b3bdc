#pragma once
// One module library as the configuration describes it: where it lies, which components it has, and the aliases by
// which they are asked for. Loads the library when it is first needed.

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
    // False: the program has the components itself, and the library is never looked for.
    bool IsForceExternalLoad() const { return m_forceExternalLoad; }

    // Loads the library unless it is loaded already; throws HRX, and the next call tries again. The modules manager
    // lets libraries start and end one at a time.
    CModuleHolder& GetModuleHolder();
    IComponentsModule* GetLoadedModule() const { return m_loadedModule; } // any thread may ask; null before
    std::vector<std::wstring> GetCandidatePaths() const; // where the library is looked for, in this order

private:
    std::unique_ptr<CModuleHolder> LoadModule() const;

    std::wstring m_modulePath;
    ComponentIds m_componentIds;
    Aliases m_aliases;
    bool m_forceExternalLoad = false;

    std::unique_ptr<CModuleHolder> m_holder;
    std::atomic<IComponentsModule*> m_loadedModule{nullptr};
};
