#pragma once
// The device that the records of a metafile draw on. It keeps the state that records set (colours, pen, font, mapping,
// clip paths, saved states) and turns what they draw into the steps of a Metafile.
//
// Records count in logical units. `world` and then the window's mapping onto the viewport lead to the device, whose
// pixels are the coordinates of the steps.

#include "platform/qt/gdiobjects.h"
#include "platform/qt/metafile.h"
#include "platform/qt/metafilerecord.h"

#include <QBrush>
#include <QPen>

#include <map>
#include <optional>
#include <variant>

namespace QtLayer {

class MetafileCanvas {
public:
    // Whether records can change the extents; isotropic: both directions have the smaller of the two scales.
    enum class Mapping { Fixed, Isotropic, Anisotropic };

    struct State {
        QTransform world;
        QPointF windowOrigin;
        QSizeF windowExtent{1, 1}; // never 0
        QPointF viewportOrigin;
        QSizeF viewportExtent{1, 1};
        Mapping mapping = Mapping::Fixed;

        QPen pen{Qt::black}; // its width is in logical units
        QBrush brush{Qt::white};
        LOGFONTW font{};
        QColor textColor = Qt::black;
        QColor background = Qt::white;
        bool isOpaque = true; // text and hatched areas have the background's colour
        bool isInverting = false;
        Qt::FillRule fillRule = Qt::OddEvenFill;
        bool drawsArcsClockwise = false;
        unsigned textAlign = 0;
        QPointF position;
        std::shared_ptr<const Metafile::Clip> clip;
    };
    State state;
    QSizeF pixelsInMillimeter{1, 1}; // of the device
    Metafile picture;

    // The part of the device that the picture shows, and how many logical pixels one device pixel is. Throws when that
    // is no size for a picture.
    void SetArea(const QRectF& area, QSizeF scale);
    void SetExtent(QSizeF& extent, QSizeF size) const; // an extent of the state
    void SetFillRule(unsigned mode) { state.fillRule = mode == 2 ? Qt::WindingFill : Qt::OddEvenFill; }
    void SetDrawingMode(unsigned mode) { state.isInverting = mode == 7; } // the other modes have no effect

    void Save();
    void Restore(int saved); // negative: counted from the latest

    // What SelectObject takes. Objects of other kinds are kept too, because they have a number.
    using Object = std::variant<std::monostate, QPen, QBrush, LOGFONTW>;
    // A texture of this format, which no bitmap in a file has, shows the text's colour for black and the background's
    // for white, as they are when it is painted.
    static constexpr QImage::Format StencilFormat = QImage::Format_MonoLSB;
    void AddObject(uint32_t number, Object object) { m_objects[number] = std::move(object); }
    void AddObject(Object object); // with the lowest free number
    void DeleteObject(uint32_t number) { m_objects.erase(number); }
    void SelectObject(uint32_t number);
    void Select(const Object& object);

    // The outline, and the area of closed shapes. Between BeginPath and EndPath, the shape is only added to the path.
    void DrawOutline(const QPainterPath& shape);
    void DrawClosed(const QPainterPath& shape);
    void FillRectangle(const QRectF& rectangle, const QBrush& brush);
    void DrawLinesTo(const QPainterPath& lines); // they begin at the current position, and move it
    enum class ArcKind { Open, Chord, Pie, To };
    void DrawArc(const QRectF& ellipse, QPointF start, QPointF end, ArcKind kind);

    void BeginPath() { m_path.emplace(); }
    void EndPath();
    void CloseFigure();
    void PaintPath(bool fill, bool stroke);
    // The modes are those of ExtSelectClipRgn. Only RGN_AND, RGN_DIFF and RGN_COPY have an effect.
    void ClipToPath(int mode);
    void Clip(const QPainterPath& devicePath, int mode);
    void Clip(const QRectF& rectangle, int mode);
    void RemoveClip() { state.clip = nullptr; }

    struct Text {
        QPointF place{};
        QString characters{};
        double width = 0; // 0: as the font has it
        unsigned options = 0;
        QRectF rectangle{};
    };
    void DrawText(const Text& text);
    QString Decode(std::span<const std::byte> characters) const; // in the character set of the font

    struct BitmapCopy {
        QRectF target{};
        DWORD operation = SRCCOPY;
        QImage image{}; // null when the operation needs none
        QRectF part{};  // of the image
        double opacity = 1;
    };
    void DrawBitmap(const BitmapCopy& copy);

    QSizeF PixelSize() const; // of a device pixel, in logical units

    // Decodes a bitmap whose header (with the colour table) and pixels are given apart or in one piece. `hasAlpha`
    // makes the fourth byte of each pixel count.
    QImage DecodeBitmap(std::span<const std::byte> header, std::span<const std::byte> pixels, bool hasAlpha = false);
    QImage DecodeBitmap(std::span<const std::byte> bitmap);

private:
    QTransform ToDevice() const;
    QPainterPath ToDevice(const QPainterPath& shape) const { return Map(ToDevice(), shape); }
    static QPainterPath Map(const QTransform& transform, const QPainterPath& shape);
    void AddToPath(const QPainterPath& devicePath, bool isConnected);
    void Paint(QPainterPath devicePath, bool fill, bool stroke);
    void Fill(const QPainterPath& devicePath, QBrush brush);
    void Stroke(const QPainterPath& devicePath);
    void AddStep(std::function<void(QPainter&)> draw);
    void Spend(double bytes);
    void SpendTime(const QPainterPath& devicePath, double lineWidth = 0, const QList<qreal>& dashes = {});

    // Some programs fill a shape with a pattern, such as a gradient, in three parts: the pattern inverts what lies
    // below, the shape is drawn in black, and the pattern inverts again. It then shows inside the shape alone. AddStep
    // keeps only the last part, clipped to the shape. Other inverting steps are drawn as if they covered what lies
    // below.
    struct Pattern {
        size_t begin = 0;                            // its first step
        size_t size = 0;                             // in steps
        std::shared_ptr<const Metafile::Clip> shape; // not null: the latest steps have drawn it in black
    };
    Pattern m_pattern;

    std::vector<State> m_saved;
    std::map<uint32_t, Object> m_objects;
    std::optional<QPainterPath> m_path; // while it is open; device coordinates
    QPainterPath m_finishedPath;
    double m_spent = 0;
};

QPen MakePen(unsigned style, double width, COLORREF color);
QBrush MakeBrush(unsigned style, COLORREF color, unsigned hatch);

// Reads a font without its name. EMF and WMF files differ only in the size of the first numbers.
template <typename Number>
LOGFONTW ReadFontNumbers(RecordReader& record)
{
    LOGFONTW font{};
    for (LONG* const field : {&font.lfHeight, &font.lfWidth, &font.lfEscapement, &font.lfOrientation, &font.lfWeight})
        *field = record.Read<Number>();
    for (BYTE* const field : {&font.lfItalic, &font.lfUnderline, &font.lfStrikeOut, &font.lfCharSet,
                              &font.lfOutPrecision, &font.lfClipPrecision, &font.lfQuality, &font.lfPitchAndFamily})
        *field = record.Read<uint8_t>();
    return font;
}

// They return false when the file does not begin like one of this format.
bool PlayEmfRecords(std::span<const std::byte> file, MetafileCanvas& canvas);
bool PlayWmfRecords(std::span<const std::byte> file, MetafileCanvas& canvas);

} // namespace QtLayer
