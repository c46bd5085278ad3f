/*
 * Checks the noise reduction stage on a made-up picture in which two noisy colours meet at a sharp
 * edge. MakeNoise supplies the source, and the results are compared with given colours, with the
 * stage's own output for other blocks and threads, and with the untouched source. The stage
 * filters 16-bit rows of three planes, also in place, and its Apply returns false when stopped.
 * The last test covers how settings are drawn from an ImageJob.
 */
#include <gtest/gtest.h>

#include <array>
#include <cstdlib>
#include <vector>

#include "engine/base/threads/parallel.h"
#include "engine/frames/image_job.h"
#include "engine/sharpen/noise_reduction_stage.h"
#include "filter_checks.h"
#include "support/blocks.h"

namespace qm {
namespace {

using Color = std::array<int, 3>;

// Two noisy areas, brown up to column 11 and blue behind it.
std::vector<uint16_t> MakeNoise(int width, int count) {
    constexpr Color kBrown{30000, 26000, 20000};
    constexpr Color kBlue{14000, 20000, 34000};
    std::vector<uint16_t> picture;
    for (int y = 0; y < count; ++y) {
        for (int plane = 0; plane < 3; ++plane) {
            for (int x = 0; x < width; ++x) {
                // A fixed pattern instead of random numbers keeps the expected colours valid. It
                // runs from 0 to 199 and adds at most 199 * 16 = 3184, so even 34000 stays within
                // 16 bits. At (0, 0) in plane 1 it is 83 * 7 % 200 = 181, giving 26000 + 2896 =
                // 28896.
                const int noise =
                    (x * 37 + y * 59 + plane * 83) % 200 * ((x + 3 * y + 7) % 200) % 200;
                picture.push_back(uint16_t((x < 12 ? kBrown : kBlue)[plane] + noise * 16));
            }
        }
    }
    return picture;
}

// Expected colours come from a separate program that follows the definition pixel by pixel in
// double precision.
TEST(NoiseReductionStage, GivesTheDefinedColors) {
    constexpr int kWidth = 24;
    constexpr int kCount = 20;
    // Column and row of two opposite corners, where neighbours are missing on two sides, of one
    // place inside the brown, and of the pixels on either side of the edge between columns 11 and
    // 12, whose colours must not mix.
    constexpr int kPlaces[][2] = {{0, 0}, {5, 9}, {11, 10}, {12, 10}, {23, 19}};
    // The cases take colour alone, luminance alone, then both with a higher exposure, a smaller
    // scale and a larger scale.
    const struct {
        double scale;
        int color, luminance;
        double exposure;
        std::array<Color, 5> expected;
    } cases[] = {
        {1,
         40,
         0,
         1,
         {{{31404, 28247, 22101},
           {32524, 28394, 22307},
           {30757, 26658, 20890},
           {15563, 21702, 35725},
           {16456, 22836, 36149}}}},
        {1,
         0,
         60,
         1,
         {{{29803, 28704, 22429},
           {31299, 27942, 22616},
           {31416, 27110, 20778},
           {15034, 22100, 33963},
           {16348, 22623, 33656}}}},
        {1,
         60,
         80,
         2,
         {{{31172, 28031, 21917},
           {31735, 27676, 21695},
           {31361, 27205, 21356},
           {15537, 21670, 35681},
           {16061, 22354, 35492}}}},
        {0.5,
         60,
         80,
         1,
         {{{31242, 28132, 21926},
           {31838, 27656, 21672},
           {31223, 27028, 21216},
           {15541, 21702, 35686},
           {16217, 22472, 35454}}}},
        {1.6,
         60,
         80,
         1,
         {{{30928, 27955, 21968},
           {31880, 27830, 21809},
           {31202, 27077, 21439},
           {15631, 21755, 35668},
           {16310, 22552, 35600}}}},
    };
    std::vector<uint16_t> source = MakeNoise(kWidth, kCount);
    for (const auto& c : cases) {
        const NoiseReductionStage stage({.colorAmount = c.color,
                                         .luminanceAmount = c.luminance,
                                         .scale = c.scale,
                                         .exposureFactor = c.exposure});
        std::vector<uint16_t> result(source.size());
        const auto out = PlanarRows(result.data(), kWidth, kCount, 3);
        ASSERT_TRUE(stage.Apply(PlanarRows(source.data(), kWidth, kCount, 3), 0, out));
        for (int i = 0; i < 5; ++i) {
            for (int plane = 0; plane < 3; ++plane) {
                EXPECT_NEAR(out.At(kPlaces[i][0], kPlaces[i][1], plane), c.expected[i][plane], 2)
                    << "case " << &c - cases << ", place " << i << ", plane " << plane;
            }
        }
    }
}

TEST(NoiseReductionStage, GivesTheSameBytesForAllBlocksAndThreads) {
    constexpr int kWidth = 61;
    constexpr int kCount = 430;
    const NoiseReductionStage stage({.colorAmount = 50, .luminanceAmount = 70});
    EXPECT_EQ(stage.ContextRows(), 14);
    const std::vector<uint16_t> source = MakeNoise(kWidth, kCount);
    const auto filter = [&](int block) {
        // 20 rows of context where the stage asks for 14: extra rows must not change the result.
        return test::FilterInBlocks(source, kWidth, block, 20,
                                    [&](const auto& in, int32_t row, const auto& out, int32_t) {
                                        EXPECT_TRUE(stage.Apply(in, row, out));
                                    });
    };
    const std::vector<uint16_t> whole = filter(kCount);
    EXPECT_NE(whole, source);
    EXPECT_EQ(filter(16), whole);
    EXPECT_EQ(filter(400), whole);
    const ThreadLimit one(1);
    EXPECT_EQ(filter(kCount), whole);
    // In its own memory.
    std::vector<uint16_t> own = source;
    // Source and target share memory here, so the stage must still have the original neighbours of
    // a row when others are already overwritten. The limit to one thread is still in force.
    const auto rows = PlanarRows(own.data(), kWidth, kCount, 3);
    EXPECT_TRUE(stage.Apply(rows, 0, rows));
    EXPECT_EQ(own, whole);
}

TEST(NoiseReductionStage, QuietensVeryLongRows) {
    const NoiseReductionStage stage({.colorAmount = 100, .luminanceAmount = 100});
    test::ExpectLongRowsLikeShortOnes<uint16_t>(stage.ContextRows(),
                                                [&](const auto& in, int32_t row, const auto& out) {
                                                    EXPECT_TRUE(stage.Apply(in, row, out));
                                                });
}

TEST(NoiseReductionStage, LeavesRowsAloneWhenOffOrStopped) {
    std::vector<uint16_t> source = MakeNoise(70000, 2);
    const std::vector<uint16_t> before = source;
    const auto rows = PlanarRows(source.data(), 70000, 2, 3);
    const NoiseReductionStage off({});
    EXPECT_TRUE(off.IsNeutral());
    EXPECT_TRUE(off.Apply(rows, 0, rows));
    EXPECT_EQ(source, before);
    const NoiseReductionStage stage({.colorAmount = 50, .luminanceAmount = 50});
    // The flag is set before the call, so the stage has to give up before it writes anything: the
    // rows are filtered in place and must still equal the source.
    const std::atomic<bool> cancel = true;
    EXPECT_FALSE(stage.Apply(rows, 0, rows, &cancel));
    EXPECT_EQ(source, before);
    EXPECT_TRUE(stage.Apply(rows, 0, rows));
    // Column 69990 of the first row in plane 0 lies beyond what 16 bits can count, so this shows
    // that the far end of a long row is filtered.
    EXPECT_NE(source[69990], before[69990]);
}

TEST(NoiseReductionSettings, AreForCameraRawOnly) {
    // One job is changed step by step: first without a camera raw source, then with one, then as a
    // preview, which switches the reduction off again.
    ImageJob job;
    job.frame.colorNoiseReduction = 30;
    EXPECT_TRUE(NoiseReductionStage(NoiseReductionSettings::FromJob(job)).IsNeutral());
    job.source.isCameraRaw = true;
    EXPECT_EQ(NoiseReductionSettings::FromJob(job).colorAmount, 30);
    job.purpose = ImagePurpose::Preview;
    EXPECT_TRUE(NoiseReductionStage(NoiseReductionSettings::FromJob(job)).IsNeutral());
}

}  // namespace
}  // namespace qm
