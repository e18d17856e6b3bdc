#include "platform/image.h"

#include "platform/qt/bitmaps.h"
#include "platform/qt/metafile.h"
#include "platform/qt/picturefile.h"

#include <utility>

using namespace QtLayer;

namespace {

QImage PremultiplyRoundingDown(QImage image)
{
    image.convertTo(QImage::Format_ARGB32);
    const std::span pixels(reinterpret_cast<QRgb*>(image.bits()), size_t(image.sizeInBytes()) / sizeof(QRgb));
    for (QRgb& pixel : pixels) {
        const QRgb alpha = pixel >> 24;
        const QRgb redAndBlue = ((pixel & 0xFF00FF) * alpha >> 8) & 0xFF00FF; // both in one multiplication
        const QRgb green = ((pixel & 0x00FF00) * alpha >> 8) & 0x00FF00;
        pixel = alpha << 24 | redAndBlue | green;
    }
    image.reinterpretAsFormat(QImage::Format_ARGB32_Premultiplied);
    return image;
}

QImage Decode(std::span<const std::byte> file, DWORD flags)
{
    QImage image = DecodePicture(file);
    if (!image.hasAlphaChannel())
        return image.convertToFormat(QImage::Format_RGB32);
    if (flags & CImage::loadRoundingDown)
        return PremultiplyRoundingDown(std::move(image));
    return image.convertToFormat(QImage::Format_ARGB32_Premultiplied);
}

std::shared_ptr<Surface> SurfaceOf(HBITMAP bitmap)
{
    const auto object = FindObjectOf<BitmapObject>(bitmap);
    return object ? object->surface : nullptr;
}

} // namespace

CImage::~CImage()
{
    Destroy();
}

CImage::CImage(CImage&& other) noexcept
    : m_bitmap(std::exchange(other.m_bitmap, nullptr))
    , m_context(std::exchange(other.m_context, nullptr))
    , m_undecoded(std::exchange(other.m_undecoded, std::nullopt))
{
}

CImage& CImage::operator=(CImage&& other) noexcept
{
    std::swap(m_bitmap, other.m_bitmap);
    std::swap(m_context, other.m_context);
    std::swap(m_undecoded, other.m_undecoded);
    return *this;
}

BOOL CImage::Create(int width, int height, DWORD flags)
{
    if (width <= 0 || height <= 0)
        return FailWith(ERROR_INVALID_PARAMETER);
    const bool alpha = flags & createAlphaChannel;
    Surface pixels({width, height}, alpha ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32);
    if (pixels.image.isNull())
        return FailWith(ERROR_NOT_ENOUGH_MEMORY);
    Attach(AddBitmap(std::move(pixels)));
    return TRUE;
}

HRESULT CImage::Load(std::span<const std::byte> file, DWORD flags)
{
    if (auto drawing = ReadMetafile(file)) {
        Surface picture(std::move(drawing));
        if (picture.image.isNull())
            return E_OUTOFMEMORY;
        Attach(AddBitmap(std::move(picture)));
        return S_OK;
    }
    QImage image = Decode(file, flags);
    if (image.isNull())
        return E_FAIL;
    Attach(AddBitmap(Surface(std::move(image))));
    return S_OK;
}

HRESULT CImage::LoadOnDemand(std::span<const std::byte> file, DWORD flags)
{
    const QSize size = MeasurePng(file);
    if (size.isEmpty())
        return Load(file, flags);
    Destroy();
    m_undecoded = {file, flags, {size.width(), size.height()}};
    return S_OK;
}

HBITMAP CImage::GetBitmap() const
{
    if (const std::optional<Undecoded> picture = std::exchange(m_undecoded, std::nullopt)) {
        if (QImage image = Decode(picture->file, picture->flags); !image.isNull())
            m_bitmap = AddBitmap(Surface(std::move(image)));
    }
    return m_bitmap;
}

void CImage::Attach(HBITMAP bitmap)
{
    Destroy();
    m_bitmap = bitmap;
}

HBITMAP CImage::Detach()
{
    ReleaseDC();
    const HBITMAP bitmap = GetBitmap();
    m_bitmap = nullptr;
    return bitmap;
}

void CImage::Destroy()
{
    ReleaseDC();
    m_undecoded.reset();
    if (m_bitmap)
        DeleteObject(std::exchange(m_bitmap, nullptr));
}

int CImage::GetWidth() const
{
    if (m_undecoded)
        return m_undecoded->size.cx;
    const auto surface = SurfaceOf(GetBitmap());
    return surface ? surface->Area().width() : 0;
}

int CImage::GetHeight() const
{
    if (m_undecoded)
        return m_undecoded->size.cy;
    const auto surface = SurfaceOf(GetBitmap());
    return surface ? surface->Area().height() : 0;
}

bool CImage::IsMetafile() const
{
    const auto surface = SurfaceOf(GetBitmap());
    return surface && surface->drawing;
}

COLORREF CImage::GetPixel(int x, int y) const
{
    const auto surface = SurfaceOf(GetBitmap());
    if (!surface || !surface->Area().contains(x, y))
        return CLR_INVALID;
    surface->EndPainting();
    const QPointF middle = QPointF(x + 0.5, y + 0.5) * surface->Scale();
    return FromQColor(surface->image.pixelColor(int(middle.x()), int(middle.y())));
}

HDC CImage::GetDC()
{
    if (!m_context && GetBitmap()) {
        m_context = CreateCompatibleDC(nullptr);
        SelectObject(m_context, m_bitmap);
    }
    return m_context;
}

void CImage::ReleaseDC()
{
    if (m_context)
        DeleteDC(std::exchange(m_context, nullptr));
}

BOOL CImage::Draw(HDC context, const RECT& target, const RECT& source) const
{
    return AlphaBlend(context, target, source, 255);
}

BOOL CImage::AlphaBlend(HDC handle, const RECT& target, const RECT& source, BYTE alpha) const
{
    const DrawingContextPtr context = FindContext(handle);
    const auto surface = SurfaceOf(GetBitmap());
    if (!context || !surface)
        return FailWith(ERROR_INVALID_PARAMETER);
    if (!ToQRect(target).isEmpty() && !ToQRect(source).isEmpty())
        DrawSurface(context->Painter(), ToQRect(target), *surface, ToQRect(source), alpha / 255.0);
    return TRUE;
}
