#include "common/zri/controls/zritreeview/zritreectrl.h"

#include "common/errorhandling/log.h"
#include "common/zri/controls/zrilistview/viewsupport.h"
#include "common/zri/items/item_list.h"

namespace ZRILibrary {

CZriTreeCtrl::CZriTreeCtrl(IZriTreeCtrlOwner& owner) : ZriControlWindow({L"ZRITreeCtrl", ChildStyle}), m_owner(owner)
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
    m_currentRow = NoTreeRow;
    m_draggedNode = nullptr;
    m_rows.Clear();
    StackRows(0);
}

bool CZriTreeCtrl::on_free()
{
    Clear();
    m_cellEditItem.reset();
    return ZriControlWindow::on_free();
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
    EnsureRowVisible(row);
    return true;
}

bool CZriTreeCtrl::CollapseRow(int32_t row)
{
    TreeRowData* const data = m_rows.At(row);
    if (!data || !data->expanded)
        return false;
    data->expanded = false;
    DeleteRows_Internal(row + 1, m_rows.CountVisibleDescendants(row, false), row);
    EnsureRowVisible(row);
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
    const int32_t count = 1 + m_rows.CountVisibleDescendants(row, false);
    const int32_t parentRow = m_rows.FindParentRow(row);
    TreeRowData* const parent = m_rows.At(parentRow);
    if (parent) {
        parent->childCount = m_rows.CountVisibleDescendants(parentRow, true) - 1;
        parent->expanded = parent->HasChildren();
    }
    DeleteRows_Internal(row, count, parent ? parentRow : std::min(row, RowCount() - count - 1));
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
    RefillRowItem(row);
    if (!data->HasChildren())
        CollapseRow(row);
    layout_items();
    return true;
}

bool CZriTreeCtrl::AddChildren_Internal(const IZriTreeDataProvider& provider, int32_t row, bool allLevels)
{
    const TraceScope trace(DBG, L"CZriTreeCtrl::AddChildren_Internal");
    const int32_t firstMoved = allLevels ? row + 1 : row + 1 + m_rows.CountVisibleDescendants(row, false);
    const TreeRowData* const current = m_rows.At(m_currentRow);
    const uint32_t currentId = current ? current->id : 0;
    if (m_rows.AddChildren(provider, row, allLevels) == 0)
        return false;
    if (m_currentRow >= firstMoved)
        m_currentRow = m_rows.FindRowOfId(currentId, m_currentRow);
    StackRows(firstMoved);
    return true;
}

// `nextCurrentRow` counts in the rows that remain. It becomes current when the current row is deleted.
void CZriTreeCtrl::DeleteRows_Internal(int32_t first, int32_t count, int32_t nextCurrentRow)
{
    const TraceScope trace(DBG3, L"CZriTreeCtrl::DeleteRows_Internal");
    const bool losesCurrent = m_currentRow >= first && m_currentRow < first + count;
    if (losesCurrent) {
        EndCellEdit(true);
        m_currentRow = nextCurrentRow;
    } else if (m_currentRow >= first) {
        m_currentRow -= count;
    }
    m_rows.Remove(first, count);
    StackRows(first);
    if (losesCurrent)
        m_owner.OnCurrentItemChanged();
}

void CZriTreeCtrl::SetCurrentItem(int32_t row)
{
    if (!m_rows.At(row))
        row = NoTreeRow;
    if (row == m_currentRow)
        return;
    EndCellEdit(true);
    for (const int32_t changed : {std::exchange(m_currentRow, row), row}) {
        if (const TreeRowData* const data = m_rows.At(changed))
            invalidate_row(*this, data->rect);
    }
    layout_items();
    m_owner.OnCurrentItemChanged();
}

void CZriTreeCtrl::SelectRow(int32_t row)
{
    SetCurrentItem(row);
    EnsureRowVisible(m_currentRow);
}

} // namespace ZRILibrary
