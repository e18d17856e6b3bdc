#include "platform/qt/gdiobjects.h"

#include "platform/neverdestroyed.h"
#include "platform/qt/fonts.h"
#include "platform/qt/handletable.h"

#include <array>
#include <cmath>

using namespace QtLayer;

namespace {

// Small numbers stand for system colours.
constexpr uint32_t FirstHandle = 0x100;

HandleTable<DrawingObject, HGDIOBJ>& Objects()
{
    static NeverDestroyed<HandleTable<DrawingObject, HGDIOBJ>> table(FirstHandle);
    return *table;
}

struct StockObjects {
    std::array<HGDIOBJ, 18> handles{};

    StockObjects()
    {
        handles[WHITE_BRUSH] = AddObject(std::make_shared<BrushObject>(QColor(Qt::white)));
        handles[BLACK_BRUSH] = AddObject(std::make_shared<BrushObject>(QColor(Qt::black)));
        handles[NULL_BRUSH] = AddObject(std::make_shared<BrushObject>(std::nullopt));
        handles[BLACK_PEN] = AddObject(std::make_shared<PenObject>(1, QColor(Qt::black)));
        handles[NULL_PEN] = AddObject(std::make_shared<PenObject>(1, std::nullopt));
        handles[StockBitmap] = AddBitmap(Surface(QImage(1, 1, QImage::Format_RGB32)));
        handles[DEFAULT_GUI_FONT] = AddObject(std::make_shared<FontObject>(MessageFont()));
    }
};

const StockObjects& Stock()
{
    static const StockObjects objects;
    return objects;
}

QRect Normalized(int left, int top, int right, int bottom)
{
    return {QPoint(std::min(left, right), std::min(top, bottom)),
            QSize(std::abs(right - left), std::abs(bottom - top))};
}

template <typename Description>
int Describe(const Description& description, int size, void* target)
{
    if (!target || size < int(sizeof(Description)))
        return FailWith(ERROR_INVALID_PARAMETER);
    std::memcpy(target, &description, sizeof(Description));
    return int(sizeof(Description));
}

} // namespace

HGDIOBJ QtLayer::AddObject(std::shared_ptr<DrawingObject> object)
{
    return Objects().Add(std::move(object));
}

std::shared_ptr<DrawingObject> QtLayer::FindObject(HGDIOBJ handle)
{
    const auto number = reinterpret_cast<uintptr_t>(handle);
    if (number == 0)
        return nullptr;
    if (number < FirstHandle)
        return std::make_shared<BrushObject>(ToQColor(GetSysColor(int(number) - 1)));
    return Objects().Find(handle);
}

HBITMAP QtLayer::AddBitmap(Surface pixels)
{
    return AddObject(std::make_shared<BitmapObject>(std::make_shared<Surface>(std::move(pixels))));
}

HGDIOBJ GetStockObject(int index)
{
    return index >= 0 && size_t(index) < Stock().handles.size() ? Stock().handles[size_t(index)] : nullptr;
}

BOOL DeleteObject(HGDIOBJ object)
{
    const auto number = reinterpret_cast<uintptr_t>(object);
    if (number > 0 && number < FirstHandle)
        return TRUE;
    for (const HGDIOBJ stock : Stock().handles) {
        if (stock && stock == object)
            return TRUE;
    }
    return Objects().Remove(object) ? TRUE : FailWith(ERROR_INVALID_HANDLE);
}

HPEN CreatePen(int, int width, COLORREF color)
{
    return AddObject(std::make_shared<PenObject>(std::max(width, 1), ToQColor(color)));
}

HBRUSH CreateSolidBrush(COLORREF color)
{
    return AddObject(std::make_shared<BrushObject>(ToQColor(color)));
}

HFONT CreateFontIndirectW(const LOGFONTW* description)
{
    if (!description) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return nullptr;
    }
    return AddObject(std::make_shared<FontObject>(*description));
}

HRGN CreateRectRgn(int left, int top, int right, int bottom)
{
    return AddObject(std::make_shared<RegionObject>(QRegion(Normalized(left, top, right, bottom))));
}

HRGN CreateEllipticRgn(int left, int top, int right, int bottom)
{
    // Row by row: every pixel whose middle lies inside the ellipse.
    const QRect area = Normalized(left, top, right, bottom);
    const double radiusX = area.width() / 2.0;
    const double radiusY = area.height() / 2.0;
    QRegion region;
    for (int row = 0; row < area.height(); ++row) {
        const double y = (row + 0.5 - radiusY) / radiusY;
        const int margin = int(std::ceil(radiusX - radiusX * std::sqrt(1 - y * y) - 0.5));
        region += QRect(area.x() + margin, area.y() + row, area.width() - 2 * margin, 1);
    }
    return AddObject(std::make_shared<RegionObject>(std::move(region)));
}

int GetObjectW(HGDIOBJ object, int size, void* description)
{
    const auto found = FindObject(object);
    if (const auto* font = dynamic_cast<const FontObject*>(found.get()))
        return Describe(font->Description(), size, description);
    if (const auto* bitmap = dynamic_cast<const BitmapObject*>(found.get())) {
        const QSize pixels = bitmap->surface->Area().size();
        return Describe(BITMAP{pixels.width(), pixels.height(), 32}, size, description);
    }
    return FailWith(ERROR_INVALID_HANDLE);
}
