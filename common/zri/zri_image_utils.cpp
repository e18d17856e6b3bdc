#include "common/zri/zri_image_utils.h"

#include "common/errorhandling/log.h"
#include "common/zri/app/window_relations.h"
#include "common/zri/graphics/image_drawing.h"
#include "platform/messages.h"
#include "platform/window.h"

#include <optional>

namespace ZRILibrary {

namespace {

void print_windows(HWND captured, const WindowFilter& filter, HDC dc)
{
    for (const HWND window : find_windows(captured, filter, FindSelf | FindChildren | FindBottomUp)) {
        std::optional<ClipScope> insideParent;
        if (window != captured && GetParent(window) != captured)
            insideParent.emplace(dc, window_rect_in(GetParent(window), captured));
        print_window_into(window, captured, dc, PRF_NONCLIENT | PRF_CLIENT);
    }
}

HBITMAP log_failure(const wchar_t* message, HWND window)
{
    LOG(ERR, message << static_cast<const void*>(window));
    return nullptr;
}

bool is_given(SIZE size)
{
    return size.cx != 0 || size.cy != 0;
}

} // namespace

HBITMAP CaptureWindowToHBITMAP(HWND window, const WindowFilter& filter)
{
    const TraceScope trace(DBG2, L"ZRILibrary::CaptureWindowToHBITMAP");
    if (!IsWindow(window))
        return log_failure(L"HWND is not a window: 0x", window);
    const ClientDc windowDc(window);
    if (!windowDc.get())
        return log_failure(L"GetDC has failed for HWND: 0x", window);
    const MemoryDcPtr dc(CreateCompatibleDC(windowDc.get()));
    if (!dc)
        return log_failure(L"CreateCompatibleDC has failed for HWND: 0x", window);
    RECT client{};
    GetClientRect(window, &client);
    GdiObjectPtr bitmap(CreateCompatibleBitmap(windowDc.get(), client.right, client.bottom));
    if (!bitmap)
        return log_failure(L"CreateCompatibleBitmap Failed for HWND: 0x", window);

    const SelectedObject selected(dc.get(), bitmap.get());
    FillRect(dc.get(), &client, GetStockObject(WHITE_BRUSH));
    print_windows(window, filter, dc.get());
    return bitmap.release();
}

void print_window_into(HWND window, HWND captured, HDC dc, LPARAM printFlags)
{
    const RECT rect = window_rect_in(window, captured);
    if (IsRectEmpty(&rect))
        return;
    const ClipScope clip(dc, rect); // restores the origin too
    OffsetViewportOrgEx(dc, rect.left, rect.top, nullptr);
    SendMessageW(window, WM_PRINT, reinterpret_cast<WPARAM>(dc), printFlags);
}

UI_Utils::GdiplusImage hbitmap_to_gdiplus_image(HBITMAP bitmap)
{
    GdiObjectPtr owned(bitmap);
    BITMAP description{};
    if (!GetObjectW(bitmap, sizeof description, &description)) {
        LOG(ERR, L"GetObject failed for HBITMAP: 0x" << static_cast<const void*>(bitmap));
        return {};
    }
    CImage pixels;
    pixels.Attach(static_cast<HBITMAP>(owned.release()));
    return UI_Utils::GdiplusImage(std::move(pixels));
}

UI_Utils::GdiplusImage capture_window_to_image(HWND window, const WindowFilter& filter)
{
    return hbitmap_to_gdiplus_image(CaptureWindowToHBITMAP(window, filter));
}

CImage capture_window_to_cimage(HWND window, const WindowFilter& filter, SIZE windowSize, SIZE targetSize)
{
    CImage capture;
    capture.Attach(CaptureWindowToHBITMAP(window, filter));
    const bool sameSize = windowSize.cx == targetSize.cx && windowSize.cy == targetSize.cy;
    if (capture.IsNull() || !is_given(windowSize) || !is_given(targetSize) || sameSize)
        return capture;

    CImage stretched;
    if (stretched.Create(targetSize.cx, targetSize.cy, CImage::createAlphaChannel)) {
        draw_cimage(stretched.GetDC(), capture, {.rect = {0, 0, targetSize.cx, targetSize.cy}, .scale = true});
        stretched.ReleaseDC();
    }
    return stretched;
}

} // namespace ZRILibrary
