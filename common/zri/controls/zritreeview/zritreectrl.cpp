#include "common/zri/controls/zritreeview/zritreectrl.h"

#include "common/errorhandling/log.h"
#include "common/zri/items/item_list.h"
#include "common/zri/layouts/rect_math.h"

namespace ZRILibrary {

namespace {

constexpr LONG RowGap = 1;
constexpr LONG LeastContentHeight = 32;

} // namespace

CZriTreeCtrl::CZriTreeCtrl(IZriTreeCtrlOwner& owner) : ScrollingRows({L"ZRITreeCtrl", ChildStyle}), m_owner(owner)
{
}

bool CZriTreeCtrl::Load(const ZriLoadContext& context)
{
    Clear();
    set_load_context(context);
    return is_initialized() || on_init();
}

void CZriTreeCtrl::LoadTemplates(const IZriTreeTemplateProvider& templates)
{
    Clear();
    m_factory.Load(templates, get_load_context().imagesFolder);
    m_cellEditItem = clone_item(templates.GetCellEditTemplate());
    if (m_cellEditItem) {
        init_item(m_cellEditItem);
        m_cellEditItem->set_visible(false);
    }
}

void CZriTreeCtrl::Clear()
{
    EndCellEdit(true);
    reset_geometry();
    m_draggedNode = nullptr;
    m_rows.Clear();
    StackRows(0);
}

bool CZriTreeCtrl::on_free()
{
    Clear();
    m_cellEditItem.reset();
    return ScrollingRows::on_free();
}

bool CZriTreeCtrl::Fill(const IZriTreeDataProvider& provider)
{
    const int32_t countBefore = RowCount();
    m_rows.AppendTopRows(provider);
    StackRows(countBefore);
    return true;
}

bool CZriTreeCtrl::ExpandRow(const IZriTreeDataProvider& provider, int32_t row, bool allLevels)
{
    if (!AddChildren_Internal(provider, row, allLevels))
        return false;
    BringIntoView(row);
    return true;
}

bool CZriTreeCtrl::CollapseRow(int32_t row)
{
    const TreeRowData* const data = m_rows.At(row);
    if (!data || !data->IsExpanded())
        return false;
    DeleteRows_Internal(row + 1, data->shownDescendants, row);
    BringIntoView(row);
    return true;
}

bool CZriTreeCtrl::AddChildRow(const IZriTreeDataProvider& provider, int32_t row)
{
    return m_rows.At(row) ? AddChildren_Internal(provider, row, false) : Fill(provider);
}

bool CZriTreeCtrl::RemoveRow(int32_t row)
{
    if (!m_rows.At(row))
        return false;
    if (TreeRowData* const parent = m_rows.At(m_rows.FindParentRow(row)))
        parent->childCount = parent->shownChildren - 1;
    DeleteRows_Internal(row, m_rows.EndOfSubtree(row) - row, std::min(m_rows.FindNeighbour(row), row));
    return true;
}

bool CZriTreeCtrl::RefreshRow(const IZriTreeDataProvider& provider, int32_t row)
{
    TreeRowData* const data = m_rows.At(row);
    if (!data)
        return false;
    const TreeItemKind kind = data->item.kind; // a row keeps its template
    data->item = provider.MakeItem(data->item.node);
    data->item.kind = kind;
    data->childCount = provider.GetChildCount(data->item.node);
    FillRowsAgain();
    if (!data->HasChildren())
        CollapseRow(row);
    layout_items();
    return true;
}

bool CZriTreeCtrl::AddChildren_Internal(const IZriTreeDataProvider& provider, int32_t row, bool allLevels)
{
    const TraceScope trace(DBG, L"CZriTreeCtrl::AddChildren_Internal");
    const int32_t firstMoved = allLevels ? row + 1 : m_rows.EndOfSubtree(row);
    if (m_rows.AddChildren(provider, row, allLevels) == 0)
        return false;
    StackRows(firstMoved);
    return true;
}

// `nextCurrentRow` counts in the rows that remain. It becomes current when the current row is deleted.
void CZriTreeCtrl::DeleteRows_Internal(int32_t first, int32_t count, int32_t nextCurrentRow)
{
    const TraceScope trace(DBG3, L"CZriTreeCtrl::DeleteRows_Internal");
    if (GetCurrentRow() >= first && GetCurrentRow() < first + count)
        EndCellEdit(true);
    m_rows.Remove(first, count);
    StackRows(first, nextCurrentRow);
}

// Runs after every change of the rows, with the first one that may lie elsewhere now.
void CZriTreeCtrl::StackRows(int32_t first, int32_t nextCurrentRow)
{
    RECT above = first > 0 ? m_rows.At(first - 1)->rect : RECT{0, 0, 0, -RowGap};
    for (TreeRowData& row : m_rows.All().subspan(size_t(first))) {
        row.rect = shifted_rect(m_factory.MeasureRow(row), 0, above.bottom + RowGap);
        row.rect.right = std::max(row.rect.right, above.right);
        above = row.rect;
    }
    m_content = {0, 0, above.right, std::max(above.bottom, LeastContentHeight)};
    FollowNodes(nextCurrentRow);
    // The row above may have got its first child, or lost its last one.
    for (auto place = m_rowItems.lower_bound(first - 1); place != m_rowItems.end(); ++place)
        m_factory.UpdateRowExpandState(place->second.item, *m_rows.At(place->first));
    ShowRowsFrom(first);
}

// --- What the rows show

RECT CZriTreeCtrl::RowRect(int32_t row) const
{
    const TreeRowData* const data = m_rows.At(row);
    const LONG right = std::max(rect_width(get_view_rect()), m_content.right);
    return data ? RECT{data->rect.left, data->rect.top, right, data->rect.bottom} : RECT{};
}

LONG CZriTreeCtrl::RowPitch() const
{
    return rect_height(RowRect(0)) + RowGap;
}

HVNodePtr CZriTreeCtrl::GetRowNode(int32_t row) const
{
    return m_rows.At(row)->item.node;
}

ItemPtr CZriTreeCtrl::CreateRowItem(int32_t row)
{
    return m_factory.CreateRowItem(*m_rows.At(row));
}

void CZriTreeCtrl::FillRowItem(int32_t row, const ItemPtr& item)
{
    const TreeRowData data = *m_rows.At(row);
    m_owner.OnRowItemFilled(item, data.item);
    m_factory.FillCells(item, data.item);
    m_factory.UpdateRowExpandState(item, data);
}

std::vector<ScrollingRows::Look> CZriTreeCtrl::LooksOfCurrentRow(const ItemPtr& item) const
{
    return {{item, m_factory.SelectionLook()}};
}

// --- The current row

void CZriTreeCtrl::OnCurrentRowChanged()
{
    m_owner.OnCurrentItemChanged();
}

void CZriTreeCtrl::SetCurrentItem(int32_t row)
{
    if (row != GetCurrentRow())
        EndCellEdit(true);
    SetCurrentRow(row);
}

void CZriTreeCtrl::SelectRow(int32_t row)
{
    SetCurrentItem(row);
    BringIntoView(row);
}

} // namespace ZRILibrary
