#include "common/zri/controls/tile_grid.h"

#include <cmath>

namespace ZRILibrary {

void TileAxis::set_metrics(LONG cellSize, LONG spacing)
{
    if (cellSize + spacing <= 0)
        return;
    m_cellSize = cellSize;
    m_spacing = spacing;
}

LONG TileAxis::nearest_cell(LONG position) const
{
    return truncate_coordinate(std::round(double(position) / pitch()));
}

LONG TileAxis::cells_for(LONG length) const
{
    return truncate_coordinate(std::ceil(double(length) / pitch()));
}

bool TileAxis::covers_any(LONG start, LONG end, LONG firstCell, LONG endCell) const
{
    const LONG middle = m_cellSize / 2;
    const LONG cell = std::max(firstCell, cells_for(start - middle));
    return cell < endCell && origin_of(cell) + middle < end;
}

RECT TileGrid::cell_rect(const RECT& pixels) const
{
    return rect_at({columns.nearest_cell(pixels.left), rows.nearest_cell(pixels.top)},
                   cells_for_size(rect_size(pixels)));
}

RECT TileGrid::pixel_rect(const RECT& cells) const
{
    return {columns.origin_of(cells.left), rows.origin_of(cells.top),
            columns.origin_of(cells.right) - columns.spacing(), rows.origin_of(cells.bottom) - rows.spacing()};
}

bool TileGrid::covers_any(const RECT& pixels, const RECT& cells) const
{
    return columns.covers_any(pixels.left, pixels.right, cells.left, cells.right) &&
           rows.covers_any(pixels.top, pixels.bottom, cells.top, cells.bottom);
}

} // namespace ZRILibrary
