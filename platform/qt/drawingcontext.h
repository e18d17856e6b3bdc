#pragma once
// The implementation of a device context: a position on a surface, a state, and the surface's painter while it draws.
//
// Three coordinate systems: what callers draw in (logical), the same without the viewport origin (device; clip regions
// are kept in it), and the pixels of the surface.

#include "platform/qt/fonts.h"
#include "platform/qt/gdiobjects.h"
#include "platform/qt/surface.h"

#include <optional>
#include <vector>

namespace QtLayer {

class DrawingContext {
public:
    struct State {
        QPoint viewportOrigin;
        std::optional<QRegion> clip;
        std::shared_ptr<const PenObject> pen;
        std::shared_ptr<const BrushObject> brush;
        std::shared_ptr<const FontObject> font;
        std::shared_ptr<BitmapObject> bitmap;
        HGDIOBJ penHandle = nullptr; // returned by the SelectObject call that replaces it
        HGDIOBJ brushHandle = nullptr;
        HGDIOBJ fontHandle = nullptr;
        HGDIOBJ bitmapHandle = nullptr;
        COLORREF textColor = RGB(0, 0, 0);
        COLORREF backgroundColor = RGB(255, 255, 255);
        int backgroundMode = OPAQUE;
    };

    // A memory context. It draws on the selected bitmap, initially a single pixel.
    DrawingContext();
    // On a part of a surface. Device (0, 0) is at `origin`; nothing outside `visible` is ever touched (surface pixels).
    DrawingContext(std::shared_ptr<Surface> surface, QPoint origin, QRegion visible);
    ~DrawingContext();
    DrawingContext(const DrawingContext&) = delete;
    DrawingContext& operator=(const DrawingContext&) = delete;

    // The painter takes logical coordinates and respects the clip region. The caller must restore any state that it
    // changes other than pen, brush and font. Valid until anything else draws on the surface.
    QPainter& Painter();
    void CopyFrom(Surface& source, const QRegion& area); // see Surface::CopyFrom

    const State& GetState() const { return m_state; }
    // For state that needs no painter update: colours, pen, brush and font.
    State& ChangeState() { return m_state; }
    void SetViewportOrigin(QPoint origin);
    void SetClip(std::optional<QRegion> clip);
    bool IsMemory() const { return m_state.bitmap != nullptr; }
    void SelectBitmap(HGDIOBJ handle, std::shared_ptr<BitmapObject> bitmap);

    int Save();
    bool Restore(int saved);

    QRegion VisibleRegion() const; // device coordinates, without the clip region
    QRegion DrawnRegion() const;   // surface pixels that drawing can reach now
    const QRegion& SurfaceRegion() const { return m_visible; }
    bool HasDrawn() const { return m_drawn; }
    const std::shared_ptr<Surface>& GetSurface() const { return m_surface; }
    QPoint LogicalOrigin() const { return m_origin + m_state.viewportOrigin; } // logical (0, 0) on the surface

    HWND window = nullptr; // the window that owns the surface, if any

private:
    void Place(); // marks the painter's setup as out of date

    std::shared_ptr<Surface> m_surface;
    QPoint m_origin;
    QRegion m_visible;
    State m_state;
    std::vector<State> m_saved;
    bool m_drawn = false;
};

using DrawingContextPtr = std::shared_ptr<DrawingContext>;

HDC AddContext(DrawingContextPtr context);
DrawingContextPtr FindContext(HDC handle); // returns null and sets the last error for a stale handle
DrawingContextPtr RemoveContext(HDC handle);

} // namespace QtLayer
