/*
 * Paints a synthetic scan of a 12 by 8 patch chart, slightly rotated, turned by quarters and
 * noisy, and checks what MeasurePatchLabValues makes of it. PatchColor is the common truth: Draw
 * paints from it, and the first test sends the same colours without noise through the same Lab
 * transform to get the expected values. The second test draws the chart without its marker patches
 * and expects an empty result.
 */
#include "engine/calibration/printed_chart.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

#include "engine/color/icm_transform.h"
#include "engine/color/profile_writer.h"
#include "engine/color/standard_profiles.h"

namespace qm::test {
namespace {

constexpr int kColumns = 12;
constexpr int kRows = 8;
// 93 of the 96 cells count as patches. Draw still paints the last three from PatchColor, but they
// aren't measured.
constexpr int kPatches = kColumns * kRows - 3;
constexpr int kCell = 20;  // pixels

// With markers, patches 0 to 3 are dark and 4 to 7 light, in place of the colours the formula
// would give them.
std::array<double, 3> PatchColor(int patch, bool hasMarkers) {
    if (hasMarkers && patch < 8)
        return patch < 4 ? std::array{0.05, 0.05, 0.05} : std::array{0.9, 0.9, 0.9};
    // Red follows the column, green the row, and blue runs in a cycle of seven. Patch 17 is column
    // 5 of row 1: 0.2 + 0.7 * 5 / 11 = 0.518, 0.2 + 0.7 / 7 = 0.3 and 0.3 + 0.05 * 3 = 0.45. The
    // factor 0.7 comes first so that the divisions aren't done in integers.
    return {0.2 + 0.7 * (patch % 12) / 11, 0.2 + 0.7 * (patch / 12) / 7, 0.3 + 0.05 * (patch % 7)};
}

// The chart turned by quarters and by two degrees, with the noise of a scan.
void Draw(RegionBuffer16& picture, const DoubleRect& frame, double angle, int quarters,
          bool hasMarkers) {
    // The fixed seed gives the same noise in each run, so a failure can be repeated.
    std::mt19937 random(1);
    std::normal_distribution<double> noise(0, 0.01);
    const DoublePoint centre{frame.x + frame.width / 2, frame.y + frame.height / 2};
    const RECT& bounds = picture.Bounds();
    for (int32_t y = 0; y < bounds.bottom; ++y) {
        for (int32_t x = 0; x < bounds.right; ++x) {
            // Samples are taken at pixel centres, hence the half.
            const double dx = x + 0.5 - centre.x;
            const double dy = y + 0.5 - centre.y;
            // Turns the offset from the centre back by the angle, then scales it so that the chart
            // spans 0 to 1 both ways.
            const double u = (std::cos(angle) * dx - std::sin(angle) * dy) / frame.width + 0.5;
            const double v = (std::sin(angle) * dx + std::cos(angle) * dy) / frame.height + 0.5;
            // Back to the upright chart.
            double s = u;
            double t = v;
            // One quarter maps (s, t) to (t, 1 - s), so (0.1, 0.2) becomes (0.2, 0.9). The
            // argument 1 - s is worked out before s is overwritten.
            for (int i = 0; i < quarters; ++i) s = std::exchange(t, 1 - s);
            // Without floor the cast would round towards zero, and -0.5 would land in column 0
            // instead of outside.
            const int column = static_cast<int>(std::floor(s * kColumns));
            const int row = static_cast<int>(std::floor(t * kRows));
            const bool isInside = column >= 0 && column < kColumns && row >= 0 && row < kRows;
            const auto color = isInside ? PatchColor(row * kColumns + column, hasMarkers)
                                        : std::array{1.0, 1.0, 1.0};
            uint16_t samples[3];
            // Noise on white paper goes above 1, so the value is clamped before it is scaled to 16
            // bits.
            for (int i = 0; i < 3; ++i)
                samples[i] =
                    static_cast<uint16_t>(std::clamp(color[i] + noise(random), 0.0, 1.0) * 65535);
            picture.PutPixel(x, y, samples);
        }
    }
}

TEST(PrintedChart, IsMeasuredHoweverItLies) {
    const auto toLab = CreateIcmTransform(GetStandardProfile(StandardSpace::kSrgb), GetLabProfile(),
                                          kRelativeColorimetric);
    for (int quarters = 0; quarters < 4; ++quarters) {
        SCOPED_TRACE(quarters);
        // After an odd number of quarters the chart stands on its side: the frame is 160 by 240
        // pixels instead of 240 by 160.
        const bool swaps = quarters % 2 != 0;
        const DoubleRect frame{20, 20, double(kCell * (swaps ? kRows : kColumns)),
                               double(kCell * (swaps ? kColumns : kRows))};
        RegionBuffer16 picture({0, 0, 280, 280}, 3);
        picture.SetPhysicalRect({0, 0, 280, 280});
        const double angle = 2 * M_PI / 180;
        Draw(picture, frame, angle, quarters, true);
        // The chart is given the small angle but not the quarters, yet the values must come back
        // in the order of the patches.
        const PrintedChart chart{.frame = frame,
                                 .angle = angle,
                                 .columns = kColumns,
                                 .rows = kRows,
                                 .patches = kPatches};
        const auto values = MeasurePatchLabValues(picture, chart, 1, *toLab);
        ASSERT_EQ(values.size(), size_t{kPatches});
        for (int patch = 0; patch < kPatches; ++patch) {
            const auto color = PatchColor(patch, true);
            uint16_t rgb[3];
            uint16_t lab[3];
            for (size_t i = 0; i < 3; ++i) rgb[i] = static_cast<uint16_t>(color[i] * 65535);
            toLab->TranslateIcmBits<uint16_t, uint16_t>(
                InterleavedRows<const uint16_t>(rgb, 1, 1, 3), InterleavedRows(lab, 1, 1, 3));
            const auto& value = values[patch];
            // The distance in Lab between measured and expected colour. In the 16-bit coding 65280
            // stands for L = 100, so L is the word / 652.8, while a and b are the word / 256 -
            // 128.
            const double difference =
                std::hypot(value[0] - lab[0] / 652.8, value[1] - lab[1] / 256.0 + 128,
                           value[2] - lab[2] / 256.0 + 128);
            EXPECT_LT(difference, 1) << patch;
        }
    }
}

TEST(PrintedChart, WithoutItsMarkersIsNone) {
    const auto toLab = CreateIcmTransform(GetStandardProfile(StandardSpace::kSrgb), GetLabProfile(),
                                          kRelativeColorimetric);
    const DoubleRect frame{20, 20, kCell * kColumns, kCell * kRows};
    RegionBuffer16 picture({0, 0, 280, 200}, 3);
    picture.SetPhysicalRect({0, 0, 280, 200});
    Draw(picture, frame, 0, 0, false);
    PrintedChart chart{.frame = frame, .columns = kColumns, .rows = kRows, .patches = kPatches};
    EXPECT_TRUE(MeasurePatchLabValues(picture, chart, 1, *toLab).empty());
    chart.patches = kColumns * kRows + 1;
    EXPECT_TRUE(MeasurePatchLabValues(picture, chart, 1, *toLab).empty());
}

}  // namespace
}  // namespace qm::test
