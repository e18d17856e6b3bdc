#include "common/zri/controls/zrilistview/grouplvdataprovider.h"

#include "common/zri/markup/attributes.h"

namespace ZRILibrary {

HVNodePtr FindNodeByName(const HVNodePtr& node, const std::wstring& name)
{
    for (const HVNodePtr& child : node.GetChildren()) {
        if (HVNodePtr found = child.GetName() == name ? child : FindNodeByName(child, name))
            return found;
    }
    return nullptr;
}

void CGroupListViewDataProvider::SetCaptions(const HVNodePtr& captions)
{
    CListViewDataProvider::SetCaptions(captions);
    m_groupCaption.attrName = get_string_attribute(captions, L"showinrow.attrname");
    m_groupCaption.showImage = true;
}

bool CGroupListViewDataProvider::IsShowInRow(const HVNodePtr& node)
{
    return get_bool_attribute(node, L"showinrow");
}

LVCellData CGroupListViewDataProvider::GetGroupRowData(const HVNodePtr& node) const
{
    if (!IsShowInRow(node))
        return {};
    return {.text = GetCellText(node, m_groupCaption), .image = GetCellImage(node, m_groupCaption)};
}

void CGroupListViewDataProvider::AppendSubtree(const HVNodePtr& node, Place place)
{
    const Place below{.parent = int32_t(m_nodes.size()), .level = place.level + 1};
    m_places.resize(m_nodes.size()); // the nodes may have been read anew
    m_places.push_back(place);
    m_nodes.push_back(node);
    node.ForEachChild([&](const HVNodePtr& child) { AppendSubtree(child, below); });
}

HVNodePtr CGroupListViewDataProvider::FindStoredNode(const std::wstring& name) const
{
    return FindNodeByName(m_dataNode, name);
}

// A name is unique only among siblings, so only the node itself counts.
void CGroupListViewDataProvider::RemoveStoredNode(const HVNodePtr& node)
{
    if (HVNodePtr parent = node.GetParent(); parent && std::ranges::find(m_nodes, node) != m_nodes.end())
        parent.RemoveChild(node);
}

// Group rows have no cells: they sort by their text with the first column, and are equal in every other.
std::wstring CGroupListViewDataProvider::GetSortText(const HVNodePtr& node, int32_t column) const
{
    if (!IsShowInRow(node))
        return CListViewDataProvider::GetSortText(node, column);
    return column == 0 ? GetCellText(node, m_groupCaption) : std::wstring();
}

CListViewDataProvider::Order CGroupListViewDataProvider::ArrangeRows(Order sorted) const
{
    // In reverse, so that the first child comes off the stack first.
    std::ranges::reverse(sorted);
    Order pending;
    std::vector<Order> children(sorted.size());
    for (const int32_t dataIndex : sorted) {
        const int32_t parent = m_places[size_t(dataIndex)].parent;
        (parent < 0 ? pending : children[size_t(parent)]).push_back(dataIndex);
    }

    Order rows;
    while (!pending.empty()) {
        rows.push_back(pending.back());
        pending.pop_back();
        const Order& below = children[size_t(rows.back())];
        pending.insert(pending.end(), below.begin(), below.end());
    }
    return rows;
}

HVNodePtr CGroupListViewDataProvider::GetDataNodeBySortRowIndexWithLevel(int32_t row, int32_t level) const
{
    const Lock lock(m_lock);
    if (level < 0 || size_t(row) >= m_rowOrder.size())
        return GetDataNodeByRowIndex(row);
    auto dataIndex = size_t(m_rowOrder[size_t(row)]);
    while (m_places[dataIndex].level > level)
        dataIndex = size_t(m_places[dataIndex].parent);
    return m_places[dataIndex].level == level ? m_nodes[dataIndex] : nullptr;
}

int32_t CGroupListViewDataProvider::FindRowByName(const std::wstring& name) const
{
    const Lock lock(m_lock);
    for (const int32_t level : {0, 1}) {
        for (size_t dataIndex = 0; dataIndex < m_nodes.size(); ++dataIndex) {
            if (m_places[dataIndex].level == level && m_nodes[dataIndex].GetName() == name)
                return int32_t(std::ranges::find(m_rowOrder, int32_t(dataIndex)) - m_rowOrder.begin());
        }
    }
    return -1;
}

} // namespace ZRILibrary
