#include "common/zri/controls/zrilistview/lvchildwindow.h"

#include "common/zri/controls/zrilistview/lvcore.h"
#include "common/zri/graphics/primitives.h"
#include "common/zri/painting/paint_context.h"
#include "common/zri/zri_statemgmt.h"

namespace ZRILibrary {

namespace {

constexpr LONG ResizeLineWidth = 2;
constexpr COLORREF ResizeLineColor = RGB(185, 215, 252);

} // namespace

ListViewChildWindow::ListViewChildWindow(const wchar_t* windowClass, CZriListViewCore& owner)
    : ZriControlWindow({windowClass, ChildStyle})
    , m_owner(owner)
{
}

bool ListViewChildWindow::Load(const ZriLoadContext& context)
{
    set_load_context(context);
    return on_init();
}

const ListViewColumnSet& ListViewChildWindow::Columns() const
{
    return m_owner.Columns();
}

void ListViewChildWindow::InitNewItem(const ItemPtr& item)
{
    init_item(item);
    if (!IsWindowEnabled(get_hwnd()))
        apply_disabled_state_item(item, true);
}

void ListViewChildWindow::ShowResizeLine(bool show, LONG x)
{
    m_resizeLineX = show ? std::optional(x) : std::nullopt;
    invalidate();
}

void ListViewChildWindow::paint_over_items(PaintContext& context)
{
    if (m_resizeLineX) {
        const RECT line = rect_at({*m_resizeLineX, get_scroll_offset().y}, {ResizeLineWidth, get_client_rect().bottom});
        fill_rect_solid_alpha(context.get_dc(), line, ResizeLineColor);
    }
}

// Any message may end in a slot that releases the list view.
BOOL ListViewChildWindow::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                                               DWORD map)
{
    const ControlPtr view = m_owner.HoldView();
    return ZriControlWindow::ProcessWindowMessage(window, message, wParam, lParam, result, map);
}

} // namespace ZRILibrary
