/*
 * Checks which pixels count as red, how strongly they change and where. FilterMiddle reduces the
 * colour questions to one pixel and its eight neighbours, because the share of red among the nine
 * sets the strength. Other tests run whole pictures through the block helpers and through a
 * selection. The selection has coordinates of its own, so Apply also takes the position of the
 * first pixel.
 */
#include "engine/sharpen/red_eye_filter.h"

#include <gtest/gtest.h>

#include <array>
#include <memory>
#include <vector>

#include "engine/base/threads/parallel.h"
#include "filter_checks.h"
#include "platform/base/region.h"
#include "support/blocks.h"

namespace qm {
namespace {

using Color = std::array<int, 3>;

// The middle of 3x3 pixels of one colour, of which the first `count` are kept and the rest is grey.
template <class Sample = uint16_t>
Color FilterMiddle(const RedEyeSettings& settings, const Color& color, int count) {
    std::vector<Sample> source(27);
    std::vector<Sample> result(27);
    const auto in = PlanarRows(source.data(), 3, 3, 3);
    const auto out = PlanarRows(result.data(), 3, 3, 3);
    for (int i = 0; i < 9; ++i) {
        for (int plane = 0; plane < 3; ++plane) {
            // The middle pixel is always kept and uses up one of the count, so the places before
            // it get one fewer: a count of 3 keeps 0, 1 and 4.
            const bool keep = i == 4 || (i < 4 ? i < count - 1 : i < count);
            in.At(i % 3, i / 3, plane) = Sample(keep ? color[plane] : 100);
        }
    }
    RedEyeFilter(settings, {}).Apply<Sample>(in, 0, out, {});
    return {out.At(1, 1, 0), out.At(1, 1, 1), out.At(1, 1, 2)};
}

TEST(RedEyeFilter, PullsRedTowardsDarkGreen) {
    // Expected: c * (1 - p) + green * darkening * p with p = red pixels / 9 * gain, at most 1.
    const Color red{200 * 257, 40 * 257, 30 * 257};
    RedEyeSettings settings;
    settings.darkening = 0.5;
    EXPECT_EQ(FilterMiddle(settings, red, 9), (Color{5140, 5140, 5140}));
    EXPECT_EQ(FilterMiddle<uint8_t>(settings, {200, 40, 30}, 9), (Color{20, 20, 20}));
    settings.darkening = 0.7;
    // Three of nine at a gain of 1.8 give 0.6. Red becomes 51400 * 0.4 + 10280 * 0.7 * 0.6 =
    // 24877.6, and the fraction is cut, not rounded.
    EXPECT_EQ(FilterMiddle(settings, red, 3), (Color{24877, 8429, 7401}));  // p = 0.6
    EXPECT_EQ(FilterMiddle<uint8_t>(settings, {200, 40, 30}, 3), (Color{96, 32, 28}));
}

TEST(RedEyeFilter, FindsWhatIsRedEnough) {
    const RedEyeSettings settings;
    const auto changes = [&](int red, int green) {
        const Color color{red * 257, green * 257, 0};
        return FilterMiddle(settings, color, 9) != color;
    };
    EXPECT_TRUE(changes(255, 127));
    EXPECT_FALSE(changes(255, 128));
    EXPECT_TRUE(changes(80, 0));
    EXPECT_FALSE(changes(79, 0));
    // The ratio only has to be reached: 256 / 128.
    EXPECT_EQ(FilterMiddle<uint8_t>(settings, {255, 127, 0}, 9), (Color{88, 88, 88}));
    EXPECT_EQ(FilterMiddle<uint8_t>(settings, {79, 0, 0}, 9), (Color{79, 0, 0}));
}

TEST(RedEyeFilter, GivesTheSameBytesForAllBlocksThreadsAndWidths) {
    const RedEyeFilter filter({}, {});
    const auto apply = [&](const auto& in, int32_t row, const auto& out) {
        filter.Apply(in, row, out, {});
    };
    test::ExpectSameBytesForBlocksAndThreads<uint8_t>(filter.ContextRows(), apply);
    test::ExpectSameBytesForBlocksAndThreads<uint16_t>(filter.ContextRows(), apply);
    test::ExpectLongRowsLikeShortOnes<uint8_t>(filter.ContextRows(), apply);
    test::ExpectLongRowsLikeShortOnes<uint16_t>(filter.ContextRows(), apply);
}

TEST(RedEyeFilter, ChangesOnlyTheSelection) {
    constexpr int kWidth = 40;
    constexpr int kCount = 30;
    std::vector<uint8_t> source(size_t{kWidth} * kCount * 3);
    const auto in = PlanarRows(source.data(), kWidth, kCount, 3);
    for (int i = 0; i < kWidth * kCount; ++i) in.At(i % kWidth, i / kWidth, 0) = 200;
    const auto region = std::make_shared<Region>(RECT{110, 205, 120, 215});
    const RedEyeFilter filter({}, {region, 0});
    // The selection grows by one pixel on each side, the reach of a 3 x 3 neighbourhood, and is
    // then cut to the given area: the bottom would be 216 but ends at 212.
    EXPECT_EQ(filter.AffectedRect({100, 200, 140, 212}), (RECT{109, 204, 121, 212}));

    std::vector<uint8_t> whole(source.size());
    const auto out = PlanarRows(whole.data(), kWidth, kCount, 3);
    filter.Apply<uint8_t>(in, 0, out, {100, 200});
    for (int y = 0; y < kCount; ++y) {
        for (int x = 0; x < kWidth; ++x) {
            // The picture starts at (100, 200), so the region's 110 ... 119 and 205 ... 214 become
            // columns 10 ... 19 and rows 5 ... 14. Green is 0 throughout, so full strength turns
            // red into 0 as well.
            const bool inside = x >= 10 && x < 20 && y >= 5 && y < 15;
            ASSERT_EQ(out.At(x, y, 0), inside ? 0 : 200) << x << ", " << y;
        }
    }
    const ThreadLimit one(1);
    EXPECT_EQ(
        test::FilterInBlocks(source, kWidth, 7, filter.ContextRows(),
                             [&](const auto& in, int32_t first, const auto& out, int32_t row) {
                                 // The filter reads its source from row first of the rows handed
                                 // over, but the selection needs the block's place in the picture,
                                 // which is row. Blocks of 7 break at rows 7 and 14, inside the
                                 // selected rows, so a wrong offset would show.
                                 filter.Apply(in, first, out, {100, 200 + row});
                             }),
        whole);
}

}  // namespace
}  // namespace qm
