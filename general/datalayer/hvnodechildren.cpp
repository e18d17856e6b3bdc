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
        HRESULT result = CComponentPtr<IHVNode>(child).QueryInterface(node);
        if (FAILED(result))
            return result;
        // Claim the child first, so that if two threads add two nodes to each other, one of them detects the cycle.
        // Hold no lock until a cycle is ruled out: in a cycle there is no safe lock order.
        CHVNodeImpl* noParent = nullptr;
        if (!node->m_parent.compare_exchange_strong(noParent, this))
            return HVNODE_E_HAS_PARENT;
        if (!IsBelowOrIs(node.Get()))
            return AttachChild(node);
        std::lock_guard childLock(node->m_mutex);
        node->m_parent = nullptr;
        return HVNODE_E_HAS_PARENT;
    });
}

bool CHVNodeImpl::IsBelowOrIs(const CHVNodeImpl* node)
{
    if (node == this)
        return true;
    for (HVNodeImplPtr ancestor = GetParentNode(); ancestor; ancestor = ancestor->GetParentNode())
        if (ancestor.Get() == node)
            return true;
    return false;
}

// The child is already claimed. The claim is released on failure.
HRESULT CHVNodeImpl::AttachChild(const HVNodeImplPtr& child)
{
    std::lock_guard lock(m_mutex);
    std::lock_guard childLock(child->m_mutex);
    try {
        const bool moves = child->m_path->Parent() != m_path.Get();
        const NodePathPtr path = moves ? NodePathRecord::Create(child->Name(), m_path) : child->m_path;
        const HRESULT result = AppendChild(child);
        if (FAILED(result))
            child->m_parent = nullptr;
        else if (moves)
            child->SetPath(path);
        return result;
    } catch (...) {
        if (!Children().empty() && Children().back() == child)
            DetachChild(Children().size() - 1);
        child->m_parent = nullptr;
        throw;
    }
}

HRESULT CHVNodeImpl::AppendChild(const HVNodeImplPtr& child)
{
    if (!m_children)
        m_children = std::make_unique<ChildList>();
    child->m_order = Children().empty() ? 0 : Children().back()->m_order + 1;
    m_children->nodes.push_back(child);
    if (!m_children->byName.insert(child.Get()).second) {
        m_children->nodes.pop_back();
        return MakeNodeError(HVNODE_E_NAME_EXISTS, L"Child", std::wstring(child->Name()).c_str());
    }
    child->m_parent = this;
    return S_OK;
}

// The caller holds this node's lock. The child keeps its path.
HVNodeImplPtr CHVNodeImpl::DetachChild(size_t index)
{
    HVNodeImplPtr child = Children()[index];
    std::lock_guard childLock(child->m_mutex);
    m_children->byName.erase(child.Get());
    m_children->Erase(m_children->first + index);
    child->m_parent = nullptr;
    return child;
}

CHVNodeImpl* CHVNodeImpl::ChildList::Find(std::wstring_view name) const
{
    const auto found = byName.find(name);
    return found == byName.end() ? nullptr : *found;
}

// Shifts the shorter side, because bulk removal usually proceeds from one end.
void CHVNodeImpl::ChildList::Erase(size_t place)
{
    const auto begin = nodes.begin();
    if (place - first > nodes.size() - place) {
        nodes.erase(begin + ptrdiff_t(place));
        return;
    }
    std::move_backward(begin + ptrdiff_t(first), begin + ptrdiff_t(place), begin + ptrdiff_t(place + 1));
    nodes[first++] = nullptr;
    if (first > nodes.size() / 2) {
        nodes.erase(begin, begin + ptrdiff_t(first));
        first = 0;
    }
}

HRESULT CHVNodeImpl::RemoveChild(IHVNode* child)
{
    if (!child)
        return E_POINTER;
    TraceScope trace(DBG3, L"CHVNodeImpl::RemoveChild");
    LOG(DBG3, L"Child=" << static_cast<const void*>(child));
    HVNodeImplPtr removed; // released after the lock: it may be the last reference
    return RunOperation(L"CHVNodeImpl::RemoveChild", [&] {
        HVNodeImplPtr node;
        const HRESULT result = CComponentPtr<IHVNode>(child).QueryInterface(node);
        if (FAILED(result))
            return result;
        {
            std::lock_guard lock(m_mutex);
            if (const std::optional<size_t> index = FindChild(*node)) {
                removed = DetachChild(*index);
                return S_OK;
            }
        }
        const std::wstring name = node->CopyName(); // never lock an unrelated node while holding this lock
        std::lock_guard lock(m_mutex);
        return NotFound(L"RemoveChild", L"Child", name.c_str());
    });
}

// The caller holds this node's lock.
std::optional<size_t> CHVNodeImpl::FindChild(const CHVNodeImpl& node) const
{
    if (node.m_parent != this)
        return {};
    const auto children = Children();
    const auto found =
        std::ranges::lower_bound(children, node.m_order, {}, [](const auto& each) { return each->m_order; });
    if (found == children.end() || found->Get() != &node) // it is still being added
        return {};
    return size_t(found - children.begin());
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
    return m_children ? std::span<const HVNodeImplPtr>(m_children->nodes).subspan(m_children->first)
                      : std::span<const HVNodeImplPtr>();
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
        CHVNodeImpl* found = m_children ? m_children->Find(name) : nullptr;
        if (!found)
            return NotFound(L"GetChildByName", L"Child", name);
        *child = HVNodeImplPtr(found).Detach();
        LOG(DBG3, L"Child=" << static_cast<const void*>(*child));
        return S_OK;
    });
}

// Returns false if the node is not, or no longer, a child of this one.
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
    if (!m_children || m_children->Find(child->Name()) != child) {
        child->SetPath(path); // it is still being added, and will be checked under its new name
        return true;
    }
    if (m_children->Find(name))
        ThrowHR(HVNODE_E_NAME_EXISTS);
    auto entry = m_children->byName.extract(child); // its place in the set depends on its name
    child->m_path = path;
    m_children->byName.insert(std::move(entry));
    child->SetPath(path); // of its children too
    return true;
}

HRESULT CHVNodeImpl::NoChildAt(const wchar_t* operation, uint32_t index) const
{
    LOG(DBG2, operation << L"(" << index << L") failed: " << HRES(HVNODE_E_NOT_FOUND));
    return MakeNodeError(HVNODE_E_NOT_FOUND, L"ChildIndex", std::to_wstring(index).c_str());
}
