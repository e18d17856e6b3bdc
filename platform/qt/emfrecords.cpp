// What the records of an EMF file do on the canvas.

#include "platform/qt/metafilecanvas.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

namespace QtLayer {

namespace {

using Canvas = MetafileCanvas;
using Record = RecordReader;

constexpr uint32_t HeaderType = 1;
constexpr uint32_t EndType = 14;
constexpr uint32_t Signature = 0x464D4520; // " EMF"
constexpr size_t BoundsSize = 16;          // many records begin with the area that they change

enum class Points { Line, LineTo, Polygon, Curve, CurveTo };

template <typename Number, Points Kind>
void DrawPoints(Canvas& canvas, Record& record)
{
    constexpr bool continues = Kind == Points::LineTo || Kind == Points::CurveTo;
    constexpr bool isCurve = Kind == Points::Curve || Kind == Points::CurveTo;
    record.Take(BoundsSize);
    QPolygonF points = record.ReadPoints<Number>(record.Read<uint32_t>());
    if (continues)
        points.prepend(canvas.state.position);
    if (points.isEmpty())
        return;
    QPainterPath path(points.first());
    for (qsizetype i = 1; i + (isCurve ? 2 : 0) < points.size(); i += isCurve ? 3 : 1) {
        if (isCurve)
            path.cubicTo(points[i], points[i + 1], points[i + 2]);
        else
            path.lineTo(points[i]);
    }
    if (continues) {
        canvas.DrawLinesTo(path);
    } else if (Kind == Points::Polygon) {
        path.closeSubpath();
        canvas.DrawClosed(path);
    } else {
        canvas.DrawOutline(path);
    }
}

template <typename Number, bool IsClosed>
void DrawSeveral(Canvas& canvas, Record& record)
{
    record.Take(BoundsSize);
    const size_t count = record.Read<uint32_t>();
    record.Take(sizeof(uint32_t)); // the number of all points
    Record sizes(record.Take(count * sizeof(uint32_t)));
    QPainterPath path;
    for (size_t i = 0; i < count; ++i) {
        path.addPolygon(record.ReadPoints<Number>(sizes.Read<uint32_t>()));
        if (IsClosed)
            path.closeSubpath();
    }
    if (IsClosed)
        canvas.DrawClosed(path);
    else
        canvas.DrawOutline(path);
}

void DrawLine(Canvas& canvas, Record& record)
{
    QPainterPath line(canvas.state.position);
    line.lineTo(record.ReadPoint<int32_t>());
    canvas.DrawLinesTo(line);
}

void DrawEllipse(Canvas& canvas, Record& record)
{
    QPainterPath path;
    path.addEllipse(record.ReadCorners<int32_t>().normalized());
    canvas.DrawClosed(path);
}

void DrawRectangle(Canvas& canvas, Record& record)
{
    QPainterPath path;
    path.addRect(record.ReadCorners<int32_t>().normalized());
    canvas.DrawClosed(path);
}

void DrawRoundRectangle(Canvas& canvas, Record& record)
{
    const QRectF box = record.ReadCorners<int32_t>().normalized();
    const QSizeF corner = record.ReadSize<int32_t>() / 2;
    QPainterPath path;
    path.addRoundedRect(box, corner.width(), corner.height());
    canvas.DrawClosed(path);
}

template <Canvas::ArcKind Kind>
void DrawArc(Canvas& canvas, Record& record)
{
    const QRectF ellipse = record.ReadCorners<int32_t>().normalized();
    const QPointF start = record.ReadPoint<int32_t>();
    canvas.DrawArc(ellipse, start, record.ReadPoint<int32_t>(), Kind);
}

void DrawAngleArc(Canvas& canvas, Record& record)
{
    const QPointF center = record.ReadPoint<int32_t>();
    const QPointF radius = QPointF(1, 1) * record.Read<uint32_t>();
    const auto start = double(record.Read<float>());
    QPainterPath path(canvas.state.position);
    path.arcTo(QRectF(center - radius, center + radius), start, double(record.Read<float>()));
    canvas.DrawLinesTo(path);
}

void DrawPixel(Canvas& canvas, Record& record)
{
    const QRectF pixel(record.ReadPoint<int32_t>(), canvas.PixelSize());
    canvas.FillRectangle(pixel, ToQColor(record.Read<uint32_t>()));
}

void SetMapMode(Canvas& canvas, Record& record)
{
    constexpr uint32_t text = 1;
    constexpr uint32_t isotropic = 7;
    constexpr double unitsInMillimeter[]{10, 100, 100 / 25.4, 1000 / 25.4, 1440 / 25.4}; // of the modes from 2 on
    const auto mode = record.Read<uint32_t>();
    Canvas::State& state = canvas.state;
    state.mapping = mode < isotropic    ? Canvas::Mapping::Fixed
                    : mode == isotropic ? Canvas::Mapping::Isotropic
                                        : Canvas::Mapping::Anisotropic;
    if (mode == text) {
        state.windowExtent = state.viewportExtent = {1, 1};
    } else if (mode > text && mode < isotropic) {
        const double units = unitsInMillimeter[mode - 2];
        state.windowExtent = {units, -units}; // upwards
        state.viewportExtent = canvas.pixelsInMillimeter;
    }
}

template <QSizeF Canvas::State::*Extent>
void SetExtent(Canvas& canvas, Record& record)
{
    canvas.SetExtent(canvas.state.*Extent, record.ReadSize<int32_t>());
}

template <QSizeF Canvas::State::*Extent>
void ScaleExtent(Canvas& canvas, Record& record)
{
    QSizeF extent = canvas.state.*Extent;
    extent.rwidth() *= record.Read<int32_t>();
    extent.rwidth() /= record.Read<int32_t>();
    extent.rheight() *= record.Read<int32_t>();
    extent.rheight() /= record.Read<int32_t>();
    canvas.SetExtent(canvas.state.*Extent, extent);
}

QTransform ReadTransform(Record& record)
{
    double numbers[6];
    for (double& number : numbers)
        number = double(record.Read<float>());
    return {numbers[0], numbers[1], numbers[2], numbers[3], numbers[4], numbers[5]};
}

void ModifyWorld(Canvas& canvas, Record& record)
{
    enum : uint32_t { Reset = 1, ApplyBefore = 2, ApplyAfter = 3, Replace = 4 };
    const QTransform change = ReadTransform(record);
    QTransform& world = canvas.state.world;
    switch (record.Read<uint32_t>()) {
    case Reset:
        world = {};
        break;
    case ApplyBefore:
        world = change * world;
        break;
    case ApplyAfter:
        world = world * change;
        break;
    case Replace:
        world = change;
        break;
    default:
        break;
    }
}

void ClipToRegion(Canvas& canvas, Record& record)
{
    constexpr size_t boundsSize = 16;
    const auto size = record.Read<uint32_t>();
    const auto mode = record.Read<int32_t>();
    if (size == 0) {
        canvas.RemoveClip();
        return;
    }
    record.Take(2 * sizeof(uint32_t)); // the header's size and the kind of the region
    auto count = record.Read<uint32_t>();
    record.Take(sizeof(uint32_t) + boundsSize);
    QPainterPath region;
    for (; count != 0; --count)
        region.addRect(record.ReadCorners<int32_t>());
    canvas.Clip(region, mode);
}

void SelectObject(Canvas& canvas, Record& record)
{
    constexpr uint32_t stockObject = 0x80000000;
    const auto pen = [](COLORREF color) { return MakePen(PS_SOLID, 0, color); };
    const auto number = record.Read<uint32_t>();
    static const std::unordered_map<uint32_t, Canvas::Object> stock{
        {0, QBrush(Qt::white)},        {1, QBrush(QColor(0xC0C0C0))},
        {2, QBrush(QColor(0x808080))}, {3, QBrush(QColor(0x404040))},
        {4, QBrush(Qt::black)},        {5, QBrush()},
        {6, pen(RGB(255, 255, 255))},  {7, pen(RGB(0, 0, 0))},
        {8, QPen(Qt::NoPen)},          {17, LOGFONTW()},
    };
    if (!(number & stockObject))
        canvas.SelectObject(number);
    else if (const auto object = stock.find(number & ~stockObject); object != stock.end())
        canvas.Select(object->second);
}

void CreatePen(Canvas& canvas, Record& record)
{
    const auto number = record.Read<uint32_t>();
    const auto style = record.Read<uint32_t>();
    const QPointF width = record.ReadPoint<int32_t>();
    canvas.AddObject(number, MakePen(style, width.x(), record.Read<uint32_t>()));
}

void CreateGeometricPen(Canvas& canvas, Record& record)
{
    constexpr uint32_t lineStyles = 0xF;
    constexpr uint32_t ownStyle = 7;
    const auto number = record.Read<uint32_t>();
    record.Take(4 * sizeof(uint32_t)); // the place of a pattern
    const auto style = record.Read<uint32_t>();
    const auto width = record.Read<uint32_t>();
    record.Take(sizeof(uint32_t)); // the kind of the brush: lines are always solid
    QPen pen = MakePen(style, width, record.Read<uint32_t>());
    if ((style & lineStyles) == ownStyle) {
        record.Take(sizeof(uint32_t));
        QList<qreal> lengths(std::min(record.Read<uint32_t>(), 16U));
        for (qreal& length : lengths)
            length = std::max(record.Read<uint32_t>(), 1U) / std::max<qreal>(width, 1);
        pen.setDashPattern(lengths);
    }
    canvas.AddObject(number, pen);
}

void CreateBrush(Canvas& canvas, Record& record)
{
    const auto number = record.Read<uint32_t>();
    const auto style = record.Read<uint32_t>();
    const auto color = record.Read<uint32_t>();
    canvas.AddObject(number, MakeBrush(style, color, record.Read<uint32_t>()));
}

// The record names the places of the header and of the pixels.
QImage ReadBitmap(Canvas& canvas, Record& record, bool hasAlpha = false)
{
    uint32_t places[4];
    for (uint32_t& place : places)
        place = record.Read<uint32_t>();
    if (places[1] == 0)
        return {};
    return canvas.DecodeBitmap(record.Part(places[0], places[1]), record.Part(places[2], places[3]), hasAlpha);
}

void CreatePatternBrush(Canvas& canvas, Record& record)
{
    const auto number = record.Read<uint32_t>();
    record.Take(sizeof(uint32_t));
    canvas.AddObject(number, QBrush(ReadBitmap(canvas, record)));
}

void CreateStencilBrush(Canvas& canvas, Record& record)
{
    const auto number = record.Read<uint32_t>();
    record.Take(sizeof(uint32_t));
    canvas.AddObject(number, QBrush(ReadBitmap(canvas, record).convertToFormat(Canvas::StencilFormat)));
}

void CreateFont(Canvas& canvas, Record& record)
{
    const auto number = record.Read<uint32_t>();
    LOGFONTW font = ReadFontNumbers<int32_t>(record);
    for (wchar_t& character : std::span(font.lfFaceName).first(LF_FACESIZE - 1))
        character = record.Read<char16_t>();
    canvas.AddObject(number, font);
}

QString ReadCharacters(const Canvas& canvas, std::span<const std::byte> bytes, bool isWide)
{
    if (!isWide)
        return canvas.Decode(bytes);
    QString text;
    for (Record characters(bytes); !characters.Rest().empty();)
        text += QChar(characters.Read<char16_t>());
    return text;
}

template <bool IsWide>
void DrawText(Canvas& canvas, Record& record)
{
    constexpr size_t scaleSize = 12; // the graphics mode and two scales, which only old devices need
    constexpr unsigned hasHeights = 0x2000;
    record.Take(BoundsSize + scaleSize);
    Canvas::Text text{.place = record.ReadPoint<int32_t>()};
    const size_t count = record.Read<uint32_t>();
    const auto place = record.Read<uint32_t>();
    text.options = record.Read<uint32_t>();
    text.rectangle = record.ReadCorners<int32_t>();
    text.characters = ReadCharacters(canvas, record.Part(place, count * (IsWide ? sizeof(char16_t) : 1)), IsWide);
    if (const auto widths = record.Read<uint32_t>()) {
        const size_t numbers = text.options & hasHeights ? 2 : 1;
        Record reader(record.Part(widths, count * numbers * sizeof(int32_t)));
        for (size_t i = 0; i < count; ++i) {
            text.width += reader.Read<int32_t>();
            reader.Take((numbers - 1) * sizeof(int32_t));
        }
    }
    canvas.DrawText(text);
}

void DrawSmallText(Canvas& canvas, Record& record)
{
    constexpr unsigned hasNoRectangle = 0x100;
    constexpr unsigned isNarrow = 0x200;
    constexpr size_t scaleSize = 12;
    Canvas::Text text{.place = record.ReadPoint<int32_t>()};
    const size_t count = record.Read<uint32_t>();
    text.options = record.Read<uint32_t>();
    record.Take(scaleSize);
    if (!(text.options & hasNoRectangle))
        text.rectangle = record.ReadCorners<int32_t>();
    const bool isWide = !(text.options & isNarrow);
    text.characters = ReadCharacters(canvas, record.Take(count * (isWide ? sizeof(char16_t) : 1)), isWide);
    canvas.DrawText(text);
}

// BITBLT, STRETCHBLT and ALPHABLEND.
enum class Copy { SameSize, Stretched, Blended };
template <Copy Kind>
void CopyPicture(Canvas& canvas, Record& record)
{
    constexpr size_t transformSize = 24;
    record.Take(BoundsSize);
    const QPointF place = record.ReadPoint<int32_t>();
    Canvas::BitmapCopy copy{.target = {place, record.ReadSize<int32_t>()}};
    bool hasAlpha = false;
    if (Kind == Copy::Blended) {
        record.Take(2);
        copy.opacity = record.Read<uint8_t>() / 255.0;
        hasAlpha = record.Read<uint8_t>() == AC_SRC_ALPHA;
    } else {
        copy.operation = record.Read<uint32_t>();
    }
    copy.part.moveTo(record.ReadPoint<int32_t>());
    record.Take(transformSize + 2 * sizeof(uint32_t)); // the colour behind the source, and the use of its colours
    copy.image = ReadBitmap(canvas, record, hasAlpha);
    copy.part.setSize(Kind == Copy::SameSize ? copy.target.size() : record.ReadSize<int32_t>());
    canvas.DrawBitmap(copy);
}

void StretchBitmap(Canvas& canvas, Record& record)
{
    record.Take(BoundsSize);
    Canvas::BitmapCopy copy{.target = {record.ReadPoint<int32_t>(), QSizeF()}};
    copy.part.moveTo(record.ReadPoint<int32_t>());
    copy.part.setSize(record.ReadSize<int32_t>());
    copy.image = ReadBitmap(canvas, record);
    record.Take(sizeof(uint32_t));
    copy.operation = record.Read<uint32_t>();
    copy.target.setSize(record.ReadSize<int32_t>());
    copy.part.moveTop(copy.image.height() - copy.part.bottom()); // it counts from below
    canvas.DrawBitmap(copy);
}

using Action = void (*)(Canvas& canvas, Record& record); // the keys are the types of the records
const std::unordered_map<uint32_t, Action>& Actions()
{
    static const std::unordered_map<uint32_t, Action> actions{
        {2, DrawPoints<int32_t, Points::Curve>},
        {3, DrawPoints<int32_t, Points::Polygon>},
        {4, DrawPoints<int32_t, Points::Line>},
        {5, DrawPoints<int32_t, Points::CurveTo>},
        {6, DrawPoints<int32_t, Points::LineTo>},
        {7, DrawSeveral<int32_t, false>},
        {8, DrawSeveral<int32_t, true>},
        {9, SetExtent<&Canvas::State::windowExtent>},
        {10, [](Canvas& canvas, Record& record) { canvas.state.windowOrigin = record.ReadPoint<int32_t>(); }},
        {11, SetExtent<&Canvas::State::viewportExtent>},
        {12, [](Canvas& canvas, Record& record) { canvas.state.viewportOrigin = record.ReadPoint<int32_t>(); }},
        {15, DrawPixel},
        {17, SetMapMode},
        {18, [](Canvas& canvas, Record& record) { canvas.state.isOpaque = record.Read<uint32_t>() == OPAQUE; }},
        {19, [](Canvas& canvas, Record& record) { canvas.SetFillRule(record.Read<uint32_t>()); }},
        {20, [](Canvas& canvas, Record& record) { canvas.SetDrawingMode(record.Read<uint32_t>()); }},
        {22, [](Canvas& canvas, Record& record) { canvas.state.textAlign = record.Read<uint32_t>(); }},
        {24, [](Canvas& canvas, Record& record) { canvas.state.textColor = ToQColor(record.Read<uint32_t>()); }},
        {25, [](Canvas& canvas, Record& record) { canvas.state.background = ToQColor(record.Read<uint32_t>()); }},
        {27, [](Canvas& canvas, Record& record) { canvas.state.position = record.ReadPoint<int32_t>(); }},
        {29, [](Canvas& canvas, Record& record) { canvas.Clip(record.ReadCorners<int32_t>(), RGN_DIFF); }},
        {30, [](Canvas& canvas, Record& record) { canvas.Clip(record.ReadCorners<int32_t>(), RGN_AND); }},
        {31, ScaleExtent<&Canvas::State::viewportExtent>},
        {32, ScaleExtent<&Canvas::State::windowExtent>},
        {33, [](Canvas& canvas, Record&) { canvas.Save(); }},
        {34, [](Canvas& canvas, Record& record) { canvas.Restore(record.Read<int32_t>()); }},
        {35, [](Canvas& canvas, Record& record) { canvas.state.world = ReadTransform(record); }},
        {36, ModifyWorld},
        {37, SelectObject},
        {38, CreatePen},
        {39, CreateBrush},
        {40, [](Canvas& canvas, Record& record) { canvas.DeleteObject(record.Read<uint32_t>()); }},
        {41, DrawAngleArc},
        {42, DrawEllipse},
        {43, DrawRectangle},
        {44, DrawRoundRectangle},
        {45, DrawArc<Canvas::ArcKind::Open>},
        {46, DrawArc<Canvas::ArcKind::Chord>},
        {47, DrawArc<Canvas::ArcKind::Pie>},
        {54, DrawLine},
        {55, DrawArc<Canvas::ArcKind::To>},
        {57, [](Canvas& canvas, Record& record) { canvas.state.drawsArcsClockwise = record.Read<uint32_t>() == 2; }},
        {59, [](Canvas& canvas, Record&) { canvas.BeginPath(); }},
        {60, [](Canvas& canvas, Record&) { canvas.EndPath(); }},
        {61, [](Canvas& canvas, Record&) { canvas.CloseFigure(); }},
        {62, [](Canvas& canvas, Record&) { canvas.PaintPath(true, false); }},
        {63, [](Canvas& canvas, Record&) { canvas.PaintPath(true, true); }},
        {64, [](Canvas& canvas, Record&) { canvas.PaintPath(false, true); }},
        {67, [](Canvas& canvas, Record& record) { canvas.ClipToPath(record.Read<int32_t>()); }},
        {75, ClipToRegion},
        {76, CopyPicture<Copy::SameSize>},
        {77, CopyPicture<Copy::Stretched>},
        {81, StretchBitmap},
        {82, CreateFont},
        {83, DrawText<false>},
        {84, DrawText<true>},
        {85, DrawPoints<int16_t, Points::Curve>},
        {86, DrawPoints<int16_t, Points::Polygon>},
        {87, DrawPoints<int16_t, Points::Line>},
        {88, DrawPoints<int16_t, Points::CurveTo>},
        {89, DrawPoints<int16_t, Points::LineTo>},
        {90, DrawSeveral<int16_t, false>},
        {91, DrawSeveral<int16_t, true>},
        {93, CreateStencilBrush},
        {94, CreatePatternBrush},
        {95, CreateGeometricPen},
        {108, DrawSmallText},
        {114, CopyPicture<Copy::Blended>},
    };
    return actions;
}

// The frame is in hundredths of a millimetre, which are less exact than pixels, and some programs leave the last pixel
// out of it.
void ReadHeader(Canvas& canvas, Record& record)
{
    constexpr double pixelsInMillimeterOfScreen = 96 / 25.4;
    const QRectF bounds = record.ReadCorners<int32_t>();
    const QRectF frame = record.ReadCorners<int32_t>();
    record.Take(32); // the signature and the sizes of the file, its table of objects, its description and its palette
    const QSizeF pixels = record.ReadSize<int32_t>();
    const QSizeF millimeters = record.ReadSize<int32_t>();
    if (pixels.isEmpty() || millimeters.isEmpty())
        throw DamagedMetafile();
    const QSizeF scale(pixels.width() / millimeters.width(), pixels.height() / millimeters.height());
    const auto lastEdge = [](double edge, double lastPixel) { return std::clamp(lastPixel + 1, edge, edge + 1); };
    QRectF area(std::round(frame.left() * scale.width() / 100), std::round(frame.top() * scale.height() / 100), 0, 0);
    area.setRight(lastEdge(std::round(frame.right() * scale.width() / 100), bounds.right()));
    area.setBottom(lastEdge(std::round(frame.bottom() * scale.height() / 100), bounds.bottom()));
    canvas.pixelsInMillimeter = scale;
    canvas.SetArea(area, {pixelsInMillimeterOfScreen / scale.width(), pixelsInMillimeterOfScreen / scale.height()});
}

} // namespace

bool PlayEmfRecords(std::span<const std::byte> bytes, MetafileCanvas& canvas)
{
    constexpr size_t signaturePlace = 40;
    constexpr size_t typeAndSize = 8;
    Record file(bytes);
    if (bytes.size() < signaturePlace + sizeof Signature || Record(bytes).Read<uint32_t>() != HeaderType ||
        Record(bytes.subspan(signaturePlace)).Read<uint32_t>() != Signature)
        return false;
    for (uint32_t type = 0; type != EndType;) {
        Record start(file.Rest());
        type = start.Read<uint32_t>();
        const auto size = start.Read<uint32_t>();
        Record record(file.Take(size));
        record.Take(typeAndSize);
        if (type == HeaderType)
            ReadHeader(canvas, record);
        else if (const auto action = Actions().find(type); action != Actions().end())
            action->second(canvas, record);
    }
    return true;
}

} // namespace QtLayer
