#include "general/datalayer/memorystorage.h"

#include "general/componentslib/objectmodel/tracedoperation.h"
#include "general/datalayer/nodedump.h"
#include "general/datalayer/nodesbypathfilter.h"

#include <shared_mutex>

namespace {

constexpr const wchar_t* versionInfoType = L"StorageVersionInfo";

const ComponentRegistration registration(MemoryStorageComponentId, &CComponentObject<CMemoryStorage>::CreateInstance);

// Logged at DBG2 only: storage operations are frequent, and callers report their own failures.
template <class Body>
HRESULT StorageOperation(const wchar_t* operation, Body&& body,
                         std::source_location place = std::source_location::current())
{
    return TracedOperation(operation, body, DBG2, DBG2, place);
}

std::vector<HVNodePtr> TakeNodes(IHVNodeFilter& filter, uint32_t maximumCount)
{
    std::vector<HVNodePtr> nodes;
    while (nodes.size() < maximumCount) {
        HVNodePtr node = filter.NextNode();
        if (!node)
            break;
        nodes.push_back(std::move(node));
    }
    return nodes;
}

// Nothing may fail once the first node has been handed over.
void HandOver(std::vector<HVNodePtr>& nodes, IHVNode** out, uint32_t* count)
{
    for (const HVNodePtr& node : nodes)
        LOG(DBG3, L"Retreived node: " << HVNodeDump(node));
    for (HVNodePtr& node : nodes)
        *out++ = node.Detach();
    if (count)
        *count = uint32_t(nodes.size());
}

} // namespace

CMemoryStorage::CMemoryStorage() : m_sinkPool(CreateComponent<CInnerModifySinkPool, CInnerModifySinkPool>())
{
}

HRESULT CMemoryStorage::Configure(IHVNode* configuration)
{
    return TracedOperation(L"CMemoryStorage::Configure", [&] {
        CheckPointerOrThrow(configuration);
        const HVNodePtr node(configuration);
        LOG(DBG, L"Config: " << HVNodeDump(node));
        m_buildParentNodes = node.GetBoolAttributeOr(L"BuildParentNodesIfMissing", true);
        m_maintainAtomicity = node.GetBoolAttributeOr(L"MaintainAtomicity", true);
    });
}

CMemoryStorage::OperationsPtr CMemoryStorage::MakeOperations()
{
    return CreateComponent<CPendingOperations, CPendingOperations>(*this);
}

CMemoryStorage::OperationsPtr CMemoryStorage::GetOperations(IComponentBase* group)
{
    if (!group)
        return MakeOperations();
    OperationsPtr operations;
    HRX hr = CComponentPtr<IComponentBase>(group).QueryInterface(operations);
    if (&operations->GetStorage() != this)
        ThrowHR(E_INVALIDARG); // it would change another storage without holding its lock
    return operations;
}

HRESULT CMemoryStorage::CreateOperationsGroup(IComponentBase** group)
{
    return StorageOperation(L"CMemoryStorage::CreateOperationsGroup", [&] {
        if (!group)
            ThrowHR(E_INVALIDARG);
        *group = MakeOperations().Detach();
    });
}

HRESULT CMemoryStorage::FinalizeOperationsGroup(IComponentBase* group)
{
    return StorageOperation(L"CMemoryStorage::FinalizeOperationsGroup", [&] {
        LOG(DBG2, L"GroupContext: " << static_cast<const void*>(group));
        CheckPointerOrThrow(group);
        ExecuteGroup(*GetOperations(group));
    });
}

void CMemoryStorage::ExecuteGroup(CPendingOperations& operations)
{
    std::lock_guard lock(m_mutex);
    operations.KeepChanges(); // do not roll back the changes of an earlier run
    CPendingOperations* const enclosing = std::exchange(m_runningGroup, &operations);
    try {
        m_sinkPool->OnStart();
        operations.Execute();
        LOG(DBG2, L"Signaling PreCommit");
        HRX hr = m_sinkPool->OnPreCommit();
        if (enclosing) // called from a sink: its changes depend on the enclosing group
            operations.KeepChangesWith(*enclosing);
        m_runningGroup = enclosing;
    } catch (...) {
        operations.Rollback();
        m_runningGroup = enclosing;
        LOG(DBG2, L"Signaling Finish (failed): " << CurrentExceptionText().Format());
        m_sinkPool->OnFinish(FALSE);
        throw;
    }
    LOG(DBG2, L"Signaling Finish (successful)");
    m_sinkPool->OnFinish(TRUE);
}

HRESULT CMemoryStorage::StoreData(IComponentBase* group, int32_t mode, IHVNode* const* nodes, uint32_t count)
{
    return StorageOperation(L"CMemoryStorage::StoreData", [&] {
        LOG(DBG2, L"GroupContext: " << static_cast<const void*>(group));
        LOG(DBG2, L"Mode: " << mode);
        LOG(DBG2, L"Count: " << count);
        CheckPointerOrThrow(nodes);
        const OperationsPtr operations = GetOperations(group);
        for (uint32_t i = 0; i < count; ++i) {
            HVNodePtr node(nodes[i]);
            LOG(DBG3, L"Storing: " << HVNodeDump(node));
            if (group) // copy: the caller may change its node before the group is finalized
                node = node.Clone();
            operations->AddOperation([this, mode, node, &target = *operations] { StoreNode(mode, node, target); });
        }
        if (!group)
            ExecuteGroup(*operations);
    });
}

HRESULT CMemoryStorage::DeleteData(IComponentBase* group, IHVNode* filter)
{
    return StorageOperation(L"CMemoryStorage::DeleteData", [&] {
        LOG(DBG2, L"GroupContext: " << static_cast<const void*>(group));
        LOG(DBG2, L"Filter: " << HVNodeDump(filter));
        CheckPointerOrThrow(filter);
        const OperationsPtr operations = GetOperations(group);
        const CComponentPtr<IHVNodeFilter> selection = CreateNodeFilter(filter, true);
        operations->AddOperation([this, selection, &target = *operations] { DeleteNodes(*selection, target); });
        if (!group)
            ExecuteGroup(*operations);
    });
}

HRESULT CMemoryStorage::RetrieveData(IHVNode* filter, IComponentBase** context, IHVNode** nodes, uint32_t maximumCount,
                                     uint32_t* count)
{
    return StorageOperation(L"CMemoryStorage::RetrieveData", [&] {
        LOG(DBG2, L"Filter: " << HVNodeDump(filter));
        CheckPointerOrThrow(filter);
        CheckPointerOrThrow(nodes);
        CComponentPtr<IHVNodeFilter> selection = CreateNodeFilter(filter, false);
        std::vector<HVNodePtr> copies;
        {
            // Copy under the lock too, so that no reader sees a partly applied group.
            std::shared_lock lock(m_mutex);
            selection->SelectNodes(*this);
            copies = TakeNodes(*selection, maximumCount);
        }
        HandOver(copies, nodes, count);
        if (context) {
            *context = selection.Detach();
            LOG(DBG2, L"RetrievalContext: " << static_cast<const void*>(*context));
        }
    });
}

HRESULT CMemoryStorage::RetrieveNextData(IComponentBase* context, IHVNode** nodes, uint32_t maximumCount,
                                         uint32_t* count)
{
    return StorageOperation(L"CMemoryStorage::RetrieveNextData", [&] {
        LOG(DBG2, L"RetrievalContext: " << static_cast<const void*>(context));
        LOG(DBG2, L"MaxNodesCount: " << maximumCount);
        CheckPointerOrThrow(context);
        CheckPointerOrThrow(nodes);
        CComponentPtr<IHVNodeFilter> selection;
        HRX hr = CComponentPtr<IComponentBase>(context).QueryInterface(selection);
        std::vector<HVNodePtr> copies = TakeNodes(*selection, maximumCount);
        HandOver(copies, nodes, count);
    });
}

HRESULT CMemoryStorage::Advise(IHVModifySink* sink, GUID* cookie)
{
    return StorageOperation(L"CMemoryStorage::Advise", [&] { HRX hr = m_sinkPool->Advise(sink, cookie); });
}

HRESULT CMemoryStorage::Unadvise(const GUID* cookie)
{
    return StorageOperation(L"CMemoryStorage::Unadvise", [&] { HRX hr = m_sinkPool->Unadvise(cookie); });
}

HRESULT CMemoryStorage::GetVersionInfo(IHVNode** versionInfo)
{
    return StorageOperation(L"CMemoryStorage::GetVersionInfo", [&] {
        CheckPointerOrThrow(versionInfo);
        *versionInfo = nullptr;
        HVNodePtr node = make_node(nullptr, versionInfoType);
        std::shared_lock lock(m_mutex);
        node.SetGuidAttribute(L"StorageBackupId", m_backupId);
        node.SetLongLongAttribute(L"StorageUsn", int64_t(m_usn));
        *versionInfo = node.Detach();
    });
}

HRESULT CMemoryStorage::SetVersionInfo(IHVNode* versionInfo)
{
    return StorageOperation(L"CMemoryStorage::SetVersionInfo", [&] {
        CheckPointerOrThrow(versionInfo);
        const HVNodePtr node(versionInfo);
        if (node.GetType() != versionInfoType)
            ThrowHR(E_INVALIDARG);
        std::lock_guard lock(m_mutex);
        m_backupId = node.GetGuidAttribute(L"StorageBackupId");
        m_usn = node.GetULongLongAttribute(L"StorageUsn");
    });
}
