#include "general/datalayer/hvnodeimpl.h"

#include "common/errorhandling/globalsettings.h"
#include "common/helpers/guidtext.h"
#include "general/datalayer/nodeoperation.h"

namespace {

NodePathPtr MakePath(const wchar_t* name, const NodePathPtr& parentPath)
{
    if (!name)
        return NodePathRecord::Create(NewGuidString(GuidTextDashedLower), parentPath);
    if (*name != L'\\')
        return NodePathRecord::Create(name, parentPath);
    NodePathPtr path = NodePathRecord::Parse(name);
    if (!path)
        ThrowHR(HVNODE_E_INVALID_PATH);
    return parentPath ? NodePathRecord::Create(path->Name(), parentPath) : path;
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

CHVNodeImpl::CHVNodeImpl(const wchar_t* name, const wchar_t* type, const NodePathPtr& parentPath)
    : m_type(type ? type : L"")
    , m_path(MakePath(name, parentPath))
{
    if (IsLogEnabled(DBG3)) { // checked once: node creation is a hot path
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

// Children that are still referenced elsewhere survive without a parent.
void CHVNodeImpl::FinalRelease()
{
    TraceScope trace(DBG3, L"CHVNodeImpl::FinalRelease");
    std::unique_ptr<ChildList> children;
    {
        std::lock_guard lock(m_mutex);
        for (const HVNodeImplPtr& child : Children()) {
            std::lock_guard childLock(child->m_mutex);
            child->m_parent = nullptr;
        }
        children = std::move(m_children);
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
            // The parent must be locked before this node, so the node may have moved meanwhile.
            if (parent->PvtRenameChild(this, path->Name()))
                return S_OK;
            LOG(DBG, L"DBG: Retrying to change the name (parent changed)");
        }
    });
}

// Returns the node's new path, or null if it is unchanged. For a node with a parent, only the last name may change.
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

// A negative depth means unlimited.
HVNodeImplPtr CHVNodeImpl::CloneNode(int32_t depth, bool ownAttributes)
{
    std::lock_guard lock(m_mutex);
    HRESULT result = S_OK;
    HVNodeImplPtr copy(CComponentObject<CHVNodeImpl>::Create(result, *this, ownAttributes), true);
    if (depth == 0)
        return copy;
    const int32_t childDepth = depth == AllNodeLevels || depth < 0 ? depth : depth - 1;
    for (const HVNodeImplPtr& child : Children())
        HRX hr = copy->AppendChild(child->CloneNode(childDepth, ownAttributes));
    return copy;
}

// Returns only the code, unless the setting Debug/EnableAdvancedErrorInfo also requests the location of the failure.
HRESULT CHVNodeImpl::MakeNodeError(HRESULT code, const wchar_t* label, const wchar_t* value) const
{
    if (!WantsAdvancedErrorInfo())
        return code;
    TextStream text;
    text << L" (";
    if (label) {
        text << label;
        if (value)
            text << L"='" << value << L"'";
        text << L"; ";
    }
    text << L"NodePath='" << FullPath() << L"')";
    return SetErrorInfoFromHResultWithText(code, text.Text().c_str());
}

HRESULT CHVNodeImpl::NotFound(const wchar_t* operation, const wchar_t* label, const wchar_t* name) const
{
    LOG(DBG2, operation << L"('" << name << L"') failed: " << HRES(HVNODE_E_NOT_FOUND));
    return MakeNodeError(HVNODE_E_NOT_FOUND, label, name);
}
