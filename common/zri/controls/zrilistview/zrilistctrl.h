#pragma once
// The scrolling rows of a list view, with the current row, the selection and at most one expanded row.
//
// A row is an index. It has an item, cloned from the row prototype and filled from the data provider, only while it is
// in view, current or expanded, so the cost of painting, scrolling and selecting does not depend on the length of the
// list. Out of view an item also stays while it has the keyboard focus, and while its texts, checks or hosted controls
// are not as they were filled: nothing that the user enters is lost.
//
// An item belongs to its data node. When the rows are sorted or changed, it moves to the node's new row.
//
// The scroll bars lie over the view, so the columns keep their places when one appears. The rows end where the vertical
// bar begins, whether it is shown or not. They are never narrower than their cell templates: a narrower view scrolls
// sideways.

#include "common/zri/controls/zrilistview/lvchildwindow.h"
#include "common/zri/controls/zrilistview/lvselection.h"

#include <map>

namespace ZRILibrary {

class ILVTemplateProvider;
class IZriDataProvider;
struct RowInput;

constexpr UINT WM_ZRI_FILL_NEXT = WM_USER + 110;    // wParam: how many rows to add
constexpr UINT WM_ZRI_LIST_MESSAGE = WM_USER + 120; // wParam goes to the owner's OnListMessage

class CZriListCtrl final : public ListViewChildWindow {
public:
    static constexpr int32_t AllRows = -1;

    explicit CZriListCtrl(CZriListViewCore& owner) : ListViewChildWindow(L"ZRIList", owner) { m_scroll.overlay = true; }

    // --- Rows (zrilistctrl.cpp)

    void BuildRowTemplates(const ILVTemplateProvider& templates);
    void BuildExpandedRowTemplate(const ILVTemplateProvider& templates);

    // Adds up to `count` of the provider's rows, or removes those that it no longer has. Returns whether the number of
    // rows changed. Throws HRX (E_INVALIDARG) before BuildRowTemplates. The provider must outlive the rows.
    bool Fill(const IZriDataProvider& data, int32_t count);
    void ResetData(); // reads all rows again, into the items that they have, and ends the multiple selection
    void Clear();

    bool ExpandRow(int32_t row); // collapses the expanded row first; if that is this row, nothing more
    bool CollapseRow();
    int32_t ExpandedIndex() const { return m_expandedRow; }

    int32_t RowCount() const { return m_rowCount; }
    HVNodePtr ShownNode(int32_t row) const; // what the user sees in the row, even if the data has changed since
    ItemPtr RowItem(int32_t row);           // these three make the item, and are empty when there is no such row
    ItemPtr CellItem(int32_t row, int32_t column);
    ItemPtr ExpandedRowItem() { return RowItem(m_expandedRow); }
    RECT RowRect(int32_t row) const; // not scrolled
    LONG ContentWidth() const { return ContentWidthIn(m_viewSize.cx); }
    LONG ContentHeight() const { return RowRect(m_rowCount).top; }

    void ApplyColumns();
    // The pixels that the column's longest text lacks; negative with room to spare, 0 without texts.
    int32_t MeasureCellExtra(int32_t column) const;

    bool on_free() override;
    RECT layout_items() override;
    RECT calc_layout(const RECT& rect, const RECT& sizeHint) override;
    RECT calc_layout_bounds(const RECT& rect) override;
    bool SetScrollSize(int width, int height) override;
    int SetScrollPos(int bar, int position, bool redraw) override;
    int ScrollWindowEx(int dx, int dy, const RECT* scroll, const RECT* clip, HRGN update, RECT* updateRect,
                       UINT flags) override;

    // --- Selection and input (zrilistinput.cpp). A row of -1 is no row.

    void SetCurrentRow(int32_t row);
    void SelectRow(int32_t row, bool bringIntoView);
    int32_t SelectedIndex() const { return m_currentRow; }
    std::vector<int32_t> SelectedRows() const { return m_selection.Rows(); } // of the multiple selection
    void SetMultiSelect(bool on) { m_multiSelect = on; }

    BOOL PreTranslateMessage(MSG* message) override;
    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map = 0) override;
    int fire_onclick(const ItemPtr& item) override;
    int fire_ondblclick(const ItemPtr& item) override;
    void paint_under_items(PaintContext& context) override;
    void visit_items(PaintContext& context) override;

private:
    static constexpr std::wstring_view RowPanel = L"_inside_rowpanel";
    static constexpr std::wstring_view ExpandedRowPanel = L"_inside_expanded_rowpanel";
    static constexpr std::wstring_view ExpandButton = L"cmdExpandCollapse";
    static constexpr int32_t WholeRow = -1; // in place of a column
    static constexpr int32_t NoRow = -1;

    struct Row {
        const ItemPtr& Item() const { return expandedForm ? expandedForm : line; } // in the control's list

        ItemPtr line;               // holds the cells
        ItemPtr expandedForm;       // around the line of the expanded row
        HVNodePtr node;             // that the cells show
        std::wstring inputAsFilled; // see row_input
    };
    struct AppliedLook {
        ItemPtr item;
        ItemPtr look; // holds the item's own look meanwhile
    };

    // zrilistctrl.cpp
    bool HasRow(int32_t row) const { return row >= 0 && row < m_rowCount; }
    LONG RowHeight() const;
    LONG ContentWidthIn(LONG viewWidth) const;
    LONG CoveredBy(int bar) const;
    int32_t RowAt(LONG y) const;
    int32_t RowOfItem(const ItemPtr& item) const; // the row that is or contains the item
    Row* FindRow(int32_t row);
    void UpdateRowItems();
    void MakeRowItem(int32_t row);
    void FillRow(int32_t row, const ItemPtr& line);
    void NoteFilled(int32_t row);
    void PlaceRowItem(int32_t row, ZRItem& item) const;
    void MoveRowItems(const std::function<int32_t(int32_t, const Row&)>& newRow);
    void FollowNodes();
    void RemoveRowsFrom(int32_t row);
    void ApplyCurrentLooks();
    void RemoveCurrentLooks();

    // zrilistinput.cpp
    bool IsHighlighted(int32_t row) const { return row == m_currentRow || m_selection.Contains(row); }
    void BringIntoView(int32_t row);
    void GoToRow(int32_t row);
    void GoByPage(int scrollCode, int32_t direction);
    bool GoSideways(int scrollCode, int32_t direction);
    bool OnNavigationKey(WPARAM key);
    bool OnControlKey(WPARAM key);
    void OnActionKey(int32_t key);
    void OnExpandButton(int32_t row);
    bool ClickRow(int32_t row, const RowInput& input);
    void DoubleClickRow(int32_t row, const RowInput& input);

    const IZriDataProvider* m_data = nullptr;
    ItemPtr m_rowPrototype;
    ItemPtr m_expandedPrototype;
    std::map<int32_t, ItemPtr> m_pressedLooks; // of the current row's cells, by column
    std::vector<AppliedLook> m_appliedLooks;

    int32_t m_rowCount = 0;
    std::map<int32_t, Row> m_rows; // those that have an item
    SIZE m_viewSize{};
    int32_t m_expandedRow = -1;
    int32_t m_currentRow = -1;
    bool m_multiSelect = false;
    ListCtrlSelection m_selection;
};

// The column of a row's child; -1 for a child that is no cell.
int32_t column_of_cell(const ZRItem& child);

} // namespace ZRILibrary
