#pragma once
// Reading many nodes out of a node storage.

#include "general/datalayer/hvnodeptr.h"
#include "general/datalayer/hvstorage.h"

namespace ZRILibrary {

// Copies of the nodes below the path, each with its subtree. Throws HRX when the storage fails.
std::vector<HVNodePtr> read_subtree(IHVStorage& storage, const std::wstring& path, uint32_t maximumCount = UINT32_MAX);

// A node "AppConfig" around all top-level nodes, as ComponentsLibInitialize takes it. Empty for an empty storage.
HVNodePtr read_app_config(IHVStorage& storage);
// The same for a configuration file with its includes; `flags` are StorageDataLoaderFlags. Empty when it fails to load.
HVNodePtr load_app_config_file(const std::wstring& path, uint32_t flags);

} // namespace ZRILibrary
