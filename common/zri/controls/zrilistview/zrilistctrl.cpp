#include "common/zri/controls/zrilistview/zrilistctrl.h"

#include "common/errorhandling/log.h"
#include "common/zri/controls/zrilistview/lvcore.h"
#include "common/zri/zri_utils.h"
#include "general/datalayer/nodepaths.h"

#include <unordered_set>

namespace ZRILibrary {

namespace {

constexpr std::wstring_view CellText = L"celltext";
constexpr std::wstring_view ExpandedRow = L"expanded_row";
constexpr std::wstring_view ExpandedRowPanel = L"_inside_expanded_rowpanel"; // the line in an expanded row
constexpr int32_t WholeRow = -1;                                             // in place of a column

// A copy at (0, 0) that is as wide as the columns, and takes clicks.
ItemPtr make_prototype(const ItemPtr& source, LONG width)
{
    ItemPtr item = clone_item(source);
    item->active = true;
    redesign_item(*item, {0, 0, width, std::max(item->get_height(), 1)});
    return item;
}

ItemPtr find_cell(const ItemPtr& line, int32_t column)
{
    return column < 0 || !line
               ? nullptr
               : line->children->find_first([&](const ItemPtr& child) { return column_of_cell(*child) == column; });
}

std::wstring row_name(int32_t row)
{
    return L"row" + std::to_wstring(row);
}

// The names of the node's ancestors below the root, each with a backslash after it.
std::wstring path_to(const HVNodePtr& node, const HVNodePtr& root)
{
    std::wstring path;
    for (HVNodePtr above = node ? node.GetParent() : nullptr; above && above != root; above = above.GetParent())
        path.insert(0, above.GetName() + L'\\');
    return path;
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
    const ItemPtr prototype = make_prototype(templates.GetRowTemplateItem(), m_owner.Columns().RowWidth());
    prototype->layout.flags = layout_flag::size_x; // for its place in the expanded form
    prototype->layout.size_x = hundred_percent;
    prototype->ensure_children();
    m_pressedLooks = {{WholeRow, std::exchange(prototype->pressed_item, nullptr)}};
    for (int32_t column = 0; column < m_owner.Columns().CellCount(); ++column) {
        const ItemPtr cell = prototype->add_child_clone(templates.GetRowCellTemplateItem(column));
        cell->customdata = std::to_wstring(column);
        cell->name = L"cell" + cell->customdata;
        m_pressedLooks[column] = std::exchange(cell->pressed_item, nullptr);
        m_owner.Columns().ApplyToItem(column, cell, ListViewColumnSet::AllSides);
    }
    m_rowPrototype = prototype;
    update_scrollbars();
}

void CZriListCtrl::BuildExpandedRowTemplate(const ILVTemplateProvider& templates)
{
    m_expandedPrototype = make_prototype(templates.GetExpandedRowTemplateItem(), m_owner.Columns().RowWidth());
    m_expandedPrototype->name = ExpandedRow;
    m_placeInExpanded = m_expandedPrototype->ensure_children().index_of_name(ExpandedRowPanel);
    m_expandedPrototype->children->remove_by_name(ExpandedRowPanel);
}

// --- The number of rows

bool CZriListCtrl::Fill(const IZriDataProvider& data, int32_t count)
{
    const TraceScope trace(DBG3, L"CZriListCtrl::Fill");
    m_data = &data;
    const int32_t missing = data.GetRowCount() - m_rowCount;
    const int32_t added = count == AllRows ? missing : std::min(count, missing);
    if (added == 0)
        return false;
    if (!m_rowPrototype)
        ThrowHR(E_INVALIDARG);
    LOG(DBG3, (added < 0 ? L"    Deleting items" : L"    Adding items: From = ")
                  << m_rowCount << L" To = " << m_rowCount + added);
    SetRowCount(m_rowCount + added);
    return true;
}

void CZriListCtrl::SetRowCount(int32_t count)
{
    if (count < m_rowCount)
        reset_geometry();
    const int32_t firstChanged = std::min(std::exchange(m_rowCount, count), count);
    m_selection.DropRowsFrom(count);
    ShowRowsFrom(FollowNodes(GetCurrentRow()) ? 0 : firstChanged);
}

bool CZriListCtrl::on_free()
{
    SetRowCount(0);
    return ScrollingRows::on_free();
}

void CZriListCtrl::ResetData()
{
    const TraceScope trace(DBG3, L"CZriListCtrl::ResetData");
    m_selection = {};
    FollowNodes(GetCurrentRow());
    FillRowsAgain();
    // A key must not click a button that has moved away from the current row.
    const ItemPtr focused = get_focus_item();
    if (focused && !focused->has_window() && RowOfItem(focused) != GetCurrentRow())
        change_kbd_focus(nullptr);
    layout_items();
    if (GetCurrentRow() != NoRow)
        OnCurrentRowChanged();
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

LONG CZriListCtrl::CoveredBy(int bar) const
{
    const ItemPtr item = get_scrollbar_item(bar);
    return item && item->is_visible() ? get_scrollbar_thickness(bar) : 0;
}

bool CZriListCtrl::SetScrollSize(int width, int height)
{
    return ScrollingRows::SetScrollSize(width - CoveredBy(SB_VERT), height - CoveredBy(SB_HORZ));
}

int CZriListCtrl::SetScrollPos(int bar, int position, bool redraw)
{
    if (bar == SB_VERT)
        position = (limit_coordinate(position) + RowHeight() - 1) / RowHeight() * RowHeight();
    return ScrollingRows::SetScrollPos(bar, position, redraw);
}

int CZriListCtrl::ScrollWindowEx(int dx, int dy, const RECT* scroll, const RECT* clip, HRGN update, RECT* updateRect,
                                 UINT flags)
{
    const int result = ScrollingRows::ScrollWindowEx(dx, dy, scroll, clip, update, updateRect, flags);
    if (dx)
        m_owner.AlignHeader();
    return result;
}

// --- The items of the rows

HVNodePtr CZriListCtrl::GetRowNode(int32_t row) const
{
    return m_data->GetDataNodeByRowIndex(row);
}

// An entry is the same while its name is, with those of its parents.
HVNodePtr CZriListCtrl::FindReloaded(const Row& row) const
{
    return row.node ? FindNodeByPath(m_data->GetDataNode(), LineOf(row.item)->customdata + row.node.GetName())
                    : nullptr;
}

void CZriListCtrl::OnItemsMoved()
{
    m_expandedRow = NoRow;
    for (const auto& [index, row] : m_rowItems) {
        if (row.item->name == ExpandedRow)
            m_expandedRow = index;
        else
            row.item->name = row_name(index);
    }
}

ItemPtr CZriListCtrl::LineOf(const ItemPtr& rowItem)
{
    const ItemPtr line = rowItem ? rowItem->find_in_children(ExpandedRowPanel) : nullptr;
    return line ? line : rowItem;
}

ItemPtr CZriListCtrl::CreateRowItem(int32_t row)
{
    const ItemPtr line = clone_item(m_rowPrototype);
    line->name = row_name(row);
    return line;
}

void CZriListCtrl::FillRowItem(int32_t row, const ItemPtr& item)
{
    const ItemPtr line = LineOf(item);
    const HVNodePtr node = GetRowNode(row);
    line->customdata = path_to(node, m_data->GetDataNode());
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

ItemPtr CZriListCtrl::CellItem(int32_t row, int32_t column)
{
    return find_cell(LineOf(RowItem(row)), column);
}

HVNodePtr CZriListCtrl::ShownNode(int32_t row) const
{
    const auto found = m_rowItems.find(row);
    if (found != m_rowItems.end())
        return found->second.node;
    return m_data ? GetRowNode(row) : nullptr;
}

void CZriListCtrl::OnCurrentRowChanged()
{
    m_owner.OnSelectionChanged();
}

std::vector<ScrollingRows::Look> CZriListCtrl::LooksOfCurrentRow(const ItemPtr& item) const
{
    const ItemPtr line = LineOf(item);
    std::vector<Look> looks;
    for (const auto& [column, look] : m_pressedLooks)
        looks.push_back({column == WholeRow ? line : find_cell(line, column), look});
    return looks;
}

// --- Columns

void CZriListCtrl::ApplyColumns()
{
    const auto applyTo = [this](const ItemPtr& parent) {
        if (parent && parent->children)
            parent->children->find_if([this](const ItemPtr& item) {
                m_owner.Columns().ApplySharesToItem(column_of_cell(*item), *item);
                return false;
            });
    };
    applyTo(m_rowPrototype);
    applyTo(m_expandedPrototype);
    for (const auto& [index, row] : m_rowItems)
        applyTo(row.item);
    layout_items();
}

int32_t CZriListCtrl::MeasureCellExtra(int32_t column) const
{
    if (m_rowCount == 0)
        return 0;
    const ItemPtr sample = clone_item(m_rowPrototype);
    sample->set_width(ContentWidth(), true);
    const ItemPtr cell = find_cell(sample, column);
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
    const ItemPtr line = m_expandedPrototype ? RowItem(row) : nullptr;
    if (!line)
        return false;
    if (m_placeInExpanded < 0) {
        LOG(ERR, L"ExpandRow() failed: row" << row);
        return false;
    }
    ItemPtr expanded = line->children->remove_by_name(ExpandedRow);
    const bool isNew = !expanded;
    if (isNew) {
        expanded = clone_item(m_expandedPrototype);
        init_new_item(*this, expanded);
    }
    const auto found = m_rowItems.find(row);
    if (found == m_rowItems.end() || m_expandedRow != NoRow) // a slot has removed the row, or expanded one
        return false;

    found->second.item = expanded;
    m_expandedRow = row;
    get_items()->replace(line, expanded);
    expanded->children->insert(line, m_placeInExpanded);
    expanded->set_visible(true);
    line->name = ExpandedRowPanel;
    press_all(*line, ExpandButton, true);

    update_scrollbars();
    m_owner.OnRowExpanded(row);
    m_expandedAsFilled = isNew ? InputIn(*expanded) : std::wstring();
    if (row == GetCurrentRow()) {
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
    const auto found = m_rowItems.find(index);
    if (found == m_rowItems.end())
        return false;
    const ItemPtr expanded = found->second.item;
    const bool isAsFilled = InputIn(*expanded) == m_expandedAsFilled;
    const ItemPtr line = expanded->children->remove_by_name(ExpandedRowPanel);
    found->second.item = line;
    get_items()->replace(expanded, line);
    line->name = row_name(index);
    if (!isAsFilled) {
        expanded->set_visible(false);
        line->children->add(expanded);
    }
    press_all(*line, ExpandButton, false);
    update_scrollbars();
    return true;
}

} // namespace ZRILibrary
