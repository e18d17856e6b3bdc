#pragma once
// Reads a component configuration into a storage.
//
// A configuration is a document of nodes. A top node of the type "ExternalSource" includes others: one named by its
// attribute `File`, or several by the list `Files`. All other top nodes are merged into the storage in document order.
//
// A relative name is searched first in the folder of the including document (the program's folder if that document is
// not a file), then among the resources of type "HVCONF".

#include "common/helpers/componentptr.h"
#include "general/datalayer/hvstorage.h"
#include "general/datalayer/xmlnodeserializer.h"
#include "platform/modules.h"

#include <string>
#include <vector>

enum StorageDataLoaderFlags : uint32_t {
    DisallowExternalSources = 0x1, // an include fails with ERROR_INVALID_DATA
    SkipResources = 0x2,
    SkipFiles = 0x4,
};

// Use one loader for one load, on one thread. An operation changes the storage atomically, and only if it succeeds.
// Failures throw HRX.
class CStorageDataLoader {
public:
    // Looks for resources in the given module (null: the program).
    CStorageDataLoader(IHVStorage* storage, uint32_t flags, HMODULE resourceModule = nullptr);

    void LoadFromFile(const std::wstring& file, int32_t serializationType = XmlSerialization, uint32_t options = 0);
    void LoadNodes(const std::vector<HVNodePtr>& nodes); // as if they were the top nodes of a document
    void LoadNode(const HVNodePtr& node) { LoadNodes({node}); }
    void LoadNodeChildren(const HVNodePtr& node, const wchar_t* parentPath); // stores copies below that path

private:
    struct LoadContext;

    template <class Load>
    void LoadInGroup(Load&& load);
    void InternalLoadNodes(const std::vector<HVNodePtr>& nodes, const LoadContext& context);
    void InternalLoadNodes(const std::wstring& file, int32_t serializationType, uint32_t options,
                           const LoadContext& context);
    void IncludeDocuments(const HVNodePtr& source, const LoadContext& context);
    bool FindFile(std::wstring& path, const LoadContext& context) const;

    const CComponentPtr<IHVStorage> m_storage;
    const uint32_t m_flags;
    const HMODULE m_resourceModule;
    std::vector<std::wstring> m_searchFolders; // with their trailing separators
};
