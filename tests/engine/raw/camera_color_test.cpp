/*
 * Checks how raw camera pixels become output samples, and how average channel values are measured
 * for neutral colours. Most tests send a single pixel through Develop, which takes a lambda that
 * binds a CameraColor to the function under test, and compare exact integers. As the lambdas
 * capture the colour by reference, a later change to it affects the next call. The last test runs
 * whole blocks of rows through both the 16-bit and the byte path.
 */
#include "engine/raw/camera_color.h"

#include <gtest/gtest.h>

#include "support/row_stages.h"

namespace qm {
namespace {

using Words = std::array<uint16_t, 3>;
using Bytes = std::array<uint8_t, 3>;

// One pixel with its expected results when fading follows the brightest sample, when it is
// switched off and when it follows green.
struct FadeCase {
    double whiteLevel;
    Words in;
    Words faded;  // by the brightest sample
    Words notFaded;
    Words fadedByGreen;  // by green
};

// Each row adds up to 1, so equal channels stay equal. The pixel 20000, 30000, 10000 gives 30000 -
// 9000 - 2000 = 19000 in red.
const Matrix3x3 kMatrix{1.5, -0.3, -0.2, -0.25, 1.4, -0.15, 0.05, -0.45, 1.4};

// Takes the pixel by value and lays it out as three planes of one sample. A refused call is
// reported as a failure, but the result is still returned and compared.
template <class Out, class Apply>
std::array<Out, 3> Develop(Words pixel, const Apply& apply) {
    std::array<Out, 3> result{};
    EXPECT_TRUE(apply(Rows<const uint16_t>(PlanarRows(pixel.data(), 1, 1, 3)),
                      PlanarRows(result.data(), 1, 1, 3)));
    return result;
}

// Fading pulls the three matrix results towards their mean and does so before clipping. In the
// last case the matrix gives -7000, 78500 and 1500 with a mean of 24333. About 0.338 of each
// distance remains, so red becomes 13748 although it would clip to 0 unfaded. With a white level
// of 0 nothing fades.
TEST(CameraColor, HighlightsFadeToGrey) {
    const FadeCase cases[] = {
        {1,
         {20000, 30000, 10000},
         {19000, 35500, 1500},
         {19000, 35500, 1500},
         {19000, 35500, 1500}},
        {1,
         {60000, 50000, 20000},
         {53010, 46592, 31896},
         {65535, 52000, 8500},
         {65535, 51576, 10330}},
        {0.5,
         {20000, 30000, 10000},
         {18778, 24351, 12867},
         {19000, 35500, 1500},
         {18830, 26944, 10224}},
        {0,
         {60000, 65000, 20000},
         {65535, 65535, 1750},
         {65535, 65535, 1750},
         {65535, 65535, 1750}},
        {1, {10000, 60000, 20000}, {13748, 42632, 16619}, {0, 65535, 1500}, {0, 65535, 2950}}};
    for (const FadeCase& test : cases) {
        CameraColor color{.matrix = kMatrix, .whiteLevel = test.whiteLevel};
        const auto byBrightest = [&](auto in, auto out) {
            return ApplyCameraMatrixLine16(color, in, out);
        };
        const auto byGreen = [&](auto in, auto out) { return ApplyCameraMatrix16(color, in, out); };
        EXPECT_EQ(Develop<uint16_t>(test.in, byBrightest), test.faded);
        EXPECT_EQ(Develop<uint16_t>(test.in, byGreen), test.fadedByGreen);
        color.fadesHighlights = false;
        EXPECT_EQ(Develop<uint16_t>(test.in, byBrightest), test.notFaded);
    }
}

TEST(CameraColor, QuickPicturesGetGammaAndContrast) {
    const CameraColor color{.matrix = kMatrix};
    const auto curved = [&](auto in, auto out) { return DevelopRowsToBytes(color, in, out); };
    // The matrix alone gives 19000, 35500 and 1500, which would be about 74, 138 and 6 as bytes.
    // The rest of the rise comes from the curve.
    EXPECT_EQ(Develop<uint8_t>({20000, 30000, 10000}, curved), (Bytes{196, 236, 55}));
    EXPECT_EQ(Develop<uint8_t>({60000, 50000, 20000}, curved), (Bytes{250, 247, 228}));
}

TEST(CameraColor, NeutralTablesComeFirst) {
    CameraColor color;
    // One table per channel with an entry for every 16-bit value, so any sample is a valid index.
    color.neutral.assign(3, std::vector<uint16_t>(65536, 7));
    color.neutral[2][300] = 9;
    const auto apply = [&](auto in, auto out) { return ApplyCameraMatrixLine16(color, in, out); };
    EXPECT_EQ(Develop<uint16_t>({100, 200, 300}, apply), (Words{7, 7, 9}));
    // Two tables cannot serve three channels, and the call has to return false.
    color.neutral.pop_back();
    Words pixel{};
    const auto row = PlanarRows(pixel.data(), 1, 1, 3);
    EXPECT_FALSE(ApplyCameraMatrixLine16(color, row, row));
}

TEST(CameraColor, MeasuresNeutralsNearAReference) {
    // 10 green pixels, 8 dark greys, 2 bright ones and one that is blown.
    std::vector<uint16_t> samples;
    const auto add = [&](int count, Words pixel) {
        for (int i = 0; i < count; ++i) samples.insert(samples.end(), pixel.begin(), pixel.end());
    };
    add(10, {1000, 20000, 1000});
    add(8, {10000, 10000, 10100});
    add(2, {40000, 40001, 40001});
    add(1, {65535, 65535, 65535});
    const auto rows = InterleavedRows<const uint16_t>(samples.data(), 21, 1, 3);

    const ChannelAverages all = MeasureChannelAverages(rows);
    EXPECT_EQ(all.pixels, 20);
    EXPECT_EQ(all.means, (Words{8500, 18000, 8540}));  // (10000 + 80000 + 80000) / 20, ..
    // The reference gives proportions, not a level: 500, 500, 500 matches greys of 10000 as well
    // as 40000. The green pixels drop out, and of the ten greys only the bright ones count.
    const ChannelAverages neutral = MeasureChannelAverages(rows, {.reference = {500, 500, 500}});
    EXPECT_EQ(neutral.pixels, 2) << "the bright greys are a fifth of all greys";
    EXPECT_EQ(neutral.means, (Words{40000, 40001, 40001}));
    // A white level of 50000 clips at 37500.
    EXPECT_EQ(
        MeasureChannelAverages(rows, {.whiteLevel = 50000, .reference = {500, 500, 500}}).pixels,
        8);
    // No pixel has so little green compared with red and blue, so the count is 0.
    EXPECT_EQ(MeasureChannelAverages(rows, {.reference = {500, 1, 500}}).pixels, 0);
}

TEST(CameraColor, RowsAreIndependent) {
    const CameraColor color{.matrix = kMatrix};
    test::ExpectIndependentRows<uint16_t>([&](const auto& in, const auto& out, int32_t) {
        EXPECT_TRUE(ApplyCameraMatrixLine16(color, in, out));
    });
    test::ExpectIndependentRows<uint16_t, uint8_t>([&](const auto& in, const auto& out, int32_t) {
        EXPECT_TRUE(DevelopRowsToBytes(color, in, out));
    });
}

}  // namespace
}  // namespace qm
