// A PNG marked 192 dpi is half as large as its file says, and keeps its detail on high-DPI screens.

#include "platform/gdiplus.h"
#include "platform/qt/bitmaps.h"
#include "tests/platform/qt/canvas.h"

#include <QBuffer>

#include <gtest/gtest.h>

#include <functional>

using namespace QtLayer;

namespace {

constexpr int Size = 16;
constexpr RECT Whole{0, 0, Size, Size};

// A black left half and a white right half, with a black line of one pixel of the file through the white one.
CImage LoadPattern(int dpi, const char* format = "PNG")
{
    QImage pattern(2 * Size, 2 * Size, QImage::Format_RGB32);
    pattern.fill(Qt::white);
    for (int y = 0; y < pattern.height(); ++y)
        for (int x = 0; x < pattern.width(); ++x)
            if (x < Size || x == 24)
                pattern.setPixelColor(x, y, Qt::black);
    pattern.setDotsPerMeterX(qRound(dpi / 0.0254));
    pattern.setDotsPerMeterY(qRound(dpi / 0.0254));
    QBuffer file;
    pattern.save(&file, format);
    CImage image;
    EXPECT_EQ(image.Load(std::as_bytes(std::span(file.data().constData(), size_t(file.size())))), S_OK);
    return image;
}

TEST(DoubleDensity, OnlyAMarkedPngHasHalfTheSize)
{
    EXPECT_EQ(LoadPattern(192).GetWidth(), Size);
    EXPECT_EQ(LoadPattern(192).GetHeight(), Size);
    EXPECT_EQ(LoadPattern(96).GetWidth(), 2 * Size);
    EXPECT_EQ(LoadPattern(300).GetWidth(), 2 * Size);
    EXPECT_EQ(LoadPattern(192, "BMP").GetWidth(), 2 * Size);
}

TEST(PictureOnDemand, HasItsFinalSizeBeforeItIsDecoded)
{
    for (const int dpi : {96, 192}) {
        QImage picture(7, 4, QImage::Format_RGB32);
        picture.fill(Qt::red);
        picture.setDotsPerMeterX(qRound(dpi / 0.0254));
        picture.setDotsPerMeterY(qRound(dpi / 0.0254));
        QBuffer buffer;
        picture.save(&buffer, "PNG");
        const auto file = std::as_bytes(std::span(buffer.data().constData(), size_t(buffer.size())));

        CImage loaded;
        ASSERT_EQ(loaded.LoadOnDemand(file), S_OK);
        const CImage image = std::move(loaded);
        const QSize promised(image.GetWidth(), image.GetHeight());
        EXPECT_EQ(image.GetPixel(1, 1), Red);
        EXPECT_EQ(QSize(image.GetWidth(), image.GetHeight()), promised);

        CImage truncated;
        ASSERT_EQ(truncated.LoadOnDemand(file.first(40)), S_OK);
        EXPECT_EQ(truncated.GetPixel(1, 1), CLR_INVALID);
        EXPECT_TRUE(truncated.IsNull());
        EXPECT_EQ(truncated.LoadOnDemand(file.first(20)), E_FAIL);
    }
}

TEST(DoubleDensity, EveryWayOfDrawingIsSharpAtEveryScale)
{
    CImage image = LoadPattern(192);
    const auto fillWithBrush = [&](HDC target, float angle) {
        Gdiplus::TextureBrush brush(image);
        brush.TranslateTransform(angle == 0 ? 0 : Size, 0);
        brush.RotateTransform(angle);
        Gdiplus::Graphics(target).FillRectangle(brush, {0, 0, Size, Size});
    };
    const std::pair<std::string, std::function<void(HDC)>> ways[] = {
        {"Draw", [&](HDC target) { image.Draw(target, Whole, Whole); }},
        {"BitBlt", [&](HDC target) { BitBlt(target, 0, 0, Size, Size, image.GetDC(), 0, 0, SRCCOPY); }},
        {"DrawImage",
         [&](HDC target) {
             Gdiplus::Graphics(target).DrawImage(image, {0, 0, Size, Size});
         }},
        {"brush", [&](HDC target) { fillWithBrush(target, 0); }},
        {"turned", [&](HDC target) { fillWithBrush(target, 90); }},
    };
    // The thin line covers a half, three quarters and the whole of a pixel of the screen.
    for (const auto& [scale, lightestLine] : {std::pair{1.0, 130}, {1.5, 70}, {2.0, 0}}) {
        for (const auto& [name, draw] : ways) {
            SCOPED_TRACE(name + " at " + std::to_string(scale));
            const auto screen = std::make_shared<Surface>(QSize(Size, Size), QImage::Format_RGB32, scale);
            const HDC context = AddContext(std::make_shared<DrawingContext>(screen, QPoint(), screen->Area()));
            draw(context);
            DeleteDC(context);
            const auto grey = [&, turned = name == "turned"](double place) {
                return qRed(turned ? screen->image.pixel(5, int(place)) : screen->image.pixel(int(place), 5));
            };
            EXPECT_EQ(grey(8 * scale - 1), 0);
            EXPECT_GE(grey(8 * scale), 254);
            EXPECT_LE(grey(12 * scale), lightestLine);
            EXPECT_GE(grey(12 * scale + 1), 254);
        }
    }
}

TEST(DoubleDensity, APictureThatWasDrawnOnShowsItsNewPixels)
{
    CImage image = LoadPattern(192);
    Canvas canvas(Size, Size);
    for (const COLORREF color : {Red, Green}) {
        Fill(image.GetDC(), Whole, color);
        image.Draw(canvas.Context(), Whole, Whole);
        EXPECT_EQ(canvas.Pixel(3, 3), color);
    }
}

} // namespace
