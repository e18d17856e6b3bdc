#pragma once
// How the cells of a list view's row are spread over lines, and the columns that follow from it.
//
// A column is as wide as its cell template, plus its share of the width that the view has beyond all templates.
//
//     columns.SetMetrics(templates.GetTemplateMetrics());
//     columns.Build(ListViewLayout({3, 2}), {{0, from_percent(60)}});
//     columns.ApplyToItem(0, cell, ListViewColumnSet::AllSides);

#include "common/zri/layouts/layout_item.h"
#include "general/datalayer/hvnodeptr.h"

#include <map>
#include <vector>

namespace ZRILibrary {

// Cells are numbered line by line, from the left.
class ListViewLayout {
public:
    // Documents cannot ask for more.
    static constexpr int32_t MaximumLines = 100;
    static constexpr int32_t MaximumCellsPerLine = 1000;

    ListViewLayout() = default;
    explicit ListViewLayout(std::vector<int32_t> cellsPerLine) : m_cellsPerLine(std::move(cellsPerLine)) {}

    int32_t CellCount() const;
    int32_t LineCount() const { return int32_t(m_cellsPerLine.size()); }
    int32_t CellsInLine(int32_t line) const; // 0 for a missing line
    int32_t LineOfCell(int32_t cell) const;  // -1 for a missing cell

    void SetCellsInLine(int32_t line, int32_t count); // adds empty lines as needed
    // Further cells go to the first line; with fewer cells the layout becomes a single line.
    void SetCellCount(int32_t count);

    bool operator==(const ListViewLayout&) const = default;

private:
    std::vector<int32_t> m_cellsPerLine;
};

struct ListViewTemplateMetrics {
    static constexpr int32_t DefaultCellWidth = 50;
    static constexpr int32_t DefaultLineHeight = 25;

    int32_t CellWidth(int32_t cell) const
    {
        return size_t(cell) < cellWidths.size() ? cellWidths[size_t(cell)] : DefaultCellWidth;
    }

    std::vector<int32_t> cellWidths;
    int32_t lineHeight = DefaultLineHeight;
};

using CellShares = std::map<int32_t, Percent>; // by cell number

// Reads a list view's node "rows", which may be empty.
void row_cell_layout(const HVNodePtr& rows, ListViewLayout& layout, CellShares& shares);

class ListViewColumnSet {
public:
    enum Sides { LeftAndRight, AllSides };

    void SetMetrics(ListViewTemplateMetrics metrics) { m_metrics = std::move(metrics); }
    // Cells without an override get equal shares. The last cell of a line takes what the others leave.
    void Build(const ListViewLayout& layout, const CellShares& overrides);
    // Moves width to a first-line column from its right neighbour, or to the last one from its left neighbour, so the
    // shares still add up. Neither drops below 1 %. Does nothing when the total width leaves nothing to share.
    void Resize(int32_t cell, int32_t deltaPixels, int32_t totalWidth);

    // These do nothing for a cell without a column.
    void ApplyToItem(int32_t cell, const ItemPtr& item, Sides sides) const;
    void ApplySharesToItem(int32_t cell, ZRItem& item) const;

    int32_t RowWidth() const { return m_rowWidth; } // of the widest line, without any share
    int32_t FirstLineCellCount() const { return m_firstLineCellCount; }
    int32_t CellCount() const { return int32_t(m_columns.size()); }
    const std::vector<ZRItemLayout>& Columns() const { return m_columns; }
    const ListViewTemplateMetrics& Metrics() const { return m_metrics; }

private:
    void AddLine(int32_t line, int32_t cellCount, const CellShares& overrides);

    std::vector<ZRItemLayout> m_columns;
    int32_t m_rowWidth = 0;
    int32_t m_firstLineCellCount = 0;
    ListViewTemplateMetrics m_metrics;
};

// Gives a copy of a template a new rectangle, and makes that the design from which its resize rules start.
void redesign_item(ZRItem& item, const RECT& rect);

// Header items and cells carry their column as custom data. Returns -1 for any other item.
int32_t column_of_item(const ZRItem& item);
// The pixels that the item lacks to show the text in full; negative when it has room to spare.
int32_t missing_text_width(const ZRItem& item, const std::wstring& text, HWND window);

} // namespace ZRILibrary
