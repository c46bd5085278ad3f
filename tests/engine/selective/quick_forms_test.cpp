// The forms that are written for wide registers against the portable ones.
#include <gtest/gtest.h>

#include <algorithm>
#include <limits>
#include <memory>
#include <random>
#include <vector>

#include "engine/base/wide_registers.h"
#include "engine/selective/apply_corrections.h"
#include "engine/selective/corrections_in_registers.h"
#include "engine/selective/grey_conversion.h"
#include "engine/selective/hue_saturation.h"
#include "platform/base/region.h"

namespace qm {
namespace {

// Skipping here keeps the test bodies from running. Without wide registers the comparisons would
// set the portable form against itself and prove nothing.
class QuickForms : public testing::Test {
    void SetUp() override {
        if (!HasWideRegisters()) GTEST_SKIP() << "this processor has the portable forms only";
    }
};

template <class Sample>
struct Picture {
    int32_t width;
    int32_t count;
    // Sized from width and count, which must therefore be declared first. The multiplication
    // starts in size_t so that large pictures do not overflow 32 bits.
    std::vector<Sample> samples = std::vector<Sample>(size_t{3} * width * count);

    Rows<Sample> View() { return PlanarRows(samples.data(), width, count, 3); }
};

// Rows range from all colours to weak ones around some colour, with many equal samples.
template <class Sample>
Picture<Sample> MakeColors(int32_t width, int32_t count) {
    constexpr int kFull = std::numeric_limits<Sample>::max();
    Picture<Sample> picture{width, count};
    std::mt19937 random(width);
    for (int32_t row = 0; row < count; ++row) {
        // The shift follows the row: at 8 bits the spread falls from 255 in row 0 to 1 in row 7
        // and then starts again; at 16 bits the cycle takes 16 rows.
        const int spread = kFull >> row % (8 * sizeof(Sample));
        std::uniform_int_distribution<int> grain(-spread, spread);
        for (int plane = 0; plane < 3; ++plane) {
            // Every third row lies around middle grey in all three planes, so with a small spread
            // its colours are almost without hue. Other rows get a tone per plane, and limiting
            // the sums produces many equal samples at 0 and full.
            const int tone = row % 3 == 0 ? kFull / 2 : static_cast<Sample>(random());
            std::generate_n(picture.View().Row(row, plane), width, [&] {
                return static_cast<Sample>(std::clamp(tone + grain(random), 0, kFull));
            });
        }
    }
    return picture;
}

// `apply(in, out)` leaves a column alone on both sides of each plane, which shows stray writing.
template <class Sample, class Apply>
void ExpectSameAsPortable(Picture<Sample> source, const Apply& apply) {
    // Two columns wider than the source. Moving the data by one and narrowing the width leaves the
    // row steps alone, so the first and last columns must keep their 77.
    Picture<Sample> quick{source.width + 2, source.count};
    std::ranges::fill(quick.samples, Sample{77});
    Picture<Sample> portable = quick;
    Picture<Sample> quickInPlace = source;
    const auto run = [&](Picture<Sample>& beside, Picture<Sample>& inPlace) {
        Rows<Sample> out = beside.View();
        ++out.data;
        out.width = source.width;
        apply(Rows<const Sample>(inPlace.View()), out);
        // In place comes second because it overwrites the input that the first call reads.
        apply(Rows<const Sample>(inPlace.View()), inPlace.View());
    };
    run(quick, quickInPlace);
    // From here to the end of the function the portable forms are used, so the quick run has to
    // come before it.
    const PortableFormsOnly portableOnly;
    run(portable, source);
    EXPECT_TRUE(quick.samples == portable.samples)
        << source.width << " pixels of " << sizeof(Sample);
    EXPECT_TRUE(quickInPlace.samples == source.samples)
        << "in place, " << source.width << " pixels";
}

template <class Apply>
void ExpectSameAtBothDepths(int32_t width, int32_t count, const Apply& apply) {
    ExpectSameAsPortable(MakeColors<uint8_t>(width, count), apply);
    ExpectSameAsPortable(MakeColors<uint16_t>(width, count), apply);
}

void ExpectSameCorrections(const std::array<int16_t, 72>& table, int32_t width, int32_t count,
                           const LayerMask& mask = {}) {
    // The six-colour record uses the first 36 cells and the range record all 72, so one table
    // serves both corrections.
    SixColorTableRecord sixColors = BuildSixColorTables(std::span(table).first<36>());
    RangeCorrectionRecord ranges = BuildSelectiveColorTables(table);
    sixColors.mask = ranges.mask = mask;
    ExpectSameAtBothDepths(width, count, [&](const auto& in, const auto& out) {
        ApplySixColorTable(sixColors, in, out, PixelPlace{});
    });
    ExpectSameAtBothDepths(width, count, [&](const auto& in, const auto& out) {
        ApplyRangeTables(ranges, in, out, PixelPlace{});
    });
}

std::array<int16_t, 72> ChooseTable(const std::vector<int16_t>& percentages) {
    std::array<int16_t, 72> table;
    std::mt19937 random(1);
    // A value listed several times is drawn more often: four zeros out of six leave about two
    // thirds of the cells empty. The fixed seed makes the table repeatable.
    for (int16_t& cell : table) cell = percentages[random() % percentages.size()];
    return table;
}

TEST_F(QuickForms, CorrectWithAnyPercentages) {
    const std::vector<int16_t> cases[] = {
        {-7, -3, -1, 1, 2, 5, 13},
        {-70, -50, -35, -29, 0, 29, 35, 50, 70},  // ties, some of which doubles round down
        {0, 0, 0, 0, -19, 26},                    // red, green and blue stay in the ranges
        {-100, 100},
        {-200, 200},  // as steep as the bytes allow
        {-215, 215},
        {-290, 290},
        {-32768, 0, 32767},
    };
    for (const auto& percentages : cases) {
        SCOPED_TRACE(percentages.front());
        // 240 is a multiple of 48, the number of rows after which grey rows and spreads repeat
        // together at 16 bits, so each combination occurs.
        ExpectSameCorrections(ChooseTable(percentages), 1000, 240);
    }
}

TEST_F(QuickForms, CorrectRowsOfAnyLength) {
    const auto table = ChooseTable({-40, -11, 22, 60});
    // Columns from 100 on lie outside the mask, and its upper edge gives the three rows coverages
    // of up to 85, 170 and 255.
    const LayerMask mask{std::make_shared<Region>(RECT{0, 0, 100, 100}), 3};
    for (int32_t width = 1; width <= 130; ++width) {
        ExpectSameCorrections(table, width, 3);
        ExpectSameCorrections(table, width, 3, mask);
    }
}

// There are registers outside the mask, wholly inside it and with every coverage between.
TEST_F(QuickForms, BlendAtTheEdgeOfMasks) {
    // With a soft edge of 255 pixels the coverage rises by one per pixel from x = 150 and is full
    // from 404 to 645. The upper and lower edges are more than 255 pixels away from the 480 rows,
    // so they do not matter.
    const LayerMask mask{std::make_shared<Region>(RECT{150, -300, 900, 1000}), 255};
    ExpectSameCorrections(ChooseTable({-40, -11, 22, 60}), 1000, 480, mask);
}

// The portable form would hide it if settings that people can make were refused.
TEST_F(QuickForms, TakeTheStrongestSettings) {
    Picture<uint8_t> picture{1, 1};
    const auto isTaken = [&](const auto& record) {
        return CorrectInRegisters(record, Rows<const uint8_t>(picture.View()), picture.View(),
                                  nullptr);
    };
    EXPECT_TRUE(isTaken(PrepareGlobalColorCorrection({200, 200, 200, 200, 200, 200})));
    // The braces hold one value, so all 72 cells get 100.
    EXPECT_TRUE(isTaken(BuildSelectiveColorTables(ChooseTable({100}))));
    EXPECT_TRUE(isTaken(BuildSelectiveColorTables(ChooseTable({-100}))));
}

TEST_F(QuickForms, ConvertToGrey) {
    const auto table = ChooseTable({-40, -11, 22, 60});
    GreyConversionSettings sixColors;
    std::copy_n(table.begin(), 36, sixColors.sixColorTable.begin());
    const GreyConversionSettings cases[] = {
        {.mode = kWeightedGrey},
        {.mode = kWeightedGrey, .weights = {0.18, 0.74, 0.08}},
        {.mode = kWeightedGrey, .weights = {3, -2.5, 0.5}},
        {.mode = kWeightedGrey, .weights = {1e30, -1e30, 1}},
        sixColors,
        {.mode = kTwelveColorGrey, .twelveColorTable = table},
    };
    for (const GreyConversionSettings& settings : cases) {
        SCOPED_TRACE(&settings - cases);
        const GreyConversion conversion(settings);
        const auto apply = [&](const auto& in, const auto& out) { conversion.Apply(in, out); };
        ExpectSameAtBothDepths(2500, 96, apply);
        // Short rows check the samples left over after whole registers, at each length up to 65.
        for (int32_t width = 1; width <= 65; ++width) ExpectSameAtBothDepths(width, 2, apply);
    }
}

}  // namespace
}  // namespace qm
