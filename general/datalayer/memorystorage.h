#pragma once
// The storage that keeps its nodes in memory: the component configuration, the properties of every control and the
// layout documents lie in one each. Callers hold it as IHVStorage.
//
// One lock guards the tree. A group runs under it from its first operation to the last notification, so sinks are
// called with the lock held and may come back on the same thread. memorystorage.cpp has the operations of the
// interfaces, memorystoragechanges.cpp what they do to the tree.

#include "general/componentslib/objectmodel/componentobject.h"
#include "general/datalayer/hvstorage.h"
#include "general/datalayer/modifysinkpoolimpl.h"
#include "general/datalayer/pendingoperations.h"
#include "general/datalayer/reentrantsharedmutex.h"

#include <map>

constexpr GUID MemoryStorageComponentId = "{A8F22B0C-0132-4F5C-8BDE-96BDDD90BEEB}"_guid;

class IHVNodeFilter;

class CMemoryStorage : public CComponentObjectBase,
                       public IHVStorage,
                       public IHVModifySinkRegistry,
                       public IConfigurable,
                       public CWeakRefSourceImpl<CMemoryStorage> {
public:
    using InterfaceMap = Interfaces<IHVStorage, IHVModifySinkRegistry, IConfigurable, IWeakRefSource>;
    class CNodesByPathFilter;

    CMemoryStorage();

    HRESULT CreateOperationsGroup(IComponentBase** group) override;
    HRESULT FinalizeOperationsGroup(IComponentBase* group) override;
    HRESULT StoreData(IComponentBase* group, int32_t mode, IHVNode* const* nodes, uint32_t count) override;
    HRESULT DeleteData(IComponentBase* group, IHVNode* filter) override;
    HRESULT RetrieveData(IHVNode* filter, IComponentBase** context, IHVNode** nodes, uint32_t maximumCount,
                         uint32_t* count) override;
    HRESULT RetrieveNextData(IComponentBase* context, IHVNode** nodes, uint32_t maximumCount, uint32_t* count) override;

    HRESULT Advise(IHVModifySink* sink, GUID* cookie) override;
    HRESULT Unadvise(const GUID* cookie) override;

    // Two options, both on unless the node says otherwise: BuildParentNodesIfMissing, and MaintainAtomicity, without
    // which added and removed nodes stay so when their group fails.
    HRESULT Configure(IHVNode* configuration) override;

    // The node "StorageVersionInfo" has the attributes StorageBackupId and StorageUsn, the number of groups that ran.
    HRESULT GetVersionInfo(IHVNode** versionInfo);
    HRESULT SetVersionInfo(IHVNode* versionInfo);
    void IncrementUsn() { ++m_usn; }

    // For filters, which are called with the lock held. No parent means the top level; what is missing is empty.
    HVNodePtr FindNode(std::wstring_view path) { return FindNode(path, nullptr); }
    std::vector<HVNodePtr> GetChildren(const HVNodePtr& parent) const;

private:
    using OperationsPtr = CComponentPtr<CPendingOperations>;

    OperationsPtr MakeOperations();
    OperationsPtr GetOperations(IComponentBase* group); // null: a new group
    void ExecuteGroup(CPendingOperations& operations);

    // Operations of a group.
    void StoreNode(int32_t mode, const HVNodePtr& node, CPendingOperations& operations);
    void DeleteNodes(IHVNodeFilter& filter, CPendingOperations& operations);

    // Merges the node into the existing one. Without an existing one it is added; without a node, the existing goes.
    void ChangeChild(int32_t mode, const HVNodePtr& parent, const HVNodePtr& existing, const HVNodePtr& node,
                     CPendingOperations& operations);
    void ApplyChange(int32_t mode, const HVNodePtr& parent, const HVNodePtr& existing, const HVNodePtr& node,
                     CPendingOperations& operations, int32_t& parentChanges);
    void AddNode(const HVNodePtr& parent, const HVNodePtr& node, CPendingOperations& operations);
    void RemoveNode(const HVNodePtr& parent, const HVNodePtr& node, CPendingOperations& operations);
    void UpdateAttributes(int32_t mode, HVNodePtr existing, const HVNodePtr& node, CPendingOperations& operations);
    void MergeChildren(int32_t mode, const HVNodePtr& existing, const HVNodePtr& node, CPendingOperations& operations,
                       int32_t& changes);
    void SignalOnModified(const HVNodePtr& oldNode, const HVNodePtr& newNode, int32_t changes,
                          const wchar_t* attributeNames = nullptr);

    HVNodePtr FindChild(const HVNodePtr& parent, const std::wstring& name) const;
    HVNodePtr FindNode(std::wstring_view path, CPendingOperations* builder); // which makes what is missing
    void AttachChild(HVNodePtr parent, const HVNodePtr& node, const std::wstring& name);
    void DetachChild(HVNodePtr parent, const HVNodePtr& node, const std::wstring& name);

    const CComponentPtr<CInnerModifySinkPool> m_sinkPool;
    std::atomic<bool> m_buildParentNodes{true};
    std::atomic<bool> m_maintainAtomicity{true};
    std::atomic<uint64_t> m_usn{0};

    ReentrantSharedMutex m_mutex; // guards what follows
    std::map<std::wstring, HVNodePtr> m_topLevelNodes;
    CPendingOperations* m_runningGroup = nullptr;
    GUID m_backupId{};
};
