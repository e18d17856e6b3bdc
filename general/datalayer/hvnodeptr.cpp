#include "general/datalayer/hvnodeptr.h"

#include "general/datalayer/nodetextreader.h"

#include <utility>

namespace {

HRES ReadNames(const HVNodePtr& node, HRESULT (IHVNode::*operation)(wchar_t*, uint32_t*), std::wstring& names)
{
    return ReadNodeText(
        [&](wchar_t* buffer, uint32_t* length) { return GuardedNodeCall(node.Get(), operation, buffer, length); },
        names);
}

} // namespace

bool IsAbsoluteNodePath(WStringRef text)
{
    CheckPointerOrThrow(text.Characters());
    return text.Characters()[0] == L'\\';
}

HVNodePtr::HVNodePtr(IHVNode* node, bool attach) : m_node(node)
{
    if (m_node && !attach)
        HRX hr = GuardedNodeAddRef(node, &m_node);
}

HVNodePtr::HVNodePtr(WStringRef name, WStringRef type)
{
    HRX hr = CreateHVNode(name.Characters(), type.Characters(), &m_node);
}

HVNodePtr::HVNodePtr(const HVNodePtr& other) : HVNodePtr(other.m_node)
{
}

HVNodePtr::HVNodePtr(HVNodePtr&& other) noexcept : m_node(other.Detach())
{
}

HVNodePtr::~HVNodePtr()
{
    GuardedNodeRelease(m_node);
}

HVNodePtr& HVNodePtr::operator=(const HVNodePtr& other)
{
    Assign(other.m_node);
    return *this;
}

HVNodePtr& HVNodePtr::operator=(HVNodePtr&& other) noexcept
{
    HVNodePtr old(std::move(other)); // swap, so that the old node is released last
    std::swap(m_node, old.m_node);
    return *this;
}

void HVNodePtr::Assign(IHVNode* node)
{
    if (node != m_node)
        *this = HVNodePtr(node);
}

void HVNodePtr::Release()
{
    GuardedNodeRelease(Detach());
}

IHVNode** HVNodePtr::ReleaseForOut()
{
    Release();
    return &m_node;
}

IHVNode* HVNodePtr::Detach()
{
    return std::exchange(m_node, nullptr);
}

std::wstring HVNodePtr::GetName(NodeNameKind kind) const
{
    std::wstring name;
    const HRESULT result =
        ReadNodeText([&](wchar_t* buffer,
                         uint32_t* length) { return GuardedNodeCall(m_node, &IHVNode::GetName, kind, buffer, length); },
                     name);
    return SUCCEEDED(result) ? name : std::wstring();
}

std::wstring HVNodePtr::GetType() const
{
    if (!m_node)
        return {}; // a common case, for which a failed call would record its stack
    std::wstring type;
    return ReadNames(*this, &IHVNode::GetType, type).Succeeded() ? type : std::wstring();
}

void HVNodePtr::SetName(NodeNameKind kind, WStringRef name)
{
    HRX hr = GuardedNodeCall(m_node, &IHVNode::SetName, kind, name.Characters());
}

void HVNodePtr::SetType(WStringRef type)
{
    HRX hr = GuardedNodeCall(m_node, &IHVNode::SetType, type.Characters());
}

void HVNodePtr::AddChild(const HVNodePtr& child)
{
    HRX hr = GuardedNodeCall(m_node, &IHVNode::AddChild, child.Get());
}

void HVNodePtr::RemoveChild(const HVNodePtr& child)
{
    HRX hr = GuardedNodeCall(m_node, &IHVNode::RemoveChild, child.Get());
}

// Removes from the end, so that no element has to be shifted.
void HVNodePtr::RemoveAllChildren()
{
    for (uint32_t count = GetChildCount(); count != 0; --count)
        HRX hr = GuardedNodeCall(m_node, &IHVNode::RemoveChildByIndex, count - 1);
}

uint32_t HVNodePtr::GetChildCount() const
{
    uint32_t count = 0;
    HRX hr = GuardedNodeCall(m_node, &IHVNode::GetChildCount, &count);
    return count;
}

HVNodePtr HVNodePtr::GetChildByIndex(uint32_t index, bool mustExist) const
{
    HVNodePtr child;
    const HRESULT result = GuardedNodeCall(m_node, &IHVNode::GetChildByIndex, index, child.ReleaseForOut());
    if (mustExist || result != HVNODE_E_NOT_FOUND)
        HRX hr = result;
    return child;
}

HVNodePtr HVNodePtr::GetChild(WStringRef name, bool mustExist) const
{
    HVNodePtr child;
    const HRESULT result = GuardedNodeCall(m_node, &IHVNode::GetChildByName, name.Characters(), child.ReleaseForOut());
    if (mustExist || result != HVNODE_E_NOT_FOUND)
        HRX hr = result;
    return child;
}

std::vector<HVNodePtr> HVNodePtr::GetChildren() const
{
    std::vector<HVNodePtr> children;
    children.reserve(GetChildCount());
    ForEachChild([&](HVNodePtr& child) { children.push_back(std::move(child)); });
    return children;
}

HVNodePtr HVNodePtr::GetParent() const
{
    HVNodePtr parent;
    HRX hr = GuardedNodeCall(m_node, &IHVNode::GetParent, parent.ReleaseForOut());
    return parent;
}

HVNodePtr HVNodePtr::Clone(int32_t depth, uint32_t flags) const
{
    HVNodePtr copy;
    HRX hr = GuardedNodeCall(m_node, &IHVNode::Clone, depth, flags, copy.ReleaseForOut());
    return copy;
}

HVNodePtr make_node(WStringRef name, WStringRef type)
{
    return HVNodePtr(name, type);
}

HRES GetAttributeNamesText(const HVNodePtr& node, std::wstring& names)
{
    return ReadNames(node, &IHVNode::GetAttributeNames, names);
}

HRES GetFlaggedAttributeNamesText(const HVNodePtr& node, std::wstring& names)
{
    return ReadNames(node, &IHVNode::GetFlaggedAttributeNames, names);
}
