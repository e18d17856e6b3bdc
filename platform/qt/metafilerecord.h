#pragma once
// Reads the numbers of a metafile's record, which are little-endian. Throws DamagedMetafile where the record ends.

#include <QPolygonF>
#include <QRectF>
#include <QtEndian>

#include <cstddef>
#include <span>

namespace QtLayer {

struct DamagedMetafile {};

class RecordReader {
public:
    explicit RecordReader(std::span<const std::byte> record) : m_record(record) {}

    std::span<const std::byte> Take(size_t size)
    {
        const std::span<const std::byte> taken = Part(m_position, size);
        m_position += size;
        return taken;
    }
    // Counts from the start of the record and does not move the reader.
    std::span<const std::byte> Part(size_t offset, size_t size) const
    {
        if (offset > m_record.size() || size > m_record.size() - offset)
            throw DamagedMetafile();
        return m_record.subspan(offset, size);
    }
    std::span<const std::byte> Rest() const { return m_record.subspan(m_position); }

    template <typename Number>
    Number Read()
    {
        return qFromLittleEndian<Number>(Take(sizeof(Number)).data());
    }
    template <typename Number>
    QPointF ReadPoint()
    {
        const Number x = Read<Number>();
        return {qreal(x), qreal(Read<Number>())};
    }
    template <typename Number>
    QSizeF ReadSize()
    {
        const QPointF size = ReadPoint<Number>();
        return {size.x(), size.y()};
    }
    template <typename Number>
    QRectF ReadCorners() // left, top, right, bottom
    {
        const QPointF topLeft = ReadPoint<Number>();
        return {topLeft, ReadPoint<Number>()};
    }
    template <typename Number>
    QPolygonF ReadPoints(size_t count)
    {
        RecordReader points(Take(count * 2 * sizeof(Number)));
        QPolygonF polygon;
        polygon.reserve(qsizetype(count));
        while (count-- != 0)
            polygon.append(points.ReadPoint<Number>());
        return polygon;
    }

private:
    std::span<const std::byte> m_record;
    size_t m_position = 0;
};

} // namespace QtLayer
