#include "platform/user/region.h"

#include "platform/window.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <bitset>
#include <random>

namespace {

constexpr int side = 16;
using Pixels = std::bitset<side * side>;

Pixels PixelsOf(const std::vector<RECT>& rects)
{
    Pixels pixels;
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x)
            pixels[size_t(y * side + x)] = std::ranges::any_of(rects, [=](const RECT& rect) {
                return PtInRect(&rect, {x, y});
            });
    return pixels;
}

TEST(Region, IsTheSetOfItsPixels)
{
    std::mt19937 random(7);
    const auto edge = [&random] { return int(random() % (side + 1)); };
    for (int round = 0; round < 200; ++round) {
        Region region;
        Pixels expected;
        for (int step = 0; step < 8; ++step) {
            const RECT rect = {edge(), edge(), edge(), edge()};
            const Pixels pixels = PixelsOf({rect});
            switch (random() % 4) {
            case 0:
                region.Subtract(rect);
                expected &= ~pixels;
                break;
            case 1:
                region.Intersect({0, 0, rect.right, rect.bottom});
                expected &= PixelsOf({{0, 0, rect.right, rect.bottom}});
                break;
            default:
                region.Add(rect);
                expected |= pixels;
            }
            ASSERT_EQ(PixelsOf(region.Rects()), expected);
            ASSERT_EQ(region.IsEmpty(), expected.none());
        }
    }
}

} // namespace
