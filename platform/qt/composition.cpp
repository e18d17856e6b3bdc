#include "platform/qt/composition.h"

#include "platform/qt/bitmaps.h"
#include "platform/qt/pixelgrid.h"
#include "platform/user/windowtable.h"

#include <ranges>

namespace QtLayer {

namespace {

void DrawWindow(QPainter& painter, const User::Window& window, QPoint corner, QRegion region)
{
    region &= QRect(corner, QSize(window.Size().cx, window.Size().cy));
    region &= ToQRect(window.visiblePart).translated(corner);
    if (region.isEmpty())
        return;
    if (const auto surface = std::static_pointer_cast<Surface>(window.pixels)) {
        ClipExactly(painter, region);
        DrawSurface(painter, surface->Area().translated(corner), *surface, surface->Area());
    }
    const QRegion client = region & ToQRect(window.client).translated(corner);
    const QPoint origin = corner + QPoint(window.client.left, window.client.top);
    const std::vector<User::WindowPtr> children = User::ChildrenOf(window);
    for (const User::WindowPtr& child : children | std::views::reverse)
        if (child->IsShown())
            DrawWindow(painter, *child, origin + QPoint(child->rect.left, child->rect.top), client);
}

} // namespace

void DrawWindowTree(QPainter& painter, HWND handle, const QRegion& region)
{
    const User::WindowPtr window = User::FindWindowObject(handle);
    if (!window)
        return;
    ClipExactly(painter, region);
    painter.fillRect(region.boundingRect(), Qt::white); // until the window has painted itself
    DrawWindow(painter, *window, QPoint(), region);
}

} // namespace QtLayer
