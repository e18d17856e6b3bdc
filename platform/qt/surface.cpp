#include "platform/qt/surface.h"

#include "platform/qt/metafile.h"
#include "platform/qt/pixelgrid.h"
#include "platform/user/geometry.h"
#include "platform/user/painting.h"
#include "platform/user/windowtable.h"

#include <QGuiApplication>

#include <atomic>
#include <cstdlib>
#include <cstring>
#include <utility>

namespace QtLayer {

namespace {

QSize AtLeastOnePixel(QSize size)
{
    return size.expandedTo({1, 1});
}

// The system supplies large zeroed blocks page by page, so pixels that are never painted cost neither time nor memory.
// Returns a null image when there is not enough memory.
QImage EmptyImage(QSize size, QImage::Format format, double scale)
{
    const QSize pixels = AtLeastOnePixel(size) * scale;
    auto* const bits = static_cast<uchar*>(std::calloc(size_t(pixels.width()) * size_t(pixels.height()), sizeof(QRgb)));
    QImage image(bits, pixels.width(), pixels.height(), format, std::free, bits);
    if (image.isNull()) {
        std::free(bits);
        return image;
    }
    image.setDevicePixelRatio(scale);
    if (!image.hasAlphaChannel())
        image.fill(Qt::black); // such a format needs the alpha bits set
    return image;
}

// Each child window has pixels of its own, so a thousand large ones would take all memory. A child window that would
// pass this sum keeps the pixels that it has, and what it draws beyond them is not shown.
constexpr double WindowBytesLimit = 512.0 * 1024 * 1024;
std::atomic<int64_t> WindowBytes; // of the surfaces of all windows

std::shared_ptr<Surface> MakeWindowSurface()
{
    const auto release = [](const Surface* surface) {
        WindowBytes -= surface->image.sizeInBytes();
        delete surface;
    };
    std::shared_ptr<Surface> surface(new Surface({}, QImage::Format_ARGB32_Premultiplied), release);
    WindowBytes += surface->image.sizeInBytes();
    return surface;
}

void FitSurface(Surface& surface, const User::Window& window)
{
    const QSize size(window.Size().cx, window.Size().cy);
    const int64_t bytes = surface.image.sizeInBytes();
    const double growth =
        surface.Scale() * surface.Scale() * size.width() * size.height() * sizeof(QRgb) - double(bytes);
    if (!window.native && growth > 0 && double(WindowBytes) + growth > WindowBytesLimit)
        return;
    const QRect shown = window.parent ? ToQRect(User::ExposedArea(*window.parent)) : ToQRect(window.rect);
    surface.Resize(size, shown.translated(-window.rect.left, -window.rect.top));
    WindowBytes += surface.image.sizeInBytes() - bytes;
}

} // namespace

double ScreenScale()
{
    EnsureQtApplication();
    return qApp->devicePixelRatio();
}

Surface::Surface(QSize size, QImage::Format format, double scale) : image(EmptyImage(size, format, scale))
{
}

Surface::Surface(std::shared_ptr<const Metafile> picture) : Surface(picture->size, QImage::Format_ARGB32_Premultiplied)
{
    drawing = std::move(picture);
}

QRect Surface::Area() const
{
    return {QPoint(), image.deviceIndependentSize().toSize()};
}

QPainter& Surface::Painter()
{
    if (!painter)
        painter = std::make_unique<QPainter>(&image);
    return *painter;
}

void Surface::EndPainting()
{
    if (const auto picture = std::exchange(drawing, nullptr))
        picture->Draw(Painter(), Area());
    painter.reset();
    holder = nullptr;
}

void Surface::Resize(QSize size, const QRect& kept)
{
    if (Area().size() == AtLeastOnePixel(size))
        return;
    EndPainting();
    Surface former(std::exchange(image, EmptyImage(size, image.format(), Scale())));
    CopyFrom(former, kept);
}

void Surface::CopyFrom(Surface& source, const QRegion& area)
{
    EndPainting();
    source.EndPainting();
    for (const QRect& rect : ToPixels(area, Scale()) & (image.rect() & source.image.rect())) {
        const size_t left = size_t(rect.x()) * sizeof(QRgb);
        for (int y = rect.top(); y <= rect.bottom(); ++y)
            std::memcpy(image.scanLine(y) + left, source.image.constScanLine(y) + left,
                        size_t(rect.width()) * sizeof(QRgb));
    }
}

bool Surface::Move(const QRect& target, QPoint distance)
{
    const QPointF exact = QPointF(distance) * Scale();
    const QRect to = ToPixels(target, Scale());
    const QRect from = to.translated(-exact.toPoint());
    if (exact != QPointF(exact.toPoint()) || !image.rect().contains(to | from))
        return false;
    EndPainting();
    const auto pixelAt = [this](int x, int y) { return reinterpret_cast<QRgb*>(image.scanLine(y)) + x; };
    for (int step = 0; step < to.height(); ++step) {
        const int line = distance.y() > 0 ? to.height() - 1 - step : step; // a line is read before it is overwritten
        std::memmove(pixelAt(to.x(), to.y() + line), pixelAt(from.x(), from.y() + line),
                     size_t(to.width()) * sizeof(QRgb));
    }
    return true;
}

WindowSurface FindWindowSurface(HWND handle)
{
    const User::WindowPtr window = User::FindOwnWindow(handle);
    if (!window || window->messageOnly)
        return {};
    if (!window->pixels)
        window->pixels = MakeWindowSurface();
    const auto surface = std::static_pointer_cast<Surface>(window->pixels);
    // A hidden window needs no pixels: it is repainted when it is shown, often at another size.
    if (IsWindowVisible(handle))
        FitSurface(*surface, *window);
    return {surface, ToQRect(window->client)};
}

WindowUpdate TakeWindowUpdate(HWND handle)
{
    WindowUpdate update;
    const User::WindowPtr window = User::FindOwnWindow(handle);
    if (!window)
        return update;
    const User::WindowUpdate taken = User::TakeUpdate(window);
    for (const RECT& rect : taken.region.Rects())
        update.region += ToQRect(rect);
    update.erase = taken.erase;
    return update;
}

void ShowWindowPixels(HWND handle, const QRegion& changed)
{
    if (const User::WindowPtr window = User::FindWindowObject(handle))
        User::ShowAgain(*window, FromQRect(changed.boundingRect()));
}

} // namespace QtLayer
