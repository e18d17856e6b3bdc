// The signals are posted: their slots may change the rows or release the view, in the middle of a click.

#include "common/zri/controls/zritreeview/zritreeview.h"

#include "common/errorhandling/errorhandling.h"
#include "common/zri/controls/rowview/statusbar.h"
#include "common/zri/markup/attributes.h"
#include "common/zri/zri_signals_batch.h"
#include "common/zri/zritem.h"

namespace ZRILibrary {

namespace {

constexpr FlagName StyleNames[] = {
    {L"EXPANDONCLICK", ViewStyle::expand_on_click},
    {L"NOSTATUSBAR", ViewStyle::no_status_bar},
};

} // namespace

bool tree_view_style_names(std::wstring_view text, uint32_t& flags)
{
    return ParseFlagSet(text, StyleNames, &flags);
}

// The rows exist before the base raises "init", whose slots may fill or select them.
bool ZRITreeView::on_init()
{
    if (!create_window())
        return false;
    const HVNodePtr properties = get_control_props();
    const ZriLoadContext& context = get_load_context();
    uint32_t styles = 0;
    read_flags_attribute(properties, L"styles", tree_view_style_names, styles);
    m_templates.LoadTemplates(template_reference(properties, L"treeview.xml", context), context);
    m_data.SetShowRoot(get_bool_attribute(properties, L"show_root"));
    if (!m_data.GetDataNode())
        m_data.SetDataNode(read_node_property(properties, L"data_root", context));

    CreateWindows(get_hwnd());
    SetProviders(&m_templates, &m_data);
    Load(context);
    try {
        ApplyTemplates();
    } catch (const HRX& error) {
        LogFailed(L"ZRITreeView::on_init", error);
        SetProviders(nullptr, nullptr); // the view stays empty
    }
    SetFlags(styles, 0);
    Refill();
    return RowViewWindow::on_init();
}

bool ZRITreeView::on_free()
{
    SetProviders(nullptr, nullptr);
    DestroyWindows();
    return RowViewWindow::on_free();
}

void ZRITreeView::SetNodeValue(const HVNodePtr& value)
{
    const ControlPtr self = HoldView();
    m_data.SetDataNode(value);
    TreeCtrl()->Clear();
    Refill();
}

std::wstring ZRITreeView::GetStringValue()
{
    return GetNodeOfRow(TreeCtrl()->GetCurrentRow()).GetFullPath();
}

BOOL ZRITreeView::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                                       DWORD map)
{
    if (message == WM_WINDOWPOSCHANGED) {
        SetRect(get_client_rect());
    } else if (message == WM_ENABLE) {
        EnableWindow(TreeCtrl()->get_hwnd(), wParam != 0);
        EnableWindow(StatusBar().get_hwnd(), wParam != 0);
    }

    MessageMap handlers(*this, message, result);
    handlers.On(WM_KEYDOWN, [&] {
        MSG key{window, message, wParam, lParam, 0, {}};
        return LRESULT(bool(PreTranslateMessage(&key)));
    });
    if (handlers.Handled() || RowViewWindow::ProcessWindowMessage(window, message, wParam, lParam, result, map))
        return TRUE;
    if (message == WM_SETFOCUS)
        FocusTree();
    return FALSE;
}

void ZRITreeView::OnCurrentItemChanged()
{
    m_selectionSignal.Schedule(*this, [this] { return TreeCtrl()->GetCurrentRow(); });
}

bool ZRITreeView::OnRowDoubleClick(int32_t row)
{
    zri::signals::post_signal(this, L"list_item_dbl_click", row);
    return CZriTreeViewCtrl::OnRowDoubleClick(row);
}

// A text that only the row had would be lost when its parent is collapsed.
bool ZRITreeView::OnRowTextEdited(int32_t row, const std::wstring& text)
{
    TreeViewDataProvider::SetDisplayName(GetNodeOfRow(row), text);
    return true;
}

bool ZRITreeView::OnItemClick(const ItemPtr& item)
{
    return item->name == L"btn_menu" && OnItemRightClick(item);
}

// The row becomes current, so that the menu's commands act on the row that the user pointed at.
bool ZRITreeView::OnItemRightClick(const ItemPtr& item)
{
    const int32_t row = TreeCtrl()->RowOfItemOrParent(item);
    TreeCtrl()->SetCurrentItem(row);
    zri::signals::post_signal(this, L"list_show_context_menu", item, row);
    return true;
}

void ZRITreeView::OnKey(int32_t virtualKey)
{
    if (const int32_t row = TreeCtrl()->GetCurrentRow(); virtualKey == VK_DELETE && row != NoTreeRow)
        zri::signals::post_signal(this, L"list_item_delete", row);
}

} // namespace ZRILibrary
