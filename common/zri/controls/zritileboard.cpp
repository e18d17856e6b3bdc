#include "common/zri/controls/zritileboard.h"

#include "common/errorhandling/errorhandling.h"
#include "common/helpers/guidtext.h"
#include "common/zri/app/window_relations.h"
#include "common/zri/graphics/primitives.h"
#include "common/zri/layouts/layout.h"
#include "common/zri/painting/paint_context.h"
#include "common/zri/zri_loader.h"
#include "common/zri/zri_signals_batch.h"
#include "common/zri/zri_utils.h"

namespace ZRILibrary {
namespace {

const ClassSlots<CZriTileBoardControl> slots{L"CZriTileBoardControl",
                                             make_slot<&CZriTileBoardControl::auto_scroll>(L"auto_scroll")};

constexpr COLORREF highlight_color = RGB(0x80, 0x80, 0x80);
constexpr BYTE highlight_alpha = 92;
constexpr LONG searched_rows = 100;
constexpr POINT no_free_place{-1, -1};
constexpr LONG spare_cells = 3; // beyond the last tile, as room to drop in
constexpr LONG scroll_step_milliseconds = 50;
constexpr LONG distance_per_scrolled_pixel = 10;

void read_color(const HVNodePtr& node, const wchar_t* name, COLORREF& color)
{
    if (node.HasAttribute(name))
        color = parse_color(get_string_attribute(node, name), RGB(0xFF, 0xFF, 0xFF));
}

POINT read_tile_cell(const HVNodePtr& tile)
{
    return parse_point(get_string_attribute(tile, tile.HasAttribute(L"pos") ? L"pos" : L"rect"));
}

LONG scroll_step(LONG cursor, LONG start, LONG end)
{
    return (cursor - std::clamp(cursor, start, std::max(start, end))) / distance_per_scrolled_pixel;
}

std::vector<std::wstring> dropped_paths(HDROP drop)
{
    constexpr UINT count_files = 0xFFFFFFFF;
    std::vector<std::wstring> paths(DragQueryFileW(drop, count_files, nullptr, 0));
    for (UINT index = 0; index < paths.size(); ++index) {
        paths[index].resize(DragQueryFileW(drop, index, nullptr, 0));
        DragQueryFileW(drop, index, paths[index].data(), UINT(paths[index].size() + 1));
    }
    return paths;
}

} // namespace

// The loader applies "layout.margins" only to a node that has child items.
bool CZriTileBoardControl::load_own_layout(const HVNodePtr& node, ZriLoader& /*loader*/)
{
    const LayoutListPtr layout = create_default_layout();
    layout->read(node);
    get_items()->set_layout(layout);
    return false;
}

bool CZriTileBoardControl::on_init()
{
    get_items()->clear();
    if (const HVNodePtr props = get_control_props())
        if (const HVNodePtr config = props.GetChild(L"config"))
            read_configuration(config);
    return ZriControlWindow::on_init();
}

void CZriTileBoardControl::read_configuration(const HVNodePtr& config)
{
    const auto length = [&](const wchar_t* name, LONG byDefault) {
        return clamp_coordinate(get_int_attribute(config, name, byDefault));
    };
    const SIZE cell = config.HasAttribute(L"cell_size") ? parse_size(get_string_attribute(config, L"cell_size"))
                                                        : SIZE{m_grid.columns.cell_size(), m_grid.rows.cell_size()};
    m_grid.columns.set_metrics(length(L"cell_width", cell.cx), length(L"spacing", 0));
    m_grid.rows.set_metrics(length(L"cell_height", cell.cy), length(L"spacing", 0));
    m_drawGrid = get_int_attribute(config, L"draw_grid", m_drawGrid) != 0;
    m_editMode = get_int_attribute(config, L"edit_mode", m_editMode) != 0;
    read_color(config, L"grid_color", m_gridColor);
    read_color(config, L"back_color", m_backColor);
    m_tilePlaces = config.GetChild(L"tiles");
    arrange_tiles();
}

// --- Cells and tiles

POINT CZriTileBoardControl::grid_corner() const
{
    const RECT margins = get_items()->get_layout()->margins_rect();
    return {margins.left, margins.top};
}

RECT CZriTileBoardControl::cells_under(const RECT& clientRect) const
{
    const POINT offset = get_scroll_offset();
    const POINT corner = grid_corner();
    return m_grid.cell_rect(shifted_rect(clientRect, offset.x - corner.x, offset.y - corner.y));
}

bool CZriTileBoardControl::is_free(const RECT& cells) const
{
    const POINT corner = grid_corner();
    return cells.left >= 0 && cells.top >= 0 && std::ranges::none_of(*get_items(), [&](const ItemPtr& tile) {
               return is_enabled_and_visible(tile) &&
                      m_grid.covers_any(shifted_rect(tile->rect(), -corner.x, -corner.y), cells);
           });
}

POINT CZriTileBoardControl::find_free_place(SIZE size) const
{
    const SIZE cells = m_grid.cells_for_size(size);
    const LONG visibleColumns = (rect_width(get_rect()) - grid_corner().x) / m_grid.columns.pitch();
    const LONG lastColumn = visibleColumns ? visibleColumns - cells.cx : 0;
    for (LONG row = 0; row < searched_rows; ++row)
        for (LONG column = 0; column <= lastColumn; ++column)
            if (is_free(rect_at({column, row}, cells)))
                return m_grid.origin_of({column, row});
    return no_free_place;
}

// The tile keeps the size that it has now, even if its former layout had stretched it.
void CZriTileBoardControl::move_tile(ZRItem& tile, POINT place) const
{
    const POINT corner = grid_corner();
    tile.set_layout_rect(rect_at(place, tile.get_size()));
    tile.move_to(place.x + corner.x, place.y + corner.y, true);
}

void CZriTileBoardControl::arrange_tiles()
{
    std::vector<ItemPtr> pending;
    get_items()->for_each([&](const ItemPtr& tile) {
        if (!tile->is_visible()) {
            move_tile(*tile, {});
        } else if (const HVNodePtr stored = m_tilePlaces ? m_tilePlaces.GetChild(tile->name) : nullptr) {
            move_tile(*tile, m_grid.origin_of(read_tile_cell(stored)));
        } else {
            tile->set_visible(false); // it must not block a cell before it has its place
            pending.push_back(tile);
        }
    });
    for (const ItemPtr& tile : pending) {
        move_tile(*tile, find_free_place(tile->get_size()));
        tile->set_visible(true);
    }
    update_scrollbars();
    invalidate();
}

RECT CZriTileBoardControl::with_room_to_drop(RECT extent) const
{
    if (!m_editMode)
        return extent;
    extent.right += m_grid.columns.origin_of(spare_cells);
    extent.bottom += m_grid.rows.origin_of(spare_cells);
    return shifted_rect(extent, grid_corner().x, grid_corner().y);
}

RECT CZriTileBoardControl::calc_layout_for(const RECT& rect)
{
    const RECT extent = with_room_to_drop(ZriControlWindow::calc_layout_for(rect));
    // The list adds its margins again when it is asked for its content.
    if (m_editMode)
        get_items()->set_rect(deflated_rect(extent, get_items()->get_layout()->margins_rect()));
    return extent;
}

RECT CZriTileBoardControl::calc_layout_bounds(const RECT& rect)
{
    return with_room_to_drop(ZriControlWindow::calc_layout_bounds(rect));
}

// --- Painting

void CZriTileBoardControl::paint_under_items(PaintContext& context)
{
    if (!m_drawGrid)
        return;
    const POINT corner = grid_corner();
    const RECT view = shifted_rect(get_client_rect(), get_scroll_offset().x, get_scroll_offset().y);
    fill_rect_solid_alpha(context.get_dc(), view, m_backColor);

    // Cells that touch each other look like one, so there is no need to fill each of them.
    const RECT cells = m_grid.cell_rect(shifted_rect(view, -corner.x, -corner.y));
    const RECT shown{std::max(cells.left - 1, 0), std::max(cells.top - 1, 0), cells.right + 1, cells.bottom + 1};
    const LONG columnsAtOnce = m_grid.columns.spacing() > 0 ? 1 : rect_width(shown);
    const LONG rowsAtOnce = m_grid.rows.spacing() > 0 ? 1 : rect_height(shown);
    for (LONG row = shown.top; row < shown.bottom; row += rowsAtOnce) {
        for (LONG column = shown.left; column < shown.right; column += columnsAtOnce) {
            const RECT area = m_grid.pixel_rect(rect_at({column, row}, {columnsAtOnce, rowsAtOnce}));
            if (!IsRectEmpty(&area))
                fill_rect_solid_alpha(context.get_dc(), shifted_rect(area, corner.x, corner.y), m_gridColor);
        }
    }
}

void CZriTileBoardControl::paint_over_items(PaintContext& context)
{
    if (!IsRectEmpty(&m_highlight))
        fill_rect_solid_alpha(context.get_dc(), m_highlight, highlight_color, highlight_alpha);
}

void CZriTileBoardControl::set_highlight(const RECT& rect)
{
    if (const RECT previous = std::exchange(m_highlight, rect); !EqualRect(&previous, &rect))
        invalidate();
}

// --- Dragging

int CZriTileBoardControl::on_drag_begin(ZriDragInfo& drag)
{
    return m_editMode ? ZriControlWindow::on_drag_begin(drag) : 0;
}

bool CZriTileBoardControl::on_drag_over(const ZriDragInfo& drag)
{
    return m_editMode && drag.item && is_free(cells_under(drag.rect));
}

int CZriTileBoardControl::on_drag_feedback(const ZriDragInfo& drag)
{
    if (!m_editMode)
        return 0;
    set_highlight(shifted_rect(m_grid.pixel_rect(cells_under(drag.rect)), grid_corner().x, grid_corner().y));
    if (!m_scrollStepPending)
        zri::signals::emit_signal(this, L"auto_scroll");
    return EventHandled;
}

int CZriTileBoardControl::on_drop(const ZriDragInfo& drag)
{
    const ControlPtr self = safe_shared_from_this();
    set_highlight({});
    if (!on_drag_over(drag))
        return 0;
    if (get_items()->add(drag.item))
        add_dropped_tile(drag);
    sort_tiles();
    set_focus();
    update_scrollbars();
    invalidate();
    zri::signals::emit_signal(this, L"layout_changed");
    return EventDropped;
}

void CZriTileBoardControl::add_dropped_tile(const ZriDragInfo& drag)
{
    const ItemPtr& tile = drag.item;
    const RECT cells = cells_under(drag.rect);
    tile->drag_drop &= uint8_t(~DragDrop::copy);
    if (drag.taken_out)
        adopt_item(tile);
    else
        init_item(tile); // a copy, or the item of a file
    tile->move_to(drag.rect.left + get_scroll_offset().x, drag.rect.top + get_scroll_offset().y, true);

    const LayoutUpdateScope glide(tile, CopyOption::pos, true);
    move_tile(*tile, m_grid.origin_of({cells.left, cells.top}));
    InvalidateRect(find_root_window(get_hwnd()), nullptr, TRUE); // its painting drives the animation
}

void CZriTileBoardControl::sort_tiles()
{
    std::vector<ItemPtr> tiles = get_items()->take_all();
    std::ranges::sort(tiles, {}, [](const ItemPtr& tile) { return std::pair(tile->rect().left, tile->rect().top); });
    for (ItemPtr& tile : tiles)
        get_items()->add(std::move(tile));
}

void CZriTileBoardControl::auto_scroll()
{
    m_scrollStepPending = false;
    const POINT cursor = get_cursor_pos(nullptr);
    RECT window{};
    if (!GetWindowRect(get_hwnd(), &window) || PtInRect(&window, cursor))
        return;
    set_highlight({});
    const POINT offset = get_scroll_offset();
    SetScrollOffset(offset.x + scroll_step(cursor.x, window.left, window.right),
                    offset.y + scroll_step(cursor.y, window.top, window.bottom));
    // The signal runs this slot, so it must not be sent from here.
    m_scrollStepPending = drag_in_progress(find_root_window(get_hwnd()));
    if (m_scrollStepPending)
        SignalBatch(this, L"auto_scroll").post_with_time_out(scroll_step_milliseconds);
}

// --- Mouse and dropped files

int CZriTileBoardControl::fire_onclick(const ItemPtr& item)
{
    const int result = ZriControlWindow::fire_onclick(item);
    return emit_item_signal(this, L"StopClicks", item) == 0 ? EventHandled : result;
}

void CZriTileBoardControl::update_hover(int x, int y, bool setCursor)
{
    ZriControlWindow::update_hover(x, y, setCursor && !m_editMode);
    if (!setCursor || !m_editMode)
        return;
    const std::vector<ItemPtr> hits = hit_test_items(x, y, is_enabled_and_visible);
    const auto isMovable = [](const ItemPtr& item) { return (item->drag_drop & DragDrop::move) != 0; };
    if (std::ranges::any_of(hits, has_active_text))
        set_hand_cursor();
    else if (std::ranges::any_of(hits, isMovable) || drag_in_progress(find_root_window(get_hwnd())))
        set_size_all_cursor();
    else
        set_arrow_cursor();
}

void CZriTileBoardControl::drop_layout_file(const std::wstring& path, POINT point)
{
    const ItemPtr tile = make_loader()->load_item_from_path(L"file://" + path);
    tile->name = NewGuidString();
    // A tile without a size would cover no cell, and could never be seen or moved.
    tile->set_layout_size({tile->get_width() > 0 ? tile->get_width() : m_grid.columns.cell_size(),
                           tile->get_height() > 0 ? tile->get_height() : m_grid.rows.cell_size()});
    m_drag = {};
    m_drag.item = tile;
    zri::signals::raise_at_window<uint64_t, LONG, LONG>(find_root_window(get_hwnd()), L"EndDnd", uintptr_t(get_hwnd()),
                                                        point.x, point.y);
    m_drag = {};
}

void CZriTileBoardControl::OnDropFiles(HDROP drop)
{
    POINT point{};
    const bool inside = bool(DragQueryPoint(drop, &point));
    const std::vector<std::wstring> paths = inside ? dropped_paths(drop) : std::vector<std::wstring>();
    DragFinish(drop);
    std::optional<HRES> failure;
    for (const std::wstring& path : paths) {
        try {
            drop_layout_file(path, point);
        } catch (const HRX& error) {
            failure = failure.value_or(error); // the loader has logged it
        }
    }
    // The box disables the board, so it waits until the other files have landed.
    if (failure)
        show_error_message_box(*failure);
}

BOOL CZriTileBoardControl::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam,
                                                LRESULT& result, DWORD map)
{
    if (map != 0)
        return FALSE;
    MessageMap handlers(*this, message, result);
    handlers.On(WM_DROPFILES, [&] { OnDropFiles(reinterpret_cast<HDROP>(wParam)); });
    return handlers.Handled() || ZriControlWindow::ProcessWindowMessage(window, message, wParam, lParam, result, map);
}

} // namespace ZRILibrary
