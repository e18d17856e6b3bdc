#include "common/datalayer/storagedataloader.h"

#include "common/datalayer/nodefiles.h"
#include "common/errorhandling/errorhandling.h"
#include "common/helpers/modulepaths.h"
#include "common/helpers/paths.h"
#include "common/helpers/strings.h"
#include "general/datalayer/nodedump.h"

#include <algorithm>

// The context that an include passes to the included document.
struct CStorageDataLoader::LoadContext {
    IComponentBase* group;
    std::wstring baseFolder;                 // folder of the including document; empty if it is not a file
    std::vector<std::wstring> openDocuments; // the include chain from the first document to this one

    // Rejects circular includes.
    LoadContext Enter(const std::wstring& document) const
    {
        if (std::ranges::find(openDocuments, document) != openDocuments.end()) {
            LOG(ERR, L"The document includes itself: " << document);
            ThrowHR(HRESULT_FROM_WIN32(ERROR_INVALID_DATA));
        }
        LoadContext entered = *this;
        entered.openDocuments.push_back(document);
        return entered;
    }
};

CStorageDataLoader::CStorageDataLoader(IHVStorage* storage, uint32_t flags, HMODULE resourceModule)
    : m_storage(storage)
    , m_flags(flags)
    , m_resourceModule(resourceModule)
{
    CheckPointerOrThrow(storage);
    m_searchFolders.push_back(GetModuleFolder());
    const HMODULE module = GetCurrentModule();
    if (!IsMainExecutable(module))
        m_searchFolders.push_back(GetModuleFolder(module));
}

template <class Load>
void CStorageDataLoader::LoadInGroup(Load&& load)
{
    CComponentPtr<IComponentBase> group;
    HRX hr = m_storage->CreateOperationsGroup(&group);
    load(LoadContext{group.Get(), {}, {}});
    hr = m_storage->FinalizeOperationsGroup(group.Get());
}

void CStorageDataLoader::LoadFromFile(const std::wstring& file, int32_t serializationType, uint32_t options)
{
    const TraceScope trace(DBG, L"CStorageDataLoader::LoadFromFile");
    LoadInGroup([&](const LoadContext& context) { InternalLoadNodes(file, serializationType, options, context); });
}

void CStorageDataLoader::LoadNodes(const std::vector<HVNodePtr>& nodes)
{
    const TraceScope trace(DBG, L"CStorageDataLoader::LoadNodes");
    LoadInGroup([&](const LoadContext& context) { InternalLoadNodes(nodes, context); });
}

void CStorageDataLoader::LoadNodeChildren(const HVNodePtr& node, const wchar_t* parentPath)
{
    std::vector<HVNodePtr> copies;
    node.ForEachChild([&](const HVNodePtr& child) {
        copies.push_back(child.Clone());
        copies.back().SetName(NodeNameKind::ParentPath, parentPath);
    });
    LoadNodes(copies);
}

void CStorageDataLoader::InternalLoadNodes(const std::vector<HVNodePtr>& nodes, const LoadContext& context)
{
    const TraceScope trace(DBG, L"CStorageDataLoader::InternalLoadNodes");
    for (const HVNodePtr& node : nodes) {
        LOG(DBG2, L"Node: " << HVNodeDump(node));
        if (node.GetType() == L"ExternalSource") {
            IncludeDocuments(node, context);
        } else {
            IHVNode* const raw = node.Get();
            HRX hr = m_storage->StoreData(context.group, MergeNode, &raw, 1);
        }
    }
}

void CStorageDataLoader::IncludeDocuments(const HVNodePtr& source, const LoadContext& context)
{
    if (m_flags & DisallowExternalSources)
        ThrowHR(HRESULT_FROM_WIN32(ERROR_INVALID_DATA));
    std::vector<std::wstring> files(1);
    if (!source.TryGetStringAttribute(L"File", files[0]) && !source.GetStringListAttribute(L"Files", files))
        ThrowHR(HVNODE_E_NOT_FOUND);
    const int32_t serializationType = source.GetLongAttributeOr(L"SerializationType", XmlSerialization);
    const uint32_t options = source.GetULongAttributeOr(L"DeserializationOptions", 0);
    for (const std::wstring& file : files)
        InternalLoadNodes(file, serializationType, options, context);
}

void CStorageDataLoader::InternalLoadNodes(const std::wstring& file, int32_t serializationType, uint32_t options,
                                           const LoadContext& context)
{
    const TraceScope trace(DBG, L"CStorageDataLoader::InternalLoadNodes");
    LOG(DBG, L"file: " << file);

    std::wstring path = file;
    if (!(m_flags & SkipFiles) && FindFile(path, context)) {
        LOG(DBG, L"Loading from file: " << path);
        LoadContext nested = context.Enter(GetFullPath(path));
        nested.baseFolder = GetFolderOfPath(path);
        InternalLoadNodes(LoadNodesFromFile(path, serializationType, options), nested);
        return;
    }

    const std::wstring resource = GetFileName(file);
    const std::span<const std::byte> text = m_flags & SkipResources
                                                ? std::span<const std::byte>()
                                                : FindResourceData(m_resourceModule, L"HVCONF", resource);
    if (!text.data()) {
        LOG(ERR, L"Cannot find file: " << file);
        ThrowHR(HRESULT_FROM_WIN32(ERROR_FILE_NOT_FOUND));
    }
    LOG(DBG, L"Loading from resource: " << resource);
    const LoadContext nested = context.Enter(L"res:" + to_lower_invariant(resource));
    const MemoryNodeReader reader(serializationType, options,
                                  {reinterpret_cast<const char*>(text.data()), text.size()});
    InternalLoadNodes(ReadAllNodes(reader.GetDeserializer()), nested);
}

bool CStorageDataLoader::FindFile(std::wstring& path, const LoadContext& context) const
{
    // Accept an absolute or share path even if it does not exist: reading it gives the most precise error.
    if (!IsRelativePath(path) || path.starts_with(L"\\\\"))
        return true;
    const auto findIn = [&](const std::wstring& folder) {
        const bool found = FileExists(folder + path);
        if (found)
            path.insert(0, folder);
        return found;
    };
    return context.baseFolder.empty() ? std::ranges::any_of(m_searchFolders, findIn) : findIn(context.baseFolder);
}
