#include "common/zri/windows/drag_state.h"

#include "common/zri/app/window_relations.h"
#include "common/zri/painting/paint_context.h"
#include "common/zri/zri_window_base.h"
#include "common/zri/zritem.h"
#include "platform/windowpainting.h"

namespace ZRILibrary {

// A translucent picture of the dragged item. It only paints the item, so the item keeps its place and size.
class DragImage final : public CWindowImpl {
public:
    explicit DragImage(HWND root)
    {
        constexpr BYTE alpha = 192;
        if (Create({L"ZRIDragImage", PopupStyle}, root, 0, WS_EX_LAYERED | WS_EX_NOACTIVATE))
            SetLayeredWindowAttributes(GetWindowHandle(), 0, alpha, LWA_ALPHA);
    }

    void show(const ItemPtr& item, POINT screenCorner)
    {
        m_item = item;
        SetWindowPos(GetWindowHandle(), HWND_TOP, screenCorner.x, screenCorner.y, item->get_width(), item->get_height(),
                     SWP_NOACTIVATE | SWP_SHOWWINDOW);
    }

    void hide()
    {
        ShowWindow(GetWindowHandle(), SW_HIDE);
        m_item.reset();
    }

    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM, LRESULT& result, DWORD) override
    {
        return PaintBuffered(window, message, wParam, result, [&](HDC dc, const RECT& area) { paint(dc, area); });
    }

private:
    void paint(HDC deviceContext, const RECT& area) const
    {
        FillRect(deviceContext, &area, SystemColorBrush(COLOR_WINDOW));
        const ItemPtr item = m_item.lock();
        const auto context = create_paint_context(PaintKind::Gdi, deviceContext);
        if (!item || !context)
            return;
        const PaintStateGuard moved = context->offset_origin(-item->rect().left, -item->rect().top);
        context->paint_item(*item);
    }

    ItemWeakPtr m_item;
};

namespace {

bool shows_point(HWND window, POINT screenPoint)
{
    RECT place{};
    return IsWindowVisible(window) && GetWindowRect(window, &place) && PtInRect(&place, screenPoint);
}

// The innermost control with a window at the point. A disabled window takes no drop, and hides what lies below it.
ControlPtr control_at(HWND window, POINT screenPoint)
{
    if (!shows_point(window, screenPoint))
        return nullptr;
    ZriWindowBaseImpl* innermost = nullptr;
    while (window) {
        if (!IsWindowEnabled(window))
            return nullptr;
        if (ZriWindowBaseImpl* const control = ZriWindowBaseImpl::from_window(window))
            innermost = control;
        window = find_window(
            window, [&](HWND child) { return shows_point(child, screenPoint); }, FindChildren | FindShallow);
    }
    return innermost ? innermost->weak_from_this().lock() : nullptr;
}

// The record as that control sees it.
ZriDragInfo seen_by(const ControlPtr& target, ZriDragInfo drag, POINT screenPoint)
{
    drag.target = target;
    drag.point = screenPoint;
    ScreenToClient(target->get_hwnd(), &drag.point);
    drag.rect = rect_at({drag.point.x - drag.grab_offset.x, drag.point.y - drag.grab_offset.y}, drag.item->get_size());
    return drag;
}

} // namespace

ZriDragState::ZriDragState() = default;
ZriDragState::~ZriDragState() = default;

void ZriDragState::create_drag_window(HWND root)
{
    if (!m_image)
        m_image = std::make_unique<DragImage>(root);
}

void ZriDragState::destroy_drag_window()
{
    m_image.reset();
}

void ZriDragState::start_drag(HWND root, const ZriDragInfo& drag)
{
    end_drag();
    if (!drag.has_item())
        return;
    m_root = root;
    m_drag = drag;
    if (GetCapture() != root)
        SetCapture(root);
    SendMessageW(root_window_of(root), WM_ZRI_DRAG_STATE, 1, 0);
}

// Every call of a control below may run slots that end the drag, so each gets a copy of the record.
void ZriDragState::move(POINT point)
{
    ClientToScreen(m_root, &point);
    const ControlPtr target = change_target(point);
    if (!is_dragging())
        return;
    if (m_image)
        m_image->show(m_drag.item, {point.x - m_drag.grab_offset.x, point.y - m_drag.grab_offset.y});
    bool accepted = false;
    if (target) {
        const ZriDragInfo drag = seen_by(target, m_drag, point);
        accepted = target->on_drag_over(drag);
        target->on_drag_feedback(drag);
    }
    if (is_dragging())
        SetCursor(LoadCursorW(nullptr, accepted ? IDC_SIZEALL : IDC_NO));
}

// The control that the pointer leaves gets a last feedback with the point outside, on which it may start to scroll.
ControlPtr ZriDragState::change_target(POINT screenPoint)
{
    const ControlPtr target = control_at(m_root, screenPoint);
    const ControlPtr previous = std::exchange(m_drag.target, target).lock();
    if (previous && previous != target) {
        previous->on_drag_feedback(seen_by(previous, m_drag, screenPoint));
        previous->mouse_leave_all_hovered();
    }
    return target;
}

void ZriDragState::drop(POINT point)
{
    if (!is_dragging())
        return;
    ClientToScreen(m_root, &point);
    // The drag is over before the target acts, whatever its slots do to the capture.
    ZriDragInfo drag = finish();
    try {
        if (const ControlPtr target = control_at(m_root, point))
            drag.drop_result = target->on_drop(seen_by(target, drag, point));
    } catch (...) {
        drag.reset();
        throw;
    }
    drag.reset();
}

void ZriDragState::end_drag()
{
    if (is_dragging())
        finish().reset();
}

// Returns the record, with its item still out of place.
ZriDragInfo ZriDragState::finish()
{
    ZriDragInfo drag = std::exchange(m_drag, {});
    if (m_image)
        m_image->hide();
    if (GetCapture() == m_root)
        ReleaseCapture();
    SetCursor(LoadCursorW(nullptr, IDC_ARROW));
    if (const ControlPtr target = drag.target.lock())
        target->mouse_leave_all_hovered();
    SendMessageW(root_window_of(m_root), WM_ZRI_DRAG_STATE, 0, 0);
    return drag;
}

} // namespace ZRILibrary
