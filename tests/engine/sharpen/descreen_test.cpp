/*
 * Checks the descreening filter and the numbers that steer it against values worked out by hand or
 * by a plain second calculation. Weights go from MakeWindowedKernel, which gives one line of them,
 * through BuildKernel2D, which makes a square, into OldDescreenFilter, which runs on rows stored
 * plane by plane. The later tests hand FrameSettings and ScanLimits to the functions that pick
 * scan resolution, window, ruling and sharpening. Some of these write into the frame, so the order
 * of calls on one frame matters.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>
#include <vector>

#include "engine/base/threads/parallel.h"
#include "engine/sharpen/descreen_kernel.h"
#include "engine/sharpen/descreen_resolution.h"
#include "engine/sharpen/old_descreen_filter.h"
#include "filter_checks.h"
#include "support/blocks.h"

namespace qm {
namespace {

// The square kernel is the product of the line with itself, so when the line sums to 1, a row of
// the square sums to that row's own weight: 0.0625 + 0.125 + 0.0625 = 0.25 for the top row of the
// binomial. Where a picture changes in one direction, the square thus acts like the line.
TEST(BuildKernel2D, ActsAlongALineAsTheLineFilter) {
    const std::vector<double> binomial{0.25, 0.5, 0.25};
    const std::vector<double> expected{0.0625, 0.125,  0.0625, 0.125, 0.25,
                                       0.125,  0.0625, 0.125,  0.0625};
    EXPECT_EQ(BuildKernel2D(binomial), expected);
    for (const KernelWindow window : {KernelWindow::Hann, KernelWindow::Gaussian}) {
        const std::vector<double> line = MakeWindowedKernel(0.3, 16, window);
        const int side = int(line.size());
        ASSERT_EQ(side, 17);
        EXPECT_NEAR(std::accumulate(line.begin(), line.end(), 0.0), 1, 1e-12);
        const std::vector<double> kernel = BuildKernel2D(line);
        for (int row = 0; row < side; ++row) {
            double sum = 0;
            for (int column = 0; column < side; ++column) {
                sum += kernel[row * side + column];
                EXPECT_NEAR(kernel[row * side + column], kernel[column * side + row], 1e-12);
            }
            EXPECT_NEAR(sum, line[row], 1e-9) << row;
        }
    }
}

TEST(MakeWindowedKernel, HasTheDefinedWeights) {
    // sin(k pi / 2) / (k pi) times 0.5, 1 and 0.5: 0.1592, 0.5, 0.1592 without the zeros at the
    // ends.
    const std::vector<double> hann = MakeWindowedKernel(0.5, 5, KernelWindow::Hann);
    const double expectedHann[] = {0, 0.194492, 0.611015, 0.194492, 0};
    // exp(-0.5 (20 * 0.05 * (i - 2.5) / 2.5)^2) for i = 0, 1, 2, mirrored.
    const std::vector<double> gauss = MakeWindowedKernel(0.05, 5, KernelWindow::Gaussian);
    // The curve is centred on 2.5, not on the middle index 2, so even the middle weight lies below
    // the peak. The raw values 0.6065, 0.8353 and 0.9802 sum to 3.8638 when mirrored, and 0.9802 /
    // 3.8638 = 0.2537.
    const double expectedGauss[] = {0.156978, 0.216178, 0.253688, 0.216178, 0.156978};
    for (int i = 0; i < 5; ++i) {
        EXPECT_NEAR(hann[i], expectedHann[i], 1e-5) << i;
        EXPECT_NEAR(gauss[i], expectedGauss[i], 1e-5) << i;
    }
}

// Nine different weights make a swapped or mirrored kernel visible, and the negative one shows
// that results below zero become 0 instead of wrapping round in unsigned samples.
TEST(OldDescreenFilter, PutsEachWeightInItsPlace) {
    const std::vector<double> kernel{0.01, 0.02, 0.03, 0.04, 0.3, 0.05, 0.06, 0.07, -0.08};
    const OldDescreenFilter filter(kernel, 3);
    std::vector<uint16_t> source(size_t{41} * 9);
    std::vector<uint16_t> result(source.size());
    const auto in = PlanarRows(source.data(), 41, 9, 1);
    const auto out = PlanarRows(result.data(), 41, 9, 1);
    in.At(33, 4) = 10000;
    filter.Apply<uint16_t>(in, 0, out);
    // A pixel takes the weight at the place where it sees the bright one.
    for (int y = -1; y <= 1; ++y) {
        for (int x = -1; x <= 1; ++x) {
            // The pixel at offset (x, y) from the bright one sees it at (-x, -y). Its left
            // neighbour, x = -1 and y = 0, takes kernel[5] = 0.05 and becomes 500.
            const double weight = kernel[(1 - y) * 3 + 1 - x];
            EXPECT_NEAR(out.At(33 + x, 4 + y), std::max(weight * 10000, 0.0), 1) << x << ", " << y;
        }
    }
    // The eight positive weights sum to 0.58 and the negative one adds nothing, hence 5800.
    // Anything written outside the 3 x 3 neighbourhood would raise the total.
    EXPECT_EQ(std::accumulate(result.begin(), result.end(), 0), 5800);
}

TEST(OldDescreenFilter, RepeatsTheBordersAndWorksInAnyBlocks) {
    const std::vector<double> line = MakeWindowedKernel(0.2, 17, KernelWindow::Hann);
    const OldDescreenFilter filter(BuildKernel2D(line), 17);
    // Columns of one value each, so the result is the line filter along the row, cut to 0 ... 255.
    constexpr int kWidth = 50;
    constexpr int kCount = 70;
    std::vector<uint8_t> source(size_t{kWidth} * kCount * 3);
    for (size_t i = 0; i < source.size(); ++i) source[i] = i % kWidth < 20 ? 0 : 255;
    std::vector<uint8_t> whole(source.size());
    const auto in = PlanarRows(source.data(), kWidth, kCount, 3);
    filter.Apply<uint8_t>(in, 0, PlanarRows(whole.data(), kWidth, kCount, 3));
    for (const int y : {0, 30, kCount - 1}) {
        for (int x = 0; x < kWidth; ++x) {
            double sum = 0;
            // Columns left of 0 count as black and those right of 49 as 255, which is what
            // repeating the border pixel gives.
            for (int j = -8; j <= 8; ++j) sum += line[j + 8] * (x + j < 20 ? 0 : 255);
            const int value = whole[(size_t(y) * 3 + 1) * kWidth + x];
            EXPECT_NEAR(value, std::clamp(sum, 0.0, 255.0), 1.01) << x << ", " << y;
        }
    }
    const ThreadLimit one(1);
    EXPECT_EQ(test::FilterInBlocks(source, kWidth, 16, filter.ContextRows(),
                                   [&](const auto& in, int32_t row, const auto& out, int32_t) {
                                       filter.Apply(in, row, out);
                                   }),
              whole);
}

TEST(OldDescreenFilter, GivesSingleRowsAsInTheWhole) {
    const OldDescreenFilter filter(BuildKernel2D(MakeWindowedKernel(0.3, 17, KernelWindow::Hann)),
                                   17);
    constexpr int32_t kWidth = 50;
    constexpr int32_t kCount = 70;
    constexpr size_t kRow = size_t{kWidth} * 3;
    std::vector<uint8_t> source(kRow * kCount);
    for (size_t i = 0; i < source.size(); ++i) source[i] = static_cast<uint8_t>(i * i % 251);
    std::vector<uint8_t> whole(source.size());
    const auto in = PlanarRows(source.data(), kWidth, kCount, 3);
    filter.Apply<uint8_t>(in, 0, PlanarRows(whole.data(), kWidth, kCount, 3));

    // A window of 17 rows reaches 8 up and down. Rows 0 to 5 overlap in what they read, while 30
    // and 47 share nothing, as one window ends at row 38 and the other begins at 39.
    const std::vector<int32_t> rows{0, 1, 3, 5, 30, 47, 48, kCount - 1};  // near and far
    std::vector<uint8_t> single(rows.size() * kRow);
    const auto out = PlanarRows(single.data(), kWidth, static_cast<int32_t>(rows.size()), 3);
    const ThreadLimit one(1);
    filter.Apply<uint8_t>(in, rows, out);
    for (size_t i = 0; i < rows.size(); ++i) {
        EXPECT_TRUE(std::equal(single.begin() + i * kRow, single.begin() + (i + 1) * kRow,
                               whole.begin() + rows[i] * kRow))
            << rows[i];
    }
}

// White paper stays white, and smooth tones keep all their levels.
TEST(OldDescreenFilter, LeavesEvenAreas) {
    // The weights must keep their sum of 1 through the filter's own arithmetic closely enough to
    // return all 256 levels; a slightly smaller sum could turn 255 into 254.
    for (const int side : {17, 21, 25, 33}) {
        for (const double frequency : {0.17, 0.2, 0.3}) {
            const std::vector<double> line =
                MakeWindowedKernel(frequency, side, KernelWindow::Hann);
            const OldDescreenFilter filter(BuildKernel2D(line), side);
            for (int level = 0; level < 256; ++level) {
                std::vector<uint8_t> pixels(4, static_cast<uint8_t>(level));
                // Source and target are the same 2 x 2 pixels, far smaller than the kernel, so
                // nearly everything it reads is repeated border.
                const auto rows = PlanarRows(pixels.data(), 2, 2, 1);
                filter.Apply<uint8_t>(rows, 0, rows);
                EXPECT_EQ(pixels[0], level) << side << ", " << frequency;
            }
        }
    }
}

TEST(OldDescreenFilter, GivesTheSameBytesForAllBlocksThreadsAndWidths) {
    const OldDescreenFilter filter(BuildKernel2D(MakeWindowedKernel(0.3, 17, KernelWindow::Hann)),
                                   17);
    const auto apply = [&](const auto& in, int32_t row, const auto& out) {
        filter.Apply(in, row, out);
    };
    test::ExpectSameBytesForBlocksAndThreads<uint8_t>(filter.ContextRows(), apply);
    test::ExpectSameBytesForBlocksAndThreads<uint16_t>(filter.ContextRows(), apply);
    test::ExpectLongRowsLikeShortOnes<uint8_t>(filter.ContextRows(), apply);
    test::ExpectLongRowsLikeShortOnes<uint16_t>(filter.ContextRows(), apply);
}

TEST(ComputeDescreenResolution, FitsResolutionAndWindow) {
    // The scale is in percent. 400 at 250 percent needs 400 * 250 / 100 = 1000, which lies above
    // the largest step and is used as it is, like 2000. 400 at 100 percent goes up to a step: 480
    // when edges are retained, 600 when not.
    const struct {
        float scale;
        int resolution;
        bool smallWindow, retainEdges;
        int expected, window;
    } cases[] = {{100, 300, true, false, 600, 17},  {100, 300, false, false, 600, 25},
                 {250, 400, true, false, 1000, 21}, {250, 400, false, false, 1000, 33},
                 {100, 400, true, true, 480, 17},   {100, 400, true, false, 600, 17},
                 {100, 500, true, true, 600, 17},   {100, 2000, true, false, 2000, 21}};
    const ScanLimits limits{.resolutionSteps = {300, 480, 600}};
    for (const auto& c : cases) {
        FrameSettings frame;
        frame.scaleX = frame.scaleY = c.scale;
        frame.inputResolution = int16_t(c.resolution);
        frame.descreenSmallWindow = c.smallWindow;
        frame.retainEdges = c.retainEdges;
        frame.bitsPerChannel = 8;
        frame.sharpenMode = uint8_t(SharpenMode::Descreen);
        frame.descreenAfterScan = 1;
        // The copy is taken first because ComputeDescreenResolution rewrites its frame.
        // PrepareDescreenScan returns the same resolution but has to leave inputResolution alone.
        FrameSettings delivery = frame;
        EXPECT_EQ(PrepareDescreenScan(delivery, limits), c.expected);
        EXPECT_EQ(delivery.inputResolution, c.resolution);
        ComputeDescreenResolution(frame, limits);
        EXPECT_EQ(frame.inputResolution, c.expected) << &c - cases;
        EXPECT_EQ(frame.outputResolution, c.expected);
        EXPECT_EQ(frame.descreenWindow, c.window) << &c - cases;
        // The enlargement has moved into the resolution, so the scale goes back to 100; keeping
        // 250 as well would apply it twice.
        EXPECT_EQ(frame.scaleX, 100);
    }
}

TEST(FindPrintRuling, KeepsWhatAPersonChose) {
    ScanLimits limits{.resolutionSteps = {50, 100, 200, 300, 400, 800, 1500},
                      .largestScale = 200,
                      .extentWidth = 8,
                      .extentHeight = 11,
                      .sourceResolutionX = 300};
    for (const int resolution : {150, 300, 600}) {
        limits.sourceResolutionX = resolution;
        FrameSettings frame;
        frame.inputResolution = 300;
        frame.scaleX = frame.scaleY = 100;
        EXPECT_EQ(FindPrintRuling(frame, limits), 133);
        for (const int ruling : {60, 85, 133, 150, 240}) {
            SetPrintRuling(frame, ruling, limits);
            EXPECT_EQ(FindPrintRuling(frame, limits), std::min(ruling, resolution)) << resolution;
        }
    }
}

TEST(FindPrintRuling, TellsTheRulingsOfEarlierVersionsFromResolutions) {
    const ScanLimits limits{.sourceResolutionX = 600};
    FrameSettings frame;
    frame.inputResolution = 600;
    frame.scaleX = frame.scaleY = 100;
    for (const auto& [stored, ruling] :
         {std::pair(85, 85), {175, 175}, {200, 200}, {240, 133}, {300, 133}, {600, 133}}) {
        // The number goes straight into the field, without SetPrintRuling. Of those tried, the
        // ones up to 200 are taken as rulings, while 240 and above give the default of 133.
        frame.screenFrequency = static_cast<int16_t>(stored);
        EXPECT_EQ(FindPrintRuling(frame, limits), ruling) << stored;
    }
}

TEST(SetDescreenParamsFromScreen, TakesValuesBetweenTheRowsOfTheTable) {
    // Intensity is interpolated in a straight line: 450 is halfway between 300 and 600, so (10 +
    // 40) / 2 = 25. Outside the table the nearest end row holds, as for 100 and 2400. usmMatrix is
    // not the middle column itself: the row with 7 gives 2.
    const AutoSharpenRow table[] = {{300, 2, 10}, {600, 4, 40}, {1200, 7, 100}};
    const struct {
        int resolution, intensity, matrix;
    } cases[] = {{100, 10, 0}, {300, 10, 0},   {450, 25, 0},
                 {900, 70, 1}, {1200, 100, 2}, {2400, 100, 2}};
    FrameSettings frame;
    frame.scaleX = frame.scaleY = 50;
    frame.sharpenMode = uint8_t(SharpenMode::AutoSharpen);
    for (const auto& c : cases) {
        frame.inputResolution = int16_t(c.resolution * 2);
        SetDescreenParamsFromScreen(frame, table, {});
        EXPECT_EQ(frame.usmIntensity, c.intensity) << c.resolution;
        EXPECT_EQ(frame.usmMatrix, c.matrix) << c.resolution;
    }
    // The source counts twice as many pixels as it delivers.
    frame.inputResolution = 600;
    // 600 at 50 percent is 300, and the ratio of 2 to 1 brings it back to 600, whose row says 40.
    SetDescreenParamsFromScreen(frame, table, {.ratioNumerator = 2, .ratioDenominator = 1});
    EXPECT_EQ(frame.usmIntensity, 40);
    SetDescreenParamsFromScreen(frame, DefaultAutoSharpenTable(SharpenMode::AutoSharpen), {});
    EXPECT_EQ(frame.usmIntensity, 40);
    EXPECT_EQ(frame.usmMatrix, 0);
    frame.sharpenMode = uint8_t(SharpenMode::Usm);
    // In Usm mode the values stay untouched: the table would give 10 at 300, but 40 remains from
    // the call before.
    SetDescreenParamsFromScreen(frame, table, {});
    EXPECT_EQ(frame.usmIntensity, 40);
}

TEST(ScreenFrequency, StaysWithinWhatTheSourceResolves) {
    // At 4800 an extent of 8 x 12 comes to 38400 x 57600, over two billion pixels, so the step
    // below it sets the upper limit.
    const ScanLimits limits{.resolutionSteps = {300, 600, 1200, 4800},
                            .extentWidth = 8,
                            .extentHeight = 12,
                            .sourceResolutionX = 1200};
    EXPECT_EQ(ClampScreenFrequency(133, limits), 133);
    EXPECT_EQ(ClampScreenFrequency(5, limits), 30);      // (10 * 300 + 99) / 100
    EXPECT_EQ(ClampScreenFrequency(5000, limits), 600);  // half of 1200: 4800 gives too many pixels
}

}  // namespace
}  // namespace qm
