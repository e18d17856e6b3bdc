#include "general/datalayer/hvnodeimpl.h"

#include "common/errorhandling/errorhandling.h"
#include "common/errorhandling/globalsettings.h"
#include "common/helpers/guidtext.h"

#include <algorithm>
#include <type_traits>

namespace {

// Runs an operation and turns what it throws into its result. Results that callers expect, such as a missing
// attribute, are returned by the body: they are far too frequent to be thrown.
template <class Body>
HRESULT RunOperation(int severity, const wchar_t* operation, const wchar_t* argument, Body&& body) noexcept
{
    try {
        return body();
    } catch (...) {
        const wchar_t* quote = argument ? L"'" : L"";
        LOG(severity, operation << (argument ? L"(" : L"") << quote << (argument ? argument : L"") << quote
                                << (argument ? L")" : L"") << L" failed: " << CurrentExceptionText().Format());
        return ReportCurrentException();
    }
}

template <class Body>
HRESULT RunOperation(const wchar_t* operation, Body&& body) noexcept
{
    return RunOperation(DBG3, operation, nullptr, body);
}

HRESULT CopyText(std::wstring_view text, bool terminate, wchar_t* buffer, uint32_t* length)
{
    const uint32_t capacity = *length;
    *length = uint32_t(text.size()) + terminate;
    if (!buffer)
        return S_OK;
    if (capacity < *length)
        return HVNODE_E_SHORT_BUFFER;
    text.copy(buffer, text.size());
    if (terminate)
        buffer[text.size()] = 0;
    return S_OK;
}

NodePathPtr MakePath(const wchar_t* name)
{
    if (!name)
        return NodePathRecord::Create(NewGuidString(GuidTextDashedLower), {});
    if (*name != L'\\')
        return NodePathRecord::Create(name, {});
    NodePathPtr path = NodePathRecord::Parse(name);
    if (!path)
        ThrowHR(HVNODE_E_INVALID_PATH);
    return path;
}

bool WantsAdvancedErrorInfo()
{
    static const bool wanted = GetGlobalSettingNumber(L"Debug", L"EnableAdvancedErrorInfo", 0) != 0;
    return wanted;
}

const ComponentRegistration registration(HVNodeComponentId, &CComponentObject<CHVNodeImpl>::CreateInstance);

} // namespace

HRESULT CreateHVNode(const wchar_t* name, const wchar_t* type, IHVNode** node) noexcept
{
    if (!node)
        return E_POINTER;
    return InterfaceBody([&] {
        HRESULT result = S_OK;
        *node = CComponentObject<CHVNodeImpl>::Create(result, name, type);
    });
}

CHVNodeImpl::CHVNodeImpl(const wchar_t* name, const wchar_t* type) : m_type(type ? type : L""), m_path(MakePath(name))
{
    if (IsLogEnabled(DBG3)) { // asked once: nothing is made more often than nodes
        TraceScope trace(DBG3, L"CHVNodeImpl::CHVNodeImpl");
        LOG(DBG3, L"Creating: Name=" << name << L" Type=" << type);
    }
}

CHVNodeImpl::CHVNodeImpl(const CHVNodeImpl& source, bool ownAttributes)
    : m_attributes(source.m_attributes)
    , m_type(source.m_type)
    , m_path(source.m_path)
{
    TraceScope trace(DBG3, L"CHVNodeImpl::CHVNodeImpl");
    LOG(DBG3, L"Cloning: Name=" << Name() << L" Type=" << m_type);
    if (ownAttributes && m_attributes)
        OwnAttributes();
}

// Children that somebody else still holds live on without a parent.
void CHVNodeImpl::FinalRelease()
{
    TraceScope trace(DBG3, L"CHVNodeImpl::FinalRelease");
    std::unique_ptr<ChildList> children;
    {
        std::lock_guard lock(m_mutex);
        children = std::move(m_children);
        for (const HVNodeImplPtr& child : children ? children->nodes : std::vector<HVNodeImplPtr>()) {
            std::lock_guard childLock(child->m_mutex);
            child->m_parent = nullptr;
        }
    }
}

HRESULT CHVNodeImpl::GetName(NodeNameKind kind, wchar_t* buffer, uint32_t* length)
{
    if (!length)
        return E_POINTER;
    return RunOperation(L"CHVNodeImpl::GetName", [&] {
        std::lock_guard lock(m_mutex);
        switch (kind) {
        case NodeNameKind::OwnName:
            return CopyText(Name(), true, buffer, length);
        case NodeNameKind::ParentPath:
            return CopyText(m_path->ParentPath(), true, buffer, length);
        case NodeNameKind::FullPath:
            return CopyText(m_path->FullPath(), true, buffer, length);
        }
        return E_INVALIDARG;
    });
}

HRESULT CHVNodeImpl::SetName(NodeNameKind kind, const wchar_t* name)
{
    TraceScope trace(DBG3, L"CHVNodeImpl::SetName");
    return RunOperation(L"CHVNodeImpl::SetName", [&] {
        const std::wstring text = name ? name : NewGuidString(GuidTextDashedLower);
        for (;;) {
            HVNodeImplPtr parent;
            NodePathPtr path;
            {
                std::lock_guard lock(m_mutex);
                parent = GetParentNode();
                path = ChangePath(kind, text, bool(parent));
                if (!path)
                    return S_OK;
                if (!parent) {
                    SetPath(path);
                    return S_OK;
                }
            }
            // The parent's lock comes before this node's, so the node may have moved meanwhile.
            if (parent->PvtRenameChild(this, path->Name()))
                return S_OK;
            LOG(DBG, L"DBG: Retrying to change the name (parent changed)");
        }
    });
}

// The path that the node would have; empty when it has it already. Only the last name differs for a node with a parent.
NodePathPtr CHVNodeImpl::ChangePath(NodeNameKind kind, std::wstring_view text, bool hasParent) const
{
    const NodePathPtr ownParentPath(m_path->Parent());
    switch (kind) {
    case NodeNameKind::OwnName:
        return text == Name() ? NodePathPtr() : NodePathRecord::Create(text, ownParentPath);
    case NodeNameKind::ParentPath:
        if (text == m_path->ParentPath())
            return {};
        if (hasParent)
            ThrowHR(HVNODE_E_PARENT_PATH);
        return NodePathRecord::Create(Name(), NodePathRecord::Parse(text));
    case NodeNameKind::FullPath: {
        NodePathPtr path = NodePathRecord::Parse(text);
        if (!path)
            ThrowHR(HVNODE_E_INVALID_PATH);
        const bool moved = path->ParentPath() != m_path->ParentPath();
        if (moved && hasParent)
            ThrowHR(HVNODE_E_PARENT_PATH);
        return moved || path->Name() != Name() ? path : NodePathPtr();
    }
    }
    ThrowHR(E_INVALIDARG);
}

void CHVNodeImpl::SetPath(const NodePathPtr& path)
{
    std::lock_guard lock(m_mutex);
    m_path = path;
    for (const HVNodeImplPtr& child : Children()) {
        std::lock_guard childLock(child->m_mutex);
        if (child->m_path->Parent() != m_path.Get()) // a clone shares the records of its source
            child->SetPath(NodePathRecord::Create(child->Name(), m_path));
    }
}

// False when the node is not, or no longer, a child of this one.
bool CHVNodeImpl::PvtRenameChild(CHVNodeImpl* child, std::wstring_view name)
{
    TraceScope trace(DBG, L"CHVNodeImpl::PvtRenameChild");
    std::lock_guard lock(m_mutex);
    if (child->m_parent != this)
        return false;
    std::lock_guard childLock(child->m_mutex);
    if (name == child->Name())
        return true;
    LOG(DBG, L"DBG: ParentPath='" << FullPath() << L"' OldName='" << child->Name() << L"' NewName='" << name << L"'");
    const NodePathPtr path = NodePathRecord::Create(name, m_path);
    if (!m_children) { // it is just being added, and will be looked at under its new name
        child->SetPath(path);
        return true;
    }
    if (m_children->index.Find(m_children->nodes, name))
        ThrowHR(HVNODE_E_NAME_EXISTS);
    m_children->index.Rename(child, [&] { child->SetPath(path); });
    return true;
}

HRESULT CHVNodeImpl::GetType(wchar_t* buffer, uint32_t* length)
{
    if (!length)
        return E_POINTER;
    std::lock_guard lock(m_mutex);
    return CopyText(m_type, true, buffer, length);
}

HRESULT CHVNodeImpl::SetType(const wchar_t* type)
{
    if (!type)
        return E_POINTER;
    return RunOperation(L"CHVNodeImpl::SetType", [&] {
        std::lock_guard lock(m_mutex);
        m_type = type;
        return S_OK;
    });
}

HRESULT CHVNodeImpl::SetAttribute(const wchar_t* name, uint16_t valueType, const void* data, uint32_t size)
{
    if (!name)
        return E_POINTER;
    TraceScope trace(DBG3, L"CHVNodeImpl::SetAttribute");
    LOG(DBG3, L"Name: " << name);
    LOG(DBG3, L"Type: " << valueType);
    return RunOperation(L"CHVNodeImpl::SetAttribute", [&] {
        if (!IsValidValue(valueType, data, size))
            ThrowHR(HRESULT_FROM_WIN32(ERROR_INVALID_DATA));
        std::lock_guard lock(m_mutex);
        OwnAttributes().Set(name, valueType, {static_cast<const std::byte*>(data), size});
        return S_OK;
    });
}

HRESULT CHVNodeImpl::DeleteAttribute(const wchar_t* name)
{
    TraceScope trace(DBG3, L"CHVNodeImpl::DeleteAttribute");
    LOG(DBG3, L"Name: " << name);
    return RunOperation(DBG2, L"DeleteAttribute", name, [&] {
        std::lock_guard lock(m_mutex);
        if (!name) {
            m_attributes = nullptr;
            return S_OK;
        }
        return OwnAttributes().Remove(name) ? S_OK : NotFound(L"DeleteAttribute", L"Attribute", name);
    });
}

HRESULT CHVNodeImpl::GetAttribute(const wchar_t* name, const uint16_t* requestedType, void* buffer, uint32_t* size,
                                  uint16_t* storedType)
{
    if (!name)
        return E_POINTER;
    if (buffer && !size)
        return E_INVALIDARG;
    TraceScope trace(DBG3, L"CHVNodeImpl::GetAttribute");
    LOG(DBG3, L"Name: " << name);
    return RunOperation(DBG2, L"GetAttribute", name, [&] {
        std::lock_guard lock(m_mutex);
        const Attribute* attribute = m_attributes ? m_attributes->Find(name) : nullptr;
        if (!attribute)
            return NotFound(L"GetAttribute", L"Attribute", name);
        const uint16_t type = attribute->Type();
        if (storedType)
            *storedType = type;
        if (!size)
            return S_OK;
        const uint32_t capacity = buffer ? *size : 0;
        const ValueBlob value = attribute->Value();
        if (requestedType && *requestedType != type) {
            ConvertValue(type, value.data, value.size, *requestedType, buffer, capacity, size);
        } else {
            BlobWriter(buffer, capacity).Append(value.data, value.size);
            *size = value.size;
        }
        if (!buffer || capacity >= *size)
            return S_OK;
        LOG(DBG3, L"CHVNodeImpl::GetAttribute failed: " << HRES(HVNODE_E_SHORT_BUFFER));
        return HVNODE_E_SHORT_BUFFER;
    });
}

HRESULT CHVNodeImpl::GetAttributeNames(wchar_t* buffer, uint32_t* length)
{
    return CopyAttributeNames(false, buffer, length);
}

HRESULT CHVNodeImpl::GetFlaggedAttributeNames(wchar_t* buffer, uint32_t* length)
{
    return CopyAttributeNames(true, buffer, length);
}

HRESULT CHVNodeImpl::CopyAttributeNames(bool onlyFlagged, wchar_t* buffer, uint32_t* length)
{
    if (!length)
        return E_POINTER;
    return RunOperation(L"CHVNodeImpl::GetAttributeNames", [&] {
        std::lock_guard lock(m_mutex);
        std::vector<Attribute*> attributes;
        GetSortedAttributes(attributes);
        std::wstring names;
        for (const Attribute* attribute : attributes)
            if (attribute->flagged || !onlyFlagged)
                (names += attribute->Name()) += L'\0';
        const HRESULT result = CopyText(names, false, buffer, length);
        return SUCCEEDED(result) ? result : MakeNodeError(result, nullptr, L"");
    });
}

HRESULT CHVNodeImpl::SetAttributeFlag(const wchar_t* name, BOOL set)
{
    return RunOperation(L"CHVNodeImpl::SetAttributeFlag", [&] {
        std::lock_guard lock(m_mutex);
        if (!m_attributes)
            return S_OK;
        std::vector<Attribute*> attributes;
        AttributeSet& own = OwnAttributes();
        if (!name)
            own.GetSorted(attributes);
        else if (Attribute* attribute = own.Find(name))
            attributes.push_back(attribute);
        for (Attribute* attribute : attributes)
            attribute->flagged = set != FALSE;
        return attributes.empty() ? MakeNodeError(HVNODE_E_NOT_FOUND, L"Attribute", name) : S_OK;
    });
}

HRESULT CHVNodeImpl::GetAttributeFlag(const wchar_t* name, BOOL* set)
{
    if (!set)
        return E_POINTER;
    return RunOperation(L"CHVNodeImpl::GetAttributeFlag", [&] {
        std::lock_guard lock(m_mutex);
        if (!m_attributes && !name) {
            *set = FALSE;
            return S_OK;
        }
        std::vector<Attribute*> attributes;
        if (!name)
            GetSortedAttributes(attributes);
        else if (Attribute* attribute = m_attributes ? m_attributes->Find(name) : nullptr)
            attributes.push_back(attribute);
        if (attributes.empty())
            return MakeNodeError(HVNODE_E_NOT_FOUND, L"Attribute", name);
        *set = std::any_of(attributes.begin(), attributes.end(), [](const Attribute* each) { return each->flagged; });
        return S_OK;
    });
}

void CHVNodeImpl::GetSortedAttributes(std::vector<Attribute*>& attributes) const
{
    attributes.clear();
    if (m_attributes)
        m_attributes->GetSorted(attributes);
}

void CHVNodeImpl::SetAttributes(const PackedAttributes& attributes)
{
    AttributeSetPtr set(new AttributeSet(attributes), true);
    std::lock_guard lock(m_mutex);
    m_attributes = std::move(set);
}

// To write to: made when there are none, copied when clones share them.
AttributeSet& CHVNodeImpl::OwnAttributes()
{
    if (!m_attributes)
        m_attributes = AttributeSetPtr(new AttributeSet, true);
    else if (m_attributes->IsShared())
        m_attributes = AttributeSetPtr(new AttributeSet(*m_attributes), true);
    return *m_attributes;
}

HRESULT CHVNodeImpl::AddChild(IHVNode* child)
{
    if (!child)
        return E_POINTER;
    TraceScope trace(DBG3, L"CHVNodeImpl::AddChild");
    LOG(DBG3, L"Child=" << static_cast<const void*>(child));
    return RunOperation(L"CHVNodeImpl::AddChild", [&] {
        HVNodeImplPtr node;
        const HRESULT result = CComponentPtr<IHVNode>(child).QueryInterface(node);
        return SUCCEEDED(result) ? AttachChild(node.Get()) : result;
    });
}

HRESULT CHVNodeImpl::AttachChild(CHVNodeImpl* child)
{
    CHVNodeImpl* noParent = nullptr;
    if (!child->m_parent.compare_exchange_strong(noParent, this))
        return HVNODE_E_HAS_PARENT;
    // Until this check is done no lock may be held: in a ring of nodes no order of locks is right.
    if (HasAncestorOrIs(child)) {
        std::lock_guard childLock(child->m_mutex);
        child->m_parent = nullptr;
        return HVNODE_E_HAS_PARENT;
    }
    std::lock_guard lock(m_mutex);
    std::lock_guard childLock(child->m_mutex);
    try {
        if (!m_children)
            m_children = std::make_unique<ChildList>();
        if (m_children->index.Find(m_children->nodes, child->Name())) {
            child->m_parent = nullptr;
            return MakeNodeError(HVNODE_E_NAME_EXISTS, L"Child", child->Name());
        }
        const bool moves = child->m_path->Parent() != m_path.Get();
        const NodePathPtr path = moves ? NodePathRecord::Create(child->Name(), m_path) : child->m_path;
        m_children->nodes.emplace_back(child);
        m_children->index.Added(m_children->nodes, child);
        if (moves)
            child->SetPath(path);
        return S_OK;
    } catch (...) {
        if (m_children && !m_children->nodes.empty() && m_children->nodes.back().Get() == child)
            m_children->nodes.pop_back();
        child->m_parent = nullptr;
        throw;
    }
}

bool CHVNodeImpl::HasAncestorOrIs(CHVNodeImpl* node)
{
    if (node == this)
        return true;
    {
        std::lock_guard lock(node->m_mutex);
        if (node->Children().empty())
            return false;
    }
    for (HVNodeImplPtr ancestor = GetParentNode(); ancestor; ancestor = ancestor->GetParentNode())
        if (ancestor.Get() == node)
            return true;
    return false;
}

// Under the locks of this node. The child keeps its path.
HVNodeImplPtr CHVNodeImpl::DetachChild(size_t index)
{
    HVNodeImplPtr child = m_children->nodes[index];
    std::lock_guard childLock(child->m_mutex);
    m_children->index.Removing(child.Get());
    m_children->nodes.erase(m_children->nodes.begin() + ptrdiff_t(index));
    child->m_parent = nullptr;
    return child;
}

HRESULT CHVNodeImpl::RemoveChild(IHVNode* child)
{
    if (!child)
        return E_POINTER;
    TraceScope trace(DBG3, L"CHVNodeImpl::RemoveChild");
    LOG(DBG3, L"Child=" << static_cast<const void*>(child));
    HVNodeImplPtr removed; // goes after the lock: it may be the last reference
    return RunOperation(L"CHVNodeImpl::RemoveChild", [&] {
        HVNodeImplPtr node;
        const HRESULT result = CComponentPtr<IHVNode>(child).QueryInterface(node);
        if (FAILED(result))
            return result;
        std::lock_guard lock(m_mutex);
        const auto children = Children();
        const auto found = std::find(children.begin(), children.end(), node);
        if (found != children.end()) {
            removed = DetachChild(size_t(found - children.begin()));
            return S_OK;
        }
        std::wstring name;
        {
            std::lock_guard childLock(node->m_mutex);
            name = node->Name();
        }
        return NotFound(L"RemoveChild", L"Child", name.c_str());
    });
}

HRESULT CHVNodeImpl::RemoveChildByIndex(uint32_t index)
{
    TraceScope trace(DBG3, L"CHVNodeImpl::RemoveChildByIndex");
    LOG(DBG3, L"Index: " << index);
    HVNodeImplPtr removed;
    return RunOperation(L"CHVNodeImpl::RemoveChildByIndex", [&] {
        std::lock_guard lock(m_mutex);
        if (index >= Children().size())
            return NotFound(L"RemoveChildByIndex", L"ChildIndex", index);
        removed = DetachChild(index);
        LOG(DBG3, L"Child=" << static_cast<const void*>(removed.Get()));
        return S_OK;
    });
}

std::span<const HVNodeImplPtr> CHVNodeImpl::Children() const
{
    return m_children ? std::span<const HVNodeImplPtr>(m_children->nodes) : std::span<const HVNodeImplPtr>();
}

HRESULT CHVNodeImpl::GetChildCount(uint32_t* count)
{
    if (!count)
        return E_POINTER;
    std::lock_guard lock(m_mutex);
    *count = uint32_t(Children().size());
    return S_OK;
}

HRESULT CHVNodeImpl::GetChildByIndex(uint32_t index, IHVNode** child)
{
    if (!child)
        return E_POINTER;
    TraceScope trace(DBG3, L"CHVNodeImpl::GetChildByIndex");
    LOG(DBG3, L"Index: " << index);
    return RunOperation(L"CHVNodeImpl::GetChildByIndex", [&] {
        std::lock_guard lock(m_mutex);
        if (index >= Children().size())
            return NotFound(L"GetChildByIndex", L"ChildIndex", index);
        *child = HVNodeImplPtr(Children()[index]).Detach();
        LOG(DBG3, L"Child=" << static_cast<const void*>(*child));
        return S_OK;
    });
}

HRESULT CHVNodeImpl::GetChildByName(const wchar_t* name, IHVNode** child)
{
    if (!name || !child)
        return E_POINTER;
    TraceScope trace(DBG3, L"CHVNodeImpl::GetChildByName");
    LOG(DBG3, L"Name" << name);
    return RunOperation(DBG3, L"GetChildByName", name, [&] {
        std::lock_guard lock(m_mutex);
        CHVNodeImpl* found = m_children ? m_children->index.Find(m_children->nodes, name) : nullptr;
        if (!found)
            return NotFound(L"GetChildByName", L"Child", name);
        *child = HVNodeImplPtr(found).Detach();
        LOG(DBG3, L"Child=" << static_cast<const void*>(*child));
        return S_OK;
    });
}

HRESULT CHVNodeImpl::GetParent(IHVNode** parent)
{
    if (!parent)
        return E_POINTER;
    *parent = GetParentNode().Detach();
    return S_OK;
}

// A parent that is being destroyed counts as none.
HVNodeImplPtr CHVNodeImpl::GetParentNode()
{
    std::lock_guard lock(m_mutex);
    CHVNodeImpl* parent = m_parent;
    return parent && parent->AddRefIfAlive() ? HVNodeImplPtr(parent, true) : HVNodeImplPtr();
}

HRESULT CHVNodeImpl::Clone(int32_t depth, uint32_t flags, IHVNode** copy)
{
    if (!copy)
        return E_POINTER;
    return RunOperation(L"CHVNodeImpl::Clone", [&] {
        *copy = CloneNode(depth, (flags & 1) != 0).Detach();
        return S_OK;
    });
}

// A negative depth never ends either.
HVNodeImplPtr CHVNodeImpl::CloneNode(int32_t depth, bool ownAttributes)
{
    std::lock_guard lock(m_mutex);
    HRESULT result = S_OK;
    HVNodeImplPtr copy(CComponentObject<CHVNodeImpl>::Create(result, *this, ownAttributes), true);
    if (depth == 0)
        return copy;
    const int32_t childDepth = depth == AllNodeLevels || depth < 0 ? depth : depth - 1;
    for (const HVNodeImplPtr& child : Children())
        HRX hr = copy->AttachChild(child->CloneNode(childDepth, ownAttributes).Get());
    return copy;
}

template <class Value>
HRESULT CHVNodeImpl::MakeNodeError(HRESULT code, const wchar_t* label, Value value) const
{
    if (!WantsAdvancedErrorInfo())
        return code;
    TextStream text;
    text << LookupErrorMessage(code) << L" (";
    if (label) {
        text << label;
        if constexpr (std::is_pointer_v<Value>) {
            if (value)
                text << L"='" << value << L"'";
        } else {
            text << L"='" << value << L"'";
        }
        text << L"; ";
    }
    text << L"NodePath='" << FullPath() << L"')";
    return SetErrorInfoFromHResultWithText(code, text.Text().c_str());
}

template <class Argument>
HRESULT CHVNodeImpl::NotFound(const wchar_t* operation, const wchar_t* label, Argument argument) const
{
    const wchar_t* quote = std::is_pointer_v<Argument> ? L"'" : L"";
    LOG(DBG2, operation << L"(" << quote << argument << quote << L") failed: " << HRES(HVNODE_E_NOT_FOUND));
    return MakeNodeError(HVNODE_E_NOT_FOUND, label, argument);
}
