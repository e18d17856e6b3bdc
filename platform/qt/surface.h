#pragma once
// The internal interface between windows and drawing.
//
// Every displayable window has its own surface, as large as the window with its bars; children are not clipped out of
// their parents. To update the screen, the surfaces of a top-level window are composited in z-order. So a device
// context is limited only by its surface and, between BeginPaint and EndPaint, by the update region.
//
// Used only on the thread that runs Qt.

#include "platform/windowtypes.h"

#include <QImage>
#include <QPainter>
#include <QRegion>

#include <memory>

namespace QtLayer {

struct Metafile;

// Returns the highest scale factor of all screens, so that drawing is sharp on each.
double ScreenScale();

// The pixels of a window or bitmap, into which device contexts draw. Qt allows only one painter for an image, so the
// surface owns it and lends it to the context that draws. A context that is not the current holder sets it up again.
//
// Sizes and positions are logical pixels. On a high-DPI screen the image is `scale` times as wide and as high.
struct Surface {
    Surface(QSize size, QImage::Format format, double scale = ScreenScale());
    explicit Surface(QImage pixels) : image(std::move(pixels)) {}
    explicit Surface(std::shared_ptr<const Metafile> picture);

    double Scale() const { return image.devicePixelRatio(); }
    QRect Area() const;

    // Creates the painter if there is none.
    QPainter& Painter();
    // Call before the pixels are read, copied or replaced.
    void EndPainting();
    // Keeps the content of `kept`; the rest becomes transparent. Contexts that draw on the surface stay valid.
    void Resize(QSize size, const QRect& kept);
    // Copies pixels unchanged to the same position. Both surfaces must have the same format and scale.
    void CopyFrom(Surface& source, const QRegion& area);
    // Fills `target` with the pixels from `distance` before it. Returns false, and changes nothing, when either place
    // is not on the surface or the distance is no whole number of device pixels.
    bool Move(const QRect& target, QPoint distance);

    QImage image;                            // never null: at least 1 x 1
    std::shared_ptr<const Metafile> drawing; // not null: the pixels are made from it by the first call of EndPainting
    std::unique_ptr<QPainter> painter;
    const void* holder = nullptr; // the device context whose state the painter has
};

inline QRect ToQRect(const RECT& rect)
{
    return QRect(rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top);
}

inline RECT FromQRect(const QRect& rect)
{
    return RECT{rect.x(), rect.y(), rect.x() + rect.width(), rect.y() + rect.height()};
}

// Creates the QApplication if there is none yet; fonts and bitmaps need it too. Without a display it runs offscreen:
// drawing works, but windows cannot be created.
void EnsureQtApplication();

// --- What drawing needs from windows

struct WindowSurface {
    std::shared_ptr<Surface> surface; // stays valid after the window is destroyed
    QRect client;                     // the client area on the surface
};
// The result has no surface for an invalid or message-only window.
WindowSurface FindWindowSurface(HWND window);

// The first step of BeginPaint: paints the frame (WM_NCPAINT) and validates the window. The region is in client
// coordinates, and empty if there was nothing to paint.
struct WindowUpdate {
    QRegion region;
    bool erase = false; // WM_ERASEBKGND is to be sent, with a context clipped to the region
};
WindowUpdate TakeWindowUpdate(HWND window);

// Schedules a screen update for changed pixels (surface coordinates). Call it from EndPaint, ReleaseDC and wherever
// else a window's context is released.
void ShowWindowPixels(HWND window, const QRegion& changed);

} // namespace QtLayer
