// The children of CHVNodeImpl.

#include "general/datalayer/hvnodeimpl.h"
#include "general/datalayer/nodeoperation.h"

#include <algorithm>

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
            return MakeNodeError(HVNODE_E_NAME_EXISTS, L"Child", std::wstring(child->Name()).c_str());
        }
        const bool moves = child->m_path->Parent() != m_path.Get();
        const NodePathPtr path = moves ? NodePathRecord::Create(child->Name(), m_path) : child->m_path;
        m_children->nodes.emplace_back(child);
        m_children->index.Added(m_children->nodes, child);
        if (moves)
            child->SetPath(path);
        return S_OK;
    } catch (...) {
        if (m_children && !m_children->nodes.empty() && m_children->nodes.back().Get() == child) {
            m_children->index.Removing(child);
            m_children->nodes.pop_back();
        }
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
        {
            std::lock_guard lock(m_mutex);
            const auto children = Children();
            const auto found = std::find(children.begin(), children.end(), node);
            if (found != children.end()) {
                removed = DetachChild(size_t(found - children.begin()));
                return S_OK;
            }
        }
        const std::wstring name = node->CopyName(); // a stranger's lock is never taken together with this one's
        std::lock_guard lock(m_mutex);
        return NotFound(L"RemoveChild", L"Child", name.c_str());
    });
}

std::wstring CHVNodeImpl::CopyName() const
{
    std::lock_guard lock(m_mutex);
    return std::wstring(Name());
}

HRESULT CHVNodeImpl::RemoveChildByIndex(uint32_t index)
{
    TraceScope trace(DBG3, L"CHVNodeImpl::RemoveChildByIndex");
    LOG(DBG3, L"Index: " << index);
    HVNodeImplPtr removed;
    return RunOperation(L"CHVNodeImpl::RemoveChildByIndex", [&] {
        std::lock_guard lock(m_mutex);
        if (index >= Children().size())
            return NoChildAt(L"RemoveChildByIndex", index);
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
            return NoChildAt(L"GetChildByIndex", index);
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
    if (!m_children || m_children->index.Find(m_children->nodes, child->Name()) != child) {
        child->SetPath(path); // it is just being added, and will be looked at under its new name
        return true;
    }
    if (m_children->index.Find(m_children->nodes, name))
        ThrowHR(HVNODE_E_NAME_EXISTS);
    m_children->index.Rename(child, [&] { child->SetPath(path); });
    return true;
}

HRESULT CHVNodeImpl::NoChildAt(const wchar_t* operation, uint32_t index) const
{
    LOG(DBG2, operation << L"(" << index << L") failed: " << HRES(HVNODE_E_NOT_FOUND));
    return MakeNodeError(HVNODE_E_NOT_FOUND, L"ChildIndex", std::to_wstring(index).c_str());
}
