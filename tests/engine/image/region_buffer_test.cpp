/*
 * Exercises a buffer of 16 bit samples that covers a rectangle of a larger picture and is
 * addressed in that picture's coordinates. Pixels go in and out singly or as rectangles, and a
 * physical rectangle, once set, ties them to real measures. Requests to copy that reach outside
 * are refused, whereas measuring and dumping use the part inside.
 */
#include "engine/image/region_buffer.h"

#include <gtest/gtest.h>

#include <array>
#include <filesystem>
#include <vector>

#include "support/temp_folder.h"

namespace qm {
namespace {

TEST(RegionBuffer16, MapsThePlaceOfPixels) {
    RegionBuffer16 buffer({10, 20, 110, 70}, 3);
    ASSERT_TRUE(buffer.IsValid());
    EXPECT_TRUE(buffer.ContainsPoint(109, 69));
    EXPECT_FALSE(buffer.ContainsPoint(110, 20));
    EXPECT_TRUE(buffer.ContainsRect({10, 20, 110, 70}));
    EXPECT_FALSE(buffer.ContainsRect({9, 20, 110, 70}));
    // Without a physical rectangle there is no scale, hence no result.
    EXPECT_FALSE(buffer.PhysicalToPixels({0, 0, 1, 1}));
    buffer.SetPhysicalRect({1, 2, 10, 5});  // 0.1 for each pixel
    // The left edge is 10 + (1.25 - 1) * 10 = 12.5 and the right one 17.5. Rounding goes outwards,
    // to 12 and 18, so that touched pixels are included.
    EXPECT_EQ(buffer.PhysicalToPixels({1.25, 2.25, 0.5, 0.5}), (RECT{12, 22, 18, 28}));
    // The numbers are position and size: 0 to 4 meets 1 to 11 in 1 to 4, which is 3 wide.
    EXPECT_EQ(buffer.ClipToPhysical({0, 3, 4, 40}), (DoubleRect{1, 3, 3, 4}));

    EXPECT_FALSE(RegionBuffer16({5, 5, 5, 9}, 3).IsValid());
    EXPECT_FALSE(RegionBuffer16({0, 0, 5, 9}, 0).IsValid());
}

TEST(RegionBuffer16, TakesAndGivesPixelsInAnyLayout) {
    RegionBuffer16 buffer({10, 20, 14, 23}, 3);
    std::vector<uint16_t> pixels(12);
    for (int i = 0; i < 12; ++i) pixels[i] = uint16_t(i + 1);
    EXPECT_TRUE(
        buffer.PutRect({12, 21, 14, 23}, InterleavedRows<const uint16_t>(pixels.data(), 2, 2, 3)));
    std::array<uint16_t, 3> pixel{};
    EXPECT_TRUE(buffer.GetPixel(13, 22, pixel));
    EXPECT_EQ(pixel, (std::array<uint16_t, 3>{10, 11, 12}));
    EXPECT_FALSE(buffer.GetPixel(14, 22, pixel));
    // Room for two samples is too little for three planes.
    EXPECT_FALSE(buffer.GetPixel(13, 22, std::span(pixel).first(2)));
    EXPECT_TRUE(buffer.PutPixel(12, 21, std::array<uint16_t, 3>{7, 8, 9}));
    std::vector<uint16_t> planar(12);
    EXPECT_TRUE(buffer.GetRect({12, 21, 14, 23}, PlanarRows(planar.data(), 2, 2, 3)));
    // Planes alternate row by row: both pixels of plane 0, then of plane 1 and plane 2, and only
    // then the second row.
    EXPECT_EQ(planar, (std::vector<uint16_t>{7, 4, 8, 5, 9, 6, 7, 10, 8, 11, 9, 12}));
    EXPECT_FALSE(buffer.GetRect({12, 21, 15, 23}, PlanarRows(planar.data(), 3, 2, 3)));

    // Someone else's pixels are used where they are.
    RegionBuffer16 borrowed({0, 0, 2, 2}, PlanarRows(planar.data(), 2, 2, 3));
    EXPECT_TRUE(borrowed.PutPixel(0, 0, std::array<uint16_t, 3>{1, 1, 1}));
    EXPECT_EQ(planar[0], 1);
}

TEST(RegionBuffer16, MeasuresWhatLiesInsideAQuad) {
    RegionBuffer16 buffer({0, 0, 10, 10}, 1);
    buffer.SetPhysicalRect({0, 0, 10, 10});
    for (int y = 0; y < 10; ++y) {
        for (int x = 0; x < 10; ++x) buffer.Samples().At(x, y) = uint16_t(x * 100);
    }
    // Columns 2 to 4 and rows 3 to 6: 200, 300 and 400, four times each.
    DoubleQuad quad{{{2, 3}, {5, 3}, {5, 7}, {2, 7}}};
    // The direction in which the corners run must not matter.
    for (int winding = 0; winding < 2; ++winding) {
        const auto measure = buffer.MeasureQuad(quad, 1);
        ASSERT_TRUE(measure);
        EXPECT_DOUBLE_EQ(measure->means[0], 300);
        // Eight of the twelve samples are 100 away from the mean, which sums to 80000; the divisor
        // is the count less one.
        EXPECT_NEAR(measure->variances[0], 80000.0 / 11, 1e-6);
        ReverseQuadPoints(quad);
    }
    // Where the quad reaches outside, its inner part counts: columns 0 and 1.
    const auto edge = buffer.MeasureQuad({{{-3, 3}, {2, 3}, {2, 7}, {-3, 7}}}, 1);
    ASSERT_TRUE(edge);
    EXPECT_DOUBLE_EQ(edge->means[0], 50);
    EXPECT_FALSE(buffer.MeasureQuad({{{20, 3}, {22, 3}, {22, 7}, {20, 7}}}));
}

TEST(RegionBuffer16, WritesItsSamplesForALook) {
    const test::TempFolder folder;
    RegionBuffer16 buffer({0, 0, 4, 2}, 3);
    EXPECT_TRUE(buffer.DumpRect(folder.File("x"), {1, 0, 9, 9}));
    // The rectangle is cut to 3 x 2 pixels, and 3 * 2 * 3 samples of 2 bytes make 36. The size,
    // planes and bits are added to the name.
    EXPECT_EQ(std::filesystem::file_size(folder.File("x3x2c3_16.raw")), 36U);
}

}  // namespace
}  // namespace qm
