#pragma once
// The window that shows the rows of a tree view. It expands, collapses, selects, edits and drags them, and leaves it to
// its owner (zritreeviewctrl.h) what a click, a key or a drop means.
//
// Rows are counted from the top. Operations on a row that does not exist return false and change nothing.

#include "common/zri/controls/rowview/scrollingrows.h"
#include "common/zri/controls/simpleeditctrl/editsink.h"
#include "common/zri/controls/zritreeview/treetemplates.h"

namespace ZRILibrary {

class CSimpleEditCtrl;

// The operations that return bool return whether they have handled the event, or agree.
class IZriTreeCtrlOwner {
public:
    virtual ~IZriTreeCtrlOwner() = default;

    virtual ControlPtr HoldView() = 0; // keeps this object alive; empty while it is being destroyed
    virtual bool OnRowClick(int32_t row) = 0;
    virtual bool OnRowDoubleClick(int32_t row) = 0;
    virtual bool ToggleRow(int32_t row) = 0;
    virtual void OnCurrentItemChanged() = 0;
    virtual bool CanDropRow(int32_t sourceRow, int32_t targetRow, bool move) = 0;
    virtual bool DropRow(int32_t sourceRow, int32_t targetRow, bool move) = 0;
    virtual bool CanEditRow(int32_t row) = 0;
    virtual bool OnRowTextEdited(int32_t row, const std::wstring& text) = 0;
    virtual bool CollapseRow(int32_t row) = 0;
    virtual bool ExpandRow(int32_t row, bool allLevels) = 0;
    virtual bool OnItemClick(const ItemPtr& item) = 0;
    virtual bool OnItemRightClick(const ItemPtr& item) = 0;
    virtual void OnKey(int32_t virtualKey) = 0;
    // Called whenever a row gets its item or is read again. It must not add or remove rows.
    virtual void OnRowItemFilled(const ItemPtr& rowItem, const TreeItemData& data) = 0;
};

class CZriTreeCtrl final : public ScrollingRows, private IEditSink {
public:
    // The owner calls on_free before it is destroyed.
    explicit CZriTreeCtrl(IZriTreeCtrlOwner& owner);

    // --- Rows (zritreectrl.cpp)

    bool Load(const ZriLoadContext& context); // creates the window under hwnd()
    void LoadTemplates(const IZriTreeTemplateProvider& templates);
    void Clear();
    bool on_free() override;

    bool Fill(const IZriTreeDataProvider& provider); // appends the top rows that are missing
    bool ExpandRow(const IZriTreeDataProvider& provider, int32_t row, bool allLevels);
    bool CollapseRow(int32_t row); // forgets what was expanded below it

    // These follow a change of the data. AddChildRow without a row appends top rows.
    bool AddChildRow(const IZriTreeDataProvider& provider, int32_t row);
    bool RemoveRow(int32_t row);
    bool RefreshRow(const IZriTreeDataProvider& provider, int32_t row);

    const TreeRows& Rows() const { return m_rows; }
    int32_t RowCount() const override { return m_rows.Count(); }
    RECT RowRect(int32_t row) const override;
    RECT calc_layout_bounds(const RECT&) override { return m_content; }
    ItemPtr GetRowItem(int32_t row) { return RowItem(row); }
    int32_t RowOfItemOrParent(const ItemPtr& item) const { return RowOfItem(item); }
    void SetCurrentItem(int32_t row);
    void SelectRow(int32_t row); // also brings it into view

    // --- Keyboard, mouse, and drag and drop (treeinput.cpp)

    BOOL PreTranslateMessage(MSG* message) override;
    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map = 0) override;
    int fire_onclick(const ItemPtr& item) override;
    int fire_ondblclick(const ItemPtr& item) override;
    int fire_onrightclick(const ItemPtr& item) override;
    int on_drag_begin(ZriDragInfo& drag) override;
    bool on_drag_over(const ZriDragInfo& drag) override;
    int on_drag_feedback(const ZriDragInfo& drag) override;
    int on_drop(const ZriDragInfo& drag) override;

    // --- Editing in place (treecelledit.cpp)

    // Makes the row current and edits `text`, or the row's own text when that is empty. Returns false during an edit,
    // and when the templates lack "celledit", its "edit" or the row's "celltext".
    bool BeginCellEdit(int32_t row, const std::wstring& text);
    void EndCellEdit(bool cancel);

private:
    bool AddChildren_Internal(const IZriTreeDataProvider& provider, int32_t row, bool allLevels);
    void DeleteRows_Internal(int32_t first, int32_t count, int32_t nextCurrentRow);
    void StackRows(int32_t first, int32_t nextCurrentRow = NoRow);

    ItemPtr CreateRowItem(int32_t row) override;
    void FillRowItem(int32_t row, const ItemPtr& item) override;
    void OnCurrentRowChanged() override;
    HVNodePtr GetRowNode(int32_t row) const override;
    int32_t RowAt(LONG y) const override { return m_rows.FirstRowBelow(y); }
    LONG RowPitch() const override;
    RECT ContentRect() const override { return m_content; }
    std::vector<Look> LooksOfCurrentRow(const ItemPtr& item) const override;

    bool OnNavigationKey(WPARAM key);
    void OnKeyDown(WPARAM key);
    int32_t DraggedRow(const ZriDragInfo& drag) const;
    int32_t RowUnderDrag(const ZriDragInfo& drag);

    void EditEnter(const wchar_t*) override { EndCellEdit(false); }
    void EditEscape() override { EndCellEdit(true); }
    void EditKillFocus(const wchar_t*) override { EndCellEdit(true); }
    bool TranslateEditorKey(const MSG& message);
    void CommitText(const std::wstring& text);

    IZriTreeCtrlOwner& m_owner;
    TreeRows m_rows;
    RECT m_content{};
    TreeRowFactory m_factory;
    HVNodePtr m_draggedNode;

    ItemPtr m_cellEditItem;                        // during an edit it lies in the current row's item
    std::shared_ptr<CSimpleEditCtrl> m_cellEditor; // set only during an edit
};

} // namespace ZRILibrary
