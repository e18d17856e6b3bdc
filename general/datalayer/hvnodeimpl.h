#pragma once
// The node. Code outside the data layer knows it as IHVNode.
//
// Each node has its own mutex. The lock order is parent before child, so code that needs the parent must unlock the
// child first. A child does not keep its parent alive.

#include "general/componentslib/objectmodel/componentobject.h"
#include "general/datalayer/attributeset.h"
#include "general/datalayer/hvnode.h"
#include "general/datalayer/nodepathrecord.h"

#include <optional>
#include <set>
#include <span>

class CHVNodeImpl;
using HVNodeImplPtr = CComponentPtr<CHVNodeImpl>;

class CHVNodeImpl : public CComponentObjectBase, public IHVNode {
public:
    // QueryInterface returns the object itself for this id, so the data layer can get from an IHVNode to its
    // implementation.
    static constexpr GUID InterfaceId = "{7F5C2747-533B-4A51-87C9-5128AE541580}"_guid;
    using InterfaceMap = Interfaces<IHVNode, CHVNodeImpl>;
    // Redeclared to resolve the ambiguity between the two bases.
    uint32_t AddRef() override = 0;
    uint32_t Release() override = 0;
    HRESULT QueryInterface(REFIID id, void** out) override = 0;

    CHVNodeImpl() : CHVNodeImpl(nullptr, nullptr) {}
    // The name may be an absolute path. If `parentPath` is given, only the last component of the name is used.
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

    // For tree traversals that read several members at once. The results are valid while the lock is held.
    [[nodiscard]] std::unique_lock<std::recursive_mutex> Lock() { return std::unique_lock(m_mutex); }
    std::wstring_view Name() const { return m_path->Name(); }
    std::wstring FullPath() const { return m_path->FullPath(); }
    std::wstring_view Type() const { return m_type; }
    std::span<Attribute> Attributes() const { return m_attributes ? m_attributes->All() : std::span<Attribute>(); }
    std::span<const HVNodeImplPtr> Children() const;

    // These take no locks. Use them only to build a tree that is not shared yet.
    const NodePathPtr& Path() const { return m_path; }
    void SetAttributes(std::vector<Attribute> attributes)
    {
        m_attributes = AttributeSetPtr(new AttributeSet(std::move(attributes)), true);
    }
    HRESULT AppendChild(const HVNodeImplPtr& child); // the child's parent path must be this node's path

private:
    struct ByName {
        using is_transparent = void;
        static std::wstring_view NameOf(const CHVNodeImpl* node) { return node->Name(); }
        static std::wstring_view NameOf(std::wstring_view name) { return name; }
        bool operator()(const auto& left, const auto& right) const { return NameOf(left) < NameOf(right); }
    };
    struct ChildList {
        CHVNodeImpl* Find(std::wstring_view name) const;
        void Erase(size_t place);

        std::vector<HVNodeImplPtr> nodes; // entries before `first` have been removed
        size_t first = 0;
        std::set<CHVNodeImpl*, ByName> byName;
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
    std::span<Attribute> FindAttributes(const wchar_t* name) const;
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
    uint64_t m_order = 0;                  // ascending among siblings; guarded by the parent's lock
    std::unique_ptr<ChildList> m_children; // most nodes have none
    NodePathPtr m_path;
};
