#pragma once
// The rows of a tree control from top to bottom, as plain records: a row is followed by its shown descendants.
// It knows neither items nor windows. The queries accept any index, and -1 stands for "no row".

#include "common/zri/controls/zritreeview/treedataprovider.h"
#include "platform/windowtypes.h"

#include <span>

namespace ZRILibrary {

constexpr int32_t NoTreeRow = -1;

struct TreeRowData {
    bool HasChildren() const { return childCount != 0; }
    bool IsExpanded() const { return shownChildren != 0; }

    TreeItemData item;
    int32_t childCount = 0; // as last read from the provider
    int32_t shownChildren = 0;
    int32_t shownDescendants = 0; // they follow this row
    int32_t level = 0;
    uint32_t id = 0; // stays the same while other rows come and go
    uint32_t parentId = 0;
    RECT rect{}; // in the control's content; as wide as the widest row down to this one
};

class TreeRows {
public:
    int32_t Count() const { return int32_t(m_rows.size()); }
    std::span<TreeRowData> All() { return m_rows; }
    // Null when there is no such row. The pointer is valid until rows are added or removed.
    TreeRowData* At(int32_t row) { return size_t(row) < m_rows.size() ? &m_rows[size_t(row)] : nullptr; }
    const TreeRowData* At(int32_t row) const { return size_t(row) < m_rows.size() ? &m_rows[size_t(row)] : nullptr; }

    int32_t EndOfSubtree(int32_t row) const { return row + 1 + (At(row) ? At(row)->shownDescendants : 0); }
    int32_t FindParentRow(int32_t row) const;
    int32_t FindNeighbour(int32_t row) const; // the next sibling, else the previous one, else the parent
    int32_t FindRowOfNode(const HVNodePtr& node) const;
    int32_t FirstRowBelow(LONG y) const; // the first one that ends below y, else Count()

    // Both return the number of rows that they added. AppendTopRows throws HRX (E_NOTIMPL) when the provider has fewer
    // top rows than are shown. AddChildren appends the children that are not shown yet to the row's descendants.
    int32_t AppendTopRows(const IZriTreeDataProvider& provider);
    int32_t AddChildren(const IZriTreeDataProvider& provider, int32_t row, bool allLevels);
    void Remove(int32_t first, int32_t count); // siblings, each with all of its descendants
    void Clear();

private:
    using Rows = std::vector<TreeRowData>;

    TreeRowData MakeRow(const IZriTreeDataProvider& provider, TreeItemData item, const TreeRowData* parent);
    int32_t AddMissingChildren(const IZriTreeDataProvider& provider, int32_t row);
    size_t CopyExpanded(const IZriTreeDataProvider& provider, TreeRowData row, size_t next, Rows& result);
    void CountAdded(int32_t parent, int32_t children, int32_t descendants);

    Rows m_rows;
    int32_t m_topRowCount = 0;
    uint32_t m_rowCounter = 0;
};

} // namespace ZRILibrary
