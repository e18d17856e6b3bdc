#include "platform/qt/picturefile.h"

#include <QBuffer>
#include <QImageReader>
#include <QtEndian>

namespace QtLayer {

namespace {

constexpr QByteArrayView PngSignature("\x89PNG\r\n\x1A\n");

// Returns the content of the first chunk of this type; empty when there is none, or the file is no PNG.
QByteArrayView FindPngChunk(QByteArrayView file, QByteArrayView type)
{
    constexpr qsizetype Field = 4; // a chunk is: length, type, content, checksum
    if (!file.startsWith(PngSignature))
        return {};
    for (QByteArrayView rest = file.sliced(PngSignature.size()); rest.size() >= 3 * Field;) {
        const qsizetype length = qFromBigEndian<quint32>(rest.data());
        if (length > rest.size() - 3 * Field)
            break;
        if (rest.sliced(Field, Field) == type)
            return rest.sliced(2 * Field, length);
        rest = rest.sliced(3 * Field + length);
    }
    return {};
}

// The chunks of the size and of the density both begin with a horizontal and a vertical number.
QSizeF ReadPair(QByteArrayView chunk)
{
    if (chunk.size() < 8)
        return {};
    return {double(qFromBigEndian<qint32>(chunk.data())), double(qFromBigEndian<qint32>(chunk.data() + 4))};
}

int ScaleOf(QByteArrayView file)
{
    constexpr double MetersPerInch = 0.0254;
    return (ReadPair(FindPngChunk(file, "pHYs")) * MetersPerInch).toSize() == QSize(192, 192) ? 2 : 1;
}

} // namespace

QImage DecodePicture(std::span<const std::byte> file)
{
    auto bytes = QByteArray::fromRawData(reinterpret_cast<const char*>(file.data()), qsizetype(file.size()));
    QBuffer buffer(&bytes);
    QImageReader reader(&buffer);
    if (bytes.startsWith(PngSignature)) {
        // Otherwise Qt loads all its plug-ins to ask them.
        reader.setFormat("png");
        reader.setAutoDetectImageFormat(false);
    }
    QImage image = reader.read();
    image.setDevicePixelRatio(ScaleOf(bytes));
    return image;
}

QSize MeasurePng(std::span<const std::byte> file)
{
    const QByteArrayView bytes(file.data(), qsizetype(file.size()));
    return (ReadPair(FindPngChunk(bytes, "IHDR")) / ScaleOf(bytes)).toSize();
}

} // namespace QtLayer
