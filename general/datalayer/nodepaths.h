#pragma once
// Finding nodes by path. A path names the nodes from the top node down: "\Settings\Window"; without the leading
// backslash it starts at the node from which it is followed.

#include "general/datalayer/hvnodeptr.h"

enum FindNodeFlags : uint32_t {
    FindBelowBaseOnly = 1, // never climbs above the base
    FindMustExist = 2,     // throws HVNODE_E_NOT_FOUND instead of returning an empty pointer
};

HVNodePtr FindNodeByPath(const HVNodePtr& base, std::wstring_view path, uint32_t flags = 0);

// The common prefix of two absolute paths. A length of 1 is just the leading backslash.
struct CommonNodePath {
    size_t length = 1;
    std::wstring_view firstRest; // without its leading backslash
    std::wstring_view secondRest;
};
CommonNodePath CommonNodePathPrefix(std::wstring_view first, std::wstring_view second);

// Iterates over the names of a path, starting with `position` 0. Returns false at the end.
bool NextNodePathComponent(std::wstring_view path, size_t& position, std::wstring& component);
