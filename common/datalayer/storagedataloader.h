#pragma once
// Reads a component configuration into a storage.
//
// A configuration is a document of nodes. A top node of the type "ExternalSource" includes others: one named by its
// attribute `File`, or several by the list `Files`. All other top nodes are merged into the storage in document order.
//
// A document with a relative name is looked for beside the one that includes it, or, where that did not come from disk,
// in the program's folder; and after that among the resources of the type "HVCONF".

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

// Made for one load on one thread. The storage changes when an operation has succeeded, and then at once; a failure is
// thrown as HRX.
class CStorageDataLoader {
public:
    // Looks for resources in the given module (null: the program).
    CStorageDataLoader(IHVStorage* storage, uint32_t flags, HMODULE resourceModule = nullptr);

    void LoadFromFile(const std::wstring& file, int32_t serializationType = XmlSerialization, uint32_t options = 0);
    void LoadNodes(const std::vector<HVNodePtr>& nodes); // as if they were the top nodes of a document
    void LoadNode(const HVNodePtr& node) { LoadNodes({node}); }
    void LoadNodeChildren(const HVNodePtr& node, const wchar_t* parentPath); // copies, stored below that path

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
