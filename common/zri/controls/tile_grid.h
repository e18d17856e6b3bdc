#pragma once
// The arithmetic of the tile board's cells. Pixel positions count from the corner of the first cell.

#include "common/zri/layouts/rect_math.h"

namespace ZRILibrary {

// The columns of the grid, or its rows.
class TileAxis {
public:
    // Ignores a size and a spacing whose sum is not positive.
    void set_metrics(LONG cellSize, LONG spacing);

    LONG cell_size() const { return m_cellSize; }
    LONG spacing() const { return m_spacing; }
    LONG pitch() const { return m_cellSize + m_spacing; }

    LONG origin_of(LONG cell) const { return limit_coordinate(int64_t(cell) * pitch()); }
    LONG nearest_cell(LONG position) const;
    LONG cells_for(LONG length) const;
    // Whether the pixels from `start` to `end` hold the middle of a cell from `firstCell` to `endCell`. `end` and
    // `endCell` are exclusive.
    bool covers_any(LONG start, LONG end, LONG firstCell, LONG endCell) const;

private:
    static constexpr LONG default_cell_size = 30;

    LONG m_cellSize = default_cell_size;
    LONG m_spacing = 0;
};

struct TileGrid {
    POINT origin_of(POINT cell) const { return {columns.origin_of(cell.x), rows.origin_of(cell.y)}; }
    SIZE cells_for_size(SIZE size) const { return {columns.cells_for(size.cx), rows.cells_for(size.cy)}; }
    RECT cell_rect(const RECT& pixels) const; // the cells that a tile at this place snaps to
    RECT pixel_rect(const RECT& cells) const; // without the spacing after the last cell
    bool covers_any(const RECT& pixels, const RECT& cells) const;

    TileAxis columns;
    TileAxis rows;
};

} // namespace ZRILibrary
