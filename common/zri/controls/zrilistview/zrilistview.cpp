#include "common/zri/controls/zrilistview/zrilistview.h"

#include "common/errorhandling/errorhandling.h"
#include "common/zri/app/window_relations.h"
#include "common/zri/controls/zrilistview/zrilistctrl.h"
#include "common/zri/zri_loader.h"
#include "common/zri/zri_signals_batch.h"
#include "common/zri/zri_utils.h"

namespace ZRILibrary {

namespace {

constexpr int32_t MaximumPlaceholderRows = 100'000;
constexpr std::wstring_view DeleteButton = L"cmdDelete";

const ClassSlots<CZriListViewBase> slots{
    L"CZriListViewBase",
    make_slot<&CZriListViewBase::DeleteItem>(L"DeleteItem"),
    make_slot<&CZriListViewBase::show_menu_headers>(L"show_menu_headers"),
    make_slot<&CZriListViewBase::size_column_fit_click>(L"size_column_fit_click"),
    make_slot<&CZriListViewBase::sort_ascending_click>(L"sort_ascending_click"),
    make_slot<&CZriListViewBase::sort_descending_click>(L"sort_descending_click"),
    make_slot<&CZriListViewBase::hide_column>(L"hide_column"),
};

HVNodePtr make_placeholder_rows(int32_t count)
{
    if (count <= 0)
        return nullptr;
    HVNodePtr root = make_node(L"data_root");
    for (int32_t row = 0; row < std::min(count, MaximumPlaceholderRows); ++row)
        root.AddChild(make_node(L"row " + std::to_wstring(row)));
    return root;
}

// The other columns of the first line share out the hidden column's part in proportion.
CellShares shares_without(const ListViewColumnSet& columns, int32_t hidden)
{
    const int64_t remaining = hundred_percent - columns.Columns()[size_t(hidden)].size_x;
    CellShares shares;
    for (int32_t cell = 0; cell < columns.CellCount(); ++cell) {
        const Percent share = columns.Columns()[size_t(cell)].size_x;
        if (cell >= columns.FirstLineCellCount())
            shares[cell - 1] = share;
        else if (cell != hidden && remaining > 0)
            shares[cell - (cell > hidden ? 1 : 0)] =
                Percent(std::min<int64_t>(share, remaining) * hundred_percent / remaining);
    }
    return shares;
}

} // namespace

CZriListViewBase::CZriListViewBase(std::unique_ptr<CListViewDataProvider> dataProvider,
                                   std::unique_ptr<CLVTemplateProvider> templates)
    : RowViewWindow({L"ZRIListView", ChildStyle})
    , CZriListViewCore(*templates, *dataProvider)
    , m_templateProvider(std::move(templates))
    , m_dataProvider(std::move(dataProvider))
{
}

// The last messages of the four windows still use the core and the providers.
CZriListViewBase::~CZriListViewBase()
{
    DestroyWindow(GetWindowHandle());
}

// --- Building

// Returns false even when it worked: a list view is no popup.
bool CZriListViewBase::on_init()
{
    const ControlPtr self = safe_shared_from_this();
    RowViewWindow::on_init();
    if (!is_window())
        return false;
    try {
        Build(get_control_props());
    } catch (const HRX& error) {
        LogFailed(L"CZriListViewBase::on_init", error);
        m_dataProvider->SetColumnCount(0); // the view stays empty, whatever data it gets
    }
    CZriListViewCore::SetRect(get_client_rect());
    return false;
}

void CZriListViewBase::Build(const HVNodePtr& props)
{
    const ZriLoadContext& context = get_load_context();
    if (uint32_t styles = 0; read_flags_attribute(props, L"styles", list_view_style_names, styles))
        SetFlags(styles, 0);
    CZriListViewCore::Create(get_hwnd());
    OnLayoutLoaded(context);
    *m_templateProvider = CLVTemplateProvider(); // a view that is initialised again has no hidden columns
    m_templateProvider->LoadTemplates(template_reference(props, L"listview.xml", context), context);
    ListControl().SetMultiSelect(get_bool_attribute(props, L"multiselect"));

    const HVNodePtr rows = props ? props.GetChild(L"rows") : nullptr;
    ListViewLayout layout;
    CellShares shares;
    row_cell_layout(rows, layout, shares);
    m_dataProvider->SetCaptions(read_node_property(props, L"headers", context));
    if (const int32_t captions = m_dataProvider->GetCaptionCount(true); layout.CellCount() < captions) {
        layout.SetCellCount(captions);
        shares.clear();
    }
    BuildColumns(layout, shares);

    HVNodePtr data = read_node_property(props, L"data_root", context);
    if (!data)
        data = make_placeholder_rows(get_int_attribute(rows, L"row_count"));
    if (data)
        m_dataProvider->SetDataNode(data);

    int32_t column = get_int_attribute(props, L"sort.column", -1);
    if (column == -1)
        column = m_dataProvider->FindColumn(get_string_attribute(props, L"sort.attrname"));
    const bool hasDirection = props && props.HasAttribute(L"sort.descending");
    SortBy(column, hasDirection ? get_bool_attribute(props, L"sort.descending") : SortDescending());
    StartFill(CZriListCtrl::AllRows);
}

void CZriListViewBase::BuildColumns(const ListViewLayout& layout, const CellShares& shares)
{
    SetLayout(layout);
    BuildTemplates(shares);
    FillCaptions();
}

// --- Data

void CZriListViewBase::SetNodeValue(const HVNodePtr& node)
{
    const ControlPtr self = HoldView();
    m_dataProvider->SetDataNode(node);
    if (!is_window())
        return;
    if (SortColumn() >= 0)
        m_dataProvider->Sort(SortColumn(), SortDescending());
    StartFill(CZriListCtrl::AllRows);
    Refresh();
}

void CZriListViewBase::UpdateListView()
{
    SetNodeValue(GetNodeValue());
}

void CZriListViewBase::ClearRows()
{
    m_dataProvider->SetDataNode(nullptr);
    Reset(false, true);
}

void CZriListViewBase::DeleteItem(int32_t row)
{
    if (const HVNodePtr node = ListControl().ShownNode(row)) {
        m_dataProvider->RemoveNode(node);
        UpdateListView();
    }
}

// --- The header's menu

void CZriListViewBase::OnHeaderContextMenu(int32_t column, const ItemPtr& item)
{
    m_headerMenuColumn = column;
    emit_item_signal(this, L"header_show_context_menu", item);
}

void CZriListViewBase::show_menu_headers(const ItemPtr& /*headerItem*/)
{
    const ItemPtr menu = make_loader()->load_item_from_path(L"file://lvheadermenu.xml/menu");
    const auto disableIf = [&](bool disabled, std::wstring_view name) {
        if (const ItemPtr entry = menu->find_child(name))
            entry->set_raw_state(ZRItemState::disable, disabled);
    };
    disableIf(HasStyle(ViewStyle::no_sort_header), L"item_sort_ascending");
    disableIf(HasStyle(ViewStyle::no_sort_header), L"item_sort_descending");
    disableIf(Columns().FirstLineCellCount() <= 1, L"item_hide_column");
    hide_popup_item();
    const POINT cursor = get_cursor_pos(get_hwnd());
    set_popup_pos(cursor.x, cursor.y);
    show_popup(menu);
}

void CZriListViewBase::size_column_fit_click()
{
    if (m_headerMenuColumn >= 0)
        AutoFitColumn(m_headerMenuColumn);
}

void CZriListViewBase::hide_column()
{
    const int32_t column = std::exchange(m_headerMenuColumn, -1);
    const int32_t count = m_dataProvider->GetColumnCount();
    if (column < 0 || column >= count || count == 1)
        return;
    const ControlPtr self = HoldView();
    const HVNodePtr data = GetNodeValue();
    const int32_t sortColumn = SortColumn() == column ? -1 : SortColumn() - (SortColumn() > column ? 1 : 0);
    ListViewLayout layout = GetLayout();
    layout.SetCellsInLine(0, count - 1);

    ClearRows();
    Reset(true, false);
    m_dataProvider->HideCaption(column);
    m_templateProvider->SkipCell(column);
    BuildColumns(layout, shares_without(Columns(), column));
    SetSortColumn(sortColumn);
    SetNodeValue(data);
}

// --- Signals

void CZriListViewBase::RaiseWithSelectedRow(const wchar_t* signal)
{
    zri::signals::emit_signal<int32_t>(this, signal, ListControl().SelectedIndex());
}

void CZriListViewBase::OnSelectionChanged()
{
    m_selectionSignal.Schedule(*this, [this] { return ListControl().SelectedIndex(); });
}

bool CZriListViewBase::OnRowDoubleClick(int32_t row, const RowInput& input)
{
    const bool handled = CZriListViewCore::OnRowDoubleClick(row, input);
    zri::signals::emit_signal<int32_t>(this, L"list_item_dbl_click", row);
    return handled;
}

void CZriListViewBase::OnKey(int32_t key)
{
    const ItemPtr row = key == VK_DELETE ? ListControl().RowItem(ListControl().SelectedIndex()) : nullptr;
    if (!row)
        return;
    if (const ItemPtr button = row->find_child(DeleteButton); !button || button->is_enabled())
        RaiseWithSelectedRow(L"list_item_delete");
}

bool CZriListViewBase::OnItemClick(const ItemPtr& item)
{
    if (item->name == DeleteButton)
        RaiseWithSelectedRow(L"list_item_delete");
    else if (item->name == L"cmdEdit")
        RaiseWithSelectedRow(L"list_item_edit");
    else if (item->name == L"btn_menu")
        zri::signals::emit_signal<ItemPtr, int32_t>(this, L"list_show_context_menu", item,
                                                    ListControl().SelectedIndex());
    else
        return false;
    return true;
}

// --- The window

BOOL CZriListViewBase::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                                            DWORD map)
{
    MessageMap handlers(*this, message, result);
    handlers.On(WM_KEYDOWN, [&] {
        MSG key{.hwnd = window, .message = message, .wParam = wParam, .lParam = lParam, .time = 0, .pt = {}};
        return LRESULT(CZriListViewCore::PreTranslateMessage(&key));
    });
    handlers.On(WM_ENABLE, [&] { EnableAll(wParam != 0); });
    handlers.On(WM_WINDOWPOSCHANGED, [&] {
        CZriListViewCore::SetRect(get_client_rect());
        SetMsgHandled(FALSE);
    });
    handlers.Chain([&] { return RowViewWindow::ProcessWindowMessage(window, message, wParam, lParam, result, map); });
    handlers.On(WM_SETFOCUS, [&] { FocusList(); });
    return handlers.Handled();
}

bool CZriListViewBase::invalidate(bool erase)
{
    RedrawAll(erase);
    return is_window();
}

bool CZriListViewBase::update_window()
{
    UpdateAll();
    return is_window();
}

ZriControlBase& CZriListViewBase::RowsWindow() const
{
    return ListControl();
}

// --- Group rows

LVCellData CZriGroupListView::GroupRowData(const HVNodePtr& node) const
{
    return static_cast<const CGroupListViewDataProvider&>(DataProvider()).GetGroupRowData(node);
}

void CZriGroupListView::OnRowFilled(int32_t /*row*/, const ItemPtr& rowItem, const HVNodePtr& node)
{
    const ItemPtr group = rowItem->find_child(L"rowitems");
    const ItemPtr text = (group ? group : rowItem)->find_child(L"rowtext");
    const ItemPtr icon = (group ? group : rowItem)->find_child(L"icon");
    if (!group && !text && !icon)
        return;
    const LVCellData data = GroupRowData(node);
    const bool isGroup = !data.text.empty();
    if (text && isGroup)
        ListControl().set_item_text(text, data.text);
    if (const ItemPtr shown = group ? group : text)
        shown->set_visible(isGroup);
    if (icon && !data.image.empty())
        set_item_image(icon, get_load_context().imagesFolder + data.image);
    for_each_child(*rowItem, [&](const ItemPtr& child) {
        if (column_of_cell(*child) >= 0)
            child->set_visible(!isGroup);
    });
}

} // namespace ZRILibrary
