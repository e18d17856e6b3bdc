// The thread's caches, fonts, the loading of images, and the clipboard helper.

#include "common/errorhandling/results.h"
#include "common/zri/app/zri_app_module.h"
#include "common/zri/graphics/fonts.h"
#include "common/zri/graphics/image_holder.h"
#include "platform/clipboard.h"
#include "platform/window.h"
#include "tests/zri/support/layoutfixture.h"

#include <fstream>
#include <sstream>
#include <thread>

using namespace ZRILibrary;

namespace {

using NumberCache = ThreadCache<std::shared_ptr<int>>;

bool IsLiveFont(HFONT font)
{
    LOGFONTW description{};
    return GetObjectW(font, sizeof description, &description) != 0;
}

TEST(ThreadCaches, LiveUntilTheLastScopeOfTheirThreadCloses)
{
    std::weak_ptr<int> value;
    {
        const NumberCache outer;
        value = NumberCache().insert(L"key", std::make_shared<int>(7));
        ASSERT_NE(outer.find(L"key"), nullptr);
        std::thread([] { EXPECT_EQ(NumberCache().find(L"key"), nullptr); }).join();
        EXPECT_FALSE(outer.remove(L"other"));
        EXPECT_FALSE(value.expired());
    }
    EXPECT_TRUE(value.expired());
    EXPECT_EQ(NumberCache().find(L"key"), nullptr);
}

TEST(ThreadCaches, AreClearedAtTheEndWhileScopesAreOpen)
{
    const ThreadCacheScope fonts;
    const ThreadObjectRegistry images;
    const HFONT font = fonts.get_font({.face_name = L"Segoe UI"});
    const std::weak_ptr<ImageHolder> image = images.get(L"info.png");
    ASSERT_TRUE(IsLiveFont(font) && !image.expired());
    release_thread_caches();
    EXPECT_FALSE(IsLiveFont(font));
    EXPECT_TRUE(image.expired());
}

TEST(Fonts, EqualDescriptionsShareOneFont)
{
    const ThreadCacheScope fonts;
    FontDescription description{.face_name = L"Segoe UI Light", .height = -16, .weight = 700, .underline = 1};
    const HFONT font = fonts.get_font(description);
    EXPECT_EQ(describe_font(font), description);
    EXPECT_EQ(fonts.get_font(description), font);
    description.italic = 1;
    EXPECT_NE(fonts.get_font(description), font);

    const FontDescription unset = describe_font(fonts.get_font({.face_name = L"", .weight = 0}));
    EXPECT_EQ(unset, (FontDescription{.face_name = L"Segoe UI", .height = -12}));
}

TEST(Fonts, AHolderKeepsOnlyItsLatestFont)
{
    GdiObjectPtr holder;
    const HFONT first = create_font(holder, L"Segoe UI", 10);
    EXPECT_EQ(describe_font(first).height, -13);
    const FontDescription second = describe_font(create_font(holder, std::wstring(40, L'x'), 12, FW_LIGHT, true));
    EXPECT_FALSE(IsLiveFont(first));
    EXPECT_EQ(second, (FontDescription{std::wstring(31, L'x'), -16, FW_LIGHT, 0, 0, 1}));
}

TEST(Images, TheExtensionGivesTheResourceType)
{
    bool metafile = false;
    EXPECT_EQ(image_resource_type(L"a\\b.EMF", &metafile), L"EMF");
    EXPECT_EQ(image_resource_type(L"a.b\\c", &metafile), L"");
    EXPECT_TRUE(metafile);
    EXPECT_EQ(image_resource_type(L"b.wmf"), L"WMF");
    EXPECT_EQ(image_resource_type(L"b.jpg", &metafile), L"PNG");
    EXPECT_FALSE(metafile);
}

TEST(Images, ComeFromTheFileElseFromTheResourcesAndAreShared)
{
    const ThreadObjectRegistry images;
    const ImagePtr info = images.get(L"\\no\\such\\folder\\INFO.png");
    ASSERT_TRUE(info);
    EXPECT_EQ(info->width(), 48);
    EXPECT_EQ(info->gdiplus_form(), nullptr);
    EXPECT_EQ(images.get(L"\\no\\such\\folder\\INFO.png"), info);

    const LayoutFile picture("P1 3 2 0 1 0 1 0 1\n");
    const ImageMode before = set_image_mode(ImageMode::Gdiplus);
    const ImagePtr fromFile = images.get(picture.Path());
    set_image_mode(before);
    ASSERT_TRUE(fromFile && fromFile->gdiplus_form());
    EXPECT_EQ(fromFile->height(), 2);

    const LayoutFile rubbish("no picture");
    for (const std::wstring& path : {rubbish.Path(), std::wstring(L"missing.png"), std::wstring(L"\\")}) {
        EXPECT_EQ(images.get(path), nullptr);
        EXPECT_EQ(images.find(path), nullptr);
    }
}

TEST(Images, OnlyTheBitmapFormRoundsItsColoursDown)
{
    ImageHolder image;
    ASSERT_TRUE(image.load_file(L"button.png", false));
    EXPECT_EQ(image.pixels().GetPixel(50, 16), RGB(254, 254, 254));
    ASSERT_TRUE(image.load_file(L"button.png", true));
    EXPECT_EQ(image.pixels().GetPixel(50, 16), RGB(255, 255, 255));
}

TEST(Images, ABitmapDecodesFromItsHeaderAndBits)
{
    const BITMAPINFOHEADER header{sizeof header, 1, 2, 1, 32, BI_RGB, 0, 0, 0, 0, 0};
    const uint32_t bottomUp[] = {0x0000FF, 0xFF0000};
    const UI_Utils::GdiplusImage image(std::as_bytes(std::span(&header, 1)), std::as_bytes(std::span(bottomUp)));
    EXPECT_EQ(image.pixels().GetPixel(0, 0), RGB(255, 0, 0));
    EXPECT_EQ(image.pixels().GetPixel(0, 1), RGB(0, 0, 255));
    EXPECT_FALSE(UI_Utils::GdiplusImage({}, std::as_bytes(std::span(bottomUp))).is_valid());
}

TEST(Images, ABitmapInMemoryIsAsLongAsItsHeaderSays)
{
    struct {
        BITMAPINFOHEADER header{sizeof(BITMAPINFOHEADER), 9, -2, 1, 1, BI_RGB, 0, 0, 0, 0, 0};
        uint32_t colors[2] = {0x0000FF, 0xFF0000};
    } const info;
    const uint8_t topDown[] = {0x80, 0x80, 0, 0, 0, 0x80, 0, 0}; // rows of nine bits fill four bytes
    const UI_Utils::GdiplusImage image({&info.header, topDown});
    EXPECT_EQ(image.width(), 9);
    EXPECT_EQ(image.pixels().GetPixel(8, 0), RGB(255, 0, 0));
    EXPECT_EQ(image.pixels().GetPixel(0, 1), RGB(0, 0, 255));
    EXPECT_EQ(image.pixels().GetPixel(8, 1), RGB(255, 0, 0));
    EXPECT_FALSE(UI_Utils::GdiplusImage(UI_Utils::DibImageData()).is_valid());
}

TEST(Images, AStreamIsReadWholeAndLeftWhereItWas)
{
    std::istringstream stream("P1 3 2 0 1 0 1 0 1\n");
    stream.seekg(5);
    UI_Utils::GdiplusImage image;
    EXPECT_TRUE(image.load_copy(&stream));
    EXPECT_EQ(image.width(), 3);
    EXPECT_EQ(stream.tellg(), 5);

    std::istringstream rubbish("no picture");
    EXPECT_FALSE(image.load_copy(&rubbish));
    EXPECT_FALSE(image.is_valid());
    EXPECT_FALSE(image.load_copy(nullptr));
    std::ifstream unreadable("/no/such/file");
    EXPECT_THROW(image.load_copy(&unreadable), HRX);
}

TEST(Images, TheSplitterCursorsAreFoundByName)
{
    EXPECT_NE(LoadCursorW(nullptr, L"IDC_SPLITTER_HORZ"), nullptr);
    EXPECT_NE(LoadCursorW(nullptr, L"IDC_SPLITTER_VERT"), nullptr);
}

using Clipboard = LayoutFixture;
TEST_F(Clipboard, ListsItsFormatsUnlessAnotherWindowHoldsIt)
{
    Load("<layout><a/></layout>");
    const HWND window = Root().get_hwnd();
    {
        const OpenedClipboard held(window);
        EmptyClipboard();
        SetClipboardData(CF_UNICODETEXT, L"text");
        EXPECT_THROW(UI_Utils::ClipboardHasFormat(nullptr, CF_UNICODETEXT), HRX);
    }
    EXPECT_TRUE(UI_Utils::ClipboardHasFormat(window, CF_UNICODETEXT));
    EXPECT_FALSE(UI_Utils::ClipboardHasFormat(nullptr, CF_TEXT));
}

} // namespace
