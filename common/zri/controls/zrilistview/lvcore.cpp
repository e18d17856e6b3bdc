#include "common/zri/controls/zrilistview/lvcore.h"

#include "common/helpers/flagset.h"
#include "common/zri/controls/rowview/statusbar.h"
#include "common/zri/controls/zrilistview/lvheaderctrl.h"
#include "common/zri/controls/zrilistview/zrilistctrl.h"
#include "common/zri/graphics/primitives.h"
#include "common/zri/painting/paint_context.h"

namespace ZRILibrary {

namespace {

constexpr FlagName StyleNames[] = {
    {L"SORTASCENDING", ViewStyle::sort_ascending},  {L"SORTDESCENDING", ViewStyle::sort_descending},
    {L"EXPANDONCLICK", ViewStyle::expand_on_click}, {L"NOEXPAND", ViewStyle::no_expand},
    {L"NOSTATUSBAR", ViewStyle::no_status_bar},     {L"NOCOLUMNHEADER", ViewStyle::no_column_header},
    {L"NOSORTHEADER", ViewStyle::no_sort_header},
};

} // namespace

bool list_view_style_names(std::wstring_view text, uint32_t& flags)
{
    return ParseFlagSet(text, StyleNames, &flags);
}

// --- Building

CZriListViewCore::CZriListViewCore(ILVTemplateProvider& templates, IZriDataProvider& data)
    : m_templates(templates)
    , m_data(data)
    , m_header(std::make_shared<ListViewHeaderCtrl>(*this))
    , m_list(std::make_shared<CZriListCtrl>(*this))
    , m_statusBar(std::make_shared<ListViewStatusBarCtrl>())
{
}

CZriListViewCore::~CZriListViewCore() = default;

std::array<ZriControlBase*, 3> CZriListViewCore::Windows() const
{
    return {m_header.get(), m_list.get(), m_statusBar.get()};
}

void CZriListViewCore::Create(HWND parent)
{
    for (ZriControlBase* const control : Windows())
        control->set_hwnd(parent);
}

bool CZriListViewCore::OnLayoutLoaded(const ZriLoadContext& context)
{
    m_sortColumn = -1;
    m_sortDescending = HasStyle(ViewStyle::sort_descending);
    m_header->set_load_context(context);
    m_list->set_load_context(context);
    return m_header->on_init() && m_list->on_init() && m_statusBar->Load(context);
}

void CZriListViewCore::SetLayout(const ListViewLayout& layout)
{
    m_layout = layout;
    m_data.SetColumnCount(layout.CellsInLine(0));
    m_templates.SetLayout(layout);
    m_columns.SetMetrics(m_templates.GetTemplateMetrics());
}

void CZriListViewCore::BuildTemplates(const CellShares& overrides)
{
    if (m_data.GetColumnCount() == 0)
        return;
    m_columns.Build(m_layout, overrides);
    if (!HasStyle(ViewStyle::no_column_header))
        m_header->BuildHeaderTemplate(m_templates);
    m_list->BuildRowTemplates(m_templates);
    if (!HasStyle(ViewStyle::no_expand))
        m_list->BuildExpandedRowTemplate(m_templates);
}

void CZriListViewCore::FillCaptions()
{
    if (!HasStyle(ViewStyle::no_column_header))
        m_header->FillHeader(m_data);
    m_statusBar->SetItemCount(m_list->RowCount());
    Relayout();
}

void CZriListViewCore::Reset(bool header, bool rows)
{
    if (header)
        m_header->Clear();
    if (rows) {
        m_list->Clear();
        m_statusBar->Reset();
    }
    Relayout();
}

// --- Filling

void CZriListViewCore::StartFill(int32_t count)
{
    if (count == CZriListCtrl::AllRows)
        FillNext(count);
    else
        PostMessageW(m_list->get_hwnd(), WM_ZRI_FILL_NEXT, WPARAM(count), 0);
}

void CZriListViewCore::FillNext(int32_t count)
{
    if (m_data.GetColumnCount() == 0)
        return;
    const bool changed = Fill(count);
    if (m_list->RowCount() >= m_data.GetRowCount())
        OnAllRowsLoaded();
    else if (changed)
        StartFill(count);
}

bool CZriListViewCore::Fill(int32_t count)
{
    const bool changed = m_list->Fill(m_data, count);
    m_statusBar->SetItemCount(m_list->RowCount());
    if (changed)
        Relayout();
    return changed;
}

void CZriListViewCore::Refresh()
{
    if (m_list->CollapseRow())
        Relayout();
    m_list->ResetData();
    m_statusBar->SetItemCount(m_list->RowCount());
    RedrawAll();
}

// --- Sorting

void CZriListViewCore::OnHeaderCaptionClick(int32_t column)
{
    if (!HasStyle(ViewStyle::no_sort_header))
        SortBy(column, column == m_sortColumn && !m_sortDescending);
    FocusListAfterHeader();
}

bool CZriListViewCore::SortBy(int32_t column, bool descending)
{
    if (column < 0)
        return false;
    const bool changed = m_data.Sort(column, descending);
    m_sortDescending = descending;
    SetSortColumn(column);
    if (changed)
        Refresh();
    return changed;
}

void CZriListViewCore::SetSortColumn(int32_t column)
{
    using enum ListViewHeaderCtrl::SortMark;
    m_header->SetSortMark(std::exchange(m_sortColumn, column), None);
    if (!HasStyle(ViewStyle::no_sort_header))
        m_header->SetSortMark(column, m_sortDescending ? Descending : Ascending);
}

// --- Column widths

void CZriListViewCore::ResizeColumn(int32_t column, int32_t deltaPixels)
{
    m_columns.Resize(column, deltaPixels, m_list->ContentWidth());
    m_header->ApplyColumns();
    m_list->ApplyColumns();
    RedrawAll();
}

void CZriListViewCore::OnColumnResized(int32_t column, int32_t deltaPixels)
{
    ResizeColumn(column, deltaPixels);
    FocusListAfterHeader();
}

void CZriListViewCore::AutoFitColumn(int32_t column)
{
    const int32_t end = column == AllColumns ? m_columns.FirstLineCellCount() - 1 : column + 1;
    for (int32_t each = std::max(column, 0); each < end; ++each)
        ResizeColumn(each, std::max(m_list->MeasureCellExtra(each), m_header->MeasureCaptionExtra(each)));
    FocusList();
}

void CZriListViewCore::OnColumnResizeTracking(int32_t column, LONG x)
{
    m_resizeLine = column == -1 ? std::nullopt : std::optional(x);
    RedrawAll();
}

void CZriListViewCore::PaintResizeLine(PaintContext& context, const ZriControlBase& window) const
{
    const POINT corner = window.get_scroll_offset();
    if (m_resizeLine)
        fill_rect_solid_alpha(context.get_dc(),
                              rect_at({*m_resizeLine + corner.x, corner.y}, {2, window.get_client_rect().bottom}),
                              RGB(185, 215, 252));
}

// --- Expanding

bool CZriListViewCore::OnRowClick(int32_t row, const RowInput& /*input*/)
{
    return HasStyle(ViewStyle::expand_on_click) && ExpandRow(row);
}

bool CZriListViewCore::OnRowDoubleClick(int32_t row, const RowInput& /*input*/)
{
    return !HasStyle(ViewStyle::expand_on_click) && ExpandRow(row);
}

bool CZriListViewCore::ExpandRow(int32_t row)
{
    const bool expanded = !HasStyle(ViewStyle::no_expand) && m_list->ExpandRow(row);
    Relayout();
    return expanded;
}

bool CZriListViewCore::CollapseExpandedRow()
{
    const bool collapsed = m_list->CollapseRow();
    Relayout();
    return collapsed;
}

// --- The three windows

void CZriListViewCore::SetRect(const RECT& rect)
{
    m_area = rect;
    Relayout();
}

void CZriListViewCore::Relayout()
{
    if (IsRectEmpty(&m_area))
        return;
    const bool hasHeader = !HasStyle(ViewStyle::no_column_header);
    const bool hasStatusBar = !HasStyle(ViewStyle::no_status_bar);
    const auto [left, top, right, bottom] = m_area;
    const LONG listTop = std::min(top + m_header->ContentHeight(), bottom);
    const LONG listBottom = std::max(bottom - (hasStatusBar ? m_statusBar->ContentHeight() : 0), listTop);
    place_view_window(*m_statusBar, {left, listBottom, right, bottom}, hasStatusBar);
    place_view_window(*m_list, {left, listTop, right, listBottom}, true);
    AlignHeader();
    place_view_window(*m_header, {left, top, right, listTop}, hasHeader);
    RedrawAll();
}

void CZriListViewCore::AlignHeader()
{
    m_header->PlaceContent(-m_list->get_scroll_offset().x, m_list->ContentWidth());
}

void CZriListViewCore::RedrawAll(bool erase)
{
    for (ZriControlBase* const control : Windows())
        control->invalidate(erase);
}

void CZriListViewCore::UpdateAll()
{
    for (ZriControlBase* const control : Windows())
        control->update_window();
}

void CZriListViewCore::EnableAll(bool enable)
{
    for (const ZriControlBase* const control : Windows())
        EnableWindow(control->get_hwnd(), enable);
}

void CZriListViewCore::FocusList()
{
    if (IsWindowVisible(m_list->get_hwnd()))
        m_list->set_focus();
}

// A press gives the focus to the header, unless a slot has put it elsewhere; there it stays.
void CZriListViewCore::FocusListAfterHeader()
{
    if (GetFocus() == m_header->get_hwnd())
        FocusList();
}

bool CZriListViewCore::PreTranslateMessage(MSG* message)
{
    const ControlPtr view = HoldView();
    return m_header->PreTranslateMessage(message) || m_list->PreTranslateMessage(message);
}

} // namespace ZRILibrary
