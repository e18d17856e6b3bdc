// Device contexts on windows.

#include "platform/messages.h"
#include "platform/qt/drawingcontext.h"

using namespace QtLayer;

namespace {

HDC OpenContext(HWND window, const WindowSurface& target, QPoint origin, const QRegion& visible)
{
    auto context = std::make_shared<DrawingContext>(target.surface, origin, visible);
    context->window = window;
    return AddContext(std::move(context));
}

} // namespace

HDC GetDC(HWND window)
{
    if (!window)
        return CreateCompatibleDC(nullptr);
    const WindowSurface target = FindWindowSurface(window);
    if (!target.surface) {
        SetLastError(ERROR_INVALID_WINDOW_HANDLE);
        return nullptr;
    }
    return OpenContext(window, target, target.client.topLeft(), target.client);
}

HDC GetWindowDC(HWND window)
{
    const WindowSurface target = FindWindowSurface(window);
    if (!target.surface) {
        SetLastError(ERROR_INVALID_WINDOW_HANDLE);
        return nullptr;
    }
    return OpenContext(window, target, QPoint(), target.surface->Area());
}

int ReleaseDC(HWND, HDC handle)
{
    const DrawingContextPtr context = RemoveContext(handle);
    if (!context)
        return FALSE;
    if (context->window && context->HasDrawn())
        ShowWindowPixels(context->window, context->SurfaceRegion());
    return TRUE;
}

HDC BeginPaint(HWND window, PAINTSTRUCT* paint)
{
    if (!paint)
        return nullptr;
    *paint = {};
    const WindowUpdate update = TakeWindowUpdate(window);
    const WindowSurface target = FindWindowSurface(window); // painting the frame may have changed the window
    if (!target.surface) {
        SetLastError(ERROR_INVALID_WINDOW_HANDLE);
        return nullptr;
    }
    const QPoint origin = target.client.topLeft();
    paint->hdc = OpenContext(window, target, origin, update.region.translated(origin) & target.client);
    paint->rcPaint = FromQRect(update.region.boundingRect());
    if (update.erase)
        paint->fErase = SendMessageW(window, WM_ERASEBKGND, reinterpret_cast<WPARAM>(paint->hdc), 0) == 0;
    return paint->hdc;
}

BOOL EndPaint(HWND window, const PAINTSTRUCT* paint)
{
    return paint && ReleaseDC(window, paint->hdc);
}
