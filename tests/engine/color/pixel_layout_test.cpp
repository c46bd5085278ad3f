/*
 * Checks the helpers that copy, convert, multiply, mask and shift samples through row
 * descriptions. A description holds a start and the steps between rows, pixels and channels, so
 * the same function serves planar and interleaved memory, and one buffer can be source and
 * destination.
 */
#include "engine/color/pixel_layout.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <vector>

namespace qm {
namespace {

TEST(PixelLayout, CopiesBetweenAllLayouts) {
    constexpr int32_t kWidth = 70001;
    constexpr int32_t kCount = 3;
    std::vector<uint8_t> planar(kWidth * kCount * 3);
    for (size_t i = 0; i < planar.size(); ++i) planar[i] = static_cast<uint8_t>(i * 7);
    const auto source = PlanarRows<const uint8_t>(planar.data(), kWidth, kCount, 3);
    // Sized for the largest layout, with four bytes per pixel. The layouts share it, so each round
    // trip must end before the next begins.
    std::vector<uint8_t> memory(4 * kWidth * kCount);
    // The last one starts at byte 2 of a pixel and steps back by one per channel, which puts red
    // at 2, green at 1 and blue at 0.
    const Rows<uint8_t> layouts[] = {
        PlanarRows(memory.data(), kWidth, kCount, 3),
        InterleavedRows(memory.data(), kWidth, kCount, 3),
        {memory.data() + 2, kWidth, kCount, 3, 4 * kWidth, 4, -1},  // blue, green, red, unused
    };
    for (const Rows<uint8_t>& layout : layouts) {
        CopyChannels(source, layout);
        std::vector<uint8_t> back(planar.size());
        CopyChannels<uint8_t>(layout, PlanarRows(back.data(), kWidth, kCount, 3));
        EXPECT_TRUE(back == planar);
        EXPECT_EQ(layout.At(4, 2, 1), source.At(4, 2, 1));
    }
}

TEST(PixelLayout, FloatsAreLimitedAndTruncated) {
    // NaN needs its own rule, since C++ does not define its cast to an integer. Here it becomes 0.
    const std::array<float, 4> values{-3.5f, 70000, 1.9f, NAN};
    std::array<uint16_t, 4> result;
    EXPECT_TRUE(
        FloatToChannels16(PlanarRows(values.data(), 4, 1, 1), PlanarRows(result.data(), 4, 1, 1)));
    EXPECT_EQ(result, (std::array<uint16_t, 4>{0, 65535, 1, 0}));
    const std::atomic<bool> cancel{true};
    EXPECT_FALSE(FloatToChannels16(PlanarRows(values.data(), 4, 1, 1),
                                   PlanarRows(result.data(), 4, 1, 1), &cancel));
}

TEST(PixelLayout, PlatesOfAProof) {
    std::array<uint8_t, 3> a{255, 100, 0};
    const std::array<uint8_t, 3> b{255, 200, 70};
    const Rows<uint8_t> row = InterleavedRows(a.data(), 1, 1, 3);
    // The product is divided by 256 and cut off: 255 * 255 gives 254, and 100 * 200 gives 78.
    MultiplyRgb8(row, InterleavedRows(b.data(), 1, 1, 3), row);
    EXPECT_EQ(a, (std::array<uint8_t, 3>{254, 78, 0}));
    // Bits 0 and 2 keep their channels, channel 1 is cleared, and the result is the number of
    // channels kept.
    EXPECT_EQ(MaskChannels(row, 0b101), 2);
    EXPECT_EQ(a, (std::array<uint8_t, 3>{254, 0, 0}));
}

TEST(PixelLayout, ShiftsRows) {
    const struct {
        int32_t shift;
        std::array<uint8_t, 5> expected;
    } cases[] = {
        {0, {1, 2, 3, 4, 5}}, {2, {1, 1, 1, 2, 3}},  {-1, {2, 3, 4, 5, 5}},
        {4, {1, 1, 1, 1, 1}}, {-4, {5, 5, 5, 5, 5}},
    };
    // Positive shifts move samples to the right, and the gap is filled with the sample at the
    // edge.
    for (const auto& [shift, expected] : cases) {
        std::array<uint8_t, 5> row{1, 2, 3, 4, 5};
        EXPECT_TRUE(ShiftLines(PlanarRows(row.data(), 5, 1, 1), shift));
        EXPECT_EQ(row, expected) << shift;
    }
    std::array<uint8_t, 5> row{1, 2, 3, 4, 5};
    // A shift by the whole width would leave no sample in the row, so it is refused.
    EXPECT_FALSE(ShiftLines(PlanarRows(row.data(), 5, 1, 1), -5));
}

}  // namespace
}  // namespace qm
