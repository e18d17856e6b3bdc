#include "common/zri/controls/zritreeview/treerows.h"

#include <algorithm>

namespace ZRILibrary {

int32_t TreeRows::TopRowCount() const
{
    return int32_t(std::ranges::count(m_rows, 0, &TreeRowData::level));
}

int32_t TreeRows::FindParentRow(int32_t row) const
{
    const TreeRowData* const child = At(row);
    if (!child || child->level == 0)
        return NoTreeRow;
    while (At(row)->level >= child->level)
        --row;
    return row;
}

int32_t TreeRows::FindRowOfNode(const HVNodePtr& node) const
{
    const auto found = std::ranges::find_if(m_rows, [&](const TreeRowData& row) { return row.item.node == node; });
    return found == m_rows.end() ? NoTreeRow : int32_t(found - m_rows.begin());
}

int32_t TreeRows::CountVisibleDescendants(int32_t row, bool directOnly) const
{
    const TreeRowData* const parent = At(row);
    if (!parent)
        return 0;
    int32_t count = 0;
    for (const TreeRowData* below = At(++row); below && below->level > parent->level; below = At(++row))
        count += !directOnly || below->level == parent->level + 1;
    return count;
}

int32_t TreeRows::FirstRowBelow(LONG y) const
{
    const auto endsAbove = [y](const TreeRowData& row) { return row.rect.bottom <= y; };
    return int32_t(std::ranges::partition_point(m_rows, endsAbove) - m_rows.begin());
}

TreeRowData TreeRows::MakeRow(const IZriTreeDataProvider& provider, TreeItemData item, const TreeRowData* parent)
{
    const int32_t childCount = provider.GetChildCount(item.node);
    return {.item = std::move(item),
            .childCount = childCount,
            .level = parent ? parent->level + 1 : 0,
            .id = m_rowCounter++,
            .parentId = parent ? parent->id : 0};
}

int32_t TreeRows::AppendTopRows(const IZriTreeDataProvider& provider)
{
    const int32_t shown = TopRowCount();
    const int32_t wanted = provider.GetTopRowCount();
    if (wanted < shown)
        ThrowHR(E_NOTIMPL);
    for (int32_t index = shown; index < wanted; ++index)
        m_rows.push_back(MakeRow(provider, provider.GetTopItem(index), nullptr));
    return wanted - shown;
}

int32_t TreeRows::AddChildren(const IZriTreeDataProvider& provider, int32_t row, bool allLevels)
{
    if (!At(row))
        return 0;
    if (!allLevels)
        return AddMissingChildren(provider, row);
    // The subtree is built aside and put in at once: the rows after it move only once, and a failure changes nothing.
    Rows subtree;
    const auto end = ptrdiff_t(CopyExpanded(provider, *At(row), size_t(row) + 1, subtree));
    const int32_t countBefore = Count();
    const auto place = m_rows.erase(m_rows.begin() + row, m_rows.begin() + end);
    m_rows.insert(place, std::move_iterator(subtree.begin()), std::move_iterator(subtree.end()));
    return Count() - countBefore;
}

int32_t TreeRows::AddMissingChildren(const IZriTreeDataProvider& provider, int32_t row)
{
    TreeRowData& parent = m_rows[size_t(row)];
    int32_t shown = 0;
    auto end = size_t(row) + 1;
    for (; end < m_rows.size() && m_rows[end].level > parent.level; ++end)
        shown += m_rows[end].level == parent.level + 1;

    const int32_t childCount = provider.GetChildCount(parent.item.node);
    Rows added;
    for (int32_t index = shown; index < childCount; ++index)
        added.push_back(MakeRow(provider, provider.GetChildItem(parent.item.node, index), &parent));
    parent.childCount = childCount;
    parent.expanded = parent.expanded || parent.HasChildren();
    m_rows.insert(m_rows.begin() + ptrdiff_t(end), std::move_iterator(added.begin()), std::move_iterator(added.end()));
    return int32_t(added.size());
}

// Appends the row to `result`, then its shown descendants, which begin at `next`, then its remaining children, all with
// everything below them. Returns the index after the shown descendants.
size_t TreeRows::CopyExpanded(const IZriTreeDataProvider& provider, TreeRowData row, size_t next, Rows& result)
{
    row.childCount = provider.GetChildCount(row.item.node);
    row.expanded = row.expanded || row.HasChildren();
    result.push_back(row);

    int32_t childIndex = 0;
    for (; next < m_rows.size() && m_rows[next].level > row.level; ++childIndex)
        next = CopyExpanded(provider, m_rows[next], next + 1, result);
    for (; childIndex < row.childCount; ++childIndex)
        CopyExpanded(provider, MakeRow(provider, provider.GetChildItem(row.item.node, childIndex), &row), m_rows.size(),
                     result);
    return next;
}

void TreeRows::Remove(int32_t first, int32_t count)
{
    m_rows.erase(m_rows.begin() + first, m_rows.begin() + first + count);
}

} // namespace ZRILibrary
