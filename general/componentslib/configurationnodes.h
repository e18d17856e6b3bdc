#pragma once
// Reading the component configuration: paths in the configuration storage, and the order that configured items ask for.

#include "general/datalayer/hvnodeptr.h"

#include <string>
#include <string_view>
#include <vector>

class IHVStorage;

// Sorted by a whole number that each child may carry; children with the same one keep their order.
std::vector<HVNodePtr> ChildNodesByPriority(const HVNodePtr& node, WStringRef attribute, int32_t defaultValue);

std::wstring MakeAbsoluteNodePath(std::wstring_view path);
std::wstring JoinNodePaths(std::wstring_view first, std::wstring_view second); // \first\second

// A copy of the node with its whole subtree; empty when nothing is stored there, or thrown when it must exist.
HVNodePtr RetrieveNodeByPathFromStorage(IHVStorage* storage, const std::wstring& path, bool mustExist);

// The name of the node that keeps the active error of a source.
std::wstring MakeErrorSourceKey(std::wstring_view source);
