#include "common/zri/windows/nc_scrollbars.h"

#include "common/errorhandling/errorhandling.h"
#include "common/zri/app/input_messages.h"
#include "common/zri/app/window_relations.h"
#include "common/zri/controlcore/item_routing.h"
#include "common/zri/items/animation.h"
#include "common/zri/layouts/rect_math.h"
#include "common/zri/painting/paint_context.h"
#include "common/zri/zri_control.h"
#include "common/zri/zritem.h"

namespace ZRILibrary {

namespace {

// In the coordinates of the window, which are those of its client area too. A hidden bar is empty.
struct BarRects {
    RECT vertical;
    RECT horizontal;

    explicit BarRects(const ZriControlBase& control)
        : vertical(item_rect_if_state(control.get_scrollbar_layer(), L"vert_scrollbar", ZRItemState::visible))
        , horizontal(item_rect_if_state(control.get_scrollbar_layer(), L"horz_scrollbar", ZRItemState::visible))
    {
    }

    // Empty unless both bars are shown.
    RECT corner() const { return {vertical.left, horizontal.top, vertical.right, horizontal.bottom}; }
};

// Turns the proposed window rectangle into the client rectangle.
void calc_client_area(ZriControlBase& control, RECT& rect)
{
    if (!rect_width(rect) && !rect_height(rect))
        return;
    control.set_rect(rect_at({}, rect_size(rect)), false);
    control.fit_scroll_view(false);
    const BarRects bars(control);
    rect.right -= rect_width(bars.vertical);
    rect.bottom -= rect_height(bars.horizontal);
    rect = normalize_layout_rect(rect);
}

bool is_on_bar(const ZriControlBase& control, HWND window, POINT point)
{
    ScreenToClient(window, &point);
    const BarRects bars(control);
    return PtInRect(&bars.vertical, point) || PtInRect(&bars.horizontal, point);
}

template <typename Paint>
void paint_buffered(HDC target, const RECT& area, const Paint& paint)
{
    if (IsRectEmpty(&area))
        return;
    const BP_PAINTPARAMS parameters{.cbSize = sizeof(BP_PAINTPARAMS), .dwFlags = 0};
    HDC context = nullptr;
    const HPAINTBUFFER buffer = BeginBufferedPaint(target, &area, BPBF_COMPATIBLEBITMAP, &parameters, &context);
    if (!buffer)
        return;
    const auto show = [](HPAINTBUFFER painted) { EndBufferedPaint(painted, TRUE); };
    const std::unique_ptr<PaintBuffer, decltype(show)> shown(buffer, show);
    paint(context);
}

LRESULT paint_bars(ZriControlBase& control, HWND window)
{
    if (!control.get_scrollbar_layer())
        return 0;
    const auto release = [window](HDC context) { ReleaseDC(window, context); };
    const std::unique_ptr<DeviceContext, decltype(release)> target(GetWindowDC(window), release);
    const BarRects bars(control);
    for (const RECT& bar : {bars.vertical, bars.horizontal})
        paint_buffered(target.get(), bar, [&](HDC context) {
            control.visit_scrollbar_layer(*create_paint_context(PaintKind::Gdi, context));
        });
    const RECT corner = bars.corner();
    paint_buffered(target.get(), corner, [&](HDC context) { FillRect(context, &corner, GetStockObject(WHITE_BRUSH)); });
    zri::animation::update();
    return 1;
}

WPARAM button_of(UINT message)
{
    if (message >= WM_XBUTTONDOWN)
        return MK_XBUTTON1;
    if (message == WM_MOUSEMOVE || message == WM_MOUSEWHEEL)
        return 0;
    if (message >= WM_MBUTTONDOWN)
        return MK_MBUTTON;
    return message >= WM_RBUTTONDOWN ? MK_RBUTTON : MK_LBUTTON;
}

// The bars are ordinary controls, so they get the client message of the same meaning.
void route_nc_mouse(ZriControlBase& control, UINT ncMessage, POINT point)
{
    const UINT message = client_message(ncMessage);
    ScreenToClient(control.get_hwnd(), &point);
    LRESULT ignored = 0;
    route_to_scrollbar_layer(control, message, button_of(message), lparam_from_point(point), ignored);
}

// Releases a pressed part of a bar and ends its hover.
void leave_bars(ZriControlBase& control, HWND window)
{
    try {
        const POINT cursor = get_cursor_pos(nullptr);
        RECT whole{};
        GetWindowRect(window, &whole);
        if (!PtInRect(&whole, cursor))
            route_nc_mouse(control, WM_NCLBUTTONUP, {whole.right - 1, cursor.y});
        route_nc_mouse(control, WM_NCMOUSEMOVE, cursor);
        control.refresh_nc_scrollbars(false);
    } catch (const HRX& error) {
        LOG(ERR, FormatErrorText(error));
    }
}

} // namespace

bool process_nc_scrollbar_message(ZriControlBase& control, HWND window, UINT message, WPARAM wParam, LPARAM lParam,
                                  LRESULT& result)
{
    const auto byDefault = [&] { return DefWindowProcW(window, message, wParam, lParam); };
    MessageMap handlers(control, message, result);
    handlers.On(WM_NCCALCSIZE, [&] { calc_client_area(control, *reinterpret_cast<RECT*>(lParam)); });
    handlers.On(WM_NCHITTEST,
                [&] { return is_on_bar(control, window, point_from_lparam(lParam)) ? HTBORDER : byDefault(); });
    handlers.On(WM_NCPAINT, [&] { return paint_bars(control, window); });
    handlers.On(WM_NCMOUSELEAVE, [&] {
        leave_bars(control, window);
        return byDefault();
    });
    handlers.On(WM_NCMOUSEMOVE, WM_NCXBUTTONDBLCLK, [&] {
        route_nc_mouse(control, message, point_from_lparam(lParam));
        control.SetMsgHandled(FALSE);
    });
    return handlers.Handled();
}

void update_nc_scrollbars(ZriControlBase& control)
{
    control.set_rect(rect_at({}, rect_size(control.get_window_rect())), false);
    control.update_scroll_view(false);
}

} // namespace ZRILibrary
