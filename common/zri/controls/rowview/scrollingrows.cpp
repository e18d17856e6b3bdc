#include "common/zri/controls/rowview/scrollingrows.h"

#include "common/zri/controls/rowview/viewsupport.h"
#include "common/zri/items/item_list.h"
#include "common/zri/layouts/rect_math.h"
#include "common/zri/zri_statemgmt.h"

#include <unordered_map>

namespace ZRILibrary {

// --- Items

std::wstring ScrollingRows::InputIn(const ZRItem& item)
{
    std::wstring input =
        item.get_window_text() + wchar_t(L'0' + (item.state & (ZRItemState::pressed | ZRItemState::disable)));
    if (const ControlPtr control = item.window_control)
        input += control->GetStringValue() + std::to_wstring(control->GetIntValue());
    for_each_child(item, [&](const ItemPtr& child) { input += InputIn(*child); });
    return input;
}

ScrollingRows::Row* ScrollingRows::FindRow(int32_t row)
{
    const auto found = m_rowItems.find(row);
    return found != m_rowItems.end() ? &found->second : nullptr;
}

ItemPtr ScrollingRows::RowItem(int32_t row)
{
    if (HasRow(row) && !FindRow(row)) {
        const ItemPtr item = CreateRowItem(row);
        get_items()->add(item);
        m_rowItems[row] = {.item = item, .node = GetRowNode(row), .inputAsFilled = {}};
        init_new_item(*this, item); // first, because a change that is made before repaints the whole window
        FillRowItem(row, item);
        item->set_rect(RowRect(row), true);
        NoteFilled(row);
    }
    const Row* const found = FindRow(row);
    return found ? found->item : nullptr;
}

int32_t ScrollingRows::RowOfItem(const ItemPtr& item) const
{
    const ItemPtr top = get_items()->find_top_level(item);
    const auto found = std::ranges::find_if(m_rowItems, [&](const auto& entry) { return entry.second.item == top; });
    return found != m_rowItems.end() ? found->first : NoRow;
}

void ScrollingRows::NoteFilled(int32_t row)
{
    if (Row* const found = FindRow(row))
        found->inputAsFilled = InputIn(*found->item);
}

void ScrollingRows::FillRowsAgain()
{
    UnmarkCurrentRow();
    for (const auto& [index, row] : std::map(m_rowItems)) {
        const bool isAsFilled = InputIn(*row.item) == row.inputAsFilled;
        FillRowItem(index, row.item);
        if (isAsFilled)
            NoteFilled(index);
    }
    MarkCurrentRow();
}

// The focus counts as input.
bool ScrollingRows::HoldsInput(const Row& row)
{
    const HWND focused = GetFocus();
    const auto hasFocus = [focused](const ItemPtr& item) {
        return item->hwnd && (item->hwnd == focused || IsChild(item->hwnd, focused));
    };
    return (row.item->children && row.item->children->find_if(hasFocus)) || InputIn(*row.item) != row.inputAsFilled;
}

void ScrollingRows::RemoveItem(const ItemPtr& item)
{
    get_items()->remove_index(size_t(get_items()->index_of(item)));
}

bool ScrollingRows::FollowNodes(int32_t nextCurrentRow)
{
    const auto isInPlace = [this](const auto& entry) {
        return HasRow(entry.first) && GetRowNode(entry.first) == entry.second.node;
    };
    if (std::ranges::all_of(m_rowItems, isInPlace))
        return false;
    std::unordered_map<const IHVNode*, int32_t> places;
    for (const auto& [index, row] : m_rowItems) {
        places.emplace(row.node.Get(), NoRow);
        places.emplace(FindReloaded(row).Get(), NoRow);
    }
    for (int32_t row = 0; row < RowCount(); ++row) {
        if (const auto place = places.find(GetRowNode(row).Get()); place != places.end())
            place->second = row;
    }
    const auto moveTo = [&](const HVNodePtr& node, const Row& row) {
        const int32_t place = node ? places.at(node.Get()) : NoRow;
        return place != NoRow && m_rowItems.emplace(place, Row{row.item, node, row.inputAsFilled}).second;
    };

    // Two items show one node when rows came into view after the change. The one that is in use stays.
    const Row* const currentRow = FindRow(m_currentRow);
    const ItemPtr current = currentRow ? currentRow->item : nullptr;
    std::vector<Row> gone;
    for (const auto& [index, row] : std::exchange(m_rowItems, {}))
        gone.push_back(row);
    std::ranges::stable_partition(gone, [&](const Row& row) { return row.item == current || HoldsInput(row); });
    std::erase_if(gone, [&](const Row& row) { return moveTo(row.node, row) || moveTo(FindReloaded(row), row); });

    m_currentRow = RowOfItem(current);
    OnItemsMoved();
    if (current && m_currentRow == NoRow)
        ChangeCurrentRow(std::min(nextCurrentRow, RowCount() - 1));
    for (const Row& row : gone)
        RemoveItem(row.item);
    return true;
}

// --- The current row

void ScrollingRows::SetCurrentRow(int32_t row)
{
    if (!HasRow(row))
        row = NoRow;
    if (row != m_currentRow)
        ChangeCurrentRow(row);
}

void ScrollingRows::ChangeCurrentRow(int32_t row)
{
    UnmarkCurrentRow();
    for (const int32_t changed : {std::exchange(m_currentRow, row), row})
        InvalidateRow(changed);
    MarkCurrentRow();
    OnCurrentRowChanged();
}

// Each row gets copies of the looks, because an exchange moves the row's own values into them.
void ScrollingRows::MarkCurrentRow()
{
    const ItemPtr current = RowItem(m_currentRow);
    if (!current)
        return;
    for (const auto& [item, stateItem] : LooksOfCurrentRow(current))
        m_marks.push_back({item, clone_item(stateItem)});
    ExchangeMarks();
}

void ScrollingRows::UnmarkCurrentRow()
{
    ExchangeMarks();
    m_marks.clear();
}

void ScrollingRows::ExchangeMarks()
{
    for (const auto& [item, stateItem] : m_marks) {
        exchange_look(item, stateItem);
        apply_item_state(item);
    }
}

void ScrollingRows::InvalidateRow(int32_t row)
{
    const RECT rect = RowRect(row);
    const LONG top = get_scroll_offset().y;
    const RECT area{0, rect.top - top, get_client_rect().right, rect.bottom - top};
    if (HasRow(row) && is_window())
        InvalidateRect(get_hwnd(), &area, TRUE);
}

// --- Layout and scrolling

RECT ScrollingRows::calc_layout(const RECT& /*rect*/, const RECT& /*sizeHint*/)
{
    return layout_items();
}

RECT ScrollingRows::layout_items()
{
    get_items()->set_rect(ContentRect());
    for (const auto& [index, row] : std::map(m_rowItems)) // a hosted control that is moved may run slots
        row.item->set_rect(RowRect(index), true);

    const LONG top = get_scroll_offset().y;
    const int32_t first = RowAt(top);
    const int32_t last = RowAt(top + rect_height(get_view_rect()));
    std::vector<ItemPtr> removed;
    std::erase_if(m_rowItems, [&](const auto& entry) {
        const auto& [index, row] = entry;
        const bool isWanted = (index >= first && index <= last) || index == m_currentRow || HoldsInput(row);
        if (!isWanted)
            removed.push_back(row.item);
        return !isWanted;
    });
    for (const ItemPtr& item : removed) // last, because freeing a hosted control runs slots
        RemoveItem(item);
    for (int32_t row = first; row <= last && row < RowCount(); ++row)
        RowItem(row);
    return ContentRect();
}

void ScrollingRows::ShowRowsFrom(int32_t first)
{
    // While the row before it is below the view too, the vertical bar is needed as before.
    const LONG bottomOfView = get_scroll_offset().y + rect_height(get_view_rect());
    const bool isBelowView = RowRect(first - 1).top > bottomOfView && m_rowItems.lower_bound(first) == m_rowItems.end();
    if (isBelowView && ContentRect().right == get_items()->get_rect().right) {
        get_items()->set_rect(ContentRect());
        update_scroll_size();
    } else {
        update_scroll_view(false);
        invalidate();
    }
}

void ScrollingRows::BringIntoView(int32_t row)
{
    const RECT rect = RowRect(row);
    const LONG viewHeight = get_client_rect().bottom;
    const POINT offset = get_scroll_offset();
    const LONG top = std::min(std::max(offset.y, rect.bottom - viewHeight), rect.top);
    if (HasRow(row) && viewHeight > 0 && top != offset.y)
        SetScrollOffset(offset.x, top);
}

bool ScrollingRows::SetScrollSize(int width, int height)
{
    SetLineSize(RowPitch(), RowPitch());
    return ZriControlWindow::SetScrollSize(width, height);
}

// The background is plain, so the pixels can be moved and only the uncovered rows are painted.
int ScrollingRows::ScrollWindowEx(int dx, int dy, const RECT* scroll, const RECT* clip, HRGN update, RECT* updateRect,
                                  UINT flags)
{
    const int result = ::ScrollWindowEx(get_hwnd(), dx, dy, scroll, clip, update, updateRect, flags);
    layout_items(); // only the hosted windows in view have moved with the pixels
    const POINT pointer = pointer_state().last_position;
    if (!get_items()->get_item_refs().empty())
        update_hover(pointer.x, pointer.y, false); // another row has come under the pointer
    return result;
}

} // namespace ZRILibrary
