#include "general/componentslib/appexecutionconfig.h"

#include "common/errorhandling/errorhandling.h"
#include "general/componentslib/appexecution.h"
#include "general/componentslib/componentlookup.h"
#include "general/componentslib/configurationnodes.h"
#include "general/datalayer/hvstorage.h"

namespace {

std::vector<std::wstring> NamesOfType(const std::vector<HVNodePtr>& nodes, std::wstring_view type)
{
    std::vector<std::wstring> names;
    for (const HVNodePtr& node : nodes)
        if (node.GetType() == type)
            names.push_back(node.GetName());
    return names;
}

// Both accept a missing node.
std::vector<std::wstring> ReadItemNames(const HVNodePtr& node, std::wstring_view itemType)
{
    return node ? NamesOfType(node.GetChildren(), itemType) : std::vector<std::wstring>();
}

std::vector<std::wstring> ReadOrderedItemNames(const HVNodePtr& node, std::wstring_view itemType)
{
    return node ? NamesOfType(ChildNodesByPriority(node, L"Priority", 0), itemType) : std::vector<std::wstring>();
}

void ReadSeconds(const HVNodePtr& node, const wchar_t* attribute, std::chrono::seconds& value)
{
    uint32_t seconds = 0;
    if (node.TryGetULongAttribute(attribute, seconds))
        value = std::chrono::seconds(seconds);
}

} // namespace

AppExecutionConfig LoadAppExecutionConfig()
{
    AppExecutionConfig config;
    const CComponentPtr<IHVStorage> storage = GetNamedInstanceAs<IHVStorage>(L"Base.AppConfigStorage");
    const HVNodePtr node =
        RetrieveNodeByPathFromStorage(storage.Get(), JoinNodePaths(L"Configuration", L"AppExecution"), false);
    LOG(DBG, L"Config: " << node.Get());
    if (!node)
        return config;

    if (const HVNodePtr scopes = node.GetChild(L"GlobalScopes"))
        config.globalScopeTags = ReadOrderedItemNames(scopes, L"ScopeTagItem");
    config.activations[AppStarting] = ReadOrderedItemNames(node.GetChild(L"ActivateOnStarting"), L"InstanceItem");
    config.activations[AppRunning] = ReadOrderedItemNames(node.GetChild(L"ActivateOnRunning"), L"InstanceItem");
    config.subscribers = ReadOrderedItemNames(node.GetChild(L"AppEventSubscribers"), L"InstanceItem");
    config.perHostUniqueIds = ReadItemNames(node.GetChild(L"EnsurePerHostUniqueness"), L"PerHostUniqueId");
    ReadSeconds(node, L"ReportRunningMinRetryIntervalS", config.minimumRetryInterval);
    ReadSeconds(node, L"ReportRunningMaxRetryIntervalS", config.maximumRetryInterval);
    ReadSeconds(node, L"ReportRunningWarningTimeoutS", config.warningTimeout);
    return config;
}
