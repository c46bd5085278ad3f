/*
 * Tests how several passes over the same original are joined into one picture, with a simulated
 * scanner in place of a real one. ScanStart draws the passes from the scanner and joins them,
 * after which ScanLines hands out finished rows. The ramp that the scanner sees is known exactly,
 * so noise and errors of tone can be measured as differences from it.
 */
#include "engine/pipeline/multiscan.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <random>

#include "engine/image/image_error.h"
#include "engine/tone/line_transform.h"
#include "support/canceller.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

constexpr int32_t kWidth = 500;
constexpr int32_t kHeight = 80;

// A scanner with read noise that clips: a ramp in all colours, or pure red.
class SimulatedScanner : public PassSource {
 public:
    bool isRed = false;
    int rowsToFailure = -1;
    bool hasExposures = true;

    bool ReadRows(int pass, int32_t firstRow, const Rows<uint16_t>& rows) override {
        // Only the first row of a request is compared, so a request that starts before the limit
        // succeeds even if it reaches beyond it.
        if (rowsToFailure >= 0 && firstRow >= rowsToFailure) return false;
        std::normal_distribution<double> noise(0, 60);
        for (int32_t y = 0; y < rows.count; ++y) {
            for (int plane = 0; plane < rows.planes; ++plane) {
                for (int32_t x = 0; x < rows.width; ++x) {
                    const double light = isRed && plane > 0 ? 0 : 1000 + 120.0 * x;
                    // Pass n is n + 1 times as bright while the noise stays the same, which is why
                    // brighter passes have cleaner shadows. Column 499 holds 60880, so its second
                    // pass would reach 121760 and clips at 65535. The generator runs on from call
                    // to call, giving each pass noise of its own.
                    const double level = light * (hasExposures ? pass + 1 : 1) + noise(m_random);
                    rows.Row(y, plane)[x] = static_cast<uint16_t>(std::clamp(level, 0.0, 65535.0));
                }
            }
        }
        return true;
    }
    bool ReadRows(int pass, int32_t, const Rows<uint8_t>& rows) override {
        for (int32_t y = 0; y < rows.count; ++y)
            std::fill_n(rows.Row(y, 0), rows.width, static_cast<uint8_t>(10 + 3 * pass));
        return true;
    }

 private:
    std::mt19937 m_random{5};
};

// The deviation from the true ramp in some columns, and the mean of each column.
struct Result {
    double shadowNoise = 0;
    std::vector<double> means;
};
Result Scan(int passes, bool hasExposures) {
    SimulatedScanner scanner;
    scanner.hasExposures = hasExposures;
    Multiscan scan({.width = kWidth,
                    .height = kHeight,
                    .planes = 1,
                    .passes = passes,
                    .hasExposures = hasExposures});
    EXPECT_EQ(scan.ScanStart(scanner), kNoImageError);
    std::vector<uint16_t> samples(size_t{1} * kWidth * kHeight);
    const Rows<uint16_t> rows = PlanarRows(samples.data(), kWidth, kHeight, 1);
    EXPECT_TRUE(scan.ScanLines(0, rows));
    Result result;
    double squares = 0;
    // Column 59 has a level of 8080, or 32320 in a fourth exposure, so no pass clips in the
    // columns that are measured.
    constexpr int32_t kShadow = 60;
    for (int32_t x = 0; x < kWidth; ++x) {
        double sum = 0;
        for (int32_t y = 0; y < kHeight; ++y) {
            const double difference = rows.At(x, y, 0) - (1000 + 120.0 * x);
            sum += difference;
            if (x < kShadow) squares += difference * difference;
        }
        result.means.push_back(sum / kHeight);
    }
    result.shadowNoise = std::sqrt(squares / (kShadow * kHeight));
    return result;
}

TEST(Multiscan, ExposuresTakeTheNoiseOutOfTheShadowsAndKeepTheRamp) {
    const double once = Scan(1, false).shadowNoise;
    // The mean of four equal passes halves the noise, as it falls with the square root of their
    // number. With exposures it falls with the brightness, to about 1/2 for two passes and 1/4 for
    // four; the limits leave a little room above that.
    EXPECT_LE(Scan(4, false).shadowNoise, 0.55 * once);
    for (const auto& [passes, share] : {std::pair{2, 0.55}, {4, 0.3}}) {
        const Result result = Scan(passes, true);
        EXPECT_LE(result.shadowNoise, share * once) << passes;
        for (size_t x = 0; x < result.means.size(); ++x) EXPECT_NEAR(result.means[x], 0, 40) << x;
    }
}

TEST(Multiscan, BrighterPassesCountUntilTheyNearTheirLimit) {
    // The brightest pass decides alone while it is low, as with 20000. At 30000 it is blended with
    // the pass before, and at 41000 it no longer counts, which leaves 39000. Clipped passes are
    // skipped back to the first.
    EXPECT_EQ(JoinExposures(std::vector<uint16_t>{1, 2, 3, 20000}), 20000);
    EXPECT_NEAR(JoinExposures(std::vector<uint16_t>{1, 2, 35000, 30000}), 32404, 1);
    EXPECT_EQ(JoinExposures(std::vector<uint16_t>{1, 2, 39000, 41000}), 39000);
    EXPECT_EQ(JoinExposures(std::vector<uint16_t>{50000, 65535, 65535, 65535}), 50000);
    EXPECT_EQ(JoinExposures(std::vector<uint16_t>{50000, 65535}), 50000);
}

TEST(Multiscan, RedStaysRedInBothDepths) {
    SimulatedScanner scanner;
    scanner.isRed = true;
    LineTransformSettings lines;
    lines.frame.imageKind = kColorImageKind;
    lines.frame.bitsPerChannel = 8;
    lines.inputGamma = 1;
    lines.outputGamma = 2.2;
    lines.context.picture.fullToneRange = true;
    // Column 400 has a red of 49000, which clips in any brighter pass. Green and blue hold nothing
    // but noise there and must stay dark, although the output gamma lifts the shadows.
    Multiscan scan(
        {.width = kWidth, .height = 4, .hasExposures = true, .tones = SetupLineTransform(lines)});
    ASSERT_EQ(scan.ScanStart(scanner), kNoImageError);
    std::vector<uint8_t> samples(size_t{3} * kWidth * 4);
    const Rows<uint8_t> rows = PlanarRows(samples.data(), kWidth, 4, 3);
    ASSERT_TRUE(scan.ScanLines(0, rows));
    EXPECT_GT(rows.At(400, 1, 0), 200);
    EXPECT_LT(rows.At(400, 1, 1), 20);
    EXPECT_LT(rows.At(400, 1, 2), 20);
    EXPECT_FALSE(scan.ScanLines(3, rows)) << "more rows than there are";
}

TEST(Multiscan, AveragesBytes) {
    SimulatedScanner scanner;
    Multiscan scan({.width = 8, .height = 2, .planes = 1, .passes = 3, .bits = 8});
    ASSERT_EQ(scan.ScanStart(scanner), kNoImageError);
    std::vector<uint8_t> samples(8);
    ASSERT_TRUE(scan.ScanLines(1, PlanarRows(samples.data(), 8, 1, 1)));
    // The passes deliver 10, 13 and 16, whose mean is 13.
    EXPECT_EQ(samples, std::vector<uint8_t>(8, 13));
}

TEST(Multiscan, LeavesNothingBehindWhenItFails) {
    const test::TempFolder folder;
    MultiscanSettings settings{.width = kWidth,
                               .height = kHeight,
                               .hasExposures = true,
                               .temporaryFolder = folder.Path().string()};
    SimulatedScanner scanner;
    std::vector<uint16_t> samples(size_t{3} * kWidth);
    const Rows<uint16_t> row = PlanarRows(samples.data(), kWidth, 1, 3);
    // The scan breaks off at row 64 of 80, after part of the work is done. Lines must then be
    // refused.
    scanner.rowsToFailure = 64;
    Multiscan broken(settings);
    EXPECT_EQ(broken.ScanStart(scanner), kImageFileError);
    EXPECT_FALSE(broken.ScanLines(0, row));

    scanner.rowsToFailure = -1;
    {
        // The canceller lives only in this block, so that it can't stop the next scan and hide the
        // error expected there.
        const test::Canceller canceller(1);
        Multiscan cancelled(settings);
        EXPECT_EQ(cancelled.ScanStart(scanner), kImageCancelled);
        EXPECT_FALSE(cancelled.ScanLines(0, row));
    }
    settings.width = settings.height = 2'000'000;
    settings.temporaryFolder = folder.File("missing");
    Multiscan large(settings);
    EXPECT_EQ(large.ScanStart(scanner), kDiskFullError);
    // Two of the failed scans still exist at this point, so their files must be gone on failure
    // and not only when the objects are destroyed.
    EXPECT_TRUE(std::filesystem::is_empty(folder.Path()));
}

}  // namespace
}  // namespace qm
