#include "platform/qt/metafilecanvas.h"

#include "platform/qt/bitmaps.h"
#include "platform/qt/controls/codepages.h"
#include "platform/qt/fonts.h"
#include "platform/qt/picturefile.h"

#include <cmath>
#include <numbers>
#include <numeric>
#include <utility>

namespace QtLayer {

namespace {

constexpr unsigned TextFollowsPosition = 1; // TA_UPDATECP
constexpr unsigned TextToTheLeft = 2;
constexpr unsigned TextCentred = 6;
constexpr unsigned TextAbove = 8;
constexpr unsigned TextOnBaseline = 24;

constexpr unsigned TextFillsRectangle = 2; // ETO_OPAQUE
constexpr unsigned TextIsClipped = 4;
constexpr unsigned TextIsGlyphs = 0x10; // numbers of glyphs in the font of the machine that wrote the file

// How a picture meets what is there. The last three draw a picture with holes: first a black and white mask, then the
// picture with black around it.
std::optional<QPainter::CompositionMode> ModeOf(DWORD operation)
{
    switch (operation) {
    case SRCCOPY:
        return QPainter::CompositionMode_SourceOver;
    case 0x008800C6: // SRCAND
        return QPainter::CompositionMode_Multiply;
    case 0x00EE0086: // SRCPAINT
    case 0x00660046: // SRCINVERT
        return QPainter::CompositionMode_Screen;
    default:
        return std::nullopt;
    }
}

// Degrees counter-clockwise from the x axis, as QPainterPath counts them on an ellipse.
double AngleOf(QPointF point, const QRectF& ellipse)
{
    const QPointF distance = point - ellipse.center();
    return std::atan2(-distance.y() * ellipse.width(), distance.x() * ellipse.height()) * 180 / std::numbers::pi;
}

double SweepBetween(double start, double end)
{
    return end > start ? end - start : end - start + 360;
}

double ScaleOf(const QTransform& transform)
{
    return std::sqrt(std::abs(transform.determinant()));
}

QPainterPath RectanglePath(const QRectF& rectangle)
{
    QPainterPath path;
    path.addRect(rectangle);
    return path;
}

} // namespace

QPen MakePen(unsigned style, double width, COLORREF color)
{
    static constexpr Qt::PenStyle lines[]{Qt::SolidLine,   Qt::DashLine,       Qt::DotLine,
                                          Qt::DashDotLine, Qt::DashDotDotLine, Qt::NoPen};
    static constexpr Qt::PenCapStyle caps[]{Qt::RoundCap, Qt::SquareCap, Qt::FlatCap};
    static constexpr Qt::PenJoinStyle joins[]{Qt::RoundJoin, Qt::BevelJoin, Qt::MiterJoin};
    const auto choose = [](const auto& values, unsigned index) {
        return values[index < std::size(values) ? index : 0];
    };
    QPen pen(ToQColor(color), std::abs(width), choose(lines, style & 0xF), choose(caps, style >> 8 & 0xF),
             choose(joins, style >> 12 & 0xF));
    pen.setMiterLimit(5);
    return pen;
}

QBrush MakeBrush(unsigned style, COLORREF color, unsigned hatch)
{
    static constexpr Qt::BrushStyle hatches[]{Qt::HorPattern,   Qt::VerPattern,   Qt::FDiagPattern,
                                              Qt::BDiagPattern, Qt::CrossPattern, Qt::DiagCrossPattern};
    constexpr unsigned solid = 0;
    constexpr unsigned hatched = 2;
    if (style == hatched && hatch < std::size(hatches))
        return {ToQColor(color), hatches[hatch]};
    return style == solid ? QBrush(ToQColor(color)) : QBrush();
}

// A file of a few kilobytes can ask for any amount of memory and time.
void MetafileCanvas::Spend(double bytes)
{
    constexpr double limit = 256.0 * 1024 * 1024;
    m_spent += bytes;
    if (!(m_spent <= limit))
        throw DamagedMetafile();
}

// The time to paint a path grows with the rows of pixels that its edges run through, and the edges of one path slow
// each other down. Each line and each dash adds as many rows as it is wide.
void MetafileCanvas::SpendTime(const QPainterPath& devicePath, double lineWidth, const QList<qreal>& dashes)
{
    constexpr double bytesForHeight = 2048; // for a line from the top of the picture to its bottom
    constexpr double largestSlowdown = 20;
    const QRectF& area = picture.area;
    if (area.isEmpty())
        return;
    const auto visible = [&](int index) {
        const QPointF point = devicePath.elementAt(index);
        return QPointF(std::clamp(point.x(), area.left(), area.right()),
                       std::clamp(point.y(), area.top(), area.bottom()));
    };
    const double period = std::accumulate(dashes.begin(), dashes.end(), 0.0); // in widths
    double rows = 0;
    for (int i = 1; i < devicePath.elementCount(); ++i) {
        const QPointF line = visible(i) - visible(i - 1);
        rows += std::abs(line.y()) + lineWidth + (dashes.isEmpty() ? 0 : line.manhattanLength() / period);
    }
    const double heights = rows / area.height();
    Spend(heights * (1 + std::min(heights, largestSlowdown)) * bytesForHeight);
}

void MetafileCanvas::SetArea(const QRectF& area, QSizeF scale)
{
    constexpr double smallest = 0.5;
    constexpr double largest = 32'767;
    const QSizeF size(area.width() * scale.width(), area.height() * scale.height());
    for (const double side : {size.width(), size.height()})
        if (!(side >= smallest && side <= largest))
            throw DamagedMetafile();
    picture.area = area;
    picture.size = size.toSize();
}

void MetafileCanvas::SetExtent(QSizeF& extent, QSizeF size) const
{
    if (state.mapping != Mapping::Fixed && std::isnormal(size.width()) && std::isnormal(size.height()))
        extent = size;
}

void MetafileCanvas::Save()
{
    Spend(sizeof(State));
    m_saved.push_back(state);
}

void MetafileCanvas::Restore(int saved)
{
    const auto count = int(m_saved.size());
    const int index = saved < 0 ? count + saved : saved - 1;
    if (index < 0 || index >= count)
        return;
    state = std::move(m_saved[size_t(index)]);
    m_saved.resize(size_t(index));
}

void MetafileCanvas::AddObject(Object object)
{
    uint32_t number = 0;
    for (const auto& [taken, other] : m_objects)
        if (taken == number)
            ++number;
    AddObject(number, std::move(object));
}

void MetafileCanvas::SelectObject(uint32_t number)
{
    if (const auto object = m_objects.find(number); object != m_objects.end())
        Select(object->second);
}

void MetafileCanvas::Select(const Object& object)
{
    if (const auto* const pen = std::get_if<QPen>(&object))
        state.pen = *pen;
    else if (const auto* const brush = std::get_if<QBrush>(&object))
        state.brush = *brush;
    else if (const auto* const font = std::get_if<LOGFONTW>(&object))
        state.font = *font;
}

QTransform MetafileCanvas::ToDevice() const
{
    double x = state.viewportExtent.width() / state.windowExtent.width();
    double y = state.viewportExtent.height() / state.windowExtent.height();
    if (state.mapping == Mapping::Isotropic) {
        const double smaller = std::min(std::abs(x), std::abs(y));
        x = std::copysign(smaller, x);
        y = std::copysign(smaller, y);
    }
    return state.world * QTransform::fromTranslate(-state.windowOrigin.x(), -state.windowOrigin.y()) *
           QTransform::fromScale(x, y) * QTransform::fromTranslate(state.viewportOrigin.x(), state.viewportOrigin.y());
}

QPainterPath MetafileCanvas::Map(const QTransform& transform, const QPainterPath& shape)
{
    constexpr double farthest = 1e9;
    const QPainterPath path = transform.map(shape);
    const QRectF bounds = path.controlPointRect();
    for (const double edge : {bounds.left(), bounds.top(), bounds.right(), bounds.bottom()})
        if (!(std::abs(edge) < farthest))
            throw DamagedMetafile();
    return path;
}

QSizeF MetafileCanvas::PixelSize() const
{
    const QTransform device = ToDevice();
    return {1 / std::hypot(device.m11(), device.m12()), 1 / std::hypot(device.m21(), device.m22())};
}

void MetafileCanvas::AddStep(std::function<void(QPainter&)> draw)
{
    constexpr double bytesOfStep = 300; // with the smallest path
    Spend(bytesOfStep);
    std::vector<Metafile::Step>& steps = picture.steps;
    const size_t patternEnd = m_pattern.begin + m_pattern.size;
    if (!state.isInverting) {
        m_pattern = {};
    } else if (!m_pattern.shape) {
        if (m_pattern.size++ == 0)
            m_pattern.begin = steps.size();
    } else if (steps.size() > patternEnd) { // the pattern begins again, after the black shape
        steps.resize(m_pattern.begin);
    }
    steps.push_back({m_pattern.shape ? m_pattern.shape : state.clip, std::move(draw)});
    if (m_pattern.shape && steps.size() == patternEnd)
        m_pattern = {};
}

void MetafileCanvas::Fill(const QPainterPath& devicePath, QBrush brush)
{
    if (brush.style() == Qt::NoBrush)
        return;
    Spend(double(devicePath.elementCount()) * sizeof(QPainterPath::Element));
    SpendTime(devicePath);
    if (QImage texture = brush.textureImage(); texture.format() == StencilFormat) {
        QList<QRgb> colors = texture.colorTable();
        for (QRgb& color : colors)
            color = (qGray(color) < 128 ? state.textColor : state.background).rgb();
        texture.setColorTable(colors);
        brush.setTextureImage(texture);
    }
    if (brush.style() > Qt::SolidPattern && brush.style() != Qt::TexturePattern && state.isOpaque)
        Fill(devicePath, state.background);
    AddStep([path = devicePath, brush, isPart = state.isInverting](QPainter& painter) {
        QPainterPath copy; // painting stores 3 KB in a path
        copy.addPath(path);
        copy.setFillRule(path.fillRule());
        painter.fillPath(copy, brush);
        if (isPart) // of a pattern: the background would show through where two smooth edges meet
            painter.strokePath(copy, QPen(brush, 0));
    });
}

void MetafileCanvas::Stroke(const QPainterPath& devicePath)
{
    if (state.pen.style() == Qt::NoPen)
        return;
    Spend(double(devicePath.elementCount()) * sizeof(QPainterPath::Element));
    const double width = state.pen.widthF() * ScaleOf(ToDevice());
    if (width * picture.size.height() > picture.area.height()) // lines of one pixel are painted much faster
        SpendTime(devicePath, width, state.pen.dashPattern());
    AddStep([path = devicePath, pen = state.pen, width](QPainter& painter) {
        constexpr double widest = 32'767; // that a pen takes
        const double scale = ScaleOf(painter.worldTransform());
        const double shown = std::max(width * scale, 1.0);
        const bool isOnePixel = shown * painter.device()->devicePixelRatio() <= 1;
        QPen sized = pen;
        sized.setWidthF(isOnePixel ? 0 : std::min(shown / scale, widest)); // 0 is painted much faster
        // Lines run through the middle of the pixels that their coordinates name; areas begin at the pixel's edge. In
        // an enlarged picture these are the target's pixels: larger ones would move the outlines off their shapes.
        const double half = 0.5 / std::max(scale, 1.0);
        painter.strokePath(path.translated(half, half), sized);
    });
}

void MetafileCanvas::AddToPath(const QPainterPath& devicePath, bool isConnected)
{
    Spend(double(devicePath.elementCount()) * sizeof(QPainterPath::Element));
    if (isConnected && !m_path->isEmpty() && m_path->currentPosition() == QPointF(devicePath.elementAt(0)))
        m_path->connectPath(devicePath);
    else
        m_path->addPath(devicePath);
}

void MetafileCanvas::DrawOutline(const QPainterPath& shape)
{
    if (m_path)
        AddToPath(ToDevice(shape), false);
    else
        Stroke(ToDevice(shape));
}

void MetafileCanvas::DrawClosed(const QPainterPath& shape)
{
    if (m_path)
        AddToPath(ToDevice(shape), false);
    else
        Paint(ToDevice(shape), true, true);
}

void MetafileCanvas::Paint(QPainterPath devicePath, bool fill, bool stroke)
{
    devicePath.setFillRule(state.fillRule);
    Pattern pattern = m_pattern;
    if (fill)
        Fill(devicePath, state.brush);
    if (stroke)
        Stroke(devicePath);
    if (fill && !state.isInverting && pattern.size != 0 && !pattern.shape && state.brush == QBrush(Qt::black)) {
        const std::shared_ptr<const Metafile::Clip> clipBefore = state.clip;
        Clip(devicePath, RGN_AND);
        pattern.shape = std::exchange(state.clip, clipBefore);
        m_pattern = std::move(pattern);
    }
}

void MetafileCanvas::FillRectangle(const QRectF& rectangle, const QBrush& brush)
{
    Fill(ToDevice(RectanglePath(rectangle)), brush);
}

void MetafileCanvas::DrawLinesTo(const QPainterPath& lines)
{
    if (m_path)
        AddToPath(ToDevice(lines), true);
    else
        Stroke(ToDevice(lines));
    state.position = lines.currentPosition();
}

void MetafileCanvas::DrawArc(const QRectF& ellipse, QPointF start, QPointF end, ArcKind kind)
{
    const double from = AngleOf(start, ellipse);
    const double to = AngleOf(end, ellipse);
    // The direction is that on the device, which may count upwards or downwards.
    const bool isClockwise = state.drawsArcsClockwise != (ToDevice().determinant() < 0);
    const double sweep = isClockwise ? -SweepBetween(to, from) : SweepBetween(from, to);
    QPainterPath path;
    if (kind == ArcKind::Pie || kind == ArcKind::To)
        path.moveTo(kind == ArcKind::Pie ? ellipse.center() : state.position);
    else
        path.arcMoveTo(ellipse, from);
    path.arcTo(ellipse, from, sweep);
    if (kind == ArcKind::To) {
        DrawLinesTo(path);
    } else if (kind == ArcKind::Open) {
        DrawOutline(path);
    } else {
        path.closeSubpath();
        DrawClosed(path);
    }
}

void MetafileCanvas::EndPath()
{
    if (m_path)
        m_finishedPath = std::move(*m_path);
    m_path.reset();
}

void MetafileCanvas::CloseFigure()
{
    if (m_path)
        m_path->closeSubpath();
}

void MetafileCanvas::PaintPath(bool fill, bool stroke)
{
    Paint(std::exchange(m_finishedPath, QPainterPath()), fill, stroke);
}

void MetafileCanvas::ClipToPath(int mode)
{
    m_finishedPath.setFillRule(state.fillRule);
    Clip(m_finishedPath, mode);
}

void MetafileCanvas::Clip(const QPainterPath& devicePath, int mode)
{
    Metafile::Clip clip = state.clip && mode != RGN_COPY ? *state.clip : Metafile::Clip();
    if (mode == RGN_DIFF) {
        constexpr double far = 1e6;
        QPainterPath outside = RectanglePath({-far, -far, 2 * far, 2 * far});
        outside.addPath(devicePath);
        clip.push_back(std::move(outside));
    } else if (mode == RGN_AND || mode == RGN_COPY) {
        clip.push_back(devicePath);
    }
    for (const QPainterPath& path : clip)
        Spend(double(path.elementCount()) * sizeof(QPainterPath::Element));
    state.clip = std::make_shared<const Metafile::Clip>(std::move(clip));
}

void MetafileCanvas::Clip(const QRectF& rectangle, int mode)
{
    Clip(ToDevice(RectanglePath(rectangle)), mode);
}

QString MetafileCanvas::Decode(std::span<const std::byte> characters) const
{
    const int codePage = CodePageOfCharset(state.font.lfCharSet);
    CodePageDecoder decoder;
    QString text;
    for (const std::byte character : characters)
        text += decoder.Decode(char(character), codePage ? codePage : WesternCodePage);
    return text;
}

void MetafileCanvas::DrawText(const Text& text)
{
    const std::shared_ptr<const Metafile::Clip> clipBefore = state.clip;
    if (text.options & TextIsClipped)
        Clip(text.rectangle, RGN_AND);
    if (text.options & TextFillsRectangle)
        FillRectangle(text.rectangle, state.background);

    // The outlines are made at one size and then scaled, because a font has whole pixels and these units may be coarse.
    constexpr int madeSize = 100;
    constexpr int defaultSize = 12;
    LOGFONTW description = state.font;
    const double height = description.lfHeight ? std::abs(double(description.lfHeight)) : defaultSize;
    const double scale = height / madeSize;
    description.lfHeight = description.lfHeight > 0 ? madeSize : -madeSize;
    const FontObject object(description);
    const FontObject::Face& face = object.GetFace();
    QFont font = face.font;
    double width = face.metrics.horizontalAdvance(text.characters);
    if (text.width > 0 && !text.characters.isEmpty()) {
        // The text keeps its place when its font is replaced by a wider or narrower one.
        font.setLetterSpacing(QFont::AbsoluteSpacing, (text.width / scale - width) / double(text.characters.size()));
        width = text.width / scale;
    }

    const unsigned vertical = state.textAlign & TextOnBaseline;
    const unsigned horizontal = state.textAlign & TextCentred;
    const double x = horizontal == TextCentred ? -width / 2 : horizontal == TextToTheLeft ? -width : 0;
    const double top = vertical == TextOnBaseline ? -face.ascent : vertical == TextAbove ? -face.lineHeight : 0;
    const bool follows = state.textAlign & TextFollowsPosition;
    const QPointF place = follows ? state.position : text.place;
    const QTransform device = ToDevice();
    const double upright = device.determinant() < 0 ? -scale : scale;
    const QTransform toPlace = QTransform::fromScale(scale, upright) *
                               QTransform().rotate(description.lfEscapement / -10.0) *
                               QTransform::fromTranslate(place.x(), place.y());
    const QTransform toDevice = toPlace * device;
    QPainterPath glyphs;
    if (!(text.options & TextIsGlyphs))
        glyphs.addText(x, top + face.ascent, font, text.characters);
    glyphs.setFillRule(Qt::WindingFill);
    if (m_path) {
        AddToPath(Map(toDevice, glyphs), false);
    } else {
        if (state.isOpaque)
            Fill(Map(toDevice, RectanglePath({x, top, width, double(face.lineHeight)})), state.background);
        Fill(Map(toDevice, glyphs), state.textColor);
    }
    if (follows)
        state.position = toPlace.map(QPointF(width, 0));
    state.clip = clipBefore;
}

void MetafileCanvas::DrawBitmap(const BitmapCopy& copy)
{
    switch (copy.operation) {
    case 0x00F00021: // PATCOPY
        FillRectangle(copy.target, state.brush);
        return;
    case 0x00000042: // BLACKNESS
        FillRectangle(copy.target, QColor(Qt::black));
        return;
    case 0x00FF0062: // WHITENESS
        FillRectangle(copy.target, QColor(Qt::white));
        return;
    default:
        break;
    }
    const std::optional<QPainter::CompositionMode> mode = ModeOf(copy.operation);
    const QRect part = (copy.part.normalized() & QRectF(copy.image.rect())).toRect();
    if (!mode || part.isEmpty() || ToDevice(RectanglePath(copy.target)).boundingRect().isEmpty())
        return;
    QImage image = copy.image.copy(part);
    Spend(double(image.sizeInBytes()));
    SpendTime(ToDevice(RectanglePath(copy.target)));
    QTransform place = QTransform::fromScale(copy.target.width() / part.width(), copy.target.height() / part.height()) *
                       QTransform::fromTranslate(copy.target.x(), copy.target.y()) * ToDevice();
    if (place.type() <= QTransform::TxScale && (place.m11() < 0 || place.m22() < 0)) {
        const bool left = place.m11() < 0;
        const bool up = place.m22() < 0;
        image = image.mirrored(left, up);
        place = QTransform(left ? -1 : 1, 0, 0, up ? -1 : 1, left ? part.width() : 0, up ? part.height() : 0) * place;
    }
    AddStep([surface = std::make_shared<Surface>(std::move(image)), place, mode,
             opacity = copy.opacity](QPainter& painter) {
        painter.save();
        painter.setCompositionMode(*mode);
        painter.setTransform(place, true);
        constexpr QRectF reachable(-1e8, -1e8, 2e8, 2e8); // by whole numbers of pixels
        if (reachable.contains(painter.deviceTransform().mapRect(QRectF(surface->Area()))))
            DrawSurface(painter, surface->Area(), *surface, surface->Area(), opacity * painter.opacity());
        painter.restore();
    });
}

QImage MetafileCanvas::DecodeBitmap(std::span<const std::byte> header, std::span<const std::byte> pixels, bool hasAlpha)
{
    constexpr int FileHeaderSize = 14;
    RecordReader fields(header);
    const auto headerSize = fields.Read<uint32_t>();
    const auto width = fields.Read<int32_t>();
    const auto height = fields.Read<int32_t>();
    fields.Take(sizeof(uint16_t));
    const auto depth = fields.Read<uint16_t>();
    const double size = std::abs(double(width) * height) * sizeof(QRgb);
    Spend(size);
    if (hasAlpha && depth == 32 && width > 0 && height != 0 && size <= double(pixels.size())) {
        const QImage image(reinterpret_cast<const uchar*>(pixels.data()), width, std::abs(height),
                           QImage::Format_ARGB32_Premultiplied);
        return height > 0 ? image.mirrored() : image.copy();
    }
    // A stencil may come without its two colours.
    static constexpr uint8_t blackAndWhite[]{0, 0, 0, 0, 255, 255, 255, 0};
    const bool hasColors = depth != 1 || header.size() > headerSize;
    const auto colors = std::as_bytes(std::span(blackAndWhite)).first(hasColors ? 0 : sizeof blackAndWhite);
    QByteArray file("BM");
    const auto append = [&](size_t value) {
        const uint32_t bytes = qToLittleEndian(uint32_t(value));
        file.append(reinterpret_cast<const char*>(&bytes), sizeof bytes);
    };
    append(FileHeaderSize + header.size() + colors.size() + pixels.size());
    append(0);
    append(FileHeaderSize + header.size() + colors.size());
    for (const std::span<const std::byte> part : {header, colors, pixels})
        file.append(reinterpret_cast<const char*>(part.data()), qsizetype(part.size()));
    return DecodePicture(std::as_bytes(std::span(file.constData(), size_t(file.size()))));
}

QImage MetafileCanvas::DecodeBitmap(std::span<const std::byte> bitmap)
{
    constexpr uint32_t colorMasks = 3; // the compression BI_BITFIELDS
    constexpr size_t ordinaryHeader = 40;
    RecordReader header(bitmap);
    const size_t headerSize = header.Read<uint32_t>();
    header.Take(10);
    const auto depth = header.Read<uint16_t>();
    const auto compression = header.Read<uint32_t>();
    header.Take(12);
    size_t colors = header.Read<uint32_t>();
    if (colors == 0 && depth <= 8)
        colors = size_t(1) << depth;
    if (compression == colorMasks && headerSize == ordinaryHeader)
        colors += 3;
    const size_t pixels = headerSize + colors * sizeof(QRgb);
    const std::span<const std::byte> described = header.Part(0, pixels);
    return DecodeBitmap(described, bitmap.subspan(pixels));
}

} // namespace QtLayer
