#include "common/zri/controls/zritreeview/treedataprovider.h"

#include "common/zri/markup/attributes.h"
#include "general/datalayer/nodepaths.h"

namespace ZRILibrary {

namespace {

constexpr const wchar_t* DisplayNameAttribute = L"displayname";

int32_t count_descendants(const HVNodePtr& node)
{
    int32_t count = 0;
    node.ForEachChild([&](const HVNodePtr& child) { count += 1 + count_descendants(child); });
    return count;
}

} // namespace

int32_t TreeViewDataProvider::GetRowCount() const
{
    return m_rootNode ? count_descendants(m_rootNode) + (m_showRoot ? 1 : 0) : 0;
}

int32_t TreeViewDataProvider::GetTopRowCount() const
{
    return m_rootNode && m_showRoot ? 1 : GetChildCount(m_rootNode);
}

int32_t TreeViewDataProvider::GetChildCount(const HVNodePtr& node) const
{
    return node ? int32_t(node.GetChildCount()) : 0;
}

TreeItemData TreeViewDataProvider::GetTopItem(int32_t index) const
{
    return m_showRoot && index == 0 ? MakeItem(m_rootNode) : GetChildItem(m_rootNode, index);
}

TreeItemData TreeViewDataProvider::GetChildItem(const HVNodePtr& parent, int32_t index) const
{
    return MakeItem(parent ? parent.GetChildByIndex(uint32_t(index)) : nullptr);
}

TreeItemData TreeViewDataProvider::MakeItem(const HVNodePtr& node) const
{
    return {GetDisplayName(node), GetImageName(node), node, GetItemKind(node)};
}

bool TreeViewDataProvider::AddChildByPath(const std::wstring& path, const HVNodePtr& child)
{
    return AddChild(FindNodeByPath(path), child);
}

bool TreeViewDataProvider::AddChild(HVNodePtr parent, const HVNodePtr& child)
{
    if (!parent || !child)
        return false;
    parent.AddChild(child);
    return true;
}

bool TreeViewDataProvider::RemoveByPath(const std::wstring& path)
{
    return RemoveNode(FindNodeByPath(path));
}

bool TreeViewDataProvider::RemoveNode(const HVNodePtr& node)
{
    HVNodePtr parent = node ? node.GetParent() : nullptr;
    if (!parent)
        return false;
    parent.RemoveChild(node);
    return true;
}

bool TreeViewDataProvider::UpdateByPath(const std::wstring& path, const HVNodePtr& source)
{
    HVNodePtr target = FindNodeByPath(path);
    if (!target || !source)
        return false;
    if (target != source)
        ReplaceAttributes(source, target);
    return true;
}

HVNodePtr TreeViewDataProvider::CopyNode(const HVNodePtr& node, const HVNodePtr& parent)
{
    if (!node || !parent)
        return nullptr;
    HVNodePtr copy = node.Clone();
    SetDisplayName(copy, GetDisplayName(node)); // or the user would see the generated name
    copy.SetName(NodeNameKind::OwnName, nullptr);
    return AddChild(parent, copy) ? copy : nullptr;
}

HVNodePtr TreeViewDataProvider::MoveNode(const HVNodePtr& node, const HVNodePtr& parent)
{
    if (!node || !parent || !node.GetParent() || lies_in_subtree(parent, node))
        return nullptr;
    const HVNodePtr moved = node.Clone();
    return AddChild(parent, moved) && RemoveNode(node) ? moved : nullptr;
}

HVNodePtr TreeViewDataProvider::FindNodeByPath(const std::wstring& path) const
{
    return m_rootNode && !path.empty() ? ::FindNodeByPath(m_rootNode, path) : nullptr;
}

int32_t TreeViewDataProvider::GetItemType(const HVNodePtr& node)
{
    return get_int_attribute(node, L"item_type");
}

std::wstring TreeViewDataProvider::GetDisplayName(const HVNodePtr& node)
{
    return node && node.HasAttribute(DisplayNameAttribute) ? get_string_attribute(node, DisplayNameAttribute)
                                                           : node.GetName();
}

void TreeViewDataProvider::SetDisplayName(HVNodePtr node, const std::wstring& text)
{
    node.SetStringAttribute(DisplayNameAttribute, text);
}

std::wstring TreeViewDataProvider::GetImageName(const HVNodePtr& node)
{
    return get_string_attribute(node, L"imgname");
}

TreeItemKind TreeViewDataProvider::GetItemKind(const HVNodePtr& node)
{
    const std::wstring type = node.GetType();
    if (type == L"folder")
        return TreeItemKind::Folder;
    return type == L"root" ? TreeItemKind::Root : TreeItemKind::Plain;
}

bool lies_in_subtree(HVNodePtr node, const HVNodePtr& top)
{
    while (node && node != top)
        node = node.GetParent();
    return bool(node);
}

} // namespace ZRILibrary
