#pragma once
// Storages: trees of nodes that are found by path, changed in groups, and watched by sinks.
//
//     CComponentPtr<IHVStorage> storage = CreateStorageByType(MemoryStorageType); // storagefactory.h
//     IHVNode* node = settings.Get();
//     HRX hr = storage->StoreData(nullptr, MergeNode, &node, 1);
//     hr = storage->RetrieveData(MakeFilterByPathNode(L"\\Settings").Get(), nullptr, &found, 1, &count);
//
// Any thread may call a storage. What is stored is copied, and what is retrieved are copies. A node goes to the path
// that it reports itself: its parent path names the parent ("\" for the top level), its own name its place there.
//
// Every change belongs to a group of operations. Other threads find the changes of a group all at once, or, when one of
// them fails or a sink refuses, none of them.

#include "general/componentslib/objectmodel/componentbase.h"
#include "general/datalayer/hvnodeptr.h"

constexpr HRESULT HVSTORAGE_E_NAME_EXISTS = MakeResult(0x80040301); // another storage has the name
constexpr HRESULT HVSTORAGE_E_NO_PARENT = MakeResult(0x80040303);
constexpr HRESULT HVSTORAGE_E_INVALID_PATH = MakeResult(0x80040304);
constexpr HRESULT HVSTORAGE_E_INVALID_FILTER = MakeResult(0x80040305);

// What a stored node does to the one that is at its path already. The type is replaced unless the new one is empty.
enum HVMergeMode : int32_t {
    MergeNode = 0,              // attributes and children that only the old node has stay
    MergeFlaggedAttributes = 1, // the same, but of the new node's attributes only the flagged ones count
    ReplaceAttributesOnly = 2,  // attributes that only the old node has go, children stay; an empty type counts too
    ReplaceWholeNode = 3,       // the old node becomes like the new one, and remains the same node
};

// Nodes that are given out carry a reference for the caller. A null `group` makes the change at once; with a group it
// is queued as it is now, and FinalizeOperationsGroup makes it. A group that is released before changes nothing. A
// storage must outlive its groups. The order of the operations is a binary contract with other modules.
class IHVStorage : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{8EF91B5E-1B76-4811-8A4F-DFA0328AD473}"_guid;

    virtual HRESULT CreateOperationsGroup(IComponentBase** group) = 0;
    virtual HRESULT FinalizeOperationsGroup(IComponentBase* group) = 0;
    virtual HRESULT StoreData(IComponentBase* group, int32_t mode, IHVNode* const* nodes, uint32_t count) = 0;
    // Takes what the filter selects when the change is made, with all that lies below.
    virtual HRESULT DeleteData(IComponentBase* group, IHVNode* filter) = 0;
    // Gives at most `maximumCount` of the selected nodes; `context`, unless it is null, receives what RetrieveNextData
    // gives the others from. A context belongs to one thread at a time.
    virtual HRESULT RetrieveData(IHVNode* filter, IComponentBase** context, IHVNode** nodes, uint32_t maximumCount,
                                 uint32_t* count) = 0;
    // The selection stands, but each node is copied as it is now.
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
    NodeChildrenAdded = 8, // this and the next: both are the parent
    NodeChildrenRemoved = 16,
};

// Valid only during the call. The nodes are those of the storage, not copies: a sink reads them.
struct HVModificationRecord {
    int32_t changes;
    const wchar_t* path; // full path; a removed node keeps the one it had
    IHVNode* oldNode;
    IHVNode* newNode;
    const wchar_t* attributeNames; // for NodeChanged: each name with its NUL, and one more NUL; else null
};

// Told about each group on the thread that makes the changes: OnStart, OnModified for each change in order,
// OnPreCommit, OnFinish. A failure of OnModified or OnPreCommit refuses the group, which is then undone.
//
// The storage is locked meanwhile. A sink may read and change the same storage; what it changes is a group of its own,
// but is undone with the one it is told about. It must not wait for another thread that uses the storage.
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

// Both wait until no notification is running on another thread: after Unadvise the sink is not called any more. From
// inside a notification they fail.
class IHVModifySinkRegistry : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{35FB6A0B-C2D7-4410-B599-5D84F57E0D37}"_guid;

    virtual HRESULT Advise(IHVModifySink* sink, GUID* cookie) = 0;
    virtual HRESULT Unadvise(const GUID* cookie) = 0;

protected:
    ~IHVModifySinkRegistry() = default;
};
