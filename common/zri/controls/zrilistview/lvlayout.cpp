#include "common/zri/controls/zrilistview/lvlayout.h"

#include "common/zri/markup/attributes.h"
#include "common/zri/zri_utils.h"
#include "platform/window.h"

#include <cmath>
#include <numeric>

namespace ZRILibrary {

namespace {

constexpr double SmallestShare = 1;
constexpr int32_t RawShareFactor = 1000; // a size from here on is a raw share times this factor
constexpr int32_t RoundingSlack = 2;     // shares are cut to whole pixels

Percent to_share(double percent)
{
    return Percent(std::round(std::clamp(percent, 0.0, 100.0) * hundred_percent / 100));
}

Percent encode_cell_size(int32_t size)
{
    if (size >= RawShareFactor)
        return Percent(std::min<int32_t>(size / RawShareFactor, hundred_percent));
    return from_percent(unsigned(std::max(size, 0)));
}

// A list of numbers is stored as such, as a list of texts or as one text.
std::vector<int32_t> read_cell_sizes(const HVNodePtr& line)
{
    TypedAttribute value;
    std::vector<int32_t> sizes;
    if (!read_typed_attribute(line, L"cell_sizex", value))
        return sizes;
    if (value.is_text())
        return parse_int_list(value.text);
    line.GetLongListAttribute(L"cell_sizex", sizes);
    return sizes;
}

void redesign_children(const ZRItem& item)
{
    // A hosted control, like a list with a canvas, keeps its own design.
    if (item.window_control || !item.children || !IsRectEmpty(&item.children->get_background().rect))
        return;
    for (const ItemPtr& child : *item.children) {
        if (child->layout.flags & layout_flag::resize_rules) {
            child->set_layout_rect(shifted_rect(child->rect(), -item.rect().left, -item.rect().top));
            redesign_children(*child);
        }
    }
}

} // namespace

int32_t ListViewLayout::CellCount() const
{
    return std::accumulate(m_cellsPerLine.begin(), m_cellsPerLine.end(), 0);
}

int32_t ListViewLayout::CellsInLine(int32_t line) const
{
    return size_t(line) < m_cellsPerLine.size() ? m_cellsPerLine[size_t(line)] : 0;
}

int32_t ListViewLayout::LineOfCell(int32_t cell) const
{
    for (int32_t line = 0; cell >= 0 && line < LineCount(); ++line) {
        cell -= CellsInLine(line);
        if (cell < 0)
            return line;
    }
    return -1;
}

void ListViewLayout::SetCellsInLine(int32_t line, int32_t count)
{
    if (line < 0 || line >= MaximumLines)
        return;
    m_cellsPerLine.resize(size_t(std::max(LineCount(), line + 1)));
    m_cellsPerLine[size_t(line)] = std::clamp(count, 0, MaximumCellsPerLine);
}

void ListViewLayout::SetCellCount(int32_t count)
{
    if (count == CellCount())
        return;
    if (count < CellCount())
        m_cellsPerLine.clear();
    SetCellsInLine(0, count - (CellCount() - CellsInLine(0)));
}

void row_cell_layout(const HVNodePtr& rows, ListViewLayout& layout, CellShares& shares)
{
    if (!rows)
        return;
    if (rows.GetChildCount() == 0)
        return layout.SetCellCount(get_int_attribute(rows, L"cell_count"));
    int32_t lineNumber = 0;
    int32_t cell = 0;
    for (const HVNodePtr& line : rows.GetChildren()) {
        const std::vector<int32_t> sizes = read_cell_sizes(line);
        layout.SetCellsInLine(lineNumber++,
                              sizes.empty() ? get_int_attribute(line, L"cell_count") : int32_t(sizes.size()));
        for (const int32_t size : sizes)
            shares[cell++] = encode_cell_size(size);
    }
}

void ListViewColumnSet::Build(const ListViewLayout& layout, const CellShares& overrides)
{
    m_columns.clear();
    m_firstLineCellCount = layout.CellsInLine(0);
    m_rowWidth = 0;
    std::vector<size_t> lastCells;
    for (int32_t line = 0; line < layout.LineCount(); ++line) {
        if (layout.CellsInLine(line) == 0)
            continue;
        AddLine(line, layout.CellsInLine(line), overrides);
        m_rowWidth = std::max(m_rowWidth, m_columns.back().rect.right);
        lastCells.push_back(m_columns.size() - 1);
    }
    for (const size_t cell : lastCells)
        m_columns[cell].rect.right = m_rowWidth;
}

void ListViewColumnSet::AddLine(int32_t line, int32_t cellCount, const CellShares& overrides)
{
    const Percent equalShare = from_percent(unsigned(100 / cellCount));
    POINT corner{0, line * m_metrics.lineHeight};
    double used = 0;
    for (int32_t position = 0; position < cellCount; ++position) {
        const auto given = overrides.find(CellCount());
        const double wanted = to_percent(given != overrides.end() ? given->second : equalShare);
        ZRItemLayout column;
        column.rect = rect_at(corner, {m_metrics.CellWidth(CellCount()), m_metrics.lineHeight});
        column.flags = position == 0 ? layout_flag::size_x : layout_flag::size_x | layout_flag::move_x;
        column.move_x = to_share(used);
        column.size_x = to_share(position == cellCount - 1 ? 100 - used : std::min(wanted, 100 - used));
        used += to_percent(column.size_x);
        corner.x = column.rect.right;
        m_columns.push_back(column);
    }
}

void ListViewColumnSet::Resize(int32_t cell, int32_t deltaPixels, int32_t totalWidth)
{
    if (deltaPixels == 0 || cell < 0 || cell >= m_firstLineCellCount || totalWidth <= m_rowWidth)
        return;
    if (cell + 1 == m_firstLineCellCount)
        return Resize(cell - 1, -deltaPixels, totalWidth);
    ZRItemLayout& column = m_columns[size_t(cell)];
    ZRItemLayout& neighbour = m_columns[size_t(cell) + 1];
    const double share = to_percent(column.size_x);
    const double sum = share + to_percent(neighbour.size_x);
    const double wanted = std::max(SmallestShare, share + deltaPixels * 100.0 / (totalWidth - m_rowWidth));
    const double newShare = std::min(wanted, std::max(sum - SmallestShare, 0.0));
    column.size_x = to_share(newShare);
    neighbour.size_x = to_share(sum - newShare);
    neighbour.move_x = to_share(to_percent(neighbour.move_x) + newShare - share);
}

void ListViewColumnSet::ApplySharesToItem(int32_t cell, ZRItem& item) const
{
    if (size_t(cell) >= m_columns.size())
        return;
    const ZRItemLayout& column = m_columns[size_t(cell)];
    item.layout.flags = uint16_t((item.layout.flags & ~(layout_flag::size_x | layout_flag::move_x)) | column.flags);
    item.layout.size_x = column.size_x;
    item.layout.move_x = column.move_x;
}

void ListViewColumnSet::ApplyToItem(int32_t cell, const ItemPtr& item, Sides sides) const
{
    if (size_t(cell) >= m_columns.size())
        return;
    ApplySharesToItem(cell, *item);
    RECT rect = m_columns[size_t(cell)].rect;
    if (sides == LeftAndRight) {
        rect.top = item->rect().top;
        rect.bottom = item->rect().bottom;
    }
    redesign_item(*item, rect);
}

void redesign_item(ZRItem& item, const RECT& rect)
{
    item.set_rect(rect, true);
    redesign_children(item);
    item.set_layout_rect(rect);
}

int32_t column_of_item(const ZRItem& item)
{
    const std::vector<int32_t> numbers = parse_int_list(item.customdata);
    return numbers.size() == 1 ? numbers.front() : -1;
}

int32_t missing_text_width(const ZRItem& item, const std::wstring& text, HWND window)
{
    return get_text_extent(item.props.font, text, window).cx + RoundingSlack - item.get_width();
}

} // namespace ZRILibrary
