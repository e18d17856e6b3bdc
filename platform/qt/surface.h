#pragma once
// The seam between windows and drawing, inside this folder.
//
// Every window that can be seen has pixels of its own, as large as the window with its bars; children are not cut out
// of their parents. When the screen asks, the surfaces of a top-level window are laid over each other in z-order. So a
// device context has only two limits: the surface, and (between BeginPaint and EndPaint) what was invalid.
//
// All of it belongs to the thread that runs Qt.

#include "platform/windowtypes.h"

#include <QImage>
#include <QPainter>
#include <QRegion>

#include <memory>

namespace QtLayer {

// That of the finest screen: what is drawn with it is sharp on all.
double ScreenScale();

// Pixels that device contexts draw into: a window's, or a bitmap's. Qt allows one painter for an image, so the surface
// owns it and lends it to the context that draws; a context that is not the holder sets the painter up anew.
//
// Sizes and places count in the pixels that callers know. On a fine screen the image has `scale` times as many each
// way.
struct Surface {
    Surface(QSize size, QImage::Format format, double scale = ScreenScale());
    explicit Surface(QImage pixels) : image(std::move(pixels)) {}

    double Scale() const { return image.devicePixelRatio(); }
    QRect Area() const;

    // Makes the painter when there is none.
    QPainter& Painter();
    // Before the pixels are read, copied or replaced.
    void EndPainting();
    // Keeps what is there, at the top left; contexts that draw on the surface go on.
    void Resize(QSize size);

    QImage image; // never null: at least 1 x 1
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

// Makes the QApplication when there is none yet, which fonts and bitmaps need too. Without a display it runs off the
// screen: drawing works, windows cannot be created.
void EnsureQtApplication();

// --- What drawing asks of windows

struct WindowSurface {
    std::shared_ptr<Surface> surface; // stays valid when the window goes
    QRect client;                     // the client area on the surface
};
// Without a surface: no such window, or one that only receives messages.
WindowSurface FindWindowSurface(HWND window);

// What BeginPaint starts with: the frame is painted (WM_NCPAINT), the window counts as valid from here on. The region
// is in client coordinates; empty when there was nothing to paint.
struct WindowUpdate {
    QRegion region;
    bool erase = false; // WM_ERASEBKGND is to be sent, with a context clipped to the region
};
WindowUpdate TakeWindowUpdate(HWND window);

// Pixels of the window have changed (surface coordinates): the screen follows soon. Call it at EndPaint, ReleaseDC and
// whenever else a context lets go of a window.
void ShowWindowPixels(HWND window, const QRegion& changed);

} // namespace QtLayer
