/*
 * Runs the sharpening and grain filters over small computed pictures and compares the samples.
 * MakePicture supplies the same uneven picture on each call, so results can be held against fixed
 * numbers or against another run of the filter. The stage reads rows above and below the one it
 * writes; ContextRows tells how many, and the block tests pass that number to the helper that cuts
 * a picture into blocks. The last test goes from a job's settings to the decision whether the
 * stage runs at all.
 */
#include "engine/sharpen/sharpen_stage.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "engine/base/threads/parallel.h"
#include "engine/frames/image_job.h"
#include "filter_checks.h"
#include "support/blocks.h"

namespace qm {
namespace {

// The arguments follow the order of the columns in the table of expected values. Fields that
// aren't set here keep the defaults of SharpenSettings, so a change of those defaults can change
// the expected rows.
SharpenSettings Usm(int radius, int threshold, int intensity, int upTo, int oversharpen, int light,
                    int dark, bool soft, bool negative) {
    SharpenSettings settings;
    settings.mode = SharpenMode::Usm;
    settings.radius = radius;
    settings.threshold = threshold;
    settings.intensity = intensity;
    settings.sharpenUpTo = upTo;
    settings.oversharpen = oversharpen;
    settings.lightContour = light;
    settings.darkContour = dark;
    settings.shadowsSoft = soft;
    settings.isNegative = negative;
    return settings;
}

SharpenSettings Grain(int threshold, int intensity) {
    SharpenSettings settings;
    settings.mode = SharpenMode::Grain;
    settings.grainThreshold = threshold;
    settings.grainIntensity = intensity;
    return settings;
}

// An uneven picture around middle grey, planar; 16-bit values are the 8-bit ones times 257.
template <class Sample>
std::vector<Sample> MakePicture(int width, int count, int planes, double contrast) {
    // Samples are stored row by row, and within a row plane by plane: all of plane 0 for y = 0,
    // then plane 1 for y = 0, and so on. PlanarRows views in this file rely on this order.
    std::vector<Sample> picture;
    for (int y = 0; y < count; ++y) {
        for (int plane = 0; plane < planes; ++plane) {
            for (int x = 0; x < width; ++x) {
                // The noise lies between 20 and 219. For x = 0, y = 3, plane 0 it is 177 * 16 %
                // 200 + 20 = 52.
                const int noise =
                    (x * 37 + y * 59 + plane * 83) % 200 * ((x + 3 * y + 7) % 200) % 200 + 20;
                // Contrast pulls the noise towards 120 or away from it, and the fraction is cut
                // off: 52 at contrast 0.3 gives 120 - 20.4, thus 99. The highest contrast used
                // here, 1.2, spans 0 to 238 and still fits into 8 bits. More than that would wrap
                // in the cast to the sample type.
                const int level = int(120 + (noise - 120) * contrast);
                picture.push_back(Sample(level * (sizeof(Sample) == 2 ? 257 : 1)));
            }
        }
    }
    return picture;
}

// The fourth of seven rows, plane by plane.
template <class Sample>
std::vector<std::vector<int>> FilterMiddleRow(const SharpenSettings& settings, int planes,
                                              double contrast) {
    // Seven rows leave three above and three below the middle one, as many as the grain filter
    // asks for as context. The width of 11 likewise leaves columns in the middle with full
    // surroundings.
    std::vector<Sample> source = MakePicture<Sample>(11, 7, planes, contrast);
    std::vector<Sample> result(size_t{11} * planes);
    // Input and output views count rows separately. Row 3 of the source is filtered into row 0 of
    // a result that has just one row.
    SharpenStage(settings).Apply<Sample>(PlanarRows(source.data(), 11, 7, planes), 3,
                                         PlanarRows(result.data(), 11, 1, planes));
    std::vector<std::vector<int>> rows;
    for (int plane = 0; plane < planes; ++plane) {
        rows.emplace_back(result.begin() + 11 * plane, result.begin() + 11 * (plane + 1));
    }
    return rows;
}

// Expected rows were computed pixel by pixel from the definition of the filters, in whole numbers
// and fractions, by a separate program.
TEST(SharpenStage, GivesTheDefinedValues) {
    // The outer columns serve as a check on the picture itself, as they have no full surroundings
    // and pass through unfiltered. The first value of the first case is 99, the source sample, and
    // its 16-bit twin starts with 99 * 257 = 25443. How many columns stay depends on the filter:
    // with radius 1 the second column changes already, while the grain cases keep three on either
    // side.
    const struct {
        int planes;
        int bits;
        double contrast;
        SharpenSettings settings;
        std::vector<std::vector<int>> expected;
    } cases[] = {
        {1,
         8,
         0.3,
         Usm(1, 10, 15, 100, 20, 50, 50, false, false),
         {{99, 94, 133, 109, 128, 85, 149, 93, 143, 144, 96}}},
        {1,
         8,
         0.5,
         Usm(2, 0, 30, 60, 100, 80, 40, false, false),
         {{86, 89, 144, 106, 126, 71, 183, 84, 178, 145, 81}}},
        {1,
         8,
         0.4,
         Usm(3, 30, 500, 100, 0, 100, 100, false, false),
         {{92, 95, 127, 92, 128, 80, 151, 91, 140, 140, 88}}},
        {1,
         8,
         0.3,
         Usm(1, 5, 40, 50, 20, 50, 50, true, false),
         {{99, 109, 119, 112, 113, 102, 149, 110, 137, 138, 96}}},
        {1,
         8,
         0.3,
         Usm(2, 5, 100, 50, 20, 50, 50, true, true),
         {{99, 101, 128, 106, 124, 85, 127, 93, 127, 135, 96}}},
        {3,
         8,
         0.3,
         Usm(1, 10, 20, 100, 20, 50, 50, false, false),
         {{99, 94, 121, 99, 122, 89, 143, 94, 145, 127, 96},
          {138, 91, 89, 92, 140, 132, 91, 127, 141, 89, 144},
          {116, 95, 117, 91, 98, 115, 99, 99, 145, 112, 131}}},
        {3,
         8,
         0.5,
         Usm(3, 0, 40, 60, 100, 60, 90, true, false),
         {{86, 89, 129, 117, 121, 71, 158, 83, 146, 145, 81},
          {150, 94, 76, 104, 151, 142, 71, 137, 142, 82, 160},
          {114, 100, 123, 91, 81, 114, 84, 92, 138, 120, 139}}},
        {1,
         16,
         0.3,
         Usm(1, 10, 15, 100, 20, 50, 50, false, false),
         {{25443, 24170, 34241, 28031, 32985, 21973, 38191, 23926, 36824, 36974, 24672}}},
        {1,
         16,
         0.5,
         Usm(3, 0, 30, 60, 100, 80, 40, false, true),
         {{22102, 22873, 33153, 25909, 32769, 13685, 40863, 16191, 37522, 37265, 20817}}},
        {3,
         16,
         0.3,
         Usm(2, 10, 20, 100, 20, 50, 50, false, false),
         {{25443, 25957, 30867, 25400, 31542, 23130, 36237, 24137, 37214, 34695, 24672},
          {35466, 26728, 22705, 23601, 36168, 34181, 22873, 32618, 35993, 24929, 37008},
          {29812, 27756, 29839, 23438, 25374, 29812, 24929, 25422, 37684, 30840, 33667}}},
        {3,
         16,
         1.2,
         Usm(3, 5, 50, 40, 50, 60, 90, true, false),
         {{9766, 11565, 36237, 29165, 29755, 524, 56091, 9439, 46774, 46260, 6682},
          {49344, 14906, 3598, 19669, 47609, 45608, 1115, 46871, 44204, 7710, 55512},
          {26985, 18504, 32639, 10513, 5951, 27522, 10036, 15732, 41891, 30840, 42405}}},

        {1, 8, 0.08, Grain(15, 50), {{114, 115, 121, 118, 119, 115, 122, 116, 124, 124, 113}}},
        {1, 8, 0.2, Grain(15, 100), {{106, 107, 123, 117, 116, 117, 117, 118, 130, 130, 104}}},
        {3,
         8,
         0.3,
         Grain(20, 80),
         {{99, 101, 125, 115, 115, 111, 121, 113, 135, 135, 96},
          {138, 104, 93, 116, 122, 119, 110, 119, 133, 97, 144},
          {116, 108, 121, 112, 112, 118, 113, 115, 130, 120, 131}}},
        {1,
         16,
         0.08,
         Grain(15, 50),
         {{29298, 29555, 31097, 30260, 30599, 29618, 31422, 29933, 31868, 31868, 29041}}},
        {3,
         16,
         0.2,
         Grain(12, 100),
         {{27242, 27499, 31611, 30111, 29875, 30079, 30095, 30357, 33410, 33410, 26728},
          {33924, 28013, 26214, 30809, 29935, 29576, 29319, 28753, 32896, 26985, 34952},
          {30069, 28784, 31097, 30032, 30148, 29524, 29833, 29587, 32639, 30840, 32639}}},
        {1,
         16,
         0.5,
         Grain(10, 70),
         {{22102, 22873, 33153, 27913, 28644, 20471, 38479, 23357, 37522, 37265, 20817}}},

    };
    for (const auto& c : cases) {
        const auto row = c.bits == 8 ? FilterMiddleRow<uint8_t>(c.settings, c.planes, c.contrast)
                                     : FilterMiddleRow<uint16_t>(c.settings, c.planes, c.contrast);
        // The distance from the start of the table gives the number of the failing case, as the
        // settings have no name to print.
        EXPECT_EQ(row, c.expected) << "case " << &c - cases;
    }
}

template <class Sample>
std::vector<Sample> FilterInBlocks(const SharpenStage& stage, const std::vector<Sample>& picture,
                                   int width, int block) {
    // The helper hands over a view of the input, the row in it where the block starts, and the
    // output view. Its last argument isn't needed, because this filter doesn't depend on where a
    // block lies in the picture.
    return test::FilterInBlocks(
        picture, width, block, stage.ContextRows(),
        [&](const auto& in, int32_t row, const auto& out, int32_t) { stage.Apply(in, row, out); });
}

template <class Sample>
void ExpectSameBytesEachWay(const SharpenStage& stage) {
    constexpr int kWidth = 203;
    constexpr int kCount = 450;
    const auto source = MakePicture<Sample>(kWidth, kCount, 3, 0.2);
    const auto whole = FilterInBlocks(stage, source, kWidth, kCount);
    // Without this check a stage that copies its input would pass the comparisons below.
    EXPECT_NE(whole, source);
    // 450 rows in blocks of 16 end with a block of two rows, fewer than the three that the grain
    // filter needs as context. Blocks of 400 leave an uneven rest of 50. Both must join without a
    // seam.
    EXPECT_EQ(FilterInBlocks(stage, source, kWidth, 16), whole);
    EXPECT_EQ(FilterInBlocks(stage, source, kWidth, 400), whole);
    // The limit stays in force for the rest of the function, so the runs before it may spread over
    // several threads and the one after it may not. It has to come after them for the comparison
    // to mean anything.
    const ThreadLimit one(1);
    EXPECT_EQ(FilterInBlocks(stage, source, kWidth, kCount), whole);
    // Rows at the upper and lower border have no neighbours and stay.
    const size_t border = size_t{3} * kWidth * stage.ContextRows();
    EXPECT_TRUE(std::equal(source.begin(), source.begin() + border, whole.begin()));
    EXPECT_TRUE(std::equal(source.end() - border, source.end(), whole.end() - border));
}

TEST(SharpenStage, GivesTheSameBytesForAllBlocksAndThreads) {
    for (const bool isLab : {false, true}) {
        // The Lab variant goes through the same comparison because it may treat the planes
        // differently. Its result isn't compared with that of the other variant, just with itself.
        const SharpenStage usm(Usm(3, 2, 80, 80, 20, 50, 60, true, false), isLab);
        ExpectSameBytesEachWay<uint8_t>(usm);
        ExpectSameBytesEachWay<uint16_t>(usm);
    }
    const SharpenStage grain(Grain(15, 80));
    ExpectSameBytesEachWay<uint8_t>(grain);
    ExpectSameBytesEachWay<uint16_t>(grain);
}

TEST(SharpenStage, FiltersVeryLongRowsAndVeryShortOnes) {
    const SharpenStage stage(Usm(2, 0, 100, 100, 20, 50, 50, false, false));
    // Both ends of a long row must come out as in a short picture with the same neighbours.
    constexpr int kWidth = 70000;
    // More than 65535 columns, so that a position kept in 16 bits would wrap within the row. Five
    // rows are the least that give the middle one its two neighbours on each side.
    std::vector<uint16_t> source(size_t{kWidth} * 5 * 3, 1000);
    uint16_t* row = source.data() + size_t{2} * 3 * kWidth;
    // Two equal peaks at the same distance from either end, in plane 0 of the middle row. The
    // surroundings mirror each other, so the filtered values must be equal, and higher than 1500
    // because sharpening lifts a peak above its flat neighbours.
    row[5] = row[kWidth - 6] = 1500;
    const auto result = FilterInBlocks(stage, source, kWidth, 5);
    const uint16_t* filtered = result.data() + (row - source.data());
    EXPECT_GT(filtered[5], 1500);
    EXPECT_EQ(filtered[kWidth - 6], filtered[5]);
    for (const int width : {1, 3, 4}) {
        // With radius 2 a pixel needs two neighbours on each side, thus at least five columns. In
        // rows of 1, 3 or 4 no pixel has them, and the picture must come back unchanged without a
        // read outside the row.
        const auto narrow = MakePicture<uint8_t>(width, 9, 3, 1);
        EXPECT_EQ(FilterInBlocks(stage, narrow, width, 9), narrow);
    }
}

TEST(SharpenStage, SmoothsTheGrainOfVeryLongRows) {
    const SharpenStage stage(Grain(70, 80));
    // Generic in the views, so that one lambda serves both sample sizes below.
    const auto apply = [&](const auto& in, int32_t row, const auto& out) {
        stage.Apply(in, row, out);
    };
    test::ExpectLongRowsLikeShortOnes<uint8_t>(stage.ContextRows(), apply);
    test::ExpectLongRowsLikeShortOnes<uint16_t>(stage.ContextRows(), apply);
}

TEST(SharpenStage, TakesInterleavedPixels) {
    const SharpenStage stage(Usm(1, 0, 100, 100, 20, 50, 50, false, false));
    const auto planar = MakePicture<uint8_t>(20, 6, 3, 0.3);
    const auto expected = FilterInBlocks(stage, planar, 20, 6);
    std::vector<uint8_t> pixels(planar.size());
    std::vector<uint8_t> result(planar.size());
    const auto in = InterleavedRows(pixels.data(), 20, 6, 3);
    const auto out = InterleavedRows(result.data(), 20, 6, 3);
    const auto from = PlanarRows(planar.data(), 20, 6, 3);
    const auto to = PlanarRows(expected.data(), 20, 6, 3);
    // The index is taken apart into column, row and plane: i = 133 is column 13, row 0, plane 1.
    // The same split is used for filling and for comparing, so both views are addressed by
    // position and their different memory layouts don't matter.
    for (int i = 0; i < 20 * 6 * 3; ++i) {
        in.At(i % 20, i / 20 % 6, i / 120) = from.At(i % 20, i / 20 % 6, i / 120);
    }
    stage.Apply<uint8_t>(in, 0, out);
    for (int i = 0; i < 20 * 6 * 3; ++i) {
        ASSERT_EQ(out.At(i % 20, i / 20 % 6, i / 120), to.At(i % 20, i / 20 % 6, i / 120)) << i;
    }
}

TEST(SharpenStage, RunsOnlyWhereTheModeAsksForIt) {
    const struct {
        SharpenMode mode;
        int contextRows;
        int contextRowsOfLab;
    } cases[] = {{SharpenMode::NoFilter, 0, 0},        {SharpenMode::Usm, 2, 2},
                 {SharpenMode::Descreen, 0, 0},        {SharpenMode::UsmDescreen, 2, 2},
                 {SharpenMode::AutoSharpenMore, 2, 2}, {SharpenMode::Grain, 3, 0},
                 {SharpenMode::GrainUsm, 3, 0},        {SharpenMode::AutoSharpenMore2, 2, 2},
                 {SharpenMode::AutoDescreen, 0, 0}};
    ImageJob job;
    // A job needs values that give the filters something to do; otherwise a context of 0 could
    // come from neutral settings instead of from the mode.
    job.frame.usmMatrix = 1;
    job.frame.grainThreshold = 15;
    for (const auto& c : cases) {
        job.frame.sharpenMode = uint8_t(c.mode);
        const SharpenSettings settings = SharpenSettings::FromJob(job);
        // Zero context rows go with a stage that has nothing to filter. On Lab data the grain
        // modes fall to 0 as well, even GrainUsm, whose USM half isn't run alone there.
        EXPECT_EQ(SharpenStage(settings).ContextRows(), c.contextRows) << int(c.mode);
        EXPECT_EQ(SharpenStage(settings, true).ContextRows(), c.contextRowsOfLab) << int(c.mode);
    }
    job.frame.sharpenMode = uint8_t(SharpenMode::Usm);
    job.frame.bitsPerChannel = 16;
    job.frame.hdrOutput = 1;
    // 16 bits together with HDR output switch off USM that the mode asks for. The mode is set back
    // to Usm first, since the loop has left AutoDescreen in the job, which would be neutral
    // anyway.
    EXPECT_TRUE(SharpenStage(SharpenSettings::FromJob(job)).IsNeutral());
}

}  // namespace
}  // namespace qm
