#pragma once
// A window whose items are tiles on a grid of equal cells; tag "tile_board". In edit mode the user drags tiles onto
// free cells: from the board itself, from other controls, or as layout files (with the style WS_EX_ACCEPTFILES). The
// board starts empty, whatever items its layout gives it.
//
// The child "config" of the properties may have "cell_size", "cell_width", "cell_height", "spacing", "edit_mode",
// "draw_grid", "grid_color", "back_color", and a child "tiles" with the cell ("pos" or "rect") of each tile by name.
// Signals: "layout_changed" after a drop, "StopClicks" with a clicked item, "auto_scroll".

#include "common/zri/controls/tile_grid.h"
#include "common/zri/zri_window_control.h"

namespace ZRILibrary {

class CZriTileBoardControl final : public ZriControlWindow {
public:
    CZriTileBoardControl() : ZriControlWindow(ZriChildWindowControl::Class) {}

    // Moves each tile to its configured cell, and those without one to the first free place. A tile that finds no place
    // in a hundred rows goes to (-1, -1).
    void arrange_tiles();
    // Loads a layout file and drops it as a tile at a client point. Throws HRX when the file does not load.
    void drop_layout_file(const std::wstring& path, POINT point);
    // A slot: scrolls one step towards a cursor outside the window. It repeats itself while a drag lasts.
    void auto_scroll();

    ControlPtr clone() override { return clone_as<CZriTileBoardControl>(); }
    bool load_own_layout(const HVNodePtr& node, ZriLoader& loader) override;
    bool on_init() override;
    RECT calc_layout_for(const RECT& rect) override;
    RECT calc_layout_bounds(const RECT& rect) override;
    void paint_under_items(PaintContext& context) override;
    void paint_over_items(PaintContext& context) override;

    int on_drag_begin(ZriDragInfo& drag) override;
    bool on_drag_over(const ZriDragInfo& drag) override;
    int on_drag_feedback(const ZriDragInfo& drag) override;
    int on_drop(const ZriDragInfo& drag) override;

    int fire_onclick(const ItemPtr& item) override;
    void update_hover(int x, int y, bool setCursor) override;
    void mouse_leave_all_hovered() override { set_highlight({}); }
    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map = 0) override;

private:
    void read_configuration(const HVNodePtr& config);
    POINT grid_corner() const; // of the first cell, in the coordinates of the items
    RECT cells_under(const RECT& clientRect) const;
    bool is_free(const RECT& cells) const;
    POINT find_free_place(SIZE size) const;
    void move_tile(ZRItem& tile, POINT place) const;
    RECT with_room_to_drop(RECT extent) const;

    void add_dropped_tile(const ZriDragInfo& drag);
    void sort_tiles();
    void set_highlight(const RECT& rect);
    void OnDropFiles(HDROP drop);

    TileGrid m_grid;
    bool m_drawGrid = false;
    bool m_editMode = true;
    COLORREF m_gridColor = RGB(0xDC, 0xDC, 0xDC);
    COLORREF m_backColor = RGB(0xFF, 0xFF, 0xFF);
    HVNodePtr m_tilePlaces; // the node "tiles"
    RECT m_highlight{};     // where the dragged tile would land
    bool m_scrollStepPending = false;
    SignalObject m_signalObject{this, L"CZriTileBoardControl"};
};

} // namespace ZRILibrary
