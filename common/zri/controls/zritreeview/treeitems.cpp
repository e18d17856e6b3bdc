// Where the rows of a tree control lie, and which of them have items.

#include "common/zri/controls/zrilistview/viewsupport.h"
#include "common/zri/controls/zritreeview/zritreectrl.h"
#include "common/zri/items/item_list.h"
#include "common/zri/layouts/rect_math.h"

namespace ZRILibrary {

namespace {

constexpr LONG RowGap = 1;
constexpr LONG LeastContentHeight = 32;

} // namespace

ItemPtr CZriTreeCtrl::GetRowItem(int32_t row) const
{
    const auto found = std::ranges::find(m_rowItems, row, &RowItem::row);
    return found == m_rowItems.end() ? nullptr : found->item;
}

int32_t CZriTreeCtrl::RowOfItemOrParent(const ItemPtr& item) const
{
    const auto found = std::ranges::find(m_rowItems, get_items()->find_top_level(item), &RowItem::item);
    return found == m_rowItems.end() ? NoTreeRow : found->row;
}

// Runs after every change of the rows.
void CZriTreeCtrl::StackRows()
{
    m_content = {0, 0, 0, LeastContentHeight};
    LONG top = 0;
    for (TreeRowData& row : m_rows.All()) {
        row.rect = shifted_rect(m_factory.MeasureRow(row), 0, top);
        m_content.right = std::max(m_content.right, row.rect.right);
        m_content.bottom = std::max(m_content.bottom, row.rect.bottom);
        top = row.rect.bottom + RowGap;
    }
    layout_items();
    if (is_window())
        update_scrollbars();
    invalidate();
}

RECT CZriTreeCtrl::layout_items()
{
    return calc_layout_for(m_scroll.view_rect);
}

RECT CZriTreeCtrl::calc_layout(const RECT& rect, const RECT&)
{
    get_items()->set_rect(m_content);
    UpdateRowItems(rect);
    return m_content;
}

bool CZriTreeCtrl::SetScrollSize(int width, int height)
{
    if (!ZriControlWindow::SetScrollSize(width, height))
        return false;
    if (const TreeRowData* const first = m_rows.At(0))
        scroll_by_rows(*this, rect_height(first->rect) + RowGap);
    return true;
}

// The background is plain, so the pixels can be moved and only the uncovered rows are painted.
int CZriTreeCtrl::ScrollWindowEx(int dx, int dy, const RECT* scroll, const RECT* clip, HRGN update, RECT* updateRect,
                                 UINT flags)
{
    const int result = ::ScrollWindowEx(get_hwnd(), dx, dy, scroll, clip, update, updateRect, flags);
    layout_items();
    follow_pointer(*this);
    return result;
}

// A row that stays in view keeps its item, and with it the hover and a press that is under way.
void CZriTreeCtrl::UpdateRowItems(const RECT& view)
{
    std::vector<RowItem> wanted;
    const auto want = [&](int32_t row) {
        if (const TreeRowData* const data = m_rows.At(row))
            wanted.push_back({data->id, row, FindOrCreateRowItem(*data)});
    };
    const LONG top = get_scroll_offset().y;
    const int32_t first = m_rows.FirstRowBelow(top);
    const int32_t last = m_rows.FirstRowBelow(top + rect_height(view));
    for (int32_t row = first; row <= last; ++row)
        want(row);
    if (m_currentRow < first || m_currentRow > last)
        want(m_currentRow);

    m_rowItems.swap(wanted);
    const ItemListPtr items = get_items();
    items->take_all();
    for (const RowItem& shown : m_rowItems)
        items->add(shown.item);
    m_factory.ApplySelectionLook(GetRowItem(m_currentRow));

    const LONG right = std::max(rect_width(view), m_content.right);
    for (const RowItem& shown : m_rowItems) {
        const TreeRowData& data = *m_rows.At(shown.row);
        m_factory.UpdateRowExpandState(shown.item, data);
        shown.item->set_rect({data.rect.left, data.rect.top, right, data.rect.bottom}, true);
    }
}

ItemPtr CZriTreeCtrl::FindOrCreateRowItem(const TreeRowData& row)
{
    if (const auto found = std::ranges::find(m_rowItems, row.id, &RowItem::id); found != m_rowItems.end())
        return found->item;
    ItemPtr item = m_factory.CreateRowItem(row);
    init_item(item);
    FillRowItem(item, row);
    return item;
}

void CZriTreeCtrl::FillRowItem(const ItemPtr& item, const TreeRowData& row)
{
    m_owner.OnRowItemFilled(item, row.item);
    m_factory.FillCells(item, row.item);
}

void CZriTreeCtrl::EnsureRowVisible(int32_t row)
{
    if (const TreeRowData* const data = m_rows.At(row))
        scroll_row_into_view(*this, data->rect, rect_height(m_scroll.view_rect));
}

} // namespace ZRILibrary
