#pragma once
// The node. Code outside the data layer knows it as IHVNode.
//
// Each node has a lock of its own, which is taken from the parent to the child and never the other way: whoever needs
// the parent lets go of the child first. A child does not keep its parent alive.

#include "general/componentslib/objectmodel/componentobject.h"
#include "general/datalayer/attributeset.h"
#include "general/datalayer/hvnode.h"
#include "general/datalayer/nodepathrecord.h"

#include <optional>
#include <span>

class CHVNodeImpl;
using HVNodeImplPtr = CComponentPtr<CHVNodeImpl>;

class CHVNodeImpl : public CComponentObjectBase, public IHVNode {
public:
    // Answers the object itself: how the data layer reaches the node behind an IHVNode.
    static constexpr GUID InterfaceId = "{7F5C2747-533B-4A51-87C9-5128AE541580}"_guid;
    using InterfaceMap = Interfaces<IHVNode, CHVNodeImpl>;
    // One set for both bases.
    uint32_t AddRef() override = 0;
    uint32_t Release() override = 0;
    HRESULT QueryInterface(REFIID id, void** out) override = 0;

    CHVNodeImpl() : CHVNodeImpl(nullptr, nullptr) {}
    // The name may be an absolute path; of that only the last name counts when the parent path is given.
    CHVNodeImpl(const wchar_t* name, const wchar_t* type, const NodePathPtr& parentPath = {});
    CHVNodeImpl(const CHVNodeImpl& source, bool ownAttributes); // without the children
    void FinalRelease();

    HRESULT GetName(NodeNameKind kind, wchar_t* buffer, uint32_t* length) override;
    HRESULT SetName(NodeNameKind kind, const wchar_t* name) override;
    HRESULT GetType(wchar_t* buffer, uint32_t* length) override;
    HRESULT SetType(const wchar_t* type) override;
    HRESULT SetAttribute(const wchar_t* name, uint16_t valueType, const void* data, uint32_t size) override;
    HRESULT DeleteAttribute(const wchar_t* name) override;
    HRESULT GetAttribute(const wchar_t* name, const uint16_t* requestedType, void* buffer, uint32_t* size,
                         uint16_t* storedType) override;
    HRESULT GetAttributeNames(wchar_t* buffer, uint32_t* length) override;
    HRESULT SetAttributeFlag(const wchar_t* name, BOOL set) override;
    HRESULT GetAttributeFlag(const wchar_t* name, BOOL* set) override;
    HRESULT GetFlaggedAttributeNames(wchar_t* buffer, uint32_t* length) override;
    HRESULT AddChild(IHVNode* child) override;
    HRESULT RemoveChild(IHVNode* child) override;
    HRESULT RemoveChildByIndex(uint32_t index) override;
    HRESULT GetChildCount(uint32_t* count) override;
    HRESULT GetChildByIndex(uint32_t index, IHVNode** child) override;
    HRESULT GetChildByName(const wchar_t* name, IHVNode** child) override;
    HRESULT GetParent(IHVNode** parent) override;
    HRESULT Clone(int32_t depth, uint32_t flags, IHVNode** copy) override;

    // For walks through a tree that read many things at once. What is read may be used as long as the lock is held.
    [[nodiscard]] std::unique_lock<std::recursive_mutex> Lock() { return std::unique_lock(m_mutex); }
    std::wstring_view Name() const { return m_path->Name(); }
    std::wstring FullPath() const { return m_path->FullPath(); }
    std::wstring_view Type() const { return m_type; }
    void GetSortedAttributes(std::vector<Attribute*>& attributes) const;
    std::span<const HVNodeImplPtr> Children() const;

    // For whoever builds a tree that nobody else knows yet: these take no locks.
    const NodePathPtr& Path() const { return m_path; }
    void AddAttributes(const PackedAttributes& attributes);
    HRESULT AppendChild(const HVNodeImplPtr& child); // which was made with this node's path as its parent path

private:
    struct ChildList {
        void Erase(size_t place);

        std::vector<HVNodeImplPtr> nodes; // those before `first` are gone
        size_t first = 0;
        NameIndex<CHVNodeImpl> index;
    };

    std::wstring CopyName() const;
    HVNodeImplPtr GetParentNode();
    bool IsBelowOrIs(const CHVNodeImpl* node);
    HRESULT AttachChild(const HVNodeImplPtr& child);
    NodePathPtr ChangePath(NodeNameKind kind, std::wstring_view text, bool hasParent) const;
    void SetPath(const NodePathPtr& path);
    bool PvtRenameChild(CHVNodeImpl* child, std::wstring_view name);
    std::optional<size_t> FindChild(const CHVNodeImpl& node) const;
    HVNodeImplPtr DetachChild(size_t index);
    HVNodeImplPtr CloneNode(int32_t depth, bool ownAttributes);
    AttributeSet& OwnAttributes();
    HRESULT CopyAttributeNames(bool onlyFlagged, wchar_t* buffer, uint32_t* length);

    HRESULT MakeNodeError(HRESULT code, const wchar_t* label, const wchar_t* value) const;
    HRESULT NotFound(const wchar_t* operation, const wchar_t* label, const wchar_t* name) const;
    HRESULT NoChildAt(const wchar_t* operation, uint32_t index) const;

    mutable std::recursive_mutex m_mutex;
    AttributeSetPtr m_attributes; // may be shared with clones, or be empty
    std::wstring m_type;
    // Cleared only under this node's lock: while that is held, the parent's memory is valid.
    std::atomic<CHVNodeImpl*> m_parent{nullptr};
    uint64_t m_order = 0;                  // rises from child to child of the parent, whose lock guards it
    std::unique_ptr<ChildList> m_children; // most nodes have none
    NodePathPtr m_path;
};
