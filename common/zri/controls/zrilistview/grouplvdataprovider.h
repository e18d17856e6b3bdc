#pragma once
// The data of a grouped list view: every node below the data node is a row, each before its own descendants. Sorting
// orders siblings and keeps every row under its parent.
//
// A node with the attribute "showinrow" is a group row. In place of cells it shows the attribute that the captions node
// names in "showinrow.attrname".

#include "common/zri/controls/zrilistview/lvdataprovider.h"

namespace ZRILibrary {

class CGroupListViewDataProvider final : public CListViewDataProvider {
public:
    void SetCaptions(const HVNodePtr& captions) override;

    static bool IsShowInRow(const HVNodePtr& node);
    LVCellData GetGroupRowData(const HVNodePtr& node) const; // empty for an ordinary row

    // The row's ancestor at that level, where 0 is a child of the data node; the row's own node for a level of -1.
    // Empty for a level below the row.
    HVNodePtr GetDataNodeBySortRowIndexWithLevel(int32_t row, int32_t level) const;
    // The row of the first node of that name on the first level, else on the second; -1 without one.
    int32_t FindRowByName(const std::wstring& name) const;

private:
    struct Place {
        int32_t parent; // a data index; -1 for the data node
        int32_t level;
    };

    void AppendRows(const HVNodePtr& node) override { AppendSubtree(node, {.parent = -1, .level = 0}); }
    HVNodePtr FindStoredNode(const std::wstring& name) const override;
    void RemoveStoredNode(const HVNodePtr& node) override;
    std::wstring GetSortText(const HVNodePtr& node, int32_t column) const override;
    Order ArrangeRows(Order sorted) const override;

    void AppendSubtree(const HVNodePtr& node, Place place);

    LVCaptionData m_groupCaption; // names the attribute that group rows show
    std::vector<Place> m_places;  // by data index
};

// The first descendant of that name, depth first; empty without one.
HVNodePtr FindNodeByName(const HVNodePtr& node, const std::wstring& name);

} // namespace ZRILibrary
