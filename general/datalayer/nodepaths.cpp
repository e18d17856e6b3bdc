#include "general/datalayer/nodepaths.h"

#include <algorithm>

namespace {

HVNodePtr Climb(HVNodePtr node, std::wstring_view levels)
{
    size_t position = 0;
    std::wstring component;
    while (node && NextNodePathComponent(levels, position, component))
        node = node.GetParent();
    return node;
}

HVNodePtr Descend(HVNodePtr node, std::wstring_view path)
{
    size_t position = 0;
    std::wstring component;
    while (node && NextNodePathComponent(path, position, component))
        node = node.GetChild(component);
    return node;
}

HVNodePtr Find(const HVNodePtr& base, std::wstring_view path, bool belowBaseOnly)
{
    if (!path.starts_with(L'\\'))
        return Descend(base, path);
    const std::wstring basePath = base.GetFullPath();
    const CommonNodePath common = CommonNodePathPrefix(basePath, path);
    if (common.length < 2 || (belowBaseOnly && !common.firstRest.empty()))
        return {};
    return Descend(Climb(base, common.firstRest), common.secondRest);
}

} // namespace

HVNodePtr FindNodeByPath(const HVNodePtr& base, std::wstring_view path, uint32_t flags)
{
    HVNodePtr node = Find(base, path, (flags & FindBelowBaseOnly) != 0);
    if (!node && (flags & FindMustExist))
        ThrowHR(HVNODE_E_NOT_FOUND);
    return node;
}

CommonNodePath CommonNodePathPrefix(std::wstring_view first, std::wstring_view second)
{
    const auto endsName = [](std::wstring_view path, size_t i) { return i >= path.size() || path[i] == L'\\'; };
    const auto rest = [](std::wstring_view path, size_t length) {
        path.remove_prefix(std::min(length, path.size()));
        return path.starts_with(L'\\') ? path.substr(1) : path;
    };
    size_t length = 1;
    for (size_t i = 1;; ++i) {
        if (endsName(first, i) && endsName(second, i))
            length = i;
        if (i >= first.size() || i >= second.size() || first[i] != second[i])
            return {length, rest(first, length), rest(second, length)};
    }
}

bool NextNodePathComponent(std::wstring_view path, size_t& position, std::wstring& component)
{
    if (position == 0 && path.starts_with(L'\\'))
        position = 1;
    if (position >= path.size())
        return false;
    const size_t end = std::min(path.find(L'\\', position), path.size());
    component = path.substr(position, end - position);
    position = std::min(end + 1, path.size());
    return true;
}
