#include "common/zri/controls/zritreeview/treerows.h"

#include <algorithm>

namespace ZRILibrary {

// Comes from the top, because that way whole subtrees can be skipped.
int32_t TreeRows::FindParentRow(int32_t row) const
{
    if (!At(row) || At(row)->level == 0)
        return NoTreeRow;
    int32_t parent = NoTreeRow;
    for (int32_t above = 0; above < row;) {
        const int32_t end = EndOfSubtree(above);
        if (row < end)
            parent = above++;
        else
            above = end;
    }
    return parent;
}

int32_t TreeRows::FindNeighbour(int32_t row) const
{
    const int32_t level = At(row) ? At(row)->level : 0;
    const int32_t below = EndOfSubtree(row);
    if (At(below) && At(below)->level == level)
        return below;
    int32_t above = row - 1;
    while (At(above) && At(above)->level > level)
        --above;
    return above;
}

int32_t TreeRows::FindRowOfNode(const HVNodePtr& node) const
{
    const auto found = std::ranges::find_if(m_rows, [&](const TreeRowData& row) { return row.item.node == node; });
    return found == m_rows.end() ? NoTreeRow : int32_t(found - m_rows.begin());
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
    const int32_t wanted = provider.GetTopRowCount();
    if (wanted < m_topRowCount)
        ThrowHR(E_NOTIMPL);
    const int32_t countBefore = m_topRowCount;
    for (; m_topRowCount < wanted; ++m_topRowCount)
        m_rows.push_back(MakeRow(provider, provider.GetTopItem(m_topRowCount), nullptr));
    return wanted - countBefore;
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
    CountAdded(FindParentRow(row), 0, Count() - countBefore);
    return Count() - countBefore;
}

int32_t TreeRows::AddMissingChildren(const IZriTreeDataProvider& provider, int32_t row)
{
    TreeRowData& parent = m_rows[size_t(row)];
    const int32_t childCount = provider.GetChildCount(parent.item.node);
    Rows added;
    for (int32_t index = parent.shownChildren; index < childCount; ++index)
        added.push_back(MakeRow(provider, provider.GetChildItem(parent.item.node, index), &parent));
    parent.childCount = childCount;
    m_rows.insert(m_rows.begin() + EndOfSubtree(row), std::move_iterator(added.begin()),
                  std::move_iterator(added.end()));
    const auto count = int32_t(added.size());
    CountAdded(row, count, count);
    return count;
}

// Appends the row to `result`, then its shown descendants, which begin at `next`, then its remaining children, all with
// everything below them. Returns the index after the shown descendants.
size_t TreeRows::CopyExpanded(const IZriTreeDataProvider& provider, TreeRowData row, size_t next, Rows& result)
{
    row.childCount = provider.GetChildCount(row.item.node);
    const size_t place = result.size();
    result.push_back(row);

    int32_t childIndex = 0;
    for (; next < m_rows.size() && m_rows[next].level > row.level; ++childIndex)
        next = CopyExpanded(provider, m_rows[next], next + 1, result);
    for (; childIndex < row.childCount; ++childIndex)
        CopyExpanded(provider, MakeRow(provider, provider.GetChildItem(row.item.node, childIndex), &row), m_rows.size(),
                     result);
    result[place].shownChildren = childIndex;
    result[place].shownDescendants = int32_t(result.size() - place) - 1;
    return next;
}

void TreeRows::Remove(int32_t first, int32_t count)
{
    const auto begin = m_rows.begin() + first;
    const auto end = begin + count;
    const auto siblings =
        int32_t(std::count_if(begin, end, [&](const auto& row) { return row.level == begin->level; }));
    CountAdded(FindParentRow(first), -siblings, -count);
    m_rows.erase(begin, end);
}

void TreeRows::CountAdded(int32_t parent, int32_t children, int32_t descendants)
{
    (parent == NoTreeRow ? m_topRowCount : m_rows[size_t(parent)].shownChildren) += children;
    for (; parent != NoTreeRow; parent = FindParentRow(parent))
        m_rows[size_t(parent)].shownDescendants += descendants;
}

void TreeRows::Clear()
{
    m_rows.clear();
    m_topRowCount = 0;
}

} // namespace ZRILibrary
