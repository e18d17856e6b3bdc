#include "common/zri/controls/zrilistview/lvdataprovider.h"

#include "common/zri/markup/attributes.h"
#include "general/datalayer/errornodes.h"
#include "platform/text.h"

#include <numeric>
#include <utility>

namespace ZRILibrary {

namespace {

constexpr uint32_t SameContent = CompareWithoutTopName | CompareOwnNames | CompareTextsNoCase;

LVCaptionData read_caption(const HVNodePtr& node)
{
    return {.attrName = get_string_attribute(node, L"attrname"),
            .displayName = node.GetStringAttributeOrDefault(L"displayname", node.GetName()),
            .hidden = get_bool_attribute(node, L"hidden"),
            .showImage = get_bool_attribute(node, L"showimg")};
}

// The source is copied first, because it may lie below the target.
void take_over_content(const HVNodePtr& source, HVNodePtr& target)
{
    const HVNodePtr copy = source.Clone();
    ReplaceAttributes(copy, target);
    target.RemoveAllChildren();
    for (const HVNodePtr& child : copy.GetChildren())
        target.AddChild(child.Clone());
}

} // namespace

// --- Captions

void CListViewDataProvider::SetCaptions(const HVNodePtr& captions)
{
    m_allCaptions.clear();
    if (captions)
        std::ranges::transform(captions.GetChildren(), std::back_inserter(m_allCaptions), read_caption);
    m_visibleCaptions = m_allCaptions;
    std::erase_if(m_visibleCaptions, [](const LVCaptionData& caption) { return caption.hidden; });
    m_defaultCaptions = m_visibleCaptions;
    CutDefaultCaptions();
}

void CListViewDataProvider::CutDefaultCaptions()
{
    if (m_columnCount > 0 && std::ssize(m_defaultCaptions) > m_columnCount)
        m_defaultCaptions.resize(size_t(m_columnCount));
}

void CListViewDataProvider::SetColumnCount(int32_t count)
{
    if (std::exchange(m_columnCount, count) == 0)
        CutDefaultCaptions();
}

void CListViewDataProvider::HideCaption(int32_t column)
{
    if (size_t(column) < m_visibleCaptions.size())
        m_visibleCaptions.erase(m_visibleCaptions.begin() + column);
}

LVCaptionData CListViewDataProvider::GetCaptionData(int32_t column) const
{
    return size_t(column) < m_visibleCaptions.size() ? m_visibleCaptions[size_t(column)] : LVCaptionData();
}

int32_t CListViewDataProvider::GetCaptionCount(bool visibleOnly) const
{
    return int32_t((visibleOnly ? m_visibleCaptions : m_allCaptions).size());
}

int32_t CListViewDataProvider::FindColumn(const std::wstring& attributeName) const
{
    for (int32_t column = 0; column < m_columnCount && !attributeName.empty(); ++column) {
        if (GetCaptionData(column).attrName == attributeName)
            return column;
    }
    return -1;
}

// --- Cells

std::wstring CListViewDataProvider::GetCellText(const HVNodePtr& node, const LVCaptionData& caption)
{
    return caption.attrName.empty() ? std::wstring() : get_string_attribute(node, caption.attrName);
}

std::wstring CListViewDataProvider::GetCellImage(const HVNodePtr& node, const LVCaptionData& caption)
{
    return caption.showImage ? get_string_attribute(node, caption.attrName + L"_imgname") : std::wstring();
}

LVCellData CListViewDataProvider::GetCellData(int32_t column, const HVNodePtr& node) const
{
    const LVCaptionData caption = GetCaptionData(column);
    return {.text = GetCellText(node, caption), .image = GetCellImage(node, caption)};
}

// --- Rows

HVNodePtr CListViewDataProvider::GetDataNode() const
{
    const Lock lock(m_lock);
    return m_dataNode;
}

void CListViewDataProvider::SetDataNode(const HVNodePtr& node)
{
    const Lock lock(m_lock);
    m_dataNode = node;
    ReadNodes();
    m_rowOrder.resize(m_nodes.size());
    std::iota(m_rowOrder.begin(), m_rowOrder.end(), 0);
}

void CListViewDataProvider::ReadNodes()
{
    m_nodes.clear();
    if (m_dataNode)
        std::ranges::for_each(m_dataNode.GetChildren(), [this](const HVNodePtr& child) { AppendRows(child); });
}

// Follows a change of the data in one place, so all nodes before and after that place are as they were.
void CListViewDataProvider::UpdateRows()
{
    const std::vector<HVNodePtr> before = m_nodes;
    ReadNodes();
    const auto first = int32_t(std::ranges::mismatch(before, m_nodes).in1 - before.begin());
    const auto growth = int32_t(std::ssize(m_nodes) - std::ssize(before));
    auto end = int32_t(before.size()); // of what has changed
    while (end > first && end + growth > first && before[size_t(end - 1)] == m_nodes[size_t(end - 1 + growth)])
        --end;

    Order order;
    for (const int32_t dataIndex : m_rowOrder) {
        if (dataIndex < first || dataIndex >= end)
            order.push_back(dataIndex < first ? dataIndex : dataIndex + growth);
    }
    for (int32_t added = first; added < end + growth; ++added)
        order.push_back(added);
    m_rowOrder = ArrangeRows(std::move(order));
}

int32_t CListViewDataProvider::GetRowCount() const
{
    const Lock lock(m_lock);
    return int32_t(m_rowOrder.size());
}

HVNodePtr CListViewDataProvider::GetDataNodeBySortRowIndex(int32_t dataIndex) const
{
    const Lock lock(m_lock);
    return size_t(dataIndex) < m_nodes.size() ? m_nodes[size_t(dataIndex)] : nullptr;
}

HVNodePtr CListViewDataProvider::GetDataNodeByRowIndex(int32_t row) const
{
    const Lock lock(m_lock);
    return size_t(row) < m_rowOrder.size() ? GetDataNodeBySortRowIndex(m_rowOrder[size_t(row)]) : nullptr;
}

std::wstring CListViewDataProvider::GetSortText(const HVNodePtr& node, int32_t column) const
{
    return GetCellText(node, GetCaptionData(column));
}

bool CListViewDataProvider::Sort(int32_t column, bool descending)
{
    const Lock lock(m_lock);
    if (m_nodes.empty())
        return false;
    // Each text is read once: reading an attribute costs far more than comparing it.
    std::vector<std::wstring> texts;
    texts.reserve(m_nodes.size());
    for (const HVNodePtr& node : m_nodes)
        texts.push_back(GetSortText(node, column));

    Order order = m_rowOrder;
    std::ranges::stable_sort(order, [&](int32_t first, int32_t second) {
        const int comparison = CompareNoCase(texts[size_t(first)], texts[size_t(second)]);
        return descending ? comparison > 0 : comparison < 0;
    });
    order = ArrangeRows(std::move(order));
    m_rowOrder.swap(order);
    return order != m_rowOrder;
}

// --- Changes

bool CListViewDataProvider::AddNode(const HVNodePtr& node)
{
    const Lock lock(m_lock);
    if (!m_dataNode || !node)
        return false;
    m_dataNode.AddChild(node);
    AppendRows(node);
    while (m_rowOrder.size() < m_nodes.size())
        m_rowOrder.push_back(int32_t(m_rowOrder.size()));
    return true;
}

bool CListViewDataProvider::RemoveNode(const HVNodePtr& node)
{
    const Lock lock(m_lock);
    if (m_dataNode && node) {
        RemoveStoredNode(node);
        UpdateRows();
    }
    return bool(m_dataNode);
}

void CListViewDataProvider::RemoveStoredNode(const HVNodePtr& node)
{
    if (const HVNodePtr stored = FindStoredNode(node.GetName()))
        m_dataNode.RemoveChild(stored);
}

bool CListViewDataProvider::UpdateNode(const HVNodePtr& node)
{
    const Lock lock(m_lock);
    HVNodePtr stored = m_dataNode && node ? FindStoredNode(node.GetName()) : nullptr;
    if (!stored)
        return false;
    if (stored != node)
        take_over_content(node, stored);
    UpdateRows(); // the children may be rows too
    return true;
}

// --- Searches

bool CListViewDataProvider::HasEqualNode(const HVNodePtr& node) const
{
    const Lock lock(m_lock);
    return node && std::ranges::any_of(m_nodes, [&](const HVNodePtr& other) {
               return other.GetName() != node.GetName() && NodesEqual(other, node, SameContent);
           });
}

HVNodePtr CListViewDataProvider::FindEqualNode(const HVNodePtr& node) const
{
    const Lock lock(m_lock);
    const auto found = std::ranges::find_if(m_rowOrder, [&](int32_t dataIndex) {
        return node && NodesEqual(m_nodes[size_t(dataIndex)], node, SameContent);
    });
    return found != m_rowOrder.end() ? m_nodes[size_t(*found)] : nullptr;
}

} // namespace ZRILibrary
