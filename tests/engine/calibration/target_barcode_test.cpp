/*
 * Builds the brightness profile of a barcode strip and checks that it decodes to its text
 * forwards, but to an empty string when reversed, cut short, empty or uniform. The same strip is
 * then painted into a picture below a skewed quad, to be found there by ReadTargetBarcode.
 */
#include "engine/calibration/target_barcode.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

namespace qm::test {
namespace {

// "R90104" in bars of 2 and 3 columns.
std::vector<int> Strip() {
    constexpr int kValues[] = {6, 10, 6, 17, 6, 5};
    std::vector<int> light(4, 100);
    for (const int value : kValues) {
        // Five bars for each value, highest bit first: 6 is 00110, which gives widths 2, 2, 3, 3,
        // 2.
        for (int bar = 4; bar >= 0; --bar) {
            light.insert(light.end(), value >> bar & 1 ? 3 : 2, 10);
            light.insert(light.end(), 2, 100);
        }
    }
    return light;
}

TEST(TargetBarcode, IsReadInOneDirectionAndWhole) {
    std::vector<int> light = Strip();
    EXPECT_EQ(DecodeTargetBarcode(light), "R90104");
    std::ranges::reverse(light);
    EXPECT_EQ(DecodeTargetBarcode(light), "");
    light = Strip();
    // Takes away the last bar and half of the one before, so the sixth value is incomplete.
    light.resize(light.size() - 8);
    EXPECT_EQ(DecodeTargetBarcode(light), "");
    EXPECT_EQ(DecodeTargetBarcode({}), "");
    EXPECT_EQ(DecodeTargetBarcode(std::vector<int>(100, 7)), "");
}

TEST(TargetBarcode, IsFoundBelowATargetThatStandsAskew) {
    const std::vector<int> strip = Strip();
    const DoubleQuad target{{{40, 30}, {838, 72}, {812, 570}, {14, 528}}};
    const auto transform = TransformQuad(target);
    std::vector<uint8_t> samples(size_t{900} * 700 * 3, 255);
    const Rows<uint8_t> picture = InterleavedRows(samples.data(), 900, 700, 3);
    for (int x = 0; x < 3200; ++x) {
        for (int y = 0; y < 200; ++y) {
            // v runs from 1.01 to 1.08, just below the quad's lower edge. The 3200 steps cover
            // about 320 pixels, so no gaps remain.
            const double u = 0.55 + 0.4 * x / 3200;
            const double v = 1.01 + 0.07 * y / 200;
            DoubleQuad point = QuadFromRect({u, v, 0, 0});
            MapPointsThroughQuad(*transform, point);
            const size_t column = static_cast<size_t>(x) * strip.size() / 3200;
            picture.At(int(point[0].x), int(point[0].y), 1) = static_cast<uint8_t>(strip[column]);
        }
    }
    EXPECT_EQ(ReadTargetBarcode(picture, target, false), "R90104");
    EXPECT_EQ(ReadTargetBarcode(picture, target, true), "");
    // Now the bars are the lighter part: 10 becomes 245 and 100 becomes 155.
    for (uint8_t& sample : samples) sample = static_cast<uint8_t>(255 - sample);
    EXPECT_EQ(ReadTargetBarcode(picture, target, true), "R90104");
}

}  // namespace
}  // namespace qm::test
