#include "general/componentslib/moduleinfo.h"

#include "common/errorhandling/errorhandling.h"
#include "common/helpers/guidtext.h"
#include "common/helpers/modulepaths.h"
#include "common/helpers/paths.h"
#include "general/datalayer/nodedump.h"

#include <algorithm>

CModuleInfo::CModuleInfo(const HVNodePtr& configuration)
{
    const TraceScope trace(DBG, L"CModuleInfo::CModuleInfo");
    LOG(DBG, HVNodeDump(configuration));

    m_modulePath = configuration.GetStringAttribute(L"ModulePath");
    m_forceExternalLoad = configuration.GetBoolAttributeOr(L"ForceExternalLoad", false);

    // Children are components without an alias, named by their id.
    const HVNodePtr components = configuration.GetChild(L"Components", true);
    components.ForEachChild(
        [&](const HVNodePtr& component) { m_componentIds.insert(StringToGuid(component.GetName())); });
    for (const std::wstring& alias : components.GetAttributeNames()) {
        const GUID id = components.GetGuidAttribute(alias);
        m_componentIds.insert(id);
        m_aliases.emplace(alias, id);
    }
}

std::vector<std::wstring> CModuleInfo::GetCandidatePaths() const
{
    std::vector<std::wstring> paths;
    if (IsRelativePath(m_modulePath) && !m_modulePath.starts_with(L"\\\\")) { // a share path is absolute
        paths.push_back(GetModuleFolder() + m_modulePath);
        const HMODULE module = GetCurrentModule();
        if (!IsMainExecutable(module))
            paths.push_back(GetModuleFolder(module) + m_modulePath);
    }
    paths.push_back(m_modulePath);
    paths.erase(std::unique(paths.begin(), paths.end()), paths.end());
    return paths;
}

CModuleHolder& CModuleInfo::GetModuleHolder()
{
    if (!m_holder) {
        m_holder = LoadModule();
        m_loadedModule = m_holder->GetModule();
    }
    return *m_holder;
}

std::unique_ptr<CModuleHolder> CModuleInfo::LoadModule() const
{
    const std::wstring operation = L"Loading module '" + m_modulePath + L"'";
    LOG(INFO, operation);
    for (const std::wstring& path : GetCandidatePaths()) {
        LOG(DBG, L"Loading from: " << path);
        if (!FileExists(path, true)) {
            LOG(DBG, L"Not found");
            continue;
        }
        try {
            return std::make_unique<CModuleHolder>(path);
        } catch (const HRX& error) {
            LogFailed(operation, error);
            throw;
        }
    }
    const HRES notFound = HRESULT_FROM_WIN32(ERROR_MOD_NOT_FOUND);
    LogFailed(operation, notFound);
    throw HRX(notFound);
}
