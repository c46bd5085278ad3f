/*
 * Turns small regions whose result can be worked out by hand, with both the nearest and the
 * bilinear method. The first test fixes the direction and the centre of the turn, which both
 * methods must share; the second shows that only the bilinear one makes new values.
 */
#include "engine/detect/region_rotation.h"

#include <gtest/gtest.h>

#include <array>
#include <numbers>
#include <numeric>
#include <set>

namespace qm {
namespace {

constexpr auto kQuarter = static_cast<float>(std::numbers::pi / 2);

TEST(RegionRotation, TurnsClockwiseAboutThePoint) {
    std::array<uint8_t, 49> pixels;
    std::iota(pixels.begin(), pixels.end(), uint8_t{0});  // rows of seven
    const Rows<const uint8_t> picture = InterleavedRows<const uint8_t>(pixels.data(), 7, 7, 1);
    for (const auto rotate : {RotateRegionNearest, RotateRegionBilinear}) {
        // The region is 2 by 2 and starts at 2, 2, so the centre 3, 3 with value 3 * 7 + 3 = 24 is
        // its pixel 1, 1. The 23 to its left moves above it, and the 31 below it moves to its
        // left.
        const RowBlock turned = rotate(picture, {2, 2, 4, 4}, {3, 3}, kQuarter);
        const Rows<const uint8_t> rows = turned.As<uint8_t>();
        EXPECT_EQ(rows.At(1, 1), 24);
        EXPECT_EQ(rows.At(1, 0), 23);  // what was at the left is above
        EXPECT_EQ(rows.At(0, 1), 31);
    }
}

TEST(RegionRotation, MixesColoursOnlyWhenItMay) {
    constexpr int kSide = 16;
    std::vector<uint8_t> pixels(kSide * kSide);
    for (int i = 0; i < kSide * kSide; ++i) pixels[i] = (i % kSide + i / kSide) % 2 ? 200 : 100;
    const Rows<const uint8_t> picture =
        InterleavedRows<const uint8_t>(pixels.data(), kSide, kSide, 1);
    const auto countColours = [&](auto rotate) {
        const RowBlock turned = rotate(picture, RECT{5, 5, 11, 11}, POINT{8, 8}, 0.3f);
        const Rows<const uint8_t> rows = turned.template As<uint8_t>();
        std::set<int> found;
        for (int i = 0; i < 36; ++i) found.insert(rows.At(i % 6, i / 6));
        return found.size();
    };
    EXPECT_EQ(countColours(RotateRegionNearest), 2u);
    EXPECT_GT(countColours(RotateRegionBilinear), 4u);
}

}  // namespace
}  // namespace qm
