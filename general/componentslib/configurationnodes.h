#pragma once
// Helpers for reading the component configuration: storage paths, and ordering by priority.

#include "general/datalayer/hvnodeptr.h"

#include <string>
#include <string_view>
#include <vector>

class IHVStorage;

// Returns the children sorted by an optional integer attribute. The sort is stable.
std::vector<HVNodePtr> ChildNodesByPriority(const HVNodePtr& node, WStringRef attribute, int32_t defaultValue);

std::wstring MakeAbsoluteNodePath(std::wstring_view path);
std::wstring JoinNodePaths(std::wstring_view first, std::wstring_view second); // \first\second

// Returns a copy of the node and its subtree. If the node is missing, returns null, or throws if it must exist.
HVNodePtr RetrieveNodeByPathFromStorage(IHVStorage* storage, const std::wstring& path, bool mustExist);

// The name of the node that keeps the active error of a source.
std::wstring MakeErrorSourceKey(std::wstring_view source);
