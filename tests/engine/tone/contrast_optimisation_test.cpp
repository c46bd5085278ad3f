/*
 * Checks the correction that opens shadows and stretches local contrast, on synthetic pictures
 * with 8 or 16 bits and one or three planes. MakePicture builds a picture, and Check corrects it
 * in place and compares five pixels with stored numbers. The tests for threads and flat areas need
 * no such numbers, as they compare results with each other or within one picture.
 */
#include "engine/tone/contrast_optimisation.h"

#include <gtest/gtest.h>

#include "engine/base/threads/parallel.h"
#include "engine/frames/frame_settings.h"

namespace qm {
namespace {

// Soft shadows with a coarse pattern.
template <class Sample>
SpooledRows MakePicture(int32_t width, int32_t height, int planes) {
    auto image = SpooledRows::Create(width, height, planes, sizeof(Sample), "");
    const Rows<Sample> rows = image->All<Sample>();
    const int64_t top = sizeof(Sample) == 1 ? 255 : 65535;
    for (int32_t y = 0; y < height; ++y) {
        for (int32_t x = 0; x < width; ++x) {
            for (int c = 0; c < planes; ++c) {
                // The remainder stays below 200, so no sample reaches half of the top value: with
                // 8 bits the largest is 255 * 199 / 400 = 126. The plane offset of 20 gives the
                // pixel at (0, 0) the values 0, 12 and 25, which the first case lifts to 14, 21
                // and 28.
                rows.At(x, y, c) =
                    static_cast<Sample>(top * ((x * 7 + y * 3 + c * 20) % 200) / 400);
            }
        }
    }
    return std::move(*image);
}

struct ContrastCase {
    int planes;
    ContrastSettings settings;
    std::vector<int> expected;  // samples at (0, 0), (10, 3), (57, 20), (150, 39), (299, 11)
};

template <class Sample>
void Check(const ContrastCase& test, int tolerance) {
    const SpooledRows image = MakePicture<Sample>(300, 40, test.planes);
    ASSERT_TRUE(ApplyContrastOptimisation(image, test.settings));
    size_t i = 0;
    for (const auto& [x, y] : {std::pair(0, 0), {10, 3}, {57, 20}, {150, 39}, {299, 11}}) {
        for (int c = 0; c < test.planes; ++c) {
            // The planes of one pixel stand next to each other in expected, so i has to advance in
            // the order of both loops.
            EXPECT_NEAR(image.All<Sample>().At(x, y, c), test.expected[i++], tolerance)
                << x << ", " << y << ", plane " << c;
        }
    }
}

// The expected values were computed in doubles, the correction works in floats.
TEST(ContrastOptimisation, OpensTheShadows) {
    Check<uint8_t>(
        {3, {50, 25, 25}, {14, 21, 28, 50, 63, 75, 40, 51, 63, 106, 119, 4, 80, 93, 105}}, 1);
    Check<uint8_t>({1, {100, 100, 100}, {0, 101, 80, 155, 142}}, 1);
    Check<uint16_t>({3,
                     {100, 50, 60},
                     {3135, 8951, 14769, 18576, 22458, 26341, 16775, 21067, 25358, 27820, 30969,
                      2635, 22069, 25361, 28654}},
                    4);
    Check<uint16_t>({1, {50, 25, 25}, {0, 13194, 11040, 27360, 20643}}, 4);
}

TEST(ContrastOptimisation, ThreadsGiveTheSameBytes) {
    std::vector<uint16_t> first;
    for (const int threads : {1, 8}) {
        const ThreadLimit limit(threads);
        const SpooledRows image = MakePicture<uint16_t>(70000, 9, 3);
        ASSERT_TRUE(ApplyContrastOptimisation(image, {}));
        const uint16_t* samples = image.All<uint16_t>().data;
        const std::vector<uint16_t> result(samples, samples + 70000 * 9 * 3);
        // The first run, with one thread, becomes the reference for the second and is compared
        // with itself.
        if (first.empty()) first = result;
        EXPECT_TRUE(first == result);
    }
}

TEST(ContrastOptimisation, FlatAreasStayFlat) {
    constexpr int32_t kWidth = 301;
    constexpr int32_t kHeight = 41;
    for (int level = 0; level < 256; ++level) {
        std::vector<uint8_t> samples(size_t{kWidth} * kHeight * 3, static_cast<uint8_t>(level));
        ASSERT_TRUE(ApplyPreviewContrast(PlanarRows(samples.data(), kWidth, kHeight, 3), {}));
        // The correction may shift the level as a whole, so the comparison is with the first
        // corrected sample and not with level.
        const std::vector<uint8_t> flat(samples.size(), samples[0]);
        EXPECT_TRUE(samples == flat) << level;
    }
}

TEST(ContrastOptimisation, EdgesOfTheSettings) {
    // A flat area moves a tenth of the way to the middle of its range of 20 levels.
    const std::vector<uint8_t> flat(3, 100);
    std::vector<uint8_t> result(3);
    const auto in = PlanarRows<const uint8_t>(flat.data(), 3, 1, 1);
    StretchTileContrast<uint8_t>(in, PlanarRows(result.data(), 3, 1, 1), flat, flat);
    // The exact value is 102.75, and the fraction is cut off.
    EXPECT_EQ(result, (std::vector<uint8_t>(3, 102)));  // 100 + 0.1 * (127.5 - 100)

    // A shadow width of 0 is 1 percent: only levels below 2.55 change.
    const ShadowTone<uint8_t> narrow({.strength = 100, .shadowWidth = 0, .saturation = 100});
    std::vector<uint8_t> levels{2, 3, 200};
    const auto row = PlanarRows(levels.data(), 3, 1, 1);
    // Source and target are the same rows, so the correction has to work in place.
    narrow.Apply(row, row);
    EXPECT_EQ(levels, (std::vector<uint8_t>{2, 3, 200}));  // 2 + (3 - 2) * 2 * 0.385^2 = 2.3

    // Four planes are refused, while a picture of a single pixel is accepted.
    EXPECT_FALSE(ApplyContrastOptimisation(MakePicture<uint8_t>(4, 4, 4), {}));
    EXPECT_TRUE(ApplyContrastOptimisation(MakePicture<uint8_t>(1, 1, 3), {}));
    FrameSettings frame;
    frame.contrastShadowWidth = 7;
    EXPECT_EQ(GetContrastSettings(frame).shadowWidth, 7);
}

}  // namespace
}  // namespace qm
