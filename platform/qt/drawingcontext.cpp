#include "platform/qt/drawingcontext.h"

#include "platform/neverdestroyed.h"
#include "platform/qt/handletable.h"
#include "platform/qt/pixelgrid.h"

namespace QtLayer {

namespace {

HandleTable<DrawingContext, HDC>& Contexts()
{
    static NeverDestroyed<HandleTable<DrawingContext, HDC>> table(1);
    return *table;
}

void SelectStockObjects(DrawingContext::State& state)
{
    state.penHandle = GetStockObject(BLACK_PEN);
    state.brushHandle = GetStockObject(WHITE_BRUSH);
    state.fontHandle = GetStockObject(DEFAULT_GUI_FONT);
    state.pen = FindObjectOf<PenObject>(state.penHandle);
    state.brush = FindObjectOf<BrushObject>(state.brushHandle);
    state.font = FindObjectOf<FontObject>(state.fontHandle);
}

} // namespace

DrawingContext::DrawingContext()
{
    SelectStockObjects(m_state);
    SelectBitmap(GetStockObject(StockBitmap), FindObjectOf<BitmapObject>(GetStockObject(StockBitmap)));
}

DrawingContext::DrawingContext(std::shared_ptr<Surface> surface, QPoint origin, QRegion visible)
    : m_surface(std::move(surface))
    , m_origin(origin)
    , m_visible(std::move(visible))
{
    SelectStockObjects(m_state);
}

DrawingContext::~DrawingContext()
{
    Place();
}

QPainter& DrawingContext::Painter()
{
    m_drawn = true;
    QPainter& painter = m_surface->Painter();
    if (m_surface->holder != this) {
        painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform, false);
        ClipExactly(painter, DrawnRegion());
        painter.translate(LogicalOrigin());
        m_surface->holder = this;
    }
    return painter;
}

void DrawingContext::CopyFrom(Surface& source, const QRegion& area)
{
    m_drawn = true;
    m_surface->CopyFrom(source, area);
}

void DrawingContext::SetViewportOrigin(QPoint origin)
{
    m_state.viewportOrigin = origin;
    Place();
}

void DrawingContext::SetClip(std::optional<QRegion> clip)
{
    m_state.clip = std::move(clip);
    Place();
}

void DrawingContext::SelectBitmap(HGDIOBJ handle, std::shared_ptr<BitmapObject> bitmap)
{
    if (m_surface)
        Place();
    m_state.bitmapHandle = handle;
    m_state.bitmap = std::move(bitmap);
    m_surface = m_state.bitmap->surface;
    m_surface->EndPainting(); // a metafile becomes pixels, which can be changed
    m_visible = m_surface->Area();
}

int DrawingContext::Save()
{
    m_saved.push_back(m_state);
    return int(m_saved.size());
}

bool DrawingContext::Restore(int saved)
{
    const int count = int(m_saved.size());
    const int index = saved < 0 ? count + saved : saved - 1;
    if (saved == 0 || index < 0 || index >= count)
        return false;
    State state = std::move(m_saved[size_t(index)]);
    m_saved.resize(size_t(index));
    if (state.bitmap != m_state.bitmap)
        SelectBitmap(state.bitmapHandle, state.bitmap);
    m_state = std::move(state);
    Place();
    return true;
}

QRegion DrawingContext::VisibleRegion() const
{
    return m_visible.translated(-m_origin);
}

QRegion DrawingContext::DrawnRegion() const
{
    return m_state.clip ? m_visible & m_state.clip->translated(m_origin) : m_visible;
}

void DrawingContext::Place()
{
    if (m_surface->holder == this)
        m_surface->holder = nullptr;
}

HDC AddContext(DrawingContextPtr context)
{
    return Contexts().Add(std::move(context));
}

DrawingContextPtr FindContext(HDC handle)
{
    DrawingContextPtr context = Contexts().Find(handle);
    if (!context)
        SetLastError(ERROR_INVALID_HANDLE);
    return context;
}

DrawingContextPtr RemoveContext(HDC handle)
{
    DrawingContextPtr context = Contexts().Remove(handle);
    if (!context)
        SetLastError(ERROR_INVALID_HANDLE);
    return context;
}

} // namespace QtLayer
