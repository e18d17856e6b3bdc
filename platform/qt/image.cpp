#include "platform/image.h"

#include "platform/qt/bitmaps.h"

#include <utility>

using namespace QtLayer;

namespace {

constexpr char PngSignature[] = "\x89PNG";

bool IsDoubleDensityPng(const QByteArray& file, const QImage& image)
{
    constexpr double MetersPerInch = 0.0254;
    constexpr int DoubleDensity = 192;
    // Without the chunk pHYs an image reports the density of the screen, which may be 192 dpi too.
    return file.startsWith(PngSignature) && file.contains("pHYs") &&
           qRound(image.dotsPerMeterX() * MetersPerInch) == DoubleDensity &&
           qRound(image.dotsPerMeterY() * MetersPerInch) == DoubleDensity;
}

QImage PremultiplyRoundingDown(QImage image)
{
    image.convertTo(QImage::Format_ARGB32);
    const std::span pixels(reinterpret_cast<QRgb*>(image.bits()), size_t(image.sizeInBytes()) / sizeof(QRgb));
    for (QRgb& pixel : pixels) {
        const int alpha = qAlpha(pixel);
        pixel = qRgba(qRed(pixel) * alpha >> 8, qGreen(pixel) * alpha >> 8, qBlue(pixel) * alpha >> 8, alpha);
    }
    image.reinterpretAsFormat(QImage::Format_ARGB32_Premultiplied);
    return image;
}

QImage Decode(std::span<const std::byte> file, DWORD flags)
{
    const auto bytes = QByteArray::fromRawData(reinterpret_cast<const char*>(file.data()), qsizetype(file.size()));
    // Without a format, Qt loads all its plug-ins to ask them.
    QImage image = QImage::fromData(bytes, bytes.startsWith(PngSignature) ? "PNG" : nullptr);
    image.setDevicePixelRatio(IsDoubleDensityPng(bytes, image) ? 2 : 1);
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
{
}

CImage& CImage::operator=(CImage&& other) noexcept
{
    std::swap(m_bitmap, other.m_bitmap);
    std::swap(m_context, other.m_context);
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
    QImage image = Decode(file, flags);
    if (image.isNull())
        return E_FAIL;
    Attach(AddBitmap(Surface(std::move(image))));
    return S_OK;
}

void CImage::Attach(HBITMAP bitmap)
{
    Destroy();
    m_bitmap = bitmap;
}

HBITMAP CImage::Detach()
{
    ReleaseDC();
    return std::exchange(m_bitmap, nullptr);
}

void CImage::Destroy()
{
    ReleaseDC();
    if (m_bitmap)
        DeleteObject(std::exchange(m_bitmap, nullptr));
}

int CImage::GetWidth() const
{
    const auto surface = SurfaceOf(m_bitmap);
    return surface ? surface->Area().width() : 0;
}

int CImage::GetHeight() const
{
    const auto surface = SurfaceOf(m_bitmap);
    return surface ? surface->Area().height() : 0;
}

COLORREF CImage::GetPixel(int x, int y) const
{
    const auto surface = SurfaceOf(m_bitmap);
    if (!surface || !surface->Area().contains(x, y))
        return CLR_INVALID;
    const QPointF middle = QPointF(x + 0.5, y + 0.5) * surface->Scale();
    return FromQColor(surface->image.pixelColor(int(middle.x()), int(middle.y())));
}

HDC CImage::GetDC()
{
    if (!m_context && m_bitmap) {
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
    const auto surface = SurfaceOf(m_bitmap);
    if (!context || !surface)
        return FailWith(ERROR_INVALID_PARAMETER);
    if (!ToQRect(target).isEmpty() && !ToQRect(source).isEmpty())
        DrawSurface(context->Painter(), ToQRect(target), *surface, ToQRect(source), alpha / 255.0);
    return TRUE;
}
