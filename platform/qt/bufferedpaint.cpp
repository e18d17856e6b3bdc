// Painting through a buffer, so that a window never shows a half-painted state.

#include "platform/qt/drawingcontext.h"

#include <utility>

using namespace QtLayer;

struct PaintBuffer {
    HDC target;
    HDC context;
    std::shared_ptr<Surface> surface; // the size of the target's surface, so that both use the same coordinates
    QRegion area;
};

namespace {

// One surface is cached for each thread; a second buffer that is open at the same time allocates its own.
struct BufferCache {
    int users = 0;
    std::shared_ptr<Surface> surface;

    std::shared_ptr<Surface> TakeLike(const Surface& target)
    {
        std::shared_ptr<Surface> taken = std::exchange(surface, nullptr);
        const bool fits = taken && taken->Scale() == target.Scale() && taken->image.format() == target.image.format() &&
                          taken->image.rect().contains(target.image.rect());
        if (fits)
            return taken;
        QImage pixels(target.image.size(), target.image.format()); // not filled: most of it is never touched
        pixels.setDevicePixelRatio(target.Scale());
        return std::make_shared<Surface>(std::move(pixels));
    }

    void GiveBack(std::shared_ptr<Surface> returned)
    {
        if (users > 0)
            surface = std::move(returned);
    }
};

thread_local BufferCache Cache;

} // namespace

HRESULT BufferedPaintInit()
{
    ++Cache.users;
    return S_OK;
}

HRESULT BufferedPaintUnInit()
{
    if (Cache.users == 0)
        return E_FAIL;
    if (--Cache.users == 0)
        Cache.surface.reset();
    return S_OK;
}

HPAINTBUFFER BeginBufferedPaint(HDC target, const RECT* rectangle, BP_BUFFERFORMAT, const BP_PAINTPARAMS*, HDC* buffer)
{
    const DrawingContextPtr context = FindContext(target);
    if (!context || !rectangle || !buffer || ToQRect(*rectangle).isEmpty())
        return nullptr;
    const std::shared_ptr<Surface> shown = context->GetSurface();
    auto paint = std::make_unique<PaintBuffer>();
    paint->target = target;
    paint->surface = Cache.TakeLike(*shown);
    // Clip the buffer to the area that will be copied to the target.
    paint->area = context->DrawnRegion() & ToQRect(*rectangle).translated(context->LogicalOrigin());

    const QPoint viewport = context->GetState().viewportOrigin;
    auto drawing = std::make_shared<DrawingContext>(paint->surface, context->LogicalOrigin() - viewport, paint->area);
    drawing->SetViewportOrigin(viewport);
    drawing->CopyFrom(*shown, paint->area);
    paint->context = AddContext(std::move(drawing));
    *buffer = paint->context;
    return paint.release();
}

HRESULT EndBufferedPaint(HPAINTBUFFER buffer, BOOL update)
{
    const std::unique_ptr<PaintBuffer> paint(buffer);
    if (!paint)
        return E_INVALIDARG;
    RemoveContext(paint->context);
    const DrawingContextPtr target = FindContext(paint->target);
    if (update && target)
        target->CopyFrom(*paint->surface, paint->area);
    Cache.GiveBack(std::move(paint->surface));
    return target ? S_OK : E_INVALIDARG;
}
