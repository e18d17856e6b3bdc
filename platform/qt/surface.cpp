#include "platform/qt/surface.h"

#include "platform/user/geometry.h"
#include "platform/user/painting.h"
#include "platform/user/windowtable.h"

#include <QGuiApplication>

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
    const QSize size(window->Size().cx, window->Size().cy);
    if (!window->pixels)
        window->pixels = std::make_shared<Surface>(size, QImage::Format_ARGB32_Premultiplied);
    const auto surface = std::static_pointer_cast<Surface>(window->pixels);
    surface->Resize(size);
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
