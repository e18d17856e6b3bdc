// Painting through a buffer, so that a window never shows a half-painted state.

#include "platform/qt/bitmaps.h"

#include <utility>

struct PaintBuffer {
    HDC target;
    HDC context;
    QRect area; // logical, the same in both
    std::shared_ptr<Surface> surface;
};

namespace {

// One surface is kept for each thread; a second buffer that is open at the same time has its own.
struct BufferCache {
    int users = 0;
    std::shared_ptr<Surface> surface;

    std::shared_ptr<Surface> Take(QSize size, double scale)
    {
        std::shared_ptr<Surface> taken = std::exchange(surface, nullptr);
        if (taken && taken->Scale() == scale && taken->Area().contains(QRect(QPoint(), size)))
            return taken;
        const QSize largest = taken ? size.expandedTo(taken->Area().size()) : size;
        return std::make_shared<Surface>(largest, QImage::Format_RGB32, scale);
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
    auto paint = std::make_unique<PaintBuffer>();
    paint->target = target;
    paint->area = ToQRect(*rectangle);
    paint->surface = Cache.Take(paint->area.size(), context->GetSurface()->Scale());

    // What the target will not take from the buffer need not be drawn into it.
    const QPoint origin = paint->area.topLeft();
    const QRegion visible =
        context->DrawnRegion().translated(-context->LogicalOrigin() - origin) & QRect(QPoint(), paint->area.size());
    const QPoint viewport = context->GetState().viewportOrigin;
    auto drawing = std::make_shared<DrawingContext>(paint->surface, -origin - viewport, visible);
    drawing->SetViewportOrigin(viewport);
    const QRect shown = visible.boundingRect();
    if (!shown.isEmpty())
        DrawSurface(drawing->Painter(), shown.translated(origin), *context->GetSurface(),
                    shown.translated(origin + context->LogicalOrigin()));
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
        DrawSurface(target->Painter(), paint->area, *paint->surface, QRect(QPoint(), paint->area.size()));
    Cache.GiveBack(std::move(paint->surface));
    return target ? S_OK : E_INVALIDARG;
}
