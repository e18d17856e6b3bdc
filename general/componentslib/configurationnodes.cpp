#include "general/componentslib/configurationnodes.h"

#include "common/helpers/strings.h"
#include "general/datalayer/hvstorage.h"

#include <algorithm>
#include <utility>

std::vector<HVNodePtr> ChildNodesByPriority(const HVNodePtr& node, WStringRef attribute, int32_t defaultValue)
{
    std::vector<std::pair<int32_t, HVNodePtr>> byPriority;
    node.ForEachChild([&](const HVNodePtr& child) {
        byPriority.emplace_back(child.GetLongAttributeOr(attribute, defaultValue), child);
    });
    std::ranges::stable_sort(byPriority, {}, [](const auto& item) { return item.first; });

    std::vector<HVNodePtr> children;
    for (auto& item : byPriority)
        children.push_back(std::move(item.second));
    return children;
}

std::wstring MakeAbsoluteNodePath(std::wstring_view path)
{
    std::wstring absolute(path.starts_with(L'\\') ? L"" : L"\\");
    return absolute += path;
}

std::wstring JoinNodePaths(std::wstring_view first, std::wstring_view second)
{
    return MakeAbsoluteNodePath(first) + MakeAbsoluteNodePath(second);
}

HVNodePtr RetrieveNodeByPathFromStorage(IHVStorage* storage, const std::wstring& path, bool mustExist)
{
    CheckPointerOrThrow(storage);
    HVNodePtr node;
    uint32_t count = 0;
    HRX hr = storage->RetrieveData(MakeFilterByPathNode(path).Get(), nullptr, node.ReleaseForOut(), 1, &count);
    if (count == 0 && mustExist)
        ThrowHR(HVNODE_E_NOT_FOUND);
    return node;
}

std::wstring MakeErrorSourceKey(std::wstring_view source)
{
    std::wstring key(source);
    ReplaceAll(key, L"\\", L"_");
    return key;
}
