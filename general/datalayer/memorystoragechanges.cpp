// How the operations of a group change the tree. Each change is applied, then its undo action is registered, then the
// sinks are notified, so a change that a sink rejects is rolled back too.

#include "common/errorhandling/errorhandling.h"
#include "common/helpers/strings.h"
#include "general/datalayer/memorystorage.h"
#include "general/datalayer/nodepaths.h"
#include "general/datalayer/nodesbypathfilter.h"

namespace {

// Returns the new node's attribute names and, in the replacing modes, those that only the old node has.
std::vector<std::wstring> AttributesToCompare(int32_t mode, const HVNodePtr& existing, const HVNodePtr& node)
{
    const auto split = [](const HVNodePtr& source, HRES (*read)(const HVNodePtr&, std::wstring&)) {
        std::wstring text;
        HRX hr = read(source, text);
        return SplitString(text, std::wstring_view(L"", 1), SplitSkipEmpty);
    };
    std::vector<std::wstring> names =
        split(node, mode == MergeFlaggedAttributes ? &GetFlaggedAttributeNamesText : &GetAttributeNamesText);
    if (mode != MergeNode && mode != MergeFlaggedAttributes)
        for (std::wstring& name : split(existing, &GetAttributeNamesText))
            if (!node.HasAttribute(name))
                names.push_back(std::move(name));
    return names;
}

} // namespace

void CMemoryStorage::StoreNode(int32_t mode, const HVNodePtr& node, CPendingOperations& operations)
{
    const std::wstring parentPath = node.GetName(NodeNameKind::ParentPath);
    HVNodePtr parent;
    if (parentPath != L"\\") {
        parent = FindNode(parentPath, m_buildParentNodes ? &operations : nullptr);
        if (!parent)
            ThrowHR(HVSTORAGE_E_NO_PARENT);
    }
    ChangeChild(mode, parent, FindChild(parent, node.GetName()), node, operations);
}

void CMemoryStorage::DeleteNodes(IHVNodeFilter& filter, CPendingOperations& operations)
{
    filter.SelectNodes(*this);
    while (const HVNodePtr node = filter.NextNode())
        ChangeChild(ReplaceWholeNode, node.GetParent(), node, {}, operations);
}

// Applies one change, and adds one record for its effect on the parent.
void CMemoryStorage::ChangeChild(int32_t mode, const HVNodePtr& parent, const HVNodePtr& existing,
                                 const HVNodePtr& node, CPendingOperations& operations)
{
    int32_t parentChanges = 0;
    ApplyChange(mode, parent, existing, node, operations, parentChanges);
    if (parent && parentChanges != 0)
        SignalOnModified(parent, parent, parentChanges);
}

void CMemoryStorage::ApplyChange(int32_t mode, const HVNodePtr& parent, const HVNodePtr& existing,
                                 const HVNodePtr& node, CPendingOperations& operations, int32_t& parentChanges)
{
    if (!existing) {
        AddNode(parent, node, operations);
        parentChanges |= NodeChildrenAdded;
    } else if (!node) {
        RemoveNode(parent, existing, operations);
        parentChanges |= NodeChildrenRemoved;
    } else {
        UpdateAttributes(mode, existing, node, operations);
        int32_t changes = 0;
        MergeChildren(mode, existing, node, operations, changes);
        if (changes != 0)
            SignalOnModified(existing, existing, changes);
    }
}

// Inserts a copy: the node belongs to the caller, or is needed if the group runs again.
void CMemoryStorage::AddNode(const HVNodePtr& parent, const HVNodePtr& node, CPendingOperations& operations)
{
    const HVNodePtr added = node.Clone();
    const std::wstring name = added.GetName();
    AttachChild(parent, added, name);
    if (m_maintainAtomicity)
        operations.AddRollback([this, parent, added, name] { DetachChild(parent, added, name); });
    SignalOnModified({}, added, NodeAdded);
}

void CMemoryStorage::RemoveNode(const HVNodePtr& parent, const HVNodePtr& node, CPendingOperations& operations)
{
    const std::wstring name = node.GetName();
    if (FindChild(parent, name) != node)
        return; // a sink has already removed it
    DetachChild(parent, node, name);
    if (m_maintainAtomicity)
        operations.AddRollback([this, parent, node, name] { AttachChild(parent, node, name); });
    SignalOnModified(node, {}, NodeRemoved);
}

void CMemoryStorage::UpdateAttributes(int32_t mode, HVNodePtr existing, const HVNodePtr& node,
                                      CPendingOperations& operations)
{
    const HVNodePtr backup = existing.Clone(0);
    std::wstring changedNames;
    std::vector<std::byte> scratch;
    for (const std::wstring& name : AttributesToCompare(mode, existing, node)) {
        bool changed = true;
        if (node.HasAttribute(name))
            HVNodePtr::CopyAttributeIfChanged(node, name, existing, name, scratch, &changed);
        else
            existing.RemoveAttribute(name);
        if (changed)
            (changedNames += name) += L'\0';
    }

    const std::wstring type = node.GetType();
    const bool emptyTypeCounts = mode == ReplaceAttributesOnly || mode == ReplaceWholeNode;
    const bool typeChanged = type != existing.GetType() && (emptyTypeCounts || !type.empty());
    if (typeChanged)
        existing.SetType(type);
    if (changedNames.empty() && !typeChanged)
        return;

    operations.AddRollback([existing, backup]() mutable {
        ReplaceAttributes(backup, existing);
        existing.SetType(backup.GetType());
    });
    SignalOnModified(backup, existing, NodeChanged, changedNames.c_str());
}

void CMemoryStorage::MergeChildren(int32_t mode, const HVNodePtr& existing, const HVNodePtr& node,
                                   CPendingOperations& operations, int32_t& changes)
{
    std::map<std::wstring, HVNodePtr> superfluous;
    if (mode == ReplaceWholeNode)
        for (HVNodePtr& child : existing.GetChildren())
            superfluous.emplace(child.GetName(), std::move(child));
    for (const HVNodePtr& child : node.GetChildren()) {
        const std::wstring name = child.GetName();
        superfluous.erase(name);
        ApplyChange(mode, existing, existing.GetChild(name), child, operations, changes);
    }
    for (const auto& [name, child] : superfluous)
        ApplyChange(ReplaceWholeNode, existing, child, {}, operations, changes);
}

void CMemoryStorage::SignalOnModified(const HVNodePtr& oldNode, const HVNodePtr& newNode, int32_t changes,
                                      const wchar_t* attributeNames)
{
    const std::wstring path = (newNode ? newNode : oldNode).GetFullPath();
    LOG(DBG2, L"Signaling OnModified: path='" << path << L"' mask=" << changes);
    const HVModificationRecord record{changes, path.c_str(), oldNode.Get(), newNode.Get(), attributeNames};
    HRX hr = m_sinkPool->OnModified(&record);
}

HVNodePtr CMemoryStorage::FindChild(const HVNodePtr& parent, const std::wstring& name) const
{
    if (parent)
        return parent.GetChild(name);
    const auto found = m_topLevelNodes.find(name);
    return found != m_topLevelNodes.end() ? found->second : HVNodePtr();
}

HVNodePtr CMemoryStorage::FindNode(std::wstring_view path, CPendingOperations* builder)
{
    HVNodePtr node;
    std::wstring name;
    for (size_t position = 0; NextNodePathComponent(path, position, name);) {
        HVNodePtr child = FindChild(node, name);
        if (!child && builder) {
            ChangeChild(ReplaceAttributesOnly, node, {}, make_node(name), *builder);
            child = FindChild(node, name);
        }
        if (!child)
            return {};
        node = std::move(child);
    }
    return node;
}

std::vector<HVNodePtr> CMemoryStorage::GetChildren(const HVNodePtr& parent) const
{
    if (parent)
        return parent.GetChildren();
    std::vector<HVNodePtr> nodes;
    nodes.reserve(m_topLevelNodes.size());
    for (const auto& [name, node] : m_topLevelNodes)
        nodes.push_back(node);
    return nodes;
}

void CMemoryStorage::AttachChild(HVNodePtr parent, const HVNodePtr& node, const std::wstring& name)
{
    if (parent)
        parent.AddChild(node);
    else
        m_topLevelNodes.emplace(name, node);
}

void CMemoryStorage::DetachChild(HVNodePtr parent, const HVNodePtr& node, const std::wstring& name)
{
    if (parent)
        parent.RemoveChild(node);
    else
        m_topLevelNodes.erase(name);
}
