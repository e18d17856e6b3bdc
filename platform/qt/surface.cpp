#include "platform/qt/surface.h"

#include "platform/user/geometry.h"
#include "platform/user/painting.h"
#include "platform/user/windowtable.h"

#include <QGuiApplication>

#include <atomic>

namespace QtLayer {

namespace {

QSize AtLeastOnePixel(QSize size)
{
    return size.expandedTo({1, 1});
}

QImage EmptyImage(QSize size, QImage::Format format, double scale)
{
    QImage image(AtLeastOnePixel(size) * scale, format);
    image.setDevicePixelRatio(scale);
    image.fill(Qt::transparent);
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
    surface.Resize(size);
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
    painter.reset();
    holder = nullptr;
}

void Surface::Resize(QSize size)
{
    if (Area().size() == AtLeastOnePixel(size))
        return;
    EndPainting();
    QImage larger = EmptyImage(size, image.format(), Scale());
    QPainter copier(&larger);
    copier.setCompositionMode(QPainter::CompositionMode_Source);
    copier.drawImage(0, 0, image);
    copier.end();
    image = std::move(larger);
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
