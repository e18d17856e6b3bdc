#pragma once
// The controls "listview" and "grouplistview": rows over the nodes of a data node, with a header and a status bar.
//
//     <packages control.type="listview">
//         <control.props styles="NOEXPAND" multiselect="1" sort.attrname="name" data_root="packages.xml">
//             <rows><line cell_sizex="70,30"/></rows>
//             <headers><Name attrname="name"/><Size attrname="size"/></headers>
//         </control.props>
//         <header_show_context_menu action="show_menu_headers"/>
//         <list_item_delete action="DeleteItem"/>
//     </packages>
//
// Further properties: "xml" (the template document, by default listview.xml), "sort.column" and "sort.descending".
// "headers" and "data_root" are child nodes, or name a node in a document.
//
// Signals, with a displayed row or -1: "list_item_selection_changed" (once a burst of changes is over),
// "list_item_dbl_click", "list_item_delete", "list_item_edit", "list_show_context_menu" (after the clicked item);
// and "header_show_context_menu" with the header's item.

#include "common/zri/controls/rowview/rowviewwindow.h"
#include "common/zri/controls/zrilistview/grouplvdataprovider.h"
#include "common/zri/controls/zrilistview/lvcore.h"

namespace ZRILibrary {

class CZriListViewBase : public RowViewWindow, public CZriListViewCore {
public:
    ~CZriListViewBase() override;

    CListViewDataProvider& DataProvider() const { return *m_dataProvider; }
    HVNodePtr GetNodeValue() override { return m_dataProvider->GetDataNode(); }
    void SetNodeValue(const HVNodePtr& node) override; // shows the node's rows; the view changes this very node
    void UpdateListView();                             // after the data node has changed; keeps the sort column
    void ClearRows();

    // Slots. The last four act on the column whose header was last clicked with the right button.
    void DeleteItem(int32_t row);
    void show_menu_headers(const ItemPtr& headerItem);
    void size_column_fit_click();
    void sort_ascending_click() { SortBy(m_headerMenuColumn, false); }
    void sort_descending_click() { SortBy(m_headerMenuColumn, true); }
    void hide_column(); // the last column stays

    bool on_init() override;
    void create_scrollbars() override {} // the rows have their own
    bool invalidate(bool erase = true) override;
    bool update_window() override;
    BOOL PreTranslateMessage(MSG* message) override { return CZriListViewCore::PreTranslateMessage(message); }
    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map = 0) override;

    ControlPtr HoldView() override { return weak_from_this().lock(); }
    void OnHeaderContextMenu(int32_t column, const ItemPtr& item) override;
    bool OnRowDoubleClick(int32_t row, const RowInput& input) override;
    void OnSelectionChanged() override;
    bool OnItemClick(const ItemPtr& item) override;
    void OnKey(int32_t key) override;

protected:
    explicit CZriListViewBase(std::unique_ptr<CListViewDataProvider> dataProvider,
                              std::unique_ptr<CLVTemplateProvider> templates = std::make_unique<CLVTemplateProvider>());

private:
    ZriControlBase& RowsWindow() const override;
    void Build(const HVNodePtr& props);
    void BuildColumns(const ListViewLayout& layout, const CellShares& shares);
    void RaiseWithSelectedRow(const wchar_t* signal);

    const std::unique_ptr<CLVTemplateProvider> m_templateProvider;
    const std::unique_ptr<CListViewDataProvider> m_dataProvider;
    SelectionSignal m_selectionSignal;
    int32_t m_headerMenuColumn = -1;
    SignalObject m_signalObject{this, L"CZriListViewBase"};
};

class CZriListView final : public CZriListViewBase {
public:
    CZriListView() : CZriListViewBase(std::make_unique<CListViewDataProvider>()) {}
    ControlPtr clone() override { return clone_as<CZriListView>(); }
};

// A group row shows the items "rowtext" and "icon" of its row template, usually inside "rowitems", in place of cells.
class CZriGroupListView final : public CZriListViewBase {
public:
    CZriGroupListView() : CZriListViewBase(std::make_unique<CGroupListViewDataProvider>()) {}
    ControlPtr clone() override { return clone_as<CZriGroupListView>(); }

    void OnRowFilled(int32_t row, const ItemPtr& rowItem, const HVNodePtr& node) override;
    bool ShowsCells(const HVNodePtr& node) const override { return GroupRowData(node).text.empty(); }

private:
    LVCellData GroupRowData(const HVNodePtr& node) const;
};

} // namespace ZRILibrary
