#include "common/zri/controls/zrilistview/lvheaderctrl.h"

#include "common/zri/app/input_messages.h"
#include "common/zri/app/window_relations.h"
#include "common/zri/controls/zrilistview/lvcore.h"
#include "common/zri/graphics/primitives.h"
#include "common/zri/painting/paint_context.h"
#include "common/zri/zri_utils.h"

namespace ZRILibrary {

namespace {

constexpr std::wstring_view CaptionPanel = L"_captionpanel";
constexpr std::wstring_view Delimiter = L"delimeter";
constexpr std::wstring_view Caption = L"caption";

// The last column has no neighbour to share its width with.
void remove_delimiter(ZRItem& header)
{
    const ItemPtr delimiter = header.find_child(Delimiter);
    const ItemPtr panel = header.find_child(CaptionPanel);
    if (delimiter && panel) {
        panel->set_layout_width(panel->get_layout_width() + delimiter->get_width());
        header.children->remove(delimiter);
    }
}

} // namespace

// --- Items

void ListViewHeaderCtrl::BuildHeaderTemplate(const ILVTemplateProvider& templates)
{
    m_prototype = clone_item(templates.GetHeaderTemplateItem());
    m_prototype->move_to(0, 0, true);
}

bool ListViewHeaderCtrl::FillHeader(const IZriDataProvider& data)
{
    const int32_t count = data.GetColumnCount();
    if (count == 0 || !get_items()->empty())
        return false;
    if (!m_prototype)
        ThrowHR(E_INVALIDARG);
    for (int32_t column = 0; column < count; ++column)
        AddColumn(column, data.GetCaptionText(column), column == count - 1);
    layout_items();
    return true;
}

void ListViewHeaderCtrl::AddColumn(int32_t column, const std::wstring& caption, bool isLast)
{
    const ItemPtr item = get_items()->insert_clone(m_prototype);
    item->customdata = std::to_wstring(column);
    item->name = L"header" + item->customdata;
    m_owner.Columns().ApplyToItem(column, item, ListViewColumnSet::LeftAndRight);
    if (isLast)
        remove_delimiter(*item);
    for_each_child(*item, [&](const ItemPtr& child) { child->customdata = item->customdata; });
    if (const ItemPtr text = item->find_child(Caption))
        set_item_text(text, caption);
    init_new_item(*this, item);
}

void ListViewHeaderCtrl::Clear()
{
    reset_geometry();
    m_draggedDelimiter.reset();
    get_items()->clear();
}

ItemPtr ListViewHeaderCtrl::FindInColumn(int32_t column, std::wstring_view name) const
{
    const ItemPtr item = get_items()->at(size_t(column));
    return item ? item->find_child(name) : nullptr;
}

void ListViewHeaderCtrl::SetSortMark(int32_t column, SortMark mark)
{
    if (const ItemPtr up = FindInColumn(column, L"imgsortup"))
        up->set_visible(mark == SortMark::Ascending);
    if (const ItemPtr down = FindInColumn(column, L"imgsortdown"))
        down->set_visible(mark == SortMark::Descending);
    invalidate();
}

int32_t ListViewHeaderCtrl::MeasureCaptionExtra(int32_t column) const
{
    const ItemPtr caption = FindInColumn(column, Caption);
    return caption ? missing_text_width(*caption, caption->props.text, get_hwnd()) : 0;
}

// --- Layout and painting

LONG ListViewHeaderCtrl::ContentHeight() const
{
    return get_items()->empty() ? 0 : m_prototype->get_height();
}

void ListViewHeaderCtrl::ApplyColumns()
{
    for (const ItemPtr& item : *get_items())
        m_owner.Columns().ApplySharesToItem(column_of_item(*item), *item);
    layout_items();
}

void ListViewHeaderCtrl::PlaceContent(LONG left, LONG width)
{
    if (left == m_contentLeft && width == m_contentWidth)
        return;
    m_contentLeft = left;
    m_contentWidth = width;
    layout_items();
    invalidate();
}

RECT ListViewHeaderCtrl::layout_items()
{
    const ZRItemLayout designed{.rect = {0, 0, m_owner.Columns().RowWidth(), ContentHeight()}, .margins = {}};
    return get_items()->arrange(rect_at({m_contentLeft, 0}, {m_contentWidth, ContentHeight()}), designed);
}

// The band closes the gaps that rounding leaves between the captions, and goes on above the scroll bar.
void ListViewHeaderCtrl::paint_under_items(PaintContext& context)
{
    if (const ItemPtr panel = m_prototype ? m_prototype->find_child(CaptionPanel) : nullptr) {
        const RECT band{0, panel->rect().top, get_client_rect().right, panel->rect().bottom};
        fill_rect_solid_alpha(context.get_dc(), band, panel->props.color);
    }
}

void ListViewHeaderCtrl::paint_over_items(PaintContext& context)
{
    m_owner.PaintResizeLine(context, *this);
}

// --- Clicks

int ListViewHeaderCtrl::fire_onclick(const ItemPtr& item)
{
    const int result = ZriControlWindow::fire_onclick(item);
    if (item == m_draggedDelimiter)
        EndDrag();
    else if (item->name == CaptionPanel)
        m_owner.OnHeaderCaptionClick(column_of_item(*item));
    return result;
}

int ListViewHeaderCtrl::fire_onrightclick(const ItemPtr& item)
{
    const int result = ZriControlWindow::fire_onrightclick(item);
    if (item->name == CaptionPanel)
        m_owner.OnHeaderContextMenu(column_of_item(*item), item);
    return result;
}

int ListViewHeaderCtrl::fire_ondblclick(const ItemPtr& item)
{
    const int result = ZriControlWindow::fire_ondblclick(item);
    if (item->name == Delimiter)
        m_owner.AutoFitColumn(column_of_item(*item));
    return result;
}

// --- Dragging a delimiter

void ListViewHeaderCtrl::ShowResizeCursor()
{
    set_cursor(LoadCursorW(nullptr, IDC_SIZEWE), true);
}

int ListViewHeaderCtrl::fire_onhover(const ItemPtr& item)
{
    const int result = ZriControlWindow::fire_onhover(item);
    if (item->name != Delimiter)
        return result;
    ShowResizeCursor();
    return EventHandled;
}

int ListViewHeaderCtrl::fire_onbeforeclick(const ItemPtr& item)
{
    const int result = ZriControlWindow::fire_onbeforeclick(item);
    if (item->name == Delimiter) {
        m_draggedDelimiter = item;
        ShowResizeCursor();
    }
    return result;
}

// The column keeps its template's width and 1 % of the spare width; its right neighbour keeps its template's width.
LONG ListViewHeaderCtrl::LimitDrag(int32_t column, LONG distance) const
{
    const auto spare = [&](int32_t index) {
        const ItemPtr item = get_items()->at(size_t(index));
        return item ? item->get_width() - m_owner.Columns().Metrics().CellWidth(index) : 0;
    };
    const LONG onePercent = std::max(m_contentWidth - m_owner.Columns().RowWidth(), 0) / 100;
    return std::clamp(distance, std::min(onePercent - spare(column), 0), std::max(spare(column + 1), 0));
}

int ListViewHeaderCtrl::on_drag_move(int x, int /*y*/)
{
    if (!m_draggedDelimiter)
        return 0;
    ShowResizeCursor();
    const int32_t column = column_of_item(*m_draggedDelimiter);
    const LONG start = m_draggedDelimiter->rect().left;
    m_owner.OnColumnResizeTracking(column, start + LimitDrag(column, x - start));
    return EventHandled;
}

void ListViewHeaderCtrl::EndDrag()
{
    m_draggedDelimiter.reset();
    m_owner.OnColumnResizeTracking(-1, -1);
}

int ListViewHeaderCtrl::fire_onclickrevoked(const ItemPtr& item)
{
    const int result = ZriControlWindow::fire_onclickrevoked(item);
    if (item != m_draggedDelimiter)
        return result;
    EndDrag();
    const POINT cursor = get_cursor_pos(get_hwnd());
    if (const LONG distance = cursor.x - item->rect().left)
        m_owner.OnColumnResized(column_of_item(*item), distance);
    if (!PtInRect(&item->rect(), cursor))
        set_arrow_cursor();
    return EventHandled;
}

BOOL ListViewHeaderCtrl::PreTranslateMessage(MSG* message)
{
    const bool isEscape = message->message == WM_KEYDOWN && message->wParam == VK_ESCAPE;
    if (isEscape && m_draggedDelimiter && !is_key_held(VK_CONTROL) && !is_key_held(VK_MENU)) {
        EndDrag();
        ReleaseCapture();
    }
    return FALSE;
}

// Any message may end in a slot that releases the list view.
BOOL ListViewHeaderCtrl::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                                              DWORD map)
{
    const ControlPtr view = m_owner.HoldView();
    return ZriControlWindow::ProcessWindowMessage(window, message, wParam, lParam, result, map);
}

} // namespace ZRILibrary
