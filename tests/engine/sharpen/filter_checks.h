// Checks that all filters which look at a pixel's neighbours must pass. `apply(in, firstRow, out)`
// runs the filter on rows of three planes.
#pragma once

#include <gtest/gtest.h>

#include <random>
#include <vector>

#include "engine/base/threads/parallel.h"
#include "support/blocks.h"

namespace qm::test {

constexpr int32_t kNoisePeriod = 100;

// Noise that repeats along each row.
template <class Sample>
std::vector<Sample> MakeRepeatingNoise(int32_t width, int32_t count) {
    std::vector<Sample> picture(size_t{3} * width * count);
    // Seeded by the row count, so pictures of equal count draw the same numbers. With widths of
    // 100 or more each line draws 100 of them, and line n of a long and of a short picture
    // therefore begins alike.
    std::mt19937 random(count);
    for (size_t i = 0; i < picture.size(); ++i) {
        picture[i] = i % width < kNoisePeriod ? Sample(random()) : picture[i - kNoisePeriod];
    }
    return picture;
}

template <class Sample, class Apply>
std::vector<Sample> FilterNoise(int32_t width, int32_t count, int block, int context,
                                const Apply& apply) {
    return FilterInBlocks(
        MakeRepeatingNoise<Sample>(width, count), width, block, context,
        [&](const auto& in, int32_t row, const auto& out, int32_t) { apply(in, row, out); });
}

template <class Sample, class Apply>
void ExpectSameBytesForBlocksAndThreads(int context, const Apply& apply) {
    constexpr int32_t kWidth = 77;
    constexpr int32_t kCount = 430;
    const auto filter = [&](int block, int threads) {
        const ThreadLimit limit(threads);
        return FilterNoise<Sample>(kWidth, kCount, block, context, apply);
    };
    const std::vector<Sample> whole = filter(kCount, 1);
    // A filter that changed nothing would pass the comparison below in any case, so it has to
    // leave a mark first.
    EXPECT_FALSE(whole == MakeRepeatingNoise<Sample>(kWidth, kCount));
    // 430 rows make 26 blocks of 16 and one of 14, or blocks of 400 and 30, so shorter last blocks
    // are covered too.
    for (const int block : {16, 400}) EXPECT_TRUE(filter(block, 8) == whole) << block << " rows";
}

// A row of 70,000 pixels must come out as a short one whose middle is repeated.
template <class Sample, class Apply>
void ExpectLongRowsLikeShortOnes(int context, const Apply& apply) {
    constexpr int32_t kLong = 70000;
    constexpr int32_t kShort = 3 * kNoisePeriod;
    constexpr int32_t kCount = 7;
    const auto longRows = FilterNoise<Sample>(kLong, kCount, kCount, context, apply);
    const auto shortRows = FilterNoise<Sample>(kShort, kCount, kCount, context, apply);
    EXPECT_FALSE(shortRows == MakeRepeatingNoise<Sample>(kShort, kCount));
    for (int32_t line = 0; line < 3 * kCount; ++line) {
        for (int32_t x = 0; x < kLong; ++x) {
            // The first and last 100 columns belong to the ends of the short row, the rest to its
            // middle: x = 34567 goes to 100 + 67 = 167. This needs kLong to be a multiple of the
            // period and a filter that reaches at most 100 columns sideways.
            const int32_t part = x < kNoisePeriod ? 0 : x < kLong - kNoisePeriod ? 1 : 2;
            ASSERT_EQ(longRows[line * kLong + x],
                      shortRows[line * kShort + part * kNoisePeriod + x % kNoisePeriod])
                << "x " << x << ", row " << line / 3;
        }
    }
}

}  // namespace qm::test
