#include "common/zri/controls/zrilistview/zrilistctrl.h"

#include "common/errorhandling/log.h"
#include "common/zri/controls/zrilistview/lvcore.h"
#include "common/zri/zri_utils.h"
#include "general/datalayer/errornodes.h"

#include <unordered_map>
#include <unordered_set>

namespace ZRILibrary {

namespace {

constexpr std::wstring_view CellText = L"celltext";

// A copy at (0, 0) that is as wide as the columns, and takes clicks.
ItemPtr make_prototype(const ItemPtr& source, LONG width)
{
    ItemPtr item = clone_item(source);
    item->active = true;
    redesign_item(*item, {0, 0, width, std::max(item->get_height(), 1)});
    return item;
}

ItemPtr find_cell(const ZRItem& line, int32_t column)
{
    return column < 0 || !line.children
               ? nullptr
               : line.children->find_first([&](const ItemPtr& child) { return column_of_cell(*child) == column; });
}

std::wstring row_name(int32_t row)
{
    return L"row" + std::to_wstring(row);
}

void press_all(const ZRItem& line, std::wstring_view name, bool on)
{
    for (const ItemPtr& button : line.children->collect(has_name(std::wstring(name))))
        set_item_pressed(nullptr, button, on, false, nullptr);
}

} // namespace

int32_t column_of_cell(const ZRItem& child)
{
    return child.name.starts_with(L"cell") ? column_of_item(child) : -1;
}

// --- Prototypes

// The pressed looks are taken off the prototypes: they mark the current row, and must not toggle with each click.
void CZriListCtrl::BuildRowTemplates(const ILVTemplateProvider& templates)
{
    const ItemPtr prototype = make_prototype(templates.GetRowTemplateItem(), Columns().RowWidth());
    prototype->layout.flags = layout_flag::size_x; // for its place in the expanded form
    prototype->layout.size_x = hundred_percent;
    prototype->ensure_children();
    m_pressedLooks = {{WholeRow, std::exchange(prototype->pressed_item, nullptr)}};
    for (int32_t column = 0; column < Columns().CellCount(); ++column) {
        const ItemPtr cell = prototype->add_child_clone(templates.GetRowCellTemplateItem(column));
        cell->customdata = std::to_wstring(column);
        cell->name = L"cell" + cell->customdata;
        m_pressedLooks[column] = std::exchange(cell->pressed_item, nullptr);
        Columns().ApplyToItem(column, cell, ListViewColumnSet::AllSides);
    }
    m_rowPrototype = prototype;
    update_scrollbars();
}

void CZriListCtrl::BuildExpandedRowTemplate(const ILVTemplateProvider& templates)
{
    m_expandedPrototype = make_prototype(templates.GetExpandedRowTemplateItem(), Columns().RowWidth());
    m_expandedPrototype->name = L"expanded_row";
}

// --- The number of rows

bool CZriListCtrl::Fill(const IZriDataProvider& data, int32_t count)
{
    const TraceScope trace(DBG3, L"CZriListCtrl::Fill");
    m_data = &data;
    const int32_t missing = data.GetRowCount() - m_rowCount;
    const int32_t added = count == AllRows ? missing : std::min(count, missing);
    if (missing < 0) {
        LOG(DBG3, L"    Deleting items");
        RemoveCurrentLooks();
        FollowNodes();
        RemoveRowsFrom(m_rowCount + missing);
        ApplyCurrentLooks();
    } else if (added > 0) {
        if (!m_rowPrototype)
            ThrowHR(E_INVALIDARG);
        LOG(DBG3, L"    Adding items: From = " << m_rowCount << L" To = " << m_rowCount + added);
        m_rowCount += added;
    } else {
        return false;
    }
    update_scrollbars();
    return true;
}

void CZriListCtrl::RemoveRowsFrom(int32_t row)
{
    reset_geometry();
    if (m_currentRow >= row)
        SetCurrentRow(-1);
    if (m_expandedRow >= row)
        m_expandedRow = -1;
    m_selection.DropRowsFrom(row);
    m_rowCount = row;
    MoveRowItems([&](int32_t index, const Row&) { return index < row ? index : NoRow; });
}

void CZriListCtrl::Clear()
{
    RemoveRowsFrom(0);
    update_scrollbars();
}

bool CZriListCtrl::on_free()
{
    RemoveRowsFrom(0);
    return ListViewChildWindow::on_free();
}

void CZriListCtrl::ResetData()
{
    const TraceScope trace(DBG3, L"CZriListCtrl::ResetData");
    m_selection = {};
    RemoveCurrentLooks(); // they hold the texts of the current row
    FollowNodes();
    for (const auto& [index, row] : std::map(m_rows)) { // filling runs slots
        const bool isAsFilled = row_input(*row.line) == row.inputAsFilled;
        FillRow(index, row.line);
        if (isAsFilled)
            NoteFilled(index);
    }
    // A key must not click a button that has moved away from the current row.
    const ItemPtr focused = get_focus_item();
    if (focused && !focused->has_window() && RowOfItem(focused) != m_currentRow)
        change_kbd_focus(nullptr);
    layout_items();
    ApplyCurrentLooks();
    if (m_currentRow >= 0)
        m_owner.OnSelectionChanged();
    invalidate();
}

// --- Geometry

LONG CZriListCtrl::RowHeight() const
{
    return m_rowPrototype ? m_rowPrototype->get_height() : 1;
}

LONG CZriListCtrl::ContentWidthIn(LONG viewWidth) const
{
    return std::max(viewWidth - get_scrollbar_thickness(SB_VERT), m_rowPrototype ? m_rowPrototype->get_width() : 0);
}

RECT CZriListCtrl::RowRect(int32_t row) const
{
    const LONG growth = m_expandedRow < 0 ? 0 : m_expandedPrototype->get_height() - RowHeight();
    const int64_t top = int64_t(row) * RowHeight() + (row > m_expandedRow ? growth : 0);
    return rect_at({0, limit_coordinate(top)}, {ContentWidth(), RowHeight() + (row == m_expandedRow ? growth : 0)});
}

// The result may lie beyond the last row.
int32_t CZriListCtrl::RowAt(LONG y) const
{
    const RECT expanded = RowRect(m_expandedRow);
    if (m_expandedRow < 0 || y < expanded.top)
        return y / RowHeight();
    return y < expanded.bottom ? m_expandedRow : m_expandedRow + 1 + (y - expanded.bottom) / RowHeight();
}

// Includes the room for each scroll bar that is needed.
RECT CZriListCtrl::calc_layout_bounds(const RECT& rect)
{
    const auto heightBeside = [&](LONG width) {
        return ContentHeight() + (width > rect_width(rect) ? get_scrollbar_thickness(SB_HORZ) : 0);
    };
    LONG width = ContentWidthIn(rect_width(rect));
    if (heightBeside(width) > rect_height(rect))
        width += get_scrollbar_thickness(SB_VERT);
    return {0, 0, width, heightBeside(width)};
}

RECT CZriListCtrl::calc_layout(const RECT& rect, const RECT& /*sizeHint*/)
{
    m_viewSize = rect_size(normalize_layout_rect(rect));
    return layout_items();
}

RECT CZriListCtrl::layout_items()
{
    for (const auto& [index, row] : std::map(m_rows)) // a hosted control that is moved may run slots
        PlaceRowItem(index, *row.Item());
    get_items()->set_rect({0, 0, ContentWidth(), ContentHeight()});
    UpdateRowItems();
    return get_items()->get_rect();
}

void CZriListCtrl::PlaceRowItem(int32_t row, ZRItem& item) const
{
    item.set_rect(RowRect(row), true);
}

LONG CZriListCtrl::CoveredBy(int bar) const
{
    const ItemPtr item = get_scrollbar_item(bar);
    return item && item->is_visible() ? get_scrollbar_thickness(bar) : 0;
}

bool CZriListCtrl::SetScrollSize(int width, int height)
{
    const bool hasBars = ListViewChildWindow::SetScrollSize(width - CoveredBy(SB_VERT), height - CoveredBy(SB_HORZ));
    scroll_by_rows(*this, RowHeight());
    return hasBars;
}

int CZriListCtrl::SetScrollPos(int bar, int position, bool redraw)
{
    if (bar == SB_VERT)
        position = (limit_coordinate(position) + RowHeight() - 1) / RowHeight() * RowHeight();
    return ListViewChildWindow::SetScrollPos(bar, position, redraw);
}

// The background is plain, so the pixels can be moved and only the uncovered rows are painted.
int CZriListCtrl::ScrollWindowEx(int dx, int dy, const RECT* scroll, const RECT* clip, HRGN update, RECT* updateRect,
                                 UINT flags)
{
    const int result = ::ScrollWindowEx(get_hwnd(), dx, dy, scroll, clip, update, updateRect, flags);
    set_bar_positions(*this);
    if (dx)
        m_owner.AlignHeader();
    layout_items(); // only the hosted windows in view have moved with the pixels
    follow_pointer(*this);
    return result;
}

// --- The items of the rows

void CZriListCtrl::UpdateRowItems()
{
    const int32_t first = RowAt(get_scroll_offset().y);
    const int32_t last = RowAt(get_scroll_offset().y + m_viewSize.cy);
    MoveRowItems([&](int32_t index, const Row& row) {
        const bool isWanted = (index >= first && index <= last) || index == m_currentRow || index == m_expandedRow ||
                              is_row_in_use(*row.line, row.inputAsFilled);
        return isWanted ? index : NoRow;
    });
    for (int32_t row = first; row <= last && row < m_rowCount; ++row)
        MakeRowItem(row);
}

// Gives each item the row that `newRow` returns, or removes it for NoRow. The removed items die last, because freeing a
// hosted control runs slots.
void CZriListCtrl::MoveRowItems(const std::function<int32_t(int32_t, const Row&)>& newRow)
{
    std::map<int32_t, Row> rows;
    std::vector<ItemPtr> removed;
    for (const auto& [index, row] : m_rows) {
        const int32_t place = newRow(index, row);
        if (place == NoRow || !rows.emplace(place, row).second)
            removed.push_back(row.Item());
    }
    m_rows.swap(rows);
    for (const ItemPtr& item : removed)
        get_items()->remove_index(size_t(get_items()->index_of(item)));
}

// Moves the items to where their nodes are now. The item of a node that is gone is left to an equal node in the same
// row, as when the data was loaded again.
void CZriListCtrl::FollowNodes()
{
    const auto nodeOf = [this](int32_t row) { return m_data->GetDataNodeByRowIndex(row); };
    if (std::ranges::all_of(m_rows, [&](const auto& entry) { return nodeOf(entry.first) == entry.second.node; }))
        return;

    // Two items show one node when rows came into view after the change. The one that is in use stays.
    struct Move {
        int32_t from;
        int32_t to = NoRow;
    };
    std::unordered_map<const IHVNode*, Move> moves;
    for (const auto& [index, row] : m_rows) {
        const auto [move, isFirst] = moves.try_emplace(row.node.Get(), Move{index});
        if (!isFirst && is_row_in_use(*row.line, row.inputAsFilled))
            move->second.from = index;
    }
    for (int32_t row = 0; row < m_rowCount; ++row) {
        if (const auto found = moves.find(nodeOf(row).Get()); found != moves.end())
            found->second.to = row;
    }
    MoveRowItems([&](int32_t index, const Row& row) {
        const Move& move = moves.at(row.node.Get());
        if (move.to != NoRow || !row.node)
            return move.from == index ? move.to : NoRow;
        const HVNodePtr node = nodeOf(index);
        return node && !moves.contains(node.Get()) && NodesEqual(node, row.node, CompareOwnNames) ? index : NoRow;
    });

    m_expandedRow = NoRow;
    for (const auto& [index, row] : m_rows) {
        if (row.expandedForm)
            m_expandedRow = index;
        else
            row.line->name = row_name(index);
    }
}

CZriListCtrl::Row* CZriListCtrl::FindRow(int32_t row)
{
    const auto found = m_rows.find(row);
    return found != m_rows.end() ? &found->second : nullptr;
}

void CZriListCtrl::MakeRowItem(int32_t row)
{
    if (!HasRow(row) || m_rows.contains(row))
        return;
    const ItemPtr line = get_items()->insert_clone(m_rowPrototype);
    line->name = row_name(row);
    m_rows[row].line = line;
    FillRow(row, line);
    InitNewItem(line);
    PlaceRowItem(row, *line);
    NoteFilled(row);
}

void CZriListCtrl::NoteFilled(int32_t row)
{
    if (Row* const found = FindRow(row))
        found->inputAsFilled = row_input(*found->line);
}

void CZriListCtrl::FillRow(int32_t row, const ItemPtr& line)
{
    const HVNodePtr node = m_data->GetDataNodeByRowIndex(row);
    if (Row* const found = FindRow(row))
        found->node = node;
    m_owner.OnRowFilled(row, line, node);
    for_each_child(*line, [&](const ItemPtr& cell) {
        const int32_t column = column_of_cell(*cell);
        if (column < 0 || !cell->is_visible())
            return;
        const LVCellData data = m_data->GetCellData(column, node);
        if (const ItemPtr text = cell->find_child(CellText))
            set_item_text(text, data.text);
        if (const ItemPtr caption = cell->find_child(L"cellcaption"))
            set_item_text(caption, data.text.empty() ? std::wstring() : m_data->GetCaptionText(column));
        if (const ItemPtr icon = cell->find_child(L"icon")) {
            icon->set_visible(!data.image.empty());
            if (!data.image.empty())
                set_item_image(icon, get_load_context().imagesFolder + data.image);
        }
        m_owner.OnCellFilled(row, column, line, data, node);
    });
}

ItemPtr CZriListCtrl::RowItem(int32_t row)
{
    MakeRowItem(row);
    const Row* const found = FindRow(row);
    return found ? found->Item() : nullptr;
}

ItemPtr CZriListCtrl::CellItem(int32_t row, int32_t column)
{
    return RowItem(row) ? find_cell(*FindRow(row)->line, column) : nullptr;
}

HVNodePtr CZriListCtrl::ShownNode(int32_t row) const
{
    const auto found = m_rows.find(row);
    if (found != m_rows.end())
        return found->second.node;
    return m_data ? m_data->GetDataNodeByRowIndex(row) : nullptr;
}

int32_t CZriListCtrl::RowOfItem(const ItemPtr& item) const
{
    const ItemPtr top = get_items()->find_top_level(item);
    const auto found = std::ranges::find_if(m_rows, [&](const auto& entry) { return entry.second.Item() == top; });
    return found != m_rows.end() ? found->first : -1;
}

// Each row gets copies of the looks: an exchange also moves the row's own texts and colours into them.
void CZriListCtrl::ApplyCurrentLooks()
{
    MakeRowItem(m_currentRow);
    const Row* const row = FindRow(m_currentRow);
    for (const auto& [column, look] : m_pressedLooks) {
        if (!row || !look)
            continue;
        if (const ItemPtr item = column == WholeRow ? row->line : find_cell(*row->line, column)) {
            m_appliedLooks.push_back({item, clone_item(look)});
            exchange_look(item, m_appliedLooks.back().look);
        }
    }
}

void CZriListCtrl::RemoveCurrentLooks()
{
    for (; !m_appliedLooks.empty(); m_appliedLooks.pop_back())
        exchange_look(m_appliedLooks.back().item, m_appliedLooks.back().look);
}

// --- Columns

void CZriListCtrl::ApplyColumns()
{
    const auto applyToCells = [this](const ZRItem& parent) {
        for_each_child(parent,
                       [this](const ItemPtr& cell) { Columns().ApplySharesToItem(column_of_cell(*cell), *cell); });
    };
    for (const ItemPtr& prototype : {m_rowPrototype, m_expandedPrototype}) {
        if (prototype)
            applyToCells(*prototype);
    }
    for (const auto& [index, row] : m_rows) {
        applyToCells(*row.line);
        if (row.expandedForm)
            applyToCells(*row.expandedForm);
    }
    layout_items();
}

int32_t CZriListCtrl::MeasureCellExtra(int32_t column) const
{
    if (m_rowCount == 0)
        return 0;
    const ItemPtr sample = clone_item(m_rowPrototype);
    sample->set_width(ContentWidth(), true);
    const ItemPtr cell = find_cell(*sample, column);
    const ItemPtr text = cell ? cell->find_child(CellText) : nullptr;
    if (!text)
        return 0;
    std::unordered_set<std::wstring> texts; // most columns repeat themselves, and measuring is slow
    for (int32_t row = 0; row < m_rowCount; ++row) {
        if (const HVNodePtr node = m_data->GetDataNodeByRowIndex(row); m_owner.ShowsCells(node))
            texts.insert(m_data->GetCellData(column, node).text);
    }
    int32_t extra = texts.empty() ? 0 : INT32_MIN;
    for (const std::wstring& each : texts)
        extra = std::max(extra, missing_text_width(*text, each, get_hwnd()));
    return extra;
}

// --- The expanded row

bool CZriListCtrl::ExpandRow(int32_t row)
{
    const bool wasExpanded = row == m_expandedRow;
    if (CollapseRow() && wasExpanded)
        return true;
    if (!HasRow(row) || !m_expandedPrototype)
        return false;
    if (!m_expandedPrototype->find_in_children(ExpandedRowPanel)) {
        LOG(ERR, L"ExpandRow() failed: row" << row);
        return false;
    }
    const ItemPtr expanded = clone_item(m_expandedPrototype);
    InitNewItem(expanded);
    MakeRowItem(row);
    Row* const found = FindRow(row);
    if (!found || m_expandedRow != NoRow) // a slot has removed the row, or expanded one
        return false;

    // The line takes the place and the name of the placeholder.
    const ItemPtr line = found->line;
    found->expandedForm = expanded;
    m_expandedRow = row;
    get_items()->replace(line, expanded);
    expanded->children->replace(expanded->find_in_children(ExpandedRowPanel), line);
    line->name = ExpandedRowPanel;
    press_all(*line, ExpandButton, true);
    PlaceRowItem(row, *expanded);

    update_scrollbars();
    m_owner.OnRowExpanded(row);
    if (row == m_currentRow) {
        BringIntoView(row);
        m_owner.OnSelectionChanged();
    }
    return true;
}

bool CZriListCtrl::CollapseRow()
{
    if (m_expandedRow == NoRow)
        return false;
    clear_focus(false);
    const int32_t index = std::exchange(m_expandedRow, NoRow);
    Row* const row = FindRow(index);
    if (!row)
        return false;
    const ItemPtr line = row->line;
    const ItemPtr expanded = std::exchange(row->expandedForm, nullptr);
    expanded->children->remove(line);
    get_items()->replace(expanded, line);
    line->name = row_name(index);
    press_all(*line, ExpandButton, false);
    update_scrollbars();
    return true;
}

} // namespace ZRILibrary
