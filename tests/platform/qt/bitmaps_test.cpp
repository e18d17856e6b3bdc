#include "tests/platform/qt/canvas.h"

#include <gtest/gtest.h>

namespace {

TEST(Bitmaps, CopiesPartsToTheRightPlace)
{
    Canvas source(20, 20);
    Fill(source.Context(), {10, 10, 12, 12}, Red);
    Canvas target(20, 20);
    OffsetViewportOrgEx(source.Context(), 2, 2, nullptr);
    BitBlt(target.Context(), 5, 5, 4, 4, source.Context(), 8, 8, SRCCOPY);
    EXPECT_EQ(Text(target.Drawn()), "5,5,7,7");

    // Onto itself, overlapping.
    BitBlt(target.Context(), 6, 6, 10, 10, target.Context(), 5, 5, SRCCOPY);
    EXPECT_EQ(target.Pixel(7, 7), Red);
    EXPECT_EQ(target.Pixel(5, 5), Red);
    EXPECT_EQ(target.Pixel(6, 6), Red);
    EXPECT_EQ(target.Pixel(8, 8), White);
}

TEST(Bitmaps, StretchingKeepsEdgesAndAverages)
{
    Canvas source(16, 16);
    for (int x = 0; x < 16; x += 2)
        Fill(source.Context(), {x, 0, x + 1, 16}, 0);
    Canvas target(20, 20);
    StretchBlt(target.Context(), 2, 2, 4, 4, source.Context(), 0, 0, 16, 16, SRCCOPY);
    EXPECT_EQ(Text(target.Drawn()), "2,2,6,6");
    EXPECT_NEAR(int(target.Pixel(3, 3) & 0xFF), 127, 2) << "thin lines become grey, they do not vanish";
}

TEST(Bitmaps, ConstantAndPixelAlphaMultiply)
{
    CImage picture;
    picture.Create(10, 10, CImage::createAlphaChannel);
    Fill(picture.GetDC(), {0, 0, 5, 10}, RGB(0, 0, 0));
    Canvas canvas(10, 10);
    BLENDFUNCTION blend{AC_SRC_OVER, 0, 128, AC_SRC_ALPHA};
    AlphaBlend(canvas.Context(), 0, 0, 10, 10, picture.GetDC(), 0, 0, 10, 10, blend);
    EXPECT_NEAR(int(canvas.Pixel(2, 5) & 0xFF), 127, 1);
    EXPECT_EQ(canvas.Pixel(7, 5), White) << "transparent pixels stay transparent";
    EXPECT_EQ(Text(canvas.Drawn()), "0,0,5,10");

    blend = {AC_SRC_OVER, 0, 255, 0}; // per-pixel alpha is off
    AlphaBlend(canvas.Context(), 0, 0, 10, 10, picture.GetDC(), 0, 0, 10, 10, blend);
    EXPECT_EQ(canvas.Pixel(7, 5), RGB(0, 0, 0));
}

TEST(Bitmaps, TellTheirSize)
{
    const HBITMAP bitmap = CreateCompatibleBitmap(nullptr, 3, 2);
    BITMAP size{};
    EXPECT_NE(GetObjectW(bitmap, sizeof size, &size), 0);
    EXPECT_EQ(size.bmWidth, 3);
    EXPECT_EQ(size.bmHeight, 2);
    EXPECT_EQ(size.bmBitsPixel, 32);
    DeleteObject(bitmap);
}

// 2 x 1 pixels: opaque red, and green with alpha 0x80.
constexpr unsigned char TwoPixelPng[]{
    0x89, 0x50, 0x4E, 0x47, 0x0D, 0x0A, 0x1A, 0x0A, 0x00, 0x00, 0x00, 0x0D, 0x49, 0x48, 0x44, 0x52, 0x00, 0x00,
    0x00, 0x02, 0x00, 0x00, 0x00, 0x01, 0x08, 0x06, 0x00, 0x00, 0x00, 0xF4, 0x22, 0x7F, 0x8A, 0x00, 0x00, 0x00,
    0x0F, 0x49, 0x44, 0x41, 0x54, 0x78, 0x9C, 0x63, 0xF8, 0xCF, 0xC0, 0xF0, 0x1F, 0x08, 0x1B, 0x00, 0x10, 0x79,
    0x03, 0x7E, 0x7D, 0x63, 0xCE, 0xD7, 0x00, 0x00, 0x00, 0x00, 0x49, 0x45, 0x4E, 0x44, 0xAE, 0x42, 0x60, 0x82};

TEST(Images, LoadedPicturesBlendByTheirAlpha)
{
    CImage image;
    ASSERT_EQ(image.Load(std::as_bytes(std::span(TwoPixelPng))), S_OK);
    EXPECT_EQ(image.GetWidth(), 2);
    EXPECT_EQ(image.GetHeight(), 1);
    Canvas canvas(4, 4);
    image.Draw(canvas.Context(), {1, 1, 3, 2}, {0, 0, 2, 1});
    EXPECT_EQ(canvas.Pixel(1, 1), Red);
    EXPECT_EQ(canvas.Pixel(2, 1), RGB(127, 255, 127));
    EXPECT_EQ(Text(canvas.Drawn()), "1,1,3,2");
}

TEST(Images, BytesThatAreNoPictureLeaveTheOldOne)
{
    CImage image;
    image.Create(5, 6);
    const unsigned char rubbish[]{1, 2, 3, 4};
    EXPECT_TRUE(FAILED(image.Load(std::as_bytes(std::span(rubbish)))));
    EXPECT_TRUE(FAILED(image.Load({})));
    EXPECT_EQ(image.GetHeight(), 6);
    EXPECT_FALSE(image.Create(0, 5));
}

TEST(Images, OwnershipMovesWithTheBitmap)
{
    CImage first;
    first.Attach(CreateCompatibleBitmap(nullptr, 7, 8));
    CImage second = std::move(first);
    EXPECT_TRUE(first.IsNull());
    EXPECT_EQ(second.GetWidth(), 7);
    const HBITMAP bitmap = second.Detach();
    EXPECT_TRUE(second.IsNull());
    EXPECT_EQ(second.GetWidth(), 0);
    EXPECT_TRUE(DeleteObject(bitmap));
}

} // namespace
