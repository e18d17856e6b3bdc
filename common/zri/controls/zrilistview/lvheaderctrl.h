#pragma once
// The strip of column captions above a list view's rows. It turns clicks and drags into calls on the list view's core,
// which changes the columns and has the header lay them out again.

#include "common/zri/zri_window_control.h"

namespace ZRILibrary {

class CZriListViewCore;
class ILVTemplateProvider;
class IZriDataProvider;

class ListViewHeaderCtrl final : public ZriControlWindow {
public:
    enum class SortMark { None, Ascending, Descending };

    // The owner must outlive the window.
    explicit ListViewHeaderCtrl(CZriListViewCore& owner) : ZriControlWindow({L"ZRIHeader", ChildStyle}), m_owner(owner)
    {
    }

    void BuildHeaderTemplate(const ILVTemplateProvider& templates);
    // Creates one item for each column. Returns false when there are items already, or no columns. Throws HRX
    // (E_INVALIDARG) before BuildHeaderTemplate.
    bool FillHeader(const IZriDataProvider& data);
    void Clear();

    void ApplyColumns();
    void PlaceContent(LONG left, LONG width); // as the rows lie: they may be scrolled, and end before their bar
    void SetSortMark(int32_t column, SortMark mark);
    int32_t MeasureCaptionExtra(int32_t column) const; // the pixels that the caption lacks; negative with room to spare
    LONG ContentHeight() const;

    BOOL PreTranslateMessage(MSG* message) override;
    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map = 0) override;
    RECT layout_items() override;
    RECT calc_layout(const RECT&, const RECT&) override { return layout_items(); }
    void create_scrollbars() override {}
    void paint_under_items(PaintContext& context) override;
    void paint_over_items(PaintContext& context) override;

    int fire_onhover(const ItemPtr& item) override;
    int fire_onbeforeclick(const ItemPtr& item) override;
    int fire_onclickrevoked(const ItemPtr& item) override;
    int fire_onclick(const ItemPtr& item) override;
    int fire_onrightclick(const ItemPtr& item) override;
    int fire_ondblclick(const ItemPtr& item) override;
    int on_drag_move(int x, int y) override;

private:
    void AddColumn(int32_t column, const std::wstring& caption, bool isLast);
    ItemPtr FindInColumn(int32_t column, std::wstring_view name) const;
    LONG LimitDrag(int32_t column, LONG distance) const;
    void EndDrag();
    void ShowResizeCursor();

    CZriListViewCore& m_owner;
    ItemPtr m_prototype;
    ItemPtr m_draggedDelimiter;
    LONG m_contentLeft = 0;
    LONG m_contentWidth = 0;
};

} // namespace ZRILibrary
