#include "engine/raw/camera_color.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "support/row_stages.h"

namespace qm {
namespace {

using Words = std::array<uint16_t, 3>;
using Bytes = std::array<uint8_t, 3>;

struct FadeCase {
    double whiteLevel;
    Words in;
    Words faded;  // by the brightest sample
    Words notFaded;
    Words fadedByGreen;  // by green
};

const Matrix3x3 kMatrix{1.5, -0.3, -0.2, -0.25, 1.4, -0.15, 0.05, -0.45, 1.4};

template <class Out, class Apply>
std::array<Out, 3> Develop(Words pixel, const Apply& apply) {
    std::array<Out, 3> result{};
    EXPECT_TRUE(apply(Rows<const uint16_t>(PlanarRows(pixel.data(), 1, 1, 3)),
                      PlanarRows(result.data(), 1, 1, 3)));
    return result;
}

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
    const auto curved = [&](auto in, auto out) { return DevelopRowsToBytes(color, in, out, true); };
    const auto linear = [&](auto in, auto out) {
        return DevelopRowsToBytes(color, in, out, false);
    };
    EXPECT_EQ(Develop<uint8_t>({20000, 30000, 10000}, curved), (Bytes{196, 236, 55}));
    EXPECT_EQ(Develop<uint8_t>({60000, 50000, 20000}, curved), (Bytes{250, 247, 228}));
    EXPECT_EQ(Develop<uint8_t>({60000, 50000, 20000}, linear), (Bytes{195, 177, 119}));
}

TEST(CameraColor, NeutralTablesComeFirst) {
    CameraColor color;
    color.neutral.assign(3, std::vector<uint16_t>(65536, 7));
    color.neutral[2][300] = 9;
    const auto apply = [&](auto in, auto out) { return ApplyCameraMatrixLine16(color, in, out); };
    EXPECT_EQ(Develop<uint16_t>({100, 200, 300}, apply), (Words{7, 7, 9}));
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
    const ChannelAverages neutral = MeasureChannelAverages(rows, {.reference = {500, 500, 500}});
    EXPECT_EQ(neutral.pixels, 2) << "the bright greys are a fifth of all greys";
    EXPECT_EQ(neutral.means, (Words{40000, 40001, 40001}));
    // A white level of 50000 clips at 37500.
    EXPECT_EQ(
        MeasureChannelAverages(rows, {.whiteLevel = 50000, .reference = {500, 500, 500}}).pixels,
        8);
    EXPECT_EQ(MeasureChannelAverages(rows, {.reference = {500, 1, 500}}).pixels, 0);
}

// What all ways of developing make of two rows, with the samples between planes, which must stay.
std::vector<int> DevelopInAllWays(const CameraColor& color, int32_t width) {
    const auto makeRows = [width](auto& samples) {
        auto rows = PlanarRows(samples.data(), width + 1, 2, 3);
        rows.width = width;
        return rows;
    };
    std::vector<uint16_t> source(size_t{6} * (width + 1) - 1);
    std::mt19937 random(width);
    for (size_t i = 0; i < source.size(); ++i) {
        // Stretches of any tones, of dark ones in which nothing fades, and of the very brightest.
        const uint32_t levels[]{65536, 4096, 3};
        const size_t stretch = i % (width + 1) / 100 % 3;
        const uint32_t level = random() % levels[stretch];
        source[i] = static_cast<uint16_t>(stretch == 2 ? 65535 - level : level);
    }
    // Greys fade to themselves or to a hair less, so that the last bit of a double shows.
    const Rows<uint16_t> rows = makeRows(source);
    for (int32_t x = 0; x < width; ++x) rows.At(x, 1, 0) = rows.At(x, 1, 2) = rows.At(x, 1, 1);
    std::vector<int> results;
    for (const auto apply : {ApplyCameraMatrixLine16, ApplyCameraMatrix16}) {
        std::vector<uint16_t> words = source;
        EXPECT_TRUE(apply(color, makeRows(words), makeRows(words)));
        results.insert(results.end(), words.begin(), words.end());
    }
    for (const bool useCurve : {false, true}) {
        std::vector<uint8_t> bytes(source.size(), 77);
        EXPECT_TRUE(DevelopRowsToBytes(color, rows, makeRows(bytes), useCurve));
        results.insert(results.end(), bytes.begin(), bytes.end());
    }
    return results;
}

TEST(CameraColor, QuickFormGivesTheSameToTheLastLevel) {
    const Matrix3x3 matrices[]{
        kMatrix, {1, 0, 0, 0, 1, 0, 0, 0, 1}, {1e9, 1e9, 1e9, -2e4, 0, 7, NAN, -1e300, -1e4}};
    // Tables that carry green across the start of the fading in both directions.
    std::vector<std::vector<uint16_t>> tables(3, std::vector<uint16_t>(65536));
    for (int k = 0; k < 3; ++k) {
        for (int i = 0; i < 65536; ++i) tables[k][i] = static_cast<uint16_t>(i * (2 * k + 1));
    }
    int32_t width = 4096;  // all lengths of the last register come by
    for (const Matrix3x3& matrix : matrices) {
        for (const double whiteLevel : {1.0, 0.83, 0.1, 2e-5, 0.0, 7.0}) {
            for (const bool hasTables : {false, true}) {
                CameraColor color{.matrix = matrix, .whiteLevel = whiteLevel};
                if (hasTables) color.neutral = tables;
                const std::vector<int> quick = DevelopInAllWays(color, ++width);
                const PortableFormsOnly portable;
                EXPECT_TRUE(quick == DevelopInAllWays(color, width))
                    << matrix[0] << ", white level " << whiteLevel << ", tables " << hasTables;
            }
        }
    }
}

TEST(CameraColor, RowsAreIndependent) {
    const CameraColor color{.matrix = kMatrix};
    test::ExpectIndependentRows<uint16_t>([&](const auto& in, const auto& out, int32_t) {
        EXPECT_TRUE(ApplyCameraMatrixLine16(color, in, out));
    });
    test::ExpectIndependentRows<uint16_t, uint8_t>([&](const auto& in, const auto& out, int32_t) {
        EXPECT_TRUE(DevelopRowsToBytes(color, in, out, true));
    });
}

}  // namespace
}  // namespace qm
