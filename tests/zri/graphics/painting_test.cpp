// Painting, checked by pixels: primitives, images, item trees and the capture of windows.

#include "common/zri/graphics/image_drawing.h"
#include "common/zri/painting/paint_context.h"
#include "common/zri/painting/painted_area.h"
#include "common/zri/zri_image_utils.h"
#include "platform/messages.h"
#include "platform/window.h"
#include "tests/platform/qt/canvas.h"
#include "tests/platform/qt/metafilewriter.h"
#include "tests/zri/support/layoutfixture.h"

using namespace ZRILibrary;

namespace {

constexpr COLORREF Amber = RGB(255, 182, 0);

int RedOf(COLORREF color)
{
    return int(color & 0xFF);
}

// 10 x 10: red on the left, blue on the right.
ImageHolder TwoColors(bool gdiplus)
{
    CImage pixels;
    pixels.Create(10, 10);
    Fill(pixels.GetDC(), {0, 0, 5, 10}, Red);
    Fill(pixels.GetDC(), {5, 0, 10, 10}, Blue);
    ImageHolder image(std::move(pixels));
    if (gdiplus)
        image.convert_to_gdiplus();
    return image;
}

ItemPtr AddItem(ZRItemList& list, uint16_t itemClass, RECT rect, COLORREF color = color_not_set)
{
    const ItemPtr item = list.add_new_item();
    item->props.item_class = itemClass;
    item->props.rect = rect;
    item->props.color = color;
    return item;
}

class Painting : public testing::Test {
protected:
    Canvas canvas{100, 100};
    HDC dc = canvas.Context();
    ZRItemList items;
    std::shared_ptr<PaintContext> context = create_paint_context(PaintKind::Gdi, dc);
};

TEST_F(Painting, FillsLandOnTheirRectangleWhereverItLies)
{
    const RECT rect{30, 40, 60, 80};
    fill_rect_solid_alpha(dc, rect, CLR_INVALID);
    EXPECT_EQ(canvas.Pixel(45, 60), DefaultFillColor);
    fill_rect_gradient_alpha(dc, rect, Red, Green, 255);
    EXPECT_EQ(canvas.Pixel(45, 75), Red);

    canvas.Clear();
    fill_rect_solid_alpha(dc, rect, Blue, 128);
    EXPECT_EQ(Text(canvas.Drawn()), Text(rect));
    EXPECT_NEAR(RedOf(canvas.Pixel(45, 60)), 127, 1);

    canvas.Clear();
    fill_rect_gradient_alpha(dc, rect, Red, Blue, 128);
    EXPECT_EQ(Text(canvas.Drawn()), Text(rect));
    EXPECT_NEAR(RedOf(canvas.Pixel(30, 60)), (255 + RedOf(DefaultFrameColor)) / 2, 1);
    EXPECT_NEAR(RedOf(canvas.Pixel(45, 42)), 255, 5);
    EXPECT_NEAR(RedOf(canvas.Pixel(45, 77)), 127, 5);

    canvas.Clear();
    fill_rect_alpha(dc, {500, 500, 510, 510}, rect, Red, Blue, 128); // stretched, the outer frame with it
    EXPECT_EQ(Text(canvas.Drawn()), Text(rect));
    EXPECT_NEAR(RedOf(canvas.Pixel(31, 60)), (255 + RedOf(DefaultFrameColor)) / 2, 2);
    EXPECT_NEAR(RedOf(canvas.Pixel(45, 70)), 127, 30);
    fill_rect_alpha(dc, {0, 0, 1, 1}, rect, Red, Blue, 255);
    EXPECT_EQ(canvas.Pixel(45, 75), Red);
}

TEST_F(Painting, FramesFollowTheirWidthAndTransparency)
{
    draw_rect_frame(dc, {10, 10, 40, 40}, Blue, 0);
    EXPECT_EQ(Text(canvas.Drawn()), "0,0,0,0");
    draw_rect_frame(dc, {10, 10, 40, 12}, CLR_INVALID, 3);
    EXPECT_EQ(Text(canvas.Drawn()), "10,10,40,12");
    EXPECT_EQ(canvas.Pixel(20, 10), DefaultFrameColor);

    canvas.Clear();
    draw_rect_frame(dc, {10, 10, 40, 40}, Blue, 3, 128);
    EXPECT_EQ(Text(canvas.Drawn()), "10,10,40,40");
    EXPECT_NEAR(RedOf(canvas.Pixel(20, 37)), 127, 1);
    EXPECT_NEAR(RedOf(canvas.Pixel(11, 11)), 63, 1); // two sides meet
    EXPECT_EQ(canvas.Pixel(13, 13), White);
}

TEST_F(Painting, EllipsesFillTheirRectangleAndShadowsFadeAroundIt)
{
    draw_ellipse_frame(dc, {10, 10, 50, 40}, Red, 5);
    fill_ellipse(dc, {10, 10, 50, 40}, Blue);
    EXPECT_EQ(Text(canvas.Drawn()), "10,10,50,40");
    EXPECT_EQ(canvas.Pixel(30, 25), Blue);
    EXPECT_EQ(canvas.Pixel(11, 11), White);

    canvas.Clear();
    Gdiplus::Graphics graphics(dc);
    draw_shadow(graphics, {20, 30, 80, 70});
    EXPECT_EQ(canvas.Pixel(50, 17), White);
    EXPECT_LT(RedOf(canvas.Pixel(50, 23)), 255);
    EXPECT_LT(RedOf(canvas.Pixel(50, 29)), RedOf(canvas.Pixel(50, 23)));
}

TEST_F(Painting, ImagesArePlacedAsTheirFormAllows)
{
    struct Case {
        bool gdiplus;
        ImagePlacement placement;
        const char* drawn;
        POINT blue;
    };
    const Case cases[] = {
        {false, {.rect = {20, 20, 26, 26}, .clip = true}, "20,20,30,30", {27, 22}},
        {false, {.rect = {20, 20, 60, 40}, .scale = true, .angle = 90}, "20,20,60,40", {55, 22}},
        {true, {.rect = {20, 20, 26, 26}}, "20,20,30,30", {27, 22}},
        {true, {.rect = {20, 20, 26, 26}, .clip = true}, "20,20,26,26", {25, 22}},
        {true, {.rect = {20, 20, 60, 40}, .scale = true, .angle = 90}, "30,20,50,40", {35, 38}},
        {true, {.rect = {20, 20, 30, 30}, .angle = -90}, "20,20,30,30", {22, 22}},
        {false, {.rect = {-1'000'000, 0, 60, 4}, .scale = true}, "0,0,60,4", {30, 2}},
    };
    for (const auto& [gdiplus, placement, drawn, blue] : cases) {
        canvas.Clear();
        draw_image_holder(dc, TwoColors(gdiplus), placement);
        EXPECT_EQ(Text(canvas.Drawn()), drawn);
        EXPECT_EQ(canvas.Pixel(blue.x, blue.y), Blue) << drawn;
    }
}

// An EMF picture keeps its GDI+ form, and turns only at its natural size.
TEST_F(Painting, MetafilesAreDrawnAtTheSizeOfTheirItem)
{
    EmfWriter file(10, 10);
    file.NoPen();
    file.Brush(Blue);
    file.Add(43, {5, 0, 10, 10}); // the right half
    ImageHolder image;
    ASSERT_TRUE(image.load(file.Finish(), true));
    const std::pair<ImagePlacement, const char*> cases[] = {
        {{.rect = {20, 20, 60, 40}}, "25,20,30,30"},
        {{.rect = {20, 20, 60, 40}, .scale = true}, "40,20,60,40"},
        {{.rect = {20, 20, 60, 40}, .scale = true, .angle = 180}, "40,20,60,40"},
        {{.rect = {20, 20, 30, 30}, .angle = 180}, "20,20,25,30"},
        {{.rect = {20, 20, 27, 24}, .clip = true}, "25,20,27,24"},
    };
    for (const auto& [placement, drawn] : cases) {
        canvas.Clear();
        draw_image_holder(dc, image, placement);
        EXPECT_EQ(Text(canvas.Drawn()), drawn);
    }
}

TEST_F(Painting, TheTransparencyOfAnItemLeavesASharedImageAlone)
{
    const ImagePtr image = std::make_shared<ImageHolder>(TwoColors(true));
    const ItemPtr faded = AddItem(items, ItemClass::picture, {0, 0, 10, 10});
    faded->props.transparency = 128;
    AddItem(items, ItemClass::set, {20, 0, 30, 10})->props.image = faded->props.image = image;
    context->paint_items(&items);
    EXPECT_NEAR(RedOf(canvas.Pixel(7, 5)), 127, 1);
    EXPECT_EQ(canvas.Pixel(27, 5), Blue);
}

TEST_F(Painting, AMissingImageShowsItsNameInAFrame)
{
    const ItemPtr picture = AddItem(items, ItemClass::picture, {10, 10, 90, 40});
    context->paint_items(&items);
    EXPECT_EQ(Text(canvas.Drawn()), "0,0,0,0");

    picture->props.text = L"gone.png";
    for (const auto& [kind, color] : {std::pair{PaintKind::Gdi, Red}, {PaintKind::Gdiplus, DefaultFrameColor}}) {
        canvas.Clear();
        context->get_context(kind)->paint_items(&items);
        EXPECT_EQ(canvas.Pixel(10, 35), color);
        draw_rect_frame(dc, picture->rect(), White, 3);
        EXPECT_GT(canvas.Drawn().right - canvas.Drawn().left, 30); // the name
    }
}

TEST_F(Painting, BothKindsShareOriginAndClip)
{
    const ItemPtr parent = AddItem(items, ItemClass::set, {0, 0, 40, 40});
    parent->props.clip = parent->props.ellipse = true;
    AddItem(parent->ensure_children(), ItemClass::shape, {0, 0, 90, 90}, Blue);
    AddItem(items, ItemClass::shape, {0, 0, 90, 90}, Red)->set_visible(false);
    for (const PaintKind kind : {PaintKind::Gdi, PaintKind::Gdiplus}) {
        canvas.Clear();
        {
            const PaintStateGuard moved = context->offset_origin(10, 20);
            context->get_context(kind)->paint_items(&items);
        }
        EXPECT_EQ(Text(canvas.Drawn()), "10,20,50,60");
        EXPECT_EQ(canvas.Pixel(30, 40), Blue);
        EXPECT_EQ(canvas.Pixel(11, 21), White);
    }
}

// Counts what it is asked to draw.
class CountingContext : public PaintContext {
public:
    explicit CountingContext(HDC dc) : PaintContext(PaintKind::Gdi, dc) {}
    void draw_shape(const ZRItemProps&) override { ++shapes; }
    void draw_frame(const ZRItemProps&) override {}
    void draw_picture(const ZRItemProps&) override {}
    void draw_text(const ZRItemProps&) override {}

    int shapes = 0;
};

TEST_F(Painting, OnlyItemsInTheRepaintedAreaAreDrawn)
{
    for (LONG top = 0; top < 10'000; top += 10)
        AddItem(items, ItemClass::shape, {0, top, 100, top + 10});
    CountingContext counter(dc);
    const PaintStateGuard scrolled = counter.set_origin(0, -5000);
    counter.paint_items(&items);
    EXPECT_EQ(std::exchange(counter.shapes, 0), 10);

    const PaintStateGuard twoRows = counter.clip({0, 5020, 100, 5040});
    counter.paint_items(&items);
    EXPECT_EQ(std::exchange(counter.shapes, 0), 2);

    const PaintStateGuard nothing = counter.clip({0, 0, 100, 10});
    counter.paint_items(&items);
    EXPECT_EQ(counter.shapes, 0);
}

TEST_F(Painting, TheFocusFrameLiesInTheMarginAndSurvivesARepaintOfItsRim)
{
    const ItemPtr parent = AddItem(items, ItemClass::set, {20, 20, 60, 40});
    const ItemPtr button = AddItem(parent->ensure_children(), ItemClass::shape, {20, 20, 60, 40}, Blue);
    button->props.focus_margin = {3, 2, 3, 4};
    context->set_focused_item(button);
    context->paint_items(&items);
    EXPECT_EQ(Text(canvas.Drawn()), "17,18,63,44");
    EXPECT_EQ(Text(focus_frame_bounds(button->props)), "17,18,63,44");
    for (const auto& [y, color] : {std::pair{18, Amber}, {19, Amber}, {20, White}, {21, Blue}})
        EXPECT_EQ(canvas.Pixel(40, y), color) << y;

    canvas.Clear();
    const PaintStateGuard below = context->clip({0, 40, 100, 100});
    context->paint_items(&items);
    EXPECT_EQ(canvas.Pixel(40, 43), Amber);
}

// Scrolled down by 30. It paints a band under its items, and one where its scroll bar would be.
class ScrolledControl : public ZriControlBase {
public:
    ScrolledControl() { NoteScrollOffset(SB_VERT, 30); }
    void paint_under_items(PaintContext& context) override { Fill(context.get_dc(), {0, 40, 50, 60}, Red); }
    void visit_scrollbar_layer(PaintContext& context) override { Fill(context.get_dc(), {0, 40, 50, 60}, Green); }
};

TEST_F(Painting, AHostedControlIsScrolledButItsScrollBarsAreNot)
{
    const ItemPtr host = AddItem(items, ItemClass::window_slot, {0, 0, 50, 50});
    host->props.clip = true;
    host->window_control = std::make_shared<ScrolledControl>();
    AddItem(*host->window_control->get_items(), ItemClass::shape, {0, 55, 50, 65}, Blue);
    context->paint_items(&items);
    for (const auto& [y, color] : {std::pair{9, White}, {10, Red}, {25, Blue}, {35, White}, {40, Green}, {50, White}})
        EXPECT_EQ(canvas.Pixel(20, y), color) << y;
}

// A window that paints far beyond its edges, in the colour that its user data holds.
HWND AddColoredWindow(HWND parent, RECT place, COLORREF color)
{
    WNDCLASSEXW windowClass{};
    windowClass.lpszClassName = L"Colored";
    windowClass.lpfnWndProc = [](HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        if (message == WM_PRINTCLIENT)
            Fill(reinterpret_cast<HDC>(wParam), {-500, -500, 500, 500},
                 COLORREF(GetWindowLongPtrW(window, GWLP_USERDATA)));
        return DefWindowProcW(window, message, wParam, lParam);
    };
    RegisterClassExW(&windowClass);
    const HWND window =
        CreateWindowExW(0, L"Colored", L"", WS_CHILD | WS_VISIBLE, place.left, place.top, place.right - place.left,
                        place.bottom - place.top, parent, nullptr, nullptr, nullptr);
    SetWindowLongPtrW(window, GWLP_USERDATA, color);
    return window;
}

using Capture = LayoutFixture;
TEST_F(Capture, PrintsTheChosenWindowsEachInsideItsParent)
{
    Load(R"(<layout background_rect="0,0,100,87"><back class="shape" rect="0,0,100,87" color="#00FF00"/></layout>)");
    const HWND root = Root().get_hwnd();
    AddColoredWindow(AddColoredWindow(root, {10, 10, 50, 50}, Red), {20, 20, 70, 70}, Blue);

    const CImage all = capture_window_to_cimage(root, [](HWND) { return true; });
    EXPECT_EQ(all.GetHeight(), 87);
    for (const auto& [place, color] : {std::pair{9, Green}, {10, Red}, {29, Red}, {30, Blue}, {49, Blue}, {50, Green}})
        EXPECT_EQ(all.GetPixel(place, place), color) << place;

    const CImage doubled =
        capture_window_to_cimage(root, [&](HWND each) { return each != root; }, {100, 87}, {200, 174});
    EXPECT_EQ(doubled.GetWidth(), 200);
    EXPECT_EQ(doubled.GetPixel(10, 10), White);
    EXPECT_EQ(doubled.GetPixel(80, 80), Blue);

    EXPECT_FALSE(capture_window_to_image(nullptr, [](HWND) { return true; }).is_valid());
    EXPECT_EQ(CountLogged(L"HWND is not a window: 0x"), 1U);
}

} // namespace
