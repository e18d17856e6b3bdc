#pragma once
// The in-memory storage. The component configuration, the properties of each control and the layout documents each use
// one. Callers hold it as IHVStorage.
//
// One lock guards the tree. A group holds it from its first operation to the last notification, so sinks are called
// with the lock held and may re-enter on the same thread. memorystorage.cpp implements the interfaces, and
// memorystoragechanges.cpp the changes to the tree.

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

    // Reads two options, both on by default: BuildParentNodesIfMissing and MaintainAtomicity. Without the second,
    // additions and removals of nodes are not rolled back when their group fails.
    HRESULT Configure(IHVNode* configuration) override;

    // The node "StorageVersionInfo" has the attributes StorageBackupId and StorageUsn, the number of groups that ran.
    HRESULT GetVersionInfo(IHVNode** versionInfo);
    HRESULT SetVersionInfo(IHVNode* versionInfo);
    void IncrementUsn() { ++m_usn; }

    // For filters, which run with the lock held. A null parent means the top level. A missing node gives an empty
    // result.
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

    // Merges `node` into `existing`. If `existing` is null, adds the node; if `node` is null, removes the existing one.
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
    HVNodePtr FindNode(std::wstring_view path, CPendingOperations* builder); // if given, creates missing nodes
    void AttachChild(HVNodePtr parent, const HVNodePtr& node, const std::wstring& name);
    void DetachChild(HVNodePtr parent, const HVNodePtr& node, const std::wstring& name);

    const CComponentPtr<CInnerModifySinkPool> m_sinkPool;
    std::atomic<bool> m_buildParentNodes{true};
    std::atomic<bool> m_maintainAtomicity{true};
    std::atomic<uint64_t> m_usn{0};

    ReentrantSharedMutex m_mutex; // guards the members below
    std::map<std::wstring, HVNodePtr> m_topLevelNodes;
    CPendingOperations* m_runningGroup = nullptr;
    GUID m_backupId{};
};
