#include "common/zri/controls/zritreeview/zritreeviewctrl.h"

#include "common/errorhandling/log.h"
#include "common/zri/controls/rowview/statusbar.h"
#include "common/zri/layouts/rect_math.h"

namespace ZRILibrary {

CZriTreeViewCtrl::CZriTreeViewCtrl()
    : m_treeCtrl(std::make_shared<CZriTreeCtrl>(*this))
    , m_statusBar(std::make_shared<ListViewStatusBarCtrl>())
{
}

// The tree control may live on until the end of one of its messages.
CZriTreeViewCtrl::~CZriTreeViewCtrl()
{
    DestroyWindows();
}

void CZriTreeViewCtrl::CreateWindows(HWND parent)
{
    m_treeCtrl->set_hwnd(parent);
    m_treeCtrl->create_window();
    m_statusBar->set_hwnd(parent);
    m_statusBar->create_window();
}

void CZriTreeViewCtrl::DestroyWindows()
{
    m_treeCtrl->on_free();
    m_statusBar->on_free();
}

void CZriTreeViewCtrl::SetProviders(const IZriTreeTemplateProvider* templates, IZriTreeDataProvider* data)
{
    m_templateProvider = templates;
    m_dataProvider = data;
}

void CZriTreeViewCtrl::Load(const ZriLoadContext& context)
{
    m_treeCtrl->Load(context);
    m_statusBar->Load(context);
}

void CZriTreeViewCtrl::ApplyTemplates()
{
    if (m_templateProvider)
        m_treeCtrl->LoadTemplates(*m_templateProvider);
}

void CZriTreeViewCtrl::Refill()
{
    if (!m_dataProvider)
        return;
    if (HasStatusBar())
        m_statusBar->SetItemCount(m_dataProvider->GetRowCount());
    m_treeCtrl->Fill(*m_dataProvider);
    Layout();
}

// Counting visits every node, so many changes in a row are counted once.
void CZriTreeViewCtrl::UpdateItemCount()
{
    if (HasStatusBar())
        m_statusBar->CountItemsLater([this] { return m_dataProvider ? m_dataProvider->GetRowCount() : 0; });
}

// --- Windows

void CZriTreeViewCtrl::SetRect(const RECT& rect)
{
    m_area = rect;
    Layout();
}

void CZriTreeViewCtrl::Layout()
{
    if (IsRectEmpty(&m_area))
        return;
    const LONG border = std::min(m_area.top + (HasStatusBar() ? m_statusBar->ContentHeight() : 0), m_area.bottom);
    place_view_window(*m_statusBar, {m_area.left, m_area.top, m_area.right, border}, HasStatusBar());
    place_view_window(*m_treeCtrl, {m_area.left, border, m_area.right, m_area.bottom}, true);
    Invalidate();
}

bool CZriTreeViewCtrl::Invalidate(bool erase)
{
    m_treeCtrl->invalidate(erase);
    m_statusBar->invalidate(erase);
    return true;
}

bool CZriTreeViewCtrl::UpdateWindows()
{
    m_treeCtrl->update_window();
    m_statusBar->update_window();
    return true;
}

void CZriTreeViewCtrl::FocusTree()
{
    m_treeCtrl->set_focus();
}

// --- Rows

HVNodePtr CZriTreeViewCtrl::GetNodeOfRow(int32_t row) const
{
    const TreeRowData* const data = m_treeCtrl->Rows().At(row);
    return data ? data->item.node : nullptr;
}

void CZriTreeViewCtrl::SelectRow(int32_t row)
{
    m_treeCtrl->SelectRow(row);
    OnRowClick(m_treeCtrl->GetCurrentRow());
}

bool CZriTreeViewCtrl::AddChildRow(int32_t row)
{
    UpdateItemCount();
    return m_dataProvider && m_treeCtrl->AddChildRow(*m_dataProvider, row);
}

bool CZriTreeViewCtrl::RemoveRow(int32_t row)
{
    UpdateItemCount();
    return m_treeCtrl->RemoveRow(row);
}

bool CZriTreeViewCtrl::RefreshRow(int32_t row)
{
    return m_dataProvider && m_treeCtrl->RefreshRow(*m_dataProvider, row) && Invalidate();
}

bool CZriTreeViewCtrl::OnRowClick(int32_t row)
{
    return (m_flags & ViewStyle::expand_on_click) && ToggleRow(row);
}

bool CZriTreeViewCtrl::OnRowDoubleClick(int32_t row)
{
    return !(m_flags & ViewStyle::expand_on_click) && ToggleRow(row);
}

bool CZriTreeViewCtrl::ToggleRow(int32_t row)
{
    return ExpandRow(row, false) || CollapseRow(row);
}

bool CZriTreeViewCtrl::CollapseRow(int32_t row)
{
    return m_treeCtrl->CollapseRow(row);
}

bool CZriTreeViewCtrl::ExpandRow(int32_t row, bool allLevels)
{
    return m_dataProvider && m_treeCtrl->ExpandRow(*m_dataProvider, row, allLevels);
}

// --- Paths. Rows are matched by their nodes: the paths of two siblings may differ in nothing but case.

bool CZriTreeViewCtrl::SelectByPath(const std::wstring& path)
{
    return m_dataProvider && SelectNode(m_dataProvider->FindNodeByPath(path));
}

int32_t CZriTreeViewCtrl::FindRowByPath(const std::wstring& path, bool shownRowsOnly)
{
    const HVNodePtr node = m_dataProvider ? m_dataProvider->FindNodeByPath(path) : nullptr;
    return shownRowsOnly ? m_treeCtrl->Rows().FindRowOfNode(node) : RevealNode(node);
}

int32_t CZriTreeViewCtrl::RevealNode(const HVNodePtr& node)
{
    const TreeRows& rows = m_treeCtrl->Rows();
    if (node && rows.FindRowOfNode(node) == NoTreeRow)
        ExpandRow(RevealNode(node.GetParent()), false);
    return rows.FindRowOfNode(node);
}

bool CZriTreeViewCtrl::SelectNode(const HVNodePtr& node)
{
    const int32_t row = RevealNode(node);
    if (row != NoTreeRow)
        SelectRow(row);
    return row != NoTreeRow;
}

// --- Drag and drop

bool CZriTreeViewCtrl::CanDropRow(int32_t sourceRow, int32_t targetRow, bool move)
{
    return sourceRow != targetRow && RowItemCanDrop(GetNodeOfRow(sourceRow), GetNodeOfRow(targetRow), move);
}

bool CZriTreeViewCtrl::DropRow(int32_t sourceRow, int32_t targetRow, bool move)
{
    return OnRowItemCopyPaste(GetNodeOfRow(sourceRow), targetRow, move);
}

bool CZriTreeViewCtrl::RowItemCanDrop(const HVNodePtr& source, const HVNodePtr& target, bool move)
{
    const TraceScope trace(DBG3, L"CZriTreeViewCtrl::RowItemCanDrop");
    if (source == target) {
        LOG(DBG3, L"equal Source or Taget");
        return false;
    }
    if (!source || !target) {
        LOG(DBG3, L"unknown Source or Taget");
        return false;
    }
    if (move && ComparePaths(source.GetParent().GetFullPath(), target.GetFullPath()) == 0)
        return false;
    const bool nameIsTaken = move && target.GetChild(source.GetName()); // a moved node keeps its name
    return !nameIsTaken && !lies_in_subtree(target, source);
}

bool CZriTreeViewCtrl::OnRowItemCopyPaste(const HVNodePtr& source, int32_t targetRow, bool move)
{
    const HVNodePtr target = GetNodeOfRow(targetRow);
    if (!m_dataProvider || !RowItemCanDrop(source, target, move))
        return false;
    const TraceScope trace(DBG, L"OnRowItemCopyPaste");
    LOG(DBG, L"target = " << target.GetFullPath());
    LOG(DBG, L"source = " << source.GetFullPath());

    const HVNodePtr oldParent = source.GetParent();
    const HVNodePtr added = move ? m_dataProvider->MoveNode(source, target) : m_dataProvider->CopyNode(source, target);
    if (!added)
        return false;
    if (AddChildRow(targetRow))
        LOG(DBG, L"   RESULT Added = " << added.GetFullPath());
    if (move) {
        const TreeRows& rows = m_treeCtrl->Rows();
        if (RemoveRow(rows.FindRowOfNode(source)))
            LOG(DBG, L"   RESULT Deleted = " << source.GetFullPath());
        else
            RefreshRow(rows.FindRowOfNode(oldParent));
    }
    SelectNode(added);
    return true;
}

} // namespace ZRILibrary
