#pragma once
// The tree view, tag "treeview": data nodes as indented rows.
//
//     <n n="folders">
//       <a n="control.type" v="treeview"/> <a n="active" v="1"/>
//       <n n="control.props">
//         <a n="styles" v="NOSTATUSBAR"/>
//         <n n="data_root"> <n n="Images" t="folder"> <n n="disk.vhd"/> </n> </n>
//       </n>
//     </n>
//
// Properties
//   xml:       the template document, "treeview.xml" by default. Rows can be dragged when their template has the
//              attributes "drag" and "drop" (Ctrl copies), and edited with F2 when there is a template "celledit".
//   styles:    EXPANDONCLICK, NOSTATUSBAR
//   data_root: a child node, or a reference to a node of a document (see treedataprovider.h)
//   show_root: the data node is a row itself
// Values: the node value is the data node, which the view shares with the caller; moves, copies and edits change it.
//   The string value is the path of the current row's node.
// Signals, those of the list view: "list_item_selection_changed"(row), "list_item_dbl_click"(row),
//   "list_item_delete"(row) for the Delete key, "list_show_context_menu"(item, row) for a right click or a "btn_menu".

#include "common/zri/controls/rowview/rowviewwindow.h"
#include "common/zri/controls/zritreeview/zritreeviewctrl.h"

namespace ZRILibrary {

bool tree_view_style_names(std::wstring_view text, uint32_t& flags);

class ZRITreeView : public RowViewWindow, public CZriTreeViewCtrl {
public:
    ZRITreeView() : RowViewWindow({L"ZRITreeView", ChildStyle}) {}

    ControlPtr clone() override { return clone_as<ZRITreeView>(); }
    bool on_init() override;
    bool on_free() override;

    HVNodePtr GetNodeValue() override { return m_data.GetDataNode(); }
    void SetNodeValue(const HVNodePtr& value) override;
    std::wstring GetStringValue() override;
    void SetStringValue(const std::wstring& value) override { SelectByPath(value); }
    TreeViewDataProvider& DataProvider() { return m_data; }

    ControlPtr get_current_item() override { return TreeCtrl(); }
    bool invalidate(bool erase = true) override { return Invalidate(erase); }
    bool update_window() override { return UpdateWindows(); }
    void create_scrollbars() override {} // the tree control has them
    BOOL PreTranslateMessage(MSG* message) override { return TreeCtrl()->PreTranslateMessage(message); }
    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map = 0) override;

    ControlPtr HoldView() override { return weak_from_this().lock(); }
    bool OnRowDoubleClick(int32_t row) override;
    void OnCurrentItemChanged() override;
    bool OnRowTextEdited(int32_t row, const std::wstring& text) override;
    bool OnItemClick(const ItemPtr& item) override;
    bool OnItemRightClick(const ItemPtr& item) override;
    void OnKey(int32_t virtualKey) override;

private:
    ZriControlBase& RowsWindow() const override { return *TreeCtrl(); }

    TreeViewTemplateProvider m_templates;
    TreeViewDataProvider m_data;
    SelectionSignal m_selectionSignal;
};

} // namespace ZRILibrary
