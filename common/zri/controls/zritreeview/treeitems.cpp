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

// Runs after every change of the rows, with the first one that may lie elsewhere now.
void CZriTreeCtrl::StackRows(int32_t first)
{
    const TreeRowData* const above = m_rows.At(first - 1);
    LONG top = above ? above->rect.bottom + RowGap : 0;
    for (TreeRowData& row : m_rows.All().subspan(size_t(first))) {
        row.rect = shifted_rect(m_factory.MeasureRow(row), 0, top);
        top = row.rect.bottom + RowGap;
    }
    m_content = {0, 0, 0, std::max(top - RowGap, LeastContentHeight)};
    for (const TreeRowData& row : m_rows.All())
        m_content.right = std::max(m_content.right, row.rect.right);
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
    set_bar_positions(*this);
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
            wanted.push_back(FindOrCreateRowItem(row, *data));
    };
    const LONG top = get_scroll_offset().y;
    const int32_t first = m_rows.FirstRowBelow(top);
    const int32_t last = m_rows.FirstRowBelow(top + rect_height(view));
    for (int32_t row = first; row <= last; ++row)
        want(row);
    if (m_currentRow < first || m_currentRow > last)
        want(m_currentRow);
    for (const RowItem& old : m_rowItems) {
        if (std::ranges::find(wanted, old.id, &RowItem::id) == wanted.end() &&
            is_row_in_use(*old.item, old.inputAsFilled))
            want(m_rows.FindRowOfId(old.id, old.row));
    }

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

CZriTreeCtrl::RowItem CZriTreeCtrl::FindOrCreateRowItem(int32_t row, const TreeRowData& data)
{
    if (const auto found = std::ranges::find(m_rowItems, data.id, &RowItem::id); found != m_rowItems.end())
        return {data.id, row, found->item, found->inputAsFilled};
    const ItemPtr item = m_factory.CreateRowItem(data);
    init_item(item);
    FillRowItem(item, data);
    m_factory.UpdateRowExpandState(item, data);
    return {data.id, row, item, row_input(*item)};
}

void CZriTreeCtrl::RefillRowItem(int32_t row)
{
    const auto shown = std::ranges::find(m_rowItems, row, &RowItem::row);
    if (shown == m_rowItems.end())
        return;
    const bool isAsFilled = row_input(*shown->item) == shown->inputAsFilled;
    FillRowItem(shown->item, *m_rows.At(row));
    if (isAsFilled)
        shown->inputAsFilled = row_input(*shown->item);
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
