#pragma once
// The window with the scrolling rows of a list view or a tree view.
//
// A row is an index. It has an item while it is in view, current, or holds what the user entered, so the cost of
// painting, scrolling and selecting does not depend on the number of rows. The item belongs to the row's data node:
// when rows come, go or are sorted, it follows its node, and so does the current row.

#include "common/zri/zri_window_control.h"

#include <map>

namespace ZRILibrary {

class ScrollingRows : public ZriControlWindow {
public:
    virtual int32_t RowCount() const = 0;
    virtual RECT RowRect(int32_t row) const = 0; // not scrolled

    bool HasRow(int32_t row) const { return row >= 0 && row < RowCount(); }
    ItemPtr RowItem(int32_t row);                 // makes it when it is missing; empty when there is no such row
    int32_t RowOfItem(const ItemPtr& item) const; // the row that is or contains the item, else -1
    int32_t GetCurrentRow() const { return m_currentRow; }
    void SetCurrentRow(int32_t row); // -1 for none
    void BringIntoView(int32_t row); // scrolls as little as possible; of a high row, the top is shown

    RECT layout_items() override;
    RECT calc_layout(const RECT& rect, const RECT& sizeHint) override;
    bool SetScrollSize(int width, int height) override;
    int ScrollWindowEx(int dx, int dy, const RECT* scroll, const RECT* clip, HRGN update, RECT* updateRect,
                       UINT flags) override;

protected:
    static constexpr int32_t NoRow = -1;

    struct Row {
        ItemPtr item;
        HVNodePtr node; // that the item shows
        std::wstring inputAsFilled;
    };
    struct Look {
        ItemPtr item;
        ItemPtr stateItem; // may be empty
    };

    using ZriControlWindow::ZriControlWindow;

    // Each of these may run slots. The returned item is named but not filled.
    virtual ItemPtr CreateRowItem(int32_t row) = 0;
    virtual void FillRowItem(int32_t row, const ItemPtr& item) = 0;
    virtual void OnCurrentRowChanged() = 0;

    virtual HVNodePtr GetRowNode(int32_t row) const = 0;
    virtual int32_t RowAt(LONG y) const = 0; // may lie beyond the last row
    virtual LONG RowPitch() const = 0;       // by which the wheel and the arrows of the bars scroll
    virtual RECT ContentRect() const = 0;
    virtual std::vector<Look> LooksOfCurrentRow(const ItemPtr& item) const = 0; // they mark it

    // Data that is loaded again comes as new nodes. Returns the one that is now the row's entry, empty without one.
    virtual HVNodePtr FindReloaded(const Row& /*row*/) const { return nullptr; }
    // Called when items have moved to other rows, before any slot runs.
    virtual void OnItemsMoved() {}

    // Call this after every change of the rows. When the current row's entry is gone, `nextCurrentRow` becomes current,
    // or the last row when there are fewer. Returns whether an item has moved or died.
    bool FollowNodes(int32_t nextCurrentRow);
    // Call this after FollowNodes, with the first row that may lie elsewhere now. Only the scroll sizes follow a change
    // below the view.
    void ShowRowsFrom(int32_t first);
    void FillRowsAgain(); // keeps what the user entered
    // What can have changed in an item since it was filled: texts, checks and the values of hosted controls.
    static std::wstring InputIn(const ZRItem& item);

    std::map<int32_t, Row> m_rowItems; // those that have an item

private:
    Row* FindRow(int32_t row);
    void NoteFilled(int32_t row);
    static bool HoldsInput(const Row& row);
    void RemoveItem(const ItemPtr& item);

    void ChangeCurrentRow(int32_t row);
    void MarkCurrentRow();
    void UnmarkCurrentRow();
    void ExchangeMarks();
    void InvalidateRow(int32_t row);

    int32_t m_currentRow = NoRow;
    std::vector<Look> m_marks; // of the current row; they hold the plain looks of its items
};

} // namespace ZRILibrary
