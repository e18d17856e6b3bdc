#include "common/zri/windows/dialogs.h"

#include "common/zri/app/input_messages.h"
#include "common/zri/app/window_relations.h"
#include "common/zri/items/animation.h"
#include "common/zri/painting/paint_context.h"
#include "common/zri/signals/zri_messages.h"
#include "common/zri/zri_signals_batch.h"
#include "common/zri/zri_utils.h"

namespace ZRILibrary {

namespace {

const ClassSlots<ZriDialogBaseImpl> dialogSlots{
    L"ZriDialogBaseImpl",
    make_slot<&ZriDialogBaseImpl::RequestClosing>(L"RequestClosing"),
};

const ClassSlots<ZriModalDialogBaseImpl> modalDialogSlots{
    L"ZriModalDialogBaseImpl",
    make_slot<&ZriModalDialogBaseImpl::Flash>(L"Flash"),
};

} // namespace

BOOL ZriModalDialogBaseImpl::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam,
                                                  LRESULT& result, DWORD map)
{
    if (message == WM_CAPTURECHANGED)
        m_pressPoint.reset();
    // A dialog that goes with its owner is never hidden, and the backing window must not stay behind.
    if (message == WM_DESTROY)
        PostMessageW(GetParent(window), WM_ZRI_UPDATE_POPUP, 0, 0);

    const POINT point = point_from_lparam(lParam);
    MessageMap handlers(*this, message, result);
    handlers.If(message == WM_MOUSEMOVE && m_pressPoint && GetCapture() == window, [&] { follow_pointer(point); });
    handlers.On(WM_ZRI_QUERY_MODAL_DIALOG, [] { return 1; });
    if (handlers.Handled() || ZriDialogBaseImpl::ProcessWindowMessage(window, message, wParam, lParam, result, map))
        return TRUE;
    if (message == WM_LBUTTONDOWN && is_background(point))
        m_pressPoint = point;
    return FALSE;
}

// Nothing lies at the point but inactive items of the top level.
bool ZriModalDialogBaseImpl::is_background(POINT point)
{
    return std::ranges::none_of(hit_test_items(point.x, point.y, is_enabled_and_visible), [&](const ItemPtr& item) {
        return item->is_active() || get_items()->index_of(item) < 0 ||
               (item->window_control && item->window_control->is_scrollbar_dragging());
    });
}

void ZriModalDialogBaseImpl::follow_pointer(POINT point)
{
    RECT place{};
    if (!GetWindowRect(get_hwnd(), &place) || !find_root_window(get_parent()))
        return;
    zri::signals::emit_signal<int32_t, int32_t>(this, L"popup_move", place.left + point.x - m_pressPoint->x,
                                                place.top + point.y - m_pressPoint->y);
}

void ZriModalDialogBaseImpl::Flash()
{
    const SIZE size = rect_size(get_rect());
    m_flashItem = ZRItem::make_named();
    ZRItemProps& frame = m_flashItem->props;
    frame.item_class = ItemClass::frame;
    frame.rect = {2, 2, size.cx - 1, size.cy - 1};
    frame.frame_width = 2;
    frame.color = RGB(0xFF, 0, 0);
    {
        const LayoutUpdateScope fade(m_flashItem, CopyOption::color, true);
        frame.color = RGB(0xFF, 0xFF, 0xFF);
    }
    invalidate();
}

void ZriModalDialogBaseImpl::DoPaint(HDC deviceContext)
{
    ZriDialogBaseImpl::DoPaint(deviceContext);
    if (m_flashItem && !zri::animation::is_animated(m_flashItem->props))
        m_flashItem.reset();
    if (const auto context = m_flashItem ? create_paint_context(PaintKind::Gdi, deviceContext) : nullptr)
        context->paint_item(*m_flashItem);
}

} // namespace ZRILibrary
