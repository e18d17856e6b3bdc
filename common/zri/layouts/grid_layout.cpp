#include "common/zri/layouts/grid_layout.h"

#include "common/zri/layouts/align_layout.h"
#include "common/zri/layouts/grid_tracks.h"
#include "common/zri/markup/attributes.h"

namespace ZRILibrary {
namespace {

struct DimensionAttributes {
    const wchar_t* limit;
    const wchar_t* spacing;
    const wchar_t* stretch;
};

constexpr DimensionAttributes row_attributes{L"layout.rows", L"layout.row_spacing", L"layout.row_stretch"};
constexpr DimensionAttributes column_attributes{L"layout.cols", L"layout.col_spacing", L"layout.col_stretch"};

void read_spacing_and_stretch(const HVNodePtr& node, const wchar_t* spacing, const wchar_t* stretch,
                              GridDimension& dimension)
{
    dimension.spacing = uint16_t(get_int_attribute(node, spacing, dimension.spacing));
    if (node && node.HasAttribute(stretch))
        dimension.stretch = parse_int_list(get_string_attribute(node, stretch));
}

void read_dimension(const HVNodePtr& node, const DimensionAttributes& names, GridDimension& dimension)
{
    dimension.limit = get_int_attribute(node, names.limit, dimension.limit);
    read_spacing_and_stretch(node, names.spacing, names.stretch, dimension);
}

std::wstring format_int_list(const StretchFactors& values)
{
    std::vector<std::wstring> texts;
    for (const int32_t value : values)
        texts.push_back(std::to_wstring(value));
    return join_strings(texts, L",");
}

struct GridCell {
    size_t column_span() const { return std::max<size_t>(item->block->col_span, 1); }
    size_t row_span() const { return std::max<size_t>(item->block->row_span, 1); }

    LayoutItem* item;
    uint32_t column;
    uint32_t row;
};

size_t items_per_row(const GridDimension& columns, size_t itemCount)
{
    return columns.limit > 0 ? std::min(size_t(columns.limit), itemCount) : itemCount;
}

// The table of one layout pass over at least one item.
class GridPass {
public:
    GridPass(const GridDimension& rows, const GridDimension& columns, size_t itemCount)
        : m_rows(rows, itemCount / items_per_row(columns, itemCount) + 1)
        , m_columns(columns, items_per_row(columns, itemCount))
    {
        m_cells.clear();
        m_cells.reserve(itemCount);
    }
    ~GridPass() { t_spareCells = std::move(m_cells); }
    GridPass(const GridPass&) = delete;
    GridPass& operator=(const GridPass&) = delete;

    // Returns false when the table is full.
    bool add(LayoutItem& item)
    {
        find_free_cell();
        if (m_rows.is_beyond_limit(m_row))
            return false;

        const ZRItemLayout& block = *item.block;
        const GridCell cell{&item, uint32_t(m_column), uint32_t(m_row)};
        m_columns.add({m_column, cell.column_span(), rect_width(item.rect), block.min.cx, block.max.cx, item.hstretch});
        m_rows.add({m_row, cell.row_span(), rect_height(item.rect), block.min.cy, block.max.cy, item.vstretch});
        if (cell.row_span() > 1)
            occupy_rows_below(cell);
        m_cells.push_back(cell);
        m_column += cell.column_span();
        return true;
    }

    // Columns come first: the height of wrapped text depends on its width.
    void size_tracks(SIZE container, bool measureHeights)
    {
        const GridTracks::Totals rowTotals = m_rows.totals();
        m_columns.finish(container.cx, m_columns.totals());
        if (measureHeights)
            measure_heights();
        m_rows.finish(container.cy, rowTotals);
    }

    RECT place_items(const RECT& container) const
    {
        RECT extent{};
        for (const GridCell& cell : m_cells) {
            LayoutItem& item = *cell.item;
            const POINT offset{m_columns.offset(cell.column), m_rows.offset(cell.row)};
            item.rect = shifted_rect(item.rect, offset.x, offset.y);
            if (item.has_any(layout_flag::alignment)) {
                const SIZE size{m_columns.length(cell.column, cell.column_span()),
                                m_rows.length(cell.row, cell.row_span())};
                align_item(item, rect_at({container.left + offset.x, container.top + offset.y}, size));
            }
            extent = union_layout_rect(extent, item.rect);
        }
        return extent;
    }

private:
    void find_free_cell()
    {
        for (;; ++m_column) {
            if (m_columns.is_beyond_limit(m_column)) {
                m_column = 0;
                ++m_row;
            }
            if (m_column >= m_firstFreeRow.size() || m_firstFreeRow[m_column] <= m_row)
                return;
        }
    }

    void occupy_rows_below(const GridCell& cell)
    {
        m_firstFreeRow.resize(std::max(m_firstFreeRow.size(), cell.column + cell.column_span()));
        for (size_t& row : std::span(m_firstFreeRow).subspan(cell.column, cell.column_span()))
            row = std::max(row, cell.row + cell.row_span());
    }

    void measure_heights()
    {
        for (const GridCell& cell : m_cells) {
            const LayoutItem& item = *cell.item;
            if (!item.calc_height || rect_width(item.rect) != unset_size)
                continue;
            const LONG width = m_columns.sum_of_sizes(cell.column, cell.column_span());
            m_rows.fit_span(cell.row, cell.row_span(), item.measurer->height_for_width(item, width));
        }
    }

    // The next pass reuses the memory. When a long list frees all its buffers at once, the allocator returns them to
    // the system, and fetching the pages again takes several times as long as the layout.
    static inline thread_local std::vector<GridCell> t_spareCells;

    GridTracks m_rows;
    GridTracks m_columns;
    std::vector<GridCell> m_cells = std::move(t_spareCells);
    std::vector<size_t> m_firstFreeRow; // by column: the row below the items that span several
    size_t m_row = 0;
    size_t m_column = 0;
};

} // namespace

void GridLayout::read(const HVNodePtr& node)
{
    Layout::read(node);
    read_dimension(node, row_attributes, m_rows);
    read_dimension(node, column_attributes, m_columns);
}

void GridLayout::read_line(const HVNodePtr& node, GridDimension& along, GridDimension& across)
{
    GridLayout::read(node);
    across.limit = 1;
    across.stretch = {1};
    read_spacing_and_stretch(node, L"layout.spacing", L"layout.stretch", along);
}

void GridLayout::write(HVNodePtr& node) const
{
    const auto writeDimension = [&](const DimensionAttributes& names, const GridDimension& dimension) {
        if (dimension.limit != GridDimension::unlimited)
            set_int_attribute_text(node, names.limit, dimension.limit);
        if (dimension.spacing != default_spacing)
            set_int_attribute_text(node, names.spacing, dimension.spacing);
        if (!dimension.stretch.empty())
            node.SetStringAttribute(names.stretch, format_int_list(dimension.stretch));
    };
    Layout::write(node);
    writeDimension(row_attributes, m_rows);
    writeDimension(column_attributes, m_columns);
}

RECT GridLayout::arrange(LayoutItems items, const LayoutArea& container) const
{
    if (m_rows.limit == 0 || m_columns.limit == 0 || items.empty())
        return container.rect;

    GridPass pass(m_rows, m_columns, items.size());
    for (LayoutItem& item : items) {
        if (!is_skipped(LayoutKind::grid, item) && !pass.add(item))
            break;
    }
    pass.size_tracks(rect_size(container.rect), type() != LayoutKind::row);
    return pass.place_items(container.rect);
}

} // namespace ZRILibrary
