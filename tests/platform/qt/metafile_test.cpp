// EMF and WMF pictures that the tests write themselves, drawn and looked at pixel by pixel.

#include "platform/clock.h"
#include "platform/gdiplus.h"
#include "tests/platform/qt/canvas.h"
#include "tests/platform/qt/metafilewriter.h"

#include <gtest/gtest.h>
#include <malloc.h>

#include <climits>
#include <functional>

namespace {

struct Spot {
    int x;
    int y;
    COLORREF color;
};

CImage Load(const FileBytes& file)
{
    CImage image;
    EXPECT_EQ(image.Load(file), S_OK);
    return image;
}

void Draw(Canvas& canvas, const CImage& image, const RECT& target, BYTE alpha = 255)
{
    image.AlphaBlend(canvas.Context(), target, {0, 0, image.GetWidth(), image.GetHeight()}, alpha);
}

void ExpectSpots(const Canvas& canvas, const std::vector<Spot>& spots, const char* what)
{
    for (const Spot& spot : spots)
        EXPECT_EQ(canvas.Pixel(spot.x, spot.y), spot.color) << what << ": " << spot.x << "," << spot.y;
}

// The pictures are 40 x 40 and have a red brush and no pen at first.
struct Case {
    const char* what;
    std::function<void(EmfWriter&)> draw;
    std::vector<Spot> spots;
};

TEST(Emf, DrawsWhatItsRecordsSay)
{
    const FileBytes twoPixels = [] {
        FileBytes bytes = BitmapHeader(2, 1);
        for (const uint32_t color : {0xFF0000U, 0x00FF00U}) // red, green
            Append(bytes, color);
        return bytes;
    }();
    const auto bitmap = [&](EmfWriter& file, int32_t x, int32_t width, int32_t operation) {
        file.Add(81, {0, 0, 0, 0, x, 10, 0, 0, 2, 1, 80, 40, 120, 8, 0, operation, width, 10}, twoPixels);
    };
    const Case cases[]{
        {"a rectangle with a pen covers all pixels between its corners",
         [](EmfWriter& file) {
             file.Pen(Blue);
             file.Add(43, {5, 5, 20, 10});
         },
         {{4, 7, White}, {5, 7, Blue}, {6, 7, Red}, {20, 7, Blue}, {21, 7, White}, {10, 10, Blue}, {10, 11, White}}},
        {"an ellipse",
         [](EmfWriter& file) {
             file.Add(42, {0, 0, 40, 20});
         },
         {{20, 10, Red}, {2, 2, White}}},
        {"a rounded rectangle",
         [](EmfWriter& file) {
             file.Add(44, {0, 0, 40, 40, 30, 30});
         },
         {{20, 1, Red}, {1, 20, Red}, {1, 1, White}, {38, 38, White}}},
        {"a pie runs counter-clockwise",
         [](EmfWriter& file) {
             file.Add(47, {0, 0, 40, 40, 40, 20, 20, 0});
         },
         {{25, 15, Red}, {15, 15, White}, {25, 25, White}}},
        {"a pie in the other direction",
         [](EmfWriter& file) {
             file.Add(57, {2});
             file.Add(47, {0, 0, 40, 40, 40, 20, 20, 0});
         },
         {{25, 15, White}, {15, 15, Red}, {25, 25, Red}}},
        {"a chord",
         [](EmfWriter& file) {
             file.Add(46, {0, 0, 40, 40, 40, 20, 20, 0});
         },
         {{32, 8, Red}, {22, 18, White}}},
        {"lines go on from the current position",
         [](EmfWriter& file) {
             file.Pen(Blue, 3);
             file.Add(27, {5, 5});
             file.Add(54, {30, 5});
             file.Add(89, {0, 0, 0, 0, 2, 30 | 30 << 16, 5 | 30 << 16});
         },
         {{15, 5, Blue}, {15, 7, White}, {30, 15, Blue}, {15, 30, Blue}, {5, 15, White}}},
        {"two polygons, of which the second is a hole",
         [](EmfWriter& file) {
             file.Add(91, {0, 0, 0, 0, 2, 8, 4, 4, 0, 30, 30 | 30 << 16, 30 << 16, 10 | 10 << 16, 20 | 10 << 16,
                           20 | 20 << 16, 10 | 20 << 16});
         },
         {{5, 5, Red}, {15, 15, White}, {25, 25, Red}, {29, 29, Red}, {30, 15, White}}},
        {"a path of lines and curves",
         [](EmfWriter& file) {
             file.Add(59);
             file.Add(27, {0, 30});
             file.Add(54, {0, 10});
             file.Add(5, {0, 0, 0, 0, 3, 0, -10, 30, -10, 30, 10});
             file.Add(54, {30, 30});
             file.Add(61);
             file.Add(60);
             file.Add(62, {0, 0, 0, 0});
         },
         {{15, 1, Red}, {1, 1, White}, {15, 29, Red}, {15, 31, White}}},
        {"clip paths until the state is restored",
         [](EmfWriter& file) {
             file.Add(33);
             file.Add(30, {10, 0, 30, 40});
             file.Add(29, {15, 0, 20, 40});
             file.Add(43, {0, 0, 40, 10});
             file.Add(34, {-1});
             file.Add(43, {0, 20, 40, 30});
         },
         {{5, 5, White}, {12, 5, Red}, {17, 5, White}, {25, 5, Red}, {35, 5, White}, {5, 25, Red}, {17, 25, Red}}},
        {"a clip path without holes",
         [](EmfWriter& file) {
             file.Add(19, {2});
             file.Add(59);
             file.Add(43, {10, 10, 30, 30});
             file.Add(43, {15, 15, 25, 25});
             file.Add(60);
             file.Add(67, {1});
             file.Add(43, {0, 0, 40, 40});
         },
         {{5, 5, White}, {12, 12, Red}, {20, 20, Red}}},
        {"a window that is mapped and counts upwards",
         [](EmfWriter& file) {
             file.Add(17, {8});
             file.Add(10, {100, 400});
             file.Add(9, {400, -400});
             file.Add(11, {40, 40});
             file.Add(43, {100, 300, 200, 400});
         },
         {{5, 5, Red}, {9, 9, Red}, {11, 5, White}, {5, 11, White}}},
        {"millimetres",
         [](EmfWriter& file) {
             file.Add(17, {2});
             file.Add(43, {0, 0, 53, -53}); // 20 pixels
         },
         {{1, 1, Red}, {19, 19, Red}, {21, 5, White}}},
        {"a turned and shifted world",
         [](EmfWriter& file) {
             const auto number = [](float value) { return std::bit_cast<int32_t>(value); };
             file.Add(35, {number(0), number(1), number(-1), number(0), number(30), number(0)});
             file.Add(43, {0, 0, 20, 10});
         },
         {{25, 15, Red}, {15, 5, White}, {25, 25, White}}},
        {"a bitmap",
         [&](EmfWriter& file) { bitmap(file, 10, 20, SRCCOPY); },
         {{12, 15, Red}, {28, 15, Green}, {31, 15, White}}},
        {"a mirrored bitmap",
         [&](EmfWriter& file) { bitmap(file, 30, -20, SRCCOPY); },
         {{12, 15, Green}, {28, 15, Red}}},
        {"an operation without a bitmap",
         [](EmfWriter& file) {
             file.Add(76, {0, 0, 0, 0, 10, 10, 10, 10, 0xF00021, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
         },
         {{10, 10, Red}, {19, 19, Red}, {20, 20, White}}},
        {"a brush of two colours, which are chosen later",
         [](EmfWriter& file) {
             FileBytes stencil;
             for (const int32_t number : {40, 8, 2, 0x10001, 0, 0, 0, 0, 0, 0, 0x0F, 0x0F})
                 Append(stencil, number);
             file.Add(93, {20, 2, 32, 40, 72, 8}, stencil);
             file.Add(37, {20});
             file.Add(24, {Blue});
             file.Add(25, {Green});
             file.Add(43, {0, 0, 40, 40});
         },
         {{1, 1, Blue}, {6, 1, Green}, {9, 9, Blue}}},
        {"two shapes whose patterns are drawn inverting, before and after a black shape",
         [](EmfWriter& file) {
             const auto drawPattern = [&](int32_t left) {
                 file.Add(20, {7});
                 file.NoPen();
                 for (const int32_t color : {Red, Green}) {
                     file.Brush(color);
                     file.Add(43, {left, 0, left + 10, 30});
                     left += 10;
                 }
                 file.Add(20, {13});
             };
             for (const int32_t left : {0, 20}) {
                 drawPattern(left);
                 file.Brush(0);
                 file.Pen(0);
                 file.Add(43, {left + 5, 10, left + 14, 19});
                 drawPattern(left);
             }
         },
         {{2, 15, White},
          {7, 5, White},
          {7, 15, Red},
          {12, 15, Green},
          {17, 15, White},
          {27, 15, Red},
          {32, 15, Green},
          {32, 25, White}}},
        {"records of unknown types",
         [](EmfWriter& file) {
             file.Add(4711, {1});
             file.Add(70, {4, 7});
             file.Add(43, {0, 0, 9, 9});
         },
         {{5, 5, Red}}},
    };
    for (const Case& picture : cases) {
        EmfWriter file(40, 40);
        file.NoPen();
        file.Brush(Red);
        picture.draw(file);
        Canvas canvas(60, 60);
        Draw(canvas, Load(file.Finish()), {0, 0, 40, 40});
        ExpectSpots(canvas, picture.spots, picture.what);
    }
}

TEST(Emf, WritesText)
{
    const auto areaOf = [](int32_t align, const std::vector<int32_t>& widths, int32_t angle = 0, bool up = false) {
        EmfWriter file(100, 100);
        if (up) {
            file.Add(17, {8});
            file.Add(10, {0, 100});
            file.Add(9, {1, -1});
        }
        file.Font(-20, angle);
        file.Add(18, {1});
        file.Add(24, {Red});
        file.Add(22, {align});
        file.Add(27, {50, 50});
        file.Text(50, 50, u"HHH", widths);
        if (align & 1) // each text goes on from the last one
            file.Text(0, 0, u"HHH", widths);
        Canvas canvas(100, 100);
        Draw(canvas, Load(file.Finish()), {0, 0, 100, 100});
        return canvas.Drawn();
    };
    const RECT plain = areaOf(0, {});
    EXPECT_NEAR(plain.left, 51, 2);
    EXPECT_NEAR(plain.top, 57, 2);
    EXPECT_NEAR(plain.bottom - plain.top, 15, 2);
    EXPECT_NEAR(areaOf(24, {}).bottom, 50, 1) << "on the baseline";
    EXPECT_NEAR(areaOf(2, {}).right, 49, 2) << "to the left";
    EXPECT_NEAR((areaOf(6, {}).left + areaOf(6, {}).right) / 2, 50, 2) << "centred";
    EXPECT_NEAR(areaOf(0, {16, 16, 16}).right, 98, 3) << "as wide as the file says";
    const RECT upwards = areaOf(24, {}, 900);
    EXPECT_NEAR(upwards.bottom, 49, 2);
    EXPECT_NEAR(upwards.right, 50, 1);
    const RECT continued = areaOf(25, {5, 5, 5}, 900);
    EXPECT_EQ(continued.left, upwards.left);
    EXPECT_EQ(continued.top, areaOf(24, {5, 5, 5}, 900).top - 15);
    EXPECT_EQ(Text(areaOf(24, {}, 2700, true)), Text(upwards)) << "where coordinates count upwards, angles do so too";
    EXPECT_EQ(Text(areaOf(24, {}, INT_MIN)), Text(areaOf(24, {}, INT_MIN % 3600)));
}

TEST(Emf, ReadsTextInTheCharacterSetOfItsFont)
{
    const auto draw = [](const std::function<void(EmfWriter&)>& write) {
        EmfWriter file(100, 100);
        file.Font(-40, 0, 400, 222);
        write(file);
        Canvas canvas(100, 100);
        Draw(canvas, Load(file.Finish()), {0, 0, 100, 100});
        return Text(canvas.Drawn());
    };
    EXPECT_EQ(draw([](EmfWriter& file) {
                  file.Add(108, {10, 10, 2, 0x300, 1, 0, 0}, {std::byte(0xA1), std::byte(0xE0)});
              }),
              draw([](EmfWriter& file) { file.Text(10, 10, u"\u0E01\u0E40"); }));
}

TEST(Emf, IsSharpAndTranslucentAtEverySize)
{
    EmfWriter file(10, 10);
    file.NoPen();
    for (const int32_t color : {Blue, Red}) { // the red one covers the blue one, also when both are translucent
        file.Brush(color);
        file.Add(43, {0, 0, 5, 10});
    }
    const CImage image = Load(file.Finish());
    EXPECT_EQ(image.GetWidth(), 10);
    EXPECT_EQ(image.GetHeight(), 10);
    Canvas canvas(120, 120);
    Draw(canvas, image, {10, 10, 110, 110});
    EXPECT_EQ(Text(canvas.Drawn()), "10,10,60,110");
    EXPECT_EQ(canvas.Pixel(59, 50), Red);
    canvas.Clear();
    Draw(canvas, image, {0, 0, 50, 50}, 128);
    EXPECT_NEAR(int(canvas.Pixel(10, 10) >> 8 & 0xFF), 127, 1);

    // Turned by a quarter about the centre.
    canvas.Clear();
    Gdiplus::TextureBrush brush(image);
    brush.TranslateTransform(10, 0);
    brush.RotateTransform(90);
    Gdiplus::Graphics(canvas.Context()).FillRectangle(brush, {0, 0, 100, 100});
    EXPECT_EQ(Text(canvas.Drawn()), "0,0,10,5");
}

TEST(Emf, KeepsOutlinesOnTheirShapesWhenItIsEnlarged)
{
    EmfWriter file(10, 10);
    file.Brush(Red);
    file.Pen(Blue);
    file.Add(43, {2, 2, 8, 8});
    Canvas canvas(200, 200);
    Draw(canvas, Load(file.Finish()), {0, 0, 200, 200});
    EXPECT_EQ(Text(canvas.Drawn()), "30,30,171,171"); // half of the line lies inside
    ExpectSpots(canvas, {{49, 100, Blue}, {52, 100, Red}, {148, 100, Red}, {151, 100, Blue}}, "enlarged");
}

TEST(Emf, StaysInsideItsTarget)
{
    EmfWriter file(10, 10);
    file.Brush(Red);
    file.Add(43, {-100, -100, 100, 100});
    Canvas canvas(40, 40);
    Draw(canvas, Load(file.Finish()), {10, 10, 30, 30});
    EXPECT_EQ(Text(canvas.Drawn()), "10,10,30,30");
}

// A program may draw on the picture and copy it. It then has the pixels of its own size.
TEST(Emf, BecomesPixelsForItsContext)
{
    EmfWriter file(10, 10);
    file.NoPen();
    file.Brush(Red);
    file.Add(43, {0, 0, 5, 10});
    CImage image = Load(file.Finish());
    EXPECT_TRUE(image.IsMetafile());
    Fill(image.GetDC(), {5, 0, 10, 10}, Green);
    EXPECT_FALSE(image.IsMetafile());
    Canvas canvas(10, 10);
    Draw(canvas, image, {0, 0, 10, 10});
    ExpectSpots(canvas, {{2, 5, Red}, {7, 5, Green}}, "drawn");
    EXPECT_EQ(image.GetPixel(2, 5), Red);
}

TEST(Wmf, DrawsWhatItsRecordsSay)
{
    for (const uint16_t unitsInInch : {960, 0}) {
        WmfWriter file(400, 400, unitsInInch);
        file.Add(0x020B, {0, 0});
        file.Add(0x020C, {400, 400});
        file.Add(0x00F7, {0x300, 0}); // a palette takes the first number
        file.Add(0x02FA, {5, 0, 0, 0, 0});
        file.Add(0x02FC, {0, 0x00FF, 0, 0}); // red
        file.Add(0x012D, {1});
        file.Add(0x012D, {2});
        file.Add(0x0416, {100, 200, 0, 0}); // clips the rectangle
        file.Add(0x041B, {400, 400, 0, 0});
        file.Add(0x012C, {0});
        file.Add(0x01F0, {2});
        file.Add(0x02FC, {0, int16_t(0xFF00), 0, 0}); // green, with the number that is free again
        file.Add(0x012D, {2});
        file.Add(0x0324, {3, 0, 200, 200, 400, 0, 400});
        file.Add(0x0418, {400, 400, 200, 200});
        FileBytes pixel = BitmapHeader(1, 1);
        Append(pixel, 0x0000FFU);
        file.Add(0x0B41, {0x20, 0xCC, 1, 1, 0, 0, 100, 100, 0, 300}, pixel);
        const CImage image = Load(file.Finish());
        EXPECT_EQ(image.GetWidth(), unitsInInch ? 40 : 400);
        Canvas canvas(40, 40);
        Draw(canvas, image, {0, 0, 40, 40});
        ExpectSpots(canvas,
                    {{5, 5, Red},
                     {18, 5, Red},
                     {22, 5, White},
                     {5, 12, White},
                     {2, 30, Green},
                     {18, 22, White},
                     {30, 30, Green},
                     {21, 21, White},
                     {35, 5, Blue},
                     {35, 12, White}},
                    unitsInInch ? "with a size" : "without a size");
    }
}

TEST(Wmf, ShowsAnInvertingPatternInsideItsShape)
{
    WmfWriter file(40, 40, 96);
    file.Add(0x02FA, {5, 0, 0, 0, 0});
    file.Add(0x012D, {0});
    file.Add(0x02FC, {0, 0x00FF, 0, 0}); // red
    file.Add(0x02FC, {0, 0, 0, 0});      // black
    const auto fill = [&](int mode, int brush, int edge) {
        file.Add(0x0104, {mode});
        file.Add(0x012D, {brush});
        file.Add(0x041B, {edge, edge, 0, 0});
    };
    fill(7, 1, 40);
    fill(13, 2, 20);
    fill(7, 1, 40);
    Canvas canvas(40, 40);
    Draw(canvas, Load(file.Finish()), {0, 0, 40, 40});
    ExpectSpots(canvas, {{10, 10, Red}, {30, 30, White}}, "a pattern");
}

TEST(Metafile, MayHaveManyShapesAndPoints)
{
    EmfWriter file(400, 300);
    file.Pen(Blue);
    file.Brush(Red);
    for (int32_t i = 0; i < 50'000; ++i)
        file.Add(43, {i % 390, i % 290, i % 390 + 10, i % 290 + 10});
    std::vector<int32_t> noise{0, 0, 0, 0, 50'000};
    for (int32_t i = 0; i < noise[4]; ++i)
        noise.insert(noise.end(), {i / 125, i * 7919 % 300});
    file.Add(4, noise);
    const CImage image = Load(file.Finish());
    Canvas canvas(400, 300);
    const size_t before = mallinfo2().uordblks;
    const uint64_t start = GetTickCount64();
    Draw(canvas, image, {0, 0, 380, 290});
    EXPECT_LT(GetTickCount64() - start, 5000u) << "thin lines are slow at another size";
    EXPECT_LT(mallinfo2().uordblks, before + 1'000'000) << "painting keeps memory for each step";
}

TEST(Metafile, IsNoPictureWhenItIsDamaged)
{
    EmfWriter emf(10, 10);
    emf.Add(43, {0, 0, 5, 10});
    emf.Text(0, 0, u"text");
    WmfWriter wmf(10, 10, 96);
    wmf.Add(0x041B, {5, 5, 0, 0});
    for (const FileBytes& file : {emf.Finish(), wmf.Finish()}) {
        Load(file);
        for (size_t size = 0; size < file.size(); ++size)
            ASSERT_EQ(CImage().Load(std::span(file).first(size)), E_FAIL) << size;
    }

    const std::function<void(EmfWriter&)> damages[]{
        [](EmfWriter&) {}, // nothing to draw
        [](EmfWriter& file) {
            file.Add(3, {0, 0, 0, 0, 1'000'000'000, 0, 0});
        },
        [](EmfWriter& file) {
            file.Add(84, {0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 4000, 0, 0, 0, 0, 0, 0});
        },
        [](EmfWriter& file) {
            file.Add(35, {0x7FC00000, 0, 0, 0, 0, 0}); // not a number
            file.Add(43, {0, 0, 5, 10});
        },
        [](EmfWriter& file) { // would take minutes to paint
            file.Pen(Blue, 1000);
            for (int i = 0; i < 10'000; ++i)
                file.Add(54, {i % 2 * 10, i % 10});
        },
        [](EmfWriter& file) {
            file.Add(81, {0, 0, 0, 0, 0, 0, 0, 0, 1, 1, 80, 40, 120, 0, 0, SRCCOPY, 9, 9},
                     BitmapHeader(60'000, 60'000));
        },
    };
    for (const auto& damage : damages) {
        EmfWriter file(10, 10);
        damage(file);
        EXPECT_EQ(CImage().Load(file.Finish()), E_FAIL) << &damage - damages;
    }
}

} // namespace
