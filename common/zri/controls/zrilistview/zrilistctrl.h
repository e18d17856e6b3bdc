#pragma once
// The scrolling rows of a list view, with the current row, the selection and at most one expanded row.
//
// What the user entered in the details of an expanded row stays in the row's item, hidden, when the row collapses.
//
// The scroll bars lie over the view, so the columns keep their places when one appears. The rows end where the vertical
// bar begins, whether it is shown or not. They are never narrower than their cell templates: a narrower view scrolls
// sideways.

#include "common/zri/controls/rowview/scrollingrows.h"
#include "common/zri/controls/zrilistview/lvselection.h"
#include "common/zri/layouts/rect_math.h"

namespace ZRILibrary {

class CZriListViewCore;
class ILVTemplateProvider;
class IZriDataProvider;
struct RowInput;

constexpr UINT WM_ZRI_FILL_NEXT = WM_USER + 110;    // wParam: how many rows to add
constexpr UINT WM_ZRI_LIST_MESSAGE = WM_USER + 120; // wParam goes to the owner's OnListMessage

class CZriListCtrl final : public ScrollingRows {
public:
    static constexpr int32_t AllRows = -1;

    // The owner must outlive the window.
    explicit CZriListCtrl(CZriListViewCore& owner) : ScrollingRows({L"ZRIList", ChildStyle}), m_owner(owner)
    {
        m_scroll.overlay = true;
    }

    // --- Rows (zrilistctrl.cpp)

    void BuildRowTemplates(const ILVTemplateProvider& templates);
    void BuildExpandedRowTemplate(const ILVTemplateProvider& templates);

    // Adds up to `count` of the provider's rows, or removes those that it no longer has. Returns whether the number of
    // rows changed. Throws HRX (E_INVALIDARG) before BuildRowTemplates. The provider must outlive the rows.
    bool Fill(const IZriDataProvider& data, int32_t count);
    void ResetData(); // reads all rows again, into the items that they have, and ends the multiple selection
    void Clear() { SetRowCount(0); }

    bool ExpandRow(int32_t row); // collapses the expanded row first; if that is this row, nothing more
    bool CollapseRow();
    int32_t ExpandedIndex() const { return m_expandedRow; }

    int32_t RowCount() const override { return m_rowCount; }
    RECT RowRect(int32_t row) const override;
    HVNodePtr ShownNode(int32_t row) const; // what the user sees in the row, even if the data has changed since
    ItemPtr CellItem(int32_t row, int32_t column);
    ItemPtr ExpandedRowItem() { return RowItem(m_expandedRow); }
    LONG ContentWidth() const { return ContentWidthIn(rect_width(get_view_rect())); }
    LONG ContentHeight() const { return RowRect(m_rowCount).top; }

    void ApplyColumns();
    // The pixels that the column's longest text lacks; negative with room to spare, 0 without texts.
    int32_t MeasureCellExtra(int32_t column) const;

    bool on_free() override;
    RECT calc_layout_bounds(const RECT& rect) override;
    bool SetScrollSize(int width, int height) override;
    int SetScrollPos(int bar, int position, bool redraw) override;
    int ScrollWindowEx(int dx, int dy, const RECT* scroll, const RECT* clip, HRGN update, RECT* updateRect,
                       UINT flags) override;

    // --- Selection and input (zrilistinput.cpp). A row of -1 is no row.

    void SetCurrentRow(int32_t row); // also takes the focus off the buttons of a row
    void SelectRow(int32_t row, bool bringIntoView);
    int32_t SelectedIndex() const { return GetCurrentRow(); }
    std::vector<int32_t> SelectedRows() const { return m_selection.Rows(); } // of the multiple selection
    void SetMultiSelect(bool on) { m_multiSelect = on; }

    BOOL PreTranslateMessage(MSG* message) override;
    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map = 0) override;
    int fire_onclick(const ItemPtr& item) override;
    int fire_ondblclick(const ItemPtr& item) override;
    void paint_under_items(PaintContext& context) override;
    void paint_over_items(PaintContext& context) override;
    void visit_items(PaintContext& context) override;

private:
    static constexpr std::wstring_view RowPanel = L"_inside_rowpanel";
    static constexpr std::wstring_view ExpandButton = L"cmdExpandCollapse";

    // zrilistctrl.cpp
    static ItemPtr LineOf(const ItemPtr& rowItem); // the part that holds the cells
    LONG RowHeight() const;
    LONG ContentWidthIn(LONG viewWidth) const;
    LONG CoveredBy(int bar) const;
    void SetRowCount(int32_t count);

    ItemPtr CreateRowItem(int32_t row) override;
    void FillRowItem(int32_t row, const ItemPtr& item) override;
    void OnCurrentRowChanged() override;
    HVNodePtr GetRowNode(int32_t row) const override;
    int32_t RowAt(LONG y) const override;
    LONG RowPitch() const override { return RowHeight(); }
    RECT ContentRect() const override { return {0, 0, ContentWidth(), ContentHeight()}; }
    std::vector<Look> LooksOfCurrentRow(const ItemPtr& item) const override;
    HVNodePtr FindReloaded(const Row& row) const override;
    void OnItemsMoved() override;

    // zrilistinput.cpp
    bool IsHighlighted(int32_t row) const { return row == GetCurrentRow() || m_selection.Contains(row); }
    void GoToRow(int32_t row);
    void GoByPage(int scrollCode, int32_t direction);
    bool GoSideways(int scrollCode, int32_t direction);
    bool OnNavigationKey(WPARAM key);
    bool OnControlKey(WPARAM key);
    void OnActionKey(int32_t key);
    void OnExpandButton(int32_t row);
    bool ClickRow(int32_t row, const RowInput& input);
    void DoubleClickRow(int32_t row, const RowInput& input);

    CZriListViewCore& m_owner;
    const IZriDataProvider* m_data = nullptr;
    ItemPtr m_rowPrototype;
    ItemPtr m_expandedPrototype;
    int m_placeInExpanded = -1;                // of the line among the details
    std::map<int32_t, ItemPtr> m_pressedLooks; // of the current row's cells, by column

    int32_t m_rowCount = 0;
    int32_t m_expandedRow = NoRow;
    std::wstring m_expandedAsFilled; // see InputIn
    bool m_multiSelect = false;
    ListCtrlSelection m_selection;
};

// The column of a row's child; -1 for a child that is no cell.
int32_t column_of_cell(const ZRItem& child);

} // namespace ZRILibrary
