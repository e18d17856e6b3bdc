#pragma once
// The part of a list view that owns its three windows (header, rows, status bar), arranges them and connects them with
// the template and the data provider. The windows raise no signals: they call the virtual operations below, which a
// list view overrides.
//
// The order of use: Create, SetFlags, OnLayoutLoaded, SetLayout, BuildTemplates, FillCaptions, StartFill; Refresh after
// the data has changed; Reset before it is built again.

#include "common/zri/controls/rowview/viewsupport.h"
#include "common/zri/controls/zrilistview/lvdataprovider.h"
#include "common/zri/controls/zrilistview/lvtemplates.h"
#include "platform/messages.h"

#include <array>
#include <optional>

namespace ZRILibrary {

class CZriListCtrl;
class ListViewHeaderCtrl;
class ListViewStatusBarCtrl;

// Reads a list such as "NOEXPAND, NOSTATUSBAR". Returns false, and leaves the flags alone, when it names nothing.
bool list_view_style_names(std::wstring_view text, uint32_t& flags);

// What clicked a row.
struct RowInput {
    bool fromKeyboard = false;
    int32_t key = 0;
};

class CZriListViewCore {
public:
    static constexpr int32_t AllColumns = -1;

    // The providers are not used before Create, and must outlive the windows.
    CZriListViewCore(ILVTemplateProvider& templates, IZriDataProvider& data);
    virtual ~CZriListViewCore();
    CZriListViewCore(const CZriListViewCore&) = delete;
    CZriListViewCore& operator=(const CZriListViewCore&) = delete;

    void Create(HWND parent); // the windows come with OnLayoutLoaded
    void SetFlags(uint32_t bits, uint32_t mask) { m_flags = bits | (m_flags & ~mask); }
    bool OnLayoutLoaded(const ZriLoadContext& context);
    void SetLayout(const ListViewLayout& layout);
    void BuildTemplates(const CellShares& overrides); // this and SetLayout throw HRX for a missing template
    void FillCaptions();
    // Adds the provider's rows: `count` in each window message, or all at once with CZriListCtrl::AllRows.
    void StartFill(int32_t count);
    void Refresh();
    void Reset(bool header, bool rows);

    bool SortBy(int32_t column, bool descending); // returns whether the order changed
    int32_t SortColumn() const { return m_sortColumn; }
    bool SortDescending() const { return m_sortDescending; }

    bool HasStyle(uint32_t style) const { return m_flags & style; }
    const ListViewLayout& GetLayout() const { return m_layout; }
    const ListViewColumnSet& Columns() const { return m_columns; }
    ListViewHeaderCtrl& HeaderControl() const { return *m_header; }
    CZriListCtrl& ListControl() const { return *m_list; }
    ListViewStatusBarCtrl& StatusBar() const { return *m_statusBar; }

    void SetRect(const RECT& rect);
    void Relayout();
    void AlignHeader(); // puts the captions above their columns, wherever the rows are scrolled to
    void RedrawAll(bool erase = true);
    void UpdateAll();
    void EnableAll(bool enable);
    void FocusList();
    void PaintResizeLine(PaintContext& context, const ZriControlBase& window) const;
    bool PreTranslateMessage(MSG* message);

    // --- Requests of the header and the rows. Those that return true have handled the event.

    virtual ControlPtr HoldView() = 0; // keeps this object alive; empty while it is being destroyed
    virtual void FillNext(int32_t count);
    virtual void OnAllRowsLoaded() {}
    virtual void OnHeaderCaptionClick(int32_t column);
    virtual void OnColumnResized(int32_t column, int32_t deltaPixels);
    virtual void AutoFitColumn(int32_t column); // AllColumns leaves out the last, which takes what remains
    virtual void OnColumnResizeTracking(int32_t column, LONG x); // a column of -1 ends it
    virtual void OnHeaderContextMenu(int32_t /*column*/, const ItemPtr& /*item*/) {}
    virtual bool OnRowClick(int32_t row, const RowInput& input);
    virtual bool OnRowDoubleClick(int32_t row, const RowInput& input);
    virtual void OnSelectionChanged() {}
    virtual bool CollapseExpandedRow();
    virtual bool ExpandRow(int32_t row);
    virtual bool OnItemClick(const ItemPtr& /*item*/) { return false; }
    virtual void OnKey(int32_t /*key*/) {}
    virtual void OnRowExpanded(int32_t /*row*/) {}
    // These two are called whenever the item of a row is filled: first for the row, then for each of its visible cells.
    virtual void OnRowFilled(int32_t /*row*/, const ItemPtr& /*rowItem*/, const HVNodePtr& /*node*/) {}
    virtual void OnCellFilled(int32_t /*row*/, int32_t /*column*/, const ItemPtr& /*rowItem*/,
                              const LVCellData& /*data*/, const HVNodePtr& /*node*/)
    {
    }
    virtual void OnListMessage(WPARAM /*argument*/) {}
    virtual bool ShowsCells(const HVNodePtr& /*node*/) const { return true; } // other rows do not widen a column

protected:
    void SetSortColumn(int32_t column); // moves the mark, and sorts nothing

private:
    bool Fill(int32_t count);
    void ResizeColumn(int32_t column, int32_t deltaPixels);
    void FocusListAfterHeader();
    std::array<ZriControlBase*, 3> Windows() const;

    ILVTemplateProvider& m_templates;
    IZriDataProvider& m_data;
    uint32_t m_flags = 0;
    int32_t m_sortColumn = -1;
    bool m_sortDescending = false;
    RECT m_area{};
    std::optional<LONG> m_resizeLine; // shown over the header and the rows while a column is resized
    ListViewLayout m_layout;
    ListViewColumnSet m_columns;
    const std::shared_ptr<ListViewHeaderCtrl> m_header;
    const std::shared_ptr<CZriListCtrl> m_list;
    const std::shared_ptr<ListViewStatusBarCtrl> m_statusBar;
};

} // namespace ZRILibrary
