#pragma once
// Storages: trees of nodes that are found by path, changed in groups, and observed by sinks.
//
//     CComponentPtr<IHVStorage> storage = CreateStorageByType(MemoryStorageType); // storagefactory.h
//     IHVNode* node = settings.Get();
//     HRX hr = storage->StoreData(nullptr, MergeNode, &node, 1);
//     hr = storage->RetrieveData(MakeFilterByPathNode(L"\\Settings").Get(), nullptr, &found, 1, &count);
//
// A storage is thread-safe. It stores and returns copies of nodes. A node is stored at its own path: its parent path
// selects the parent ("\" for the top level), and its name identifies it there.
//
// Every change belongs to a group of operations. A group is atomic: other threads see all of its changes at once, or
// none if an operation fails or a sink rejects the group.

#include "general/componentslib/objectmodel/componentbase.h"
#include "general/datalayer/hvnodeptr.h"

constexpr HRESULT HVSTORAGE_E_NAME_EXISTS = MakeResult(0x80040301); // another storage has the name
constexpr HRESULT HVSTORAGE_E_NO_PARENT = MakeResult(0x80040303);
constexpr HRESULT HVSTORAGE_E_INVALID_PATH = MakeResult(0x80040304);
constexpr HRESULT HVSTORAGE_E_INVALID_FILTER = MakeResult(0x80040305);

// How a stored node is merged into an existing node at the same path. The type is replaced unless the new one is empty.
enum HVMergeMode : int32_t {
    MergeNode = 0,              // keeps attributes and children that only the old node has
    MergeFlaggedAttributes = 1, // the same, but copies only the new node's flagged attributes
    ReplaceAttributesOnly = 2,  // replaces all attributes and the type, even if empty; keeps children
    ReplaceWholeNode = 3,       // replaces all content, but keeps the node's identity
};

// The caller owns a reference to each returned node. With a null `group` a change is applied immediately. Otherwise a
// snapshot of it is queued and FinalizeOperationsGroup applies it; a group that is released before that changes
// nothing. A storage must outlive its groups. The order of the operations is a binary contract with other modules.
class IHVStorage : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{8EF91B5E-1B76-4811-8A4F-DFA0328AD473}"_guid;

    virtual HRESULT CreateOperationsGroup(IComponentBase** group) = 0;
    virtual HRESULT FinalizeOperationsGroup(IComponentBase* group) = 0;
    virtual HRESULT StoreData(IComponentBase* group, int32_t mode, IHVNode* const* nodes, uint32_t count) = 0;
    // Deletes the selected nodes and their subtrees. The filter is evaluated when the change is applied.
    virtual HRESULT DeleteData(IComponentBase* group, IHVNode* filter) = 0;
    // Returns at most `maximumCount` of the selected nodes. `context`, if not null, receives a cursor from which
    // RetrieveNextData returns the rest. A context is not thread-safe.
    virtual HRESULT RetrieveData(IHVNode* filter, IComponentBase** context, IHVNode** nodes, uint32_t maximumCount,
                                 uint32_t* count) = 0;
    // The selection is fixed, but each node is copied in its current state.
    virtual HRESULT RetrieveNextData(IComponentBase* context, IHVNode** nodes, uint32_t maximumCount,
                                     uint32_t* count) = 0;

protected:
    ~IHVStorage() = default;
};

// Selects the node at an absolute path, or with `isParent` its children ("\" has the top-level nodes). `maximumDepth`
// is the number of levels below each node that are copied with it.
HVNodePtr MakeFilterByPathNode(WStringRef path, bool isParent = false, int32_t maximumDepth = AllNodeLevels);

enum HVNodeChange : int32_t {
    NodeRemoved = 1,       // old node: the removed one
    NodeAdded = 2,         // new node: the added one
    NodeChanged = 4,       // old node: a copy from before, without children
    NodeChildrenAdded = 8, // for this and the next, old and new node are the parent
    NodeChildrenRemoved = 16,
};

// Valid only during the call. The nodes are the storage's own, not copies, so a sink must not modify them.
struct HVModificationRecord {
    int32_t changes;
    const wchar_t* path; // full path; a removed node keeps the one it had
    IHVNode* oldNode;
    IHVNode* newNode;
    const wchar_t* attributeNames; // for NodeChanged: each name with its NUL, and one more NUL; else null
};

// Notified of each group, on the thread that applies it: OnStart, OnModified for each change in order, OnPreCommit,
// OnFinish. If OnModified or OnPreCommit fails, the group is rolled back.
//
// The storage is locked during the notifications. A sink may read and change the same storage; its changes form a
// separate group, which is rolled back together with the notified group. A sink must not wait for another thread that
// uses the storage.
class IHVModifySink : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{DB181091-87D3-40CE-AB52-7B2E0E59C84E}"_guid;

    virtual HRESULT OnStart() = 0; // the result is ignored
    virtual HRESULT OnModified(const HVModificationRecord* record) = 0;
    virtual HRESULT OnPreCommit() = 0;
    virtual void OnFinish(BOOL succeeded) = 0;

protected:
    ~IHVModifySink() = default;
};

// Both wait until no notification is running on another thread, so the sink is never called after Unadvise. Both fail
// when called from a notification.
class IHVModifySinkRegistry : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{35FB6A0B-C2D7-4410-B599-5D84F57E0D37}"_guid;

    virtual HRESULT Advise(IHVModifySink* sink, GUID* cookie) = 0;
    virtual HRESULT Unadvise(const GUID* cookie) = 0;

protected:
    ~IHVModifySinkRegistry() = default;
};
