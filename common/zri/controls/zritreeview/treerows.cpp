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

// The subtree is built aside and put in at once: the rows after it move only once, and a failure changes nothing.
int32_t TreeRows::AddChildren(const IZriTreeDataProvider& provider, int32_t row, bool allLevels)
{
    if (!At(row))
        return 0;
    Rows subtree;
    const auto end = ptrdiff_t(CopyExpanded(provider, *At(row), size_t(row) + 1, allLevels, subtree));
    const int32_t countBefore = Count();
    const auto place = m_rows.erase(m_rows.begin() + row, m_rows.begin() + end);
    m_rows.insert(place, std::move_iterator(subtree.begin()), std::move_iterator(subtree.end()));
    return Count() - countBefore;
}

// Appends the row to `result`, then its shown descendants, which begin at `next`, then its remaining children. Returns
// the index after those descendants.
size_t TreeRows::CopyExpanded(const IZriTreeDataProvider& provider, TreeRowData row, size_t next, bool allLevels,
                              Rows& result)
{
    row.childCount = provider.GetChildCount(row.item.node);
    row.expanded = row.expanded || row.HasChildren();
    result.push_back(row);

    int32_t childIndex = 0;
    while (next < m_rows.size() && m_rows[next].level > row.level) {
        const TreeRowData& shown = m_rows[next++];
        childIndex += shown.level == row.level + 1;
        if (allLevels)
            next = CopyExpanded(provider, shown, next, true, result);
        else
            result.push_back(shown);
    }
    for (; childIndex < row.childCount; ++childIndex) {
        TreeRowData child = MakeRow(provider, provider.GetChildItem(row.item.node, childIndex), &row);
        if (allLevels && child.HasChildren())
            CopyExpanded(provider, std::move(child), m_rows.size(), true, result);
        else
            result.push_back(std::move(child));
    }
    return next;
}

void TreeRows::Remove(int32_t first, int32_t count)
{
    m_rows.erase(m_rows.begin() + first, m_rows.begin() + first + count);
}

} // namespace ZRILibrary
