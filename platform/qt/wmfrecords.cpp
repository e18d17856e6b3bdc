// What the records of a WMF file do on the canvas. Their numbers come in the reverse order of the drawing functions'
// parameters: y before x, the bottom right corner before the top left one.

#include "platform/qt/metafilecanvas.h"

#include <unordered_map>

namespace QtLayer {

namespace {

using Canvas = MetafileCanvas;
using Record = RecordReader;

constexpr uint32_t PlaceableKey = 0x9AC6CDD7;

QPointF ReadPoint(Record& record)
{
    const auto y = record.Read<int16_t>();
    return {qreal(record.Read<int16_t>()), qreal(y)};
}

QSizeF ReadSize(Record& record)
{
    const QPointF size = ReadPoint(record);
    return {size.x(), size.y()};
}

QRectF ReadCorners(Record& record)
{
    const QPointF bottomRight = ReadPoint(record);
    return {ReadPoint(record), bottomRight};
}

// A shape does not reach the pixels of its right and bottom edge.
QRectF ReadBox(Canvas& canvas, Record& record)
{
    const QRectF box = ReadCorners(record).normalized();
    const QSizeF pixel = canvas.PixelSize();
    return box.adjusted(0, 0, -std::min(pixel.width(), box.width()), -std::min(pixel.height(), box.height()));
}

void SetWindowExtent(Canvas& canvas, Record& record)
{
    const QSizeF extent = ReadSize(record);
    canvas.SetExtent(canvas.state.windowExtent, extent);
    if (canvas.picture.area.isEmpty()) { // the file has no header that tells the size
        canvas.SetArea({0, 0, std::abs(extent.width()), std::abs(extent.height())}, {1, 1});
        canvas.SetExtent(canvas.state.viewportExtent, canvas.picture.area.size());
    }
}

void DrawLine(Canvas& canvas, Record& record)
{
    QPainterPath line(canvas.state.position);
    line.lineTo(ReadPoint(record));
    canvas.DrawLinesTo(line);
}

template <bool IsClosed>
void DrawPoints(Canvas& canvas, Record& record)
{
    QPainterPath path;
    path.addPolygon(record.ReadPoints<int16_t>(record.Read<uint16_t>()));
    if (IsClosed) {
        path.closeSubpath();
        canvas.DrawClosed(path);
    } else {
        canvas.DrawOutline(path);
    }
}

void DrawPolygons(Canvas& canvas, Record& record)
{
    const size_t count = record.Read<uint16_t>();
    Record sizes(record.Take(count * sizeof(uint16_t)));
    QPainterPath path;
    for (size_t i = 0; i < count; ++i) {
        path.addPolygon(record.ReadPoints<int16_t>(sizes.Read<uint16_t>()));
        path.closeSubpath();
    }
    canvas.DrawClosed(path);
}

void DrawEllipse(Canvas& canvas, Record& record)
{
    QPainterPath path;
    path.addEllipse(ReadBox(canvas, record));
    canvas.DrawClosed(path);
}

void DrawRectangle(Canvas& canvas, Record& record)
{
    QPainterPath path;
    path.addRect(ReadBox(canvas, record));
    canvas.DrawClosed(path);
}

void DrawRoundRectangle(Canvas& canvas, Record& record)
{
    const QSizeF corner = ReadSize(record) / 2;
    QPainterPath path;
    path.addRoundedRect(ReadBox(canvas, record), std::abs(corner.width()), std::abs(corner.height()));
    canvas.DrawClosed(path);
}

template <Canvas::ArcKind Kind>
void DrawArc(Canvas& canvas, Record& record)
{
    const QPointF end = ReadPoint(record);
    const QPointF start = ReadPoint(record);
    canvas.DrawArc(ReadBox(canvas, record), start, end, Kind);
}

void DrawPixel(Canvas& canvas, Record& record)
{
    const QColor color = ToQColor(record.Read<uint32_t>());
    canvas.FillRectangle({ReadPoint(record), canvas.PixelSize()}, color);
}

void CreatePen(Canvas& canvas, Record& record)
{
    const auto style = record.Read<uint16_t>();
    const QPointF width = record.ReadPoint<int16_t>();
    canvas.AddObject(MakePen(style, width.x(), record.Read<uint32_t>()));
}

void CreateBrush(Canvas& canvas, Record& record)
{
    const auto style = record.Read<uint16_t>();
    const auto color = record.Read<uint32_t>();
    canvas.AddObject(MakeBrush(style, color, record.Read<uint16_t>()));
}

void CreatePatternBrush(Canvas& canvas, Record& record)
{
    record.Take(2 * sizeof(uint16_t)); // the kind of the brush, and the use of its colours
    canvas.AddObject(QBrush(canvas.DecodeBitmap(record.Rest())));
}

void CreateFont(Canvas& canvas, Record& record)
{
    LOGFONTW font = ReadFontNumbers<int16_t>(record);
    for (size_t i = 0; i + 1 < LF_FACESIZE && !record.Rest().empty(); ++i)
        font.lfFaceName[i] = record.Read<uint8_t>();
    canvas.AddObject(font);
}

std::span<const std::byte> ReadCharacters(Record& record, size_t count)
{
    return record.Take(count + count % 2).first(count);
}

void DrawText(Canvas& canvas, Record& record)
{
    const size_t count = record.Read<uint16_t>();
    const QString characters = canvas.Decode(ReadCharacters(record, count));
    canvas.DrawText({.place = ReadPoint(record), .characters = characters});
}

void DrawSpacedText(Canvas& canvas, Record& record)
{
    constexpr unsigned hasRectangle = 6;
    Canvas::Text text{.place = ReadPoint(record)};
    const size_t count = record.Read<uint16_t>();
    text.options = record.Read<uint16_t>();
    if (text.options & hasRectangle)
        text.rectangle = record.ReadCorners<int16_t>();
    text.characters = canvas.Decode(ReadCharacters(record, count));
    if (record.Rest().size() >= count * sizeof(int16_t))
        for (size_t i = 0; i < count; ++i)
            text.width += record.Read<int16_t>();
    canvas.DrawText(text);
}

// Only stretched bitmaps may tell the use of their colours. Where the operation needs no bitmap there is none, and a
// reserved number stands before the target's size.
template <bool IsStretched, bool HasColorUse>
void CopyBitmap(Canvas& canvas, Record& record)
{
    constexpr size_t sizeWithoutBitmap = 10;
    Canvas::BitmapCopy copy{.operation = record.Read<uint32_t>()};
    if (HasColorUse)
        record.Take(sizeof(uint16_t));
    if (IsStretched)
        copy.part.setSize(ReadSize(record));
    copy.part.moveTo(ReadPoint(record));
    const bool hasBitmap = record.Rest().size() > sizeWithoutBitmap;
    if (!hasBitmap)
        record.Take(sizeof(uint16_t));
    copy.target.setSize(ReadSize(record));
    copy.target.moveTo(ReadPoint(record));
    if (hasBitmap)
        copy.image = canvas.DecodeBitmap(record.Rest());
    if (!IsStretched)
        copy.part.setSize(copy.target.size());
    if (HasColorUse) // such a record counts from below
        copy.part.moveTop(copy.image.height() - copy.part.bottom());
    canvas.DrawBitmap(copy);
}

void FillWithPattern(Canvas& canvas, Record& record)
{
    Canvas::BitmapCopy copy{.operation = record.Read<uint32_t>()};
    copy.target.setSize(ReadSize(record));
    copy.target.moveTo(ReadPoint(record));
    canvas.DrawBitmap(copy);
}

// Every object takes a number, also one that the canvas cannot use.
void CreateOther(Canvas& canvas, Record&)
{
    canvas.AddObject({});
}

using Action = void (*)(Canvas& canvas, Record& record); // the keys are the types of the records
const std::unordered_map<uint16_t, Action>& Actions()
{
    static const std::unordered_map<uint16_t, Action> actions{
        {0x001E, [](Canvas& canvas, Record&) { canvas.Save(); }},
        {0x00F7, CreateOther}, // a palette
        {0x0102, [](Canvas& canvas, Record& record) { canvas.state.isOpaque = record.Read<uint16_t>() == OPAQUE; }},
        {0x0104, [](Canvas& canvas, Record& record) { canvas.SetDrawingMode(record.Read<uint16_t>()); }},
        {0x0106, [](Canvas& canvas, Record& record) { canvas.SetFillRule(record.Read<uint16_t>()); }},
        {0x0127, [](Canvas& canvas, Record& record) { canvas.Restore(record.Read<int16_t>()); }},
        {0x012C, [](Canvas& canvas, Record&) { canvas.RemoveClip(); }}, // also for a region, which is not read
        {0x012D, [](Canvas& canvas, Record& record) { canvas.SelectObject(record.Read<uint16_t>()); }},
        {0x012E, [](Canvas& canvas, Record& record) { canvas.state.textAlign = record.Read<uint16_t>(); }},
        {0x0142, CreatePatternBrush},
        {0x01F0, [](Canvas& canvas, Record& record) { canvas.DeleteObject(record.Read<uint16_t>()); }},
        {0x01F9, CreateOther}, // a brush with a pattern for one kind of device
        {0x0201, [](Canvas& canvas, Record& record) { canvas.state.background = ToQColor(record.Read<uint32_t>()); }},
        {0x0209, [](Canvas& canvas, Record& record) { canvas.state.textColor = ToQColor(record.Read<uint32_t>()); }},
        {0x020B, [](Canvas& canvas, Record& record) { canvas.state.windowOrigin = ReadPoint(record); }},
        {0x020C, SetWindowExtent},
        {0x020F, [](Canvas& canvas, Record& record) { canvas.state.windowOrigin += ReadPoint(record); }},
        {0x0213, DrawLine},
        {0x0214, [](Canvas& canvas, Record& record) { canvas.state.position = ReadPoint(record); }},
        {0x02FA, CreatePen},
        {0x02FB, CreateFont},
        {0x02FC, CreateBrush},
        {0x0324, DrawPoints<true>},
        {0x0325, DrawPoints<false>},
        {0x0415, [](Canvas& canvas, Record& record) { canvas.Clip(ReadCorners(record), RGN_DIFF); }},
        {0x0416, [](Canvas& canvas, Record& record) { canvas.Clip(ReadCorners(record), RGN_AND); }},
        {0x0418, DrawEllipse},
        {0x041B, DrawRectangle},
        {0x041F, DrawPixel},
        {0x0521, DrawText},
        {0x0538, DrawPolygons},
        {0x061C, DrawRoundRectangle},
        {0x061D, FillWithPattern},
        {0x06FF, CreateOther}, // a region
        {0x0817, DrawArc<Canvas::ArcKind::Open>},
        {0x081A, DrawArc<Canvas::ArcKind::Pie>},
        {0x0830, DrawArc<Canvas::ArcKind::Chord>},
        {0x0940, CopyBitmap<false, false>},
        {0x0A32, DrawSpacedText},
        {0x0B41, CopyBitmap<true, false>},
        {0x0F43, CopyBitmap<true, true>},
    };
    return actions;
}

// Tells the picture's place in logical units, and how many of them make an inch.
void ReadPlaceableHeader(Canvas& canvas, Record& file)
{
    constexpr double pixelsInInch = 96;
    file.Take(sizeof PlaceableKey + sizeof(uint16_t));
    const QRectF place = file.ReadCorners<int16_t>();
    const auto unitsInInch = file.Read<uint16_t>();
    file.Take(sizeof(uint32_t) + sizeof(uint16_t)); // reserved, and the checksum
    if (unitsInInch == 0 || place.width() == 0 || place.height() == 0)
        throw DamagedMetafile();
    const QSizeF size = QSizeF(std::abs(place.width()), std::abs(place.height())) * pixelsInInch / unitsInInch;
    canvas.SetArea({QPointF(), size}, {1, 1});
    canvas.state.windowOrigin = place.topLeft();
    canvas.state.windowExtent = place.size();
    canvas.state.viewportExtent = size;
}

} // namespace

bool PlayWmfRecords(std::span<const std::byte> bytes, MetafileCanvas& canvas)
{
    constexpr uint32_t headerStart = 0x00090001; // a file in memory or on the disk, whose header has nine words
    constexpr uint32_t headerStartOnDisk = 0x00090002;
    constexpr size_t headerSize = 18;
    constexpr size_t sizeAndType = 6;
    Record file(bytes);
    if (bytes.size() < headerSize)
        return false;
    const auto start = Record(bytes).Read<uint32_t>();
    if (start != PlaceableKey && start != headerStart && start != headerStartOnDisk)
        return false;
    canvas.state.mapping = Canvas::Mapping::Anisotropic;
    if (start == PlaceableKey)
        ReadPlaceableHeader(canvas, file);
    file.Take(headerSize);
    for (uint16_t type = 1; type != 0;) {
        const size_t words = Record(file.Rest()).Read<uint32_t>();
        Record record(file.Take(words * 2));
        type = Record(record.Take(sizeAndType).last(sizeof type)).Read<uint16_t>();
        if (const auto action = Actions().find(type); action != Actions().end())
            action->second(canvas, record);
    }
    return true;
}

} // namespace QtLayer
