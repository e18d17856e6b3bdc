#pragma once
// The base of the tree view (zritreeview.h): a tree control below a status bar. It joins them with the two providers,
// and turns a drop into a move or a copy of data nodes.
//
// Set it up in this order: CreateWindows, SetProviders, Load, ApplyTemplates, SetFlags, Refill.

#include "common/zri/controls/rowview/viewsupport.h"
#include "common/zri/controls/zritreeview/zritreectrl.h"

namespace ZRILibrary {

class ListViewStatusBarCtrl;

class CZriTreeViewCtrl : public IZriTreeCtrlOwner {
public:
    CZriTreeViewCtrl();
    ~CZriTreeViewCtrl() override;
    CZriTreeViewCtrl(const CZriTreeViewCtrl&) = delete;
    CZriTreeViewCtrl& operator=(const CZriTreeViewCtrl&) = delete;

    void CreateWindows(HWND parent);
    void DestroyWindows();
    // The providers are not owned, and may be null.
    void SetProviders(const IZriTreeTemplateProvider* templates, IZriTreeDataProvider* data);
    void Load(const ZriLoadContext& context);
    void ApplyTemplates();
    void SetFlags(uint32_t value, uint32_t mask) { m_flags = value | (m_flags & ~mask); }
    void Refill(); // appends the top rows that are missing

    void SetRect(const RECT& rect);
    bool Invalidate(bool erase = true);
    bool UpdateWindows();
    void FocusTree();
    const std::shared_ptr<CZriTreeCtrl>& TreeCtrl() const { return m_treeCtrl; }
    ListViewStatusBarCtrl& StatusBar() const { return *m_statusBar; }

    HVNodePtr GetNodeOfRow(int32_t row) const;
    void SelectRow(int32_t row); // as a click does
    // Call these after changing the data: see CZriTreeCtrl.
    bool AddChildRow(int32_t row);
    bool RemoveRow(int32_t row);
    bool RefreshRow(int32_t row);

    // Both expand the rows on the way to the node, FindRowByPath only without `shownRowsOnly`.
    bool SelectByPath(const std::wstring& path);
    int32_t FindRowByPath(const std::wstring& path, bool shownRowsOnly);

    bool OnRowClick(int32_t row) override;
    bool OnRowDoubleClick(int32_t row) override;
    bool ToggleRow(int32_t row) override;
    void OnCurrentItemChanged() override {}
    bool CanDropRow(int32_t sourceRow, int32_t targetRow, bool move) override;
    bool DropRow(int32_t sourceRow, int32_t targetRow, bool move) override;
    bool CanEditRow(int32_t) override { return true; }
    bool OnRowTextEdited(int32_t, const std::wstring&) override { return true; }
    bool CollapseRow(int32_t row) override;
    bool ExpandRow(int32_t row, bool allLevels) override;
    bool OnItemClick(const ItemPtr&) override { return false; }
    bool OnItemRightClick(const ItemPtr&) override { return false; }
    void OnKey(int32_t) override {}
    void OnRowItemFilled(const ItemPtr&, const TreeItemData&) override {}

    virtual bool RowItemCanDrop(const HVNodePtr& source, const HVNodePtr& target, bool move);
    virtual bool OnRowItemCopyPaste(const HVNodePtr& source, int32_t targetRow, bool move);

private:
    bool HasStatusBar() const { return !(m_flags & ViewStyle::no_status_bar); }
    void Layout();
    void UpdateItemCount();
    int32_t RevealNode(const HVNodePtr& node);
    bool SelectNode(const HVNodePtr& node);

    const std::shared_ptr<CZriTreeCtrl> m_treeCtrl;
    const std::shared_ptr<ListViewStatusBarCtrl> m_statusBar;
    RECT m_area{};
    uint32_t m_flags = 0;
    const IZriTreeTemplateProvider* m_templateProvider = nullptr;
    IZriTreeDataProvider* m_dataProvider = nullptr;
};

} // namespace ZRILibrary
