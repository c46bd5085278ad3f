/*
 * Drives StripResampler by feeding it source rows on demand and taking output rows in strips.
 * Scale does the driving; the tests compare its output with values worked out by hand, between
 * different strip heights, and with a surface that must stay even.
 */
#include "engine/pipeline/strip_resampler.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace qm {
namespace {

// Runs a whole image through, `strip` output rows at a time.
template <class Sample>
std::vector<Sample> Scale(const ResampleSizes& sizes, const std::vector<Sample>& source,
                          int32_t strip) {
    StripResampler<Sample> resampler(sizes);
    // The leading size_t widens the product; the int32_t factors alone could overflow.
    std::vector<Sample> output(size_t{1} * sizes.outputWidth * sizes.outputHeight * sizes.planes);
    auto* in = const_cast<Sample*>(source.data());
    const Rows<const Sample> from =
        PlanarRows(in, sizes.sourceWidth, sizes.sourceHeight, sizes.planes);
    const Rows<Sample> to =
        PlanarRows(output.data(), sizes.outputWidth, sizes.outputHeight, sizes.planes);
    while (resampler.TakenRows() < sizes.outputHeight) {
        const int32_t taken = resampler.TakenRows();
        const int32_t rows = std::min(strip, sizes.outputHeight - taken);
        const int32_t added = resampler.AddedRows();
        // Ask first, add what is missing, then take, as a strip rests on rows that are already in.
        // When enlarging, many turns add nothing: 268 rows from 90, taken one at a time, leave at
        // least 178 such turns.
        const int32_t needed = resampler.SourceRowsNeeded(taken + rows);
        EXPECT_LE(needed, sizes.sourceHeight);
        if (needed > added) resampler.AddRows(from.Part(added, needed - added));
        resampler.TakeRows(to.Part(taken, rows));
    }
    return output;
}

TEST(StripResampler, GivesTheWorkedValues) {
    struct Case {
        const char* name;
        ResampleSizes sizes;
        std::vector<uint8_t> source;
        std::vector<uint8_t> output;
    };
    // Sizes are planes, source width and height, output width and height, whether kernels are
    // used, and a tolerance. In the linear cases the second output sample lies at 3 / 2 = 1.5,
    // halfway between 20 and 40, which gives 30.
    const Case cases[] = {
        {"same size", {1, 3, 2, 3, 2}, {1, 2, 3, 4, 5, 6}, {1, 2, 3, 4, 5, 6}},
        // The middle sample has the cubic weights -1/16, 9/16, 9/16, -1/16.
        {"wider by a cubic", {1, 2, 1, 3, 1}, {0, 100}, {0, 50, 100}},
        {"higher by a cubic", {1, 1, 2, 1, 3}, {0, 100}, {0, 50, 100}},
        {"narrower, linear", {1, 3, 1, 2, 1, false}, {10, 20, 40}, {10, 30}},
        {"lower, linear", {1, 1, 3, 1, 2, false}, {10, 20, 40}, {10, 30}},
        {"cropped within the tolerance", {1, 4, 1, 2, 1, false, 2}, {9, 8, 7, 6}, {9, 8}},
        {"two planes", {2, 2, 1, 3, 1}, {0, 100, 200, 100}, {0, 50, 100, 200, 150, 100}},
        {"one pixel made larger", {1, 1, 1, 2, 2}, {77}, {77, 77, 77, 77}},
        {"all to one pixel", {1, 3, 3, 1, 1}, {5, 5, 5, 5, 5, 5, 5, 5, 5}, {5}},
    };
    for (const Case& c : cases) EXPECT_EQ(Scale(c.sizes, c.source, 8), c.output) << c.name;
}

TEST(StripResampler, StripsOfAnyHeightGiveTheSameRows) {
    std::mt19937 random(5);
    for (const bool kernels : {true, false}) {
        for (const auto& [width, height] :
             {std::pair{31, 47}, {200, 150}, {61, 90}, {7, 3}, {61, 268}}) {
            const ResampleSizes sizes{3, 61, 90, width, height, kernels};
            std::vector<uint16_t> source(61 * 90 * 3);
            for (uint16_t& sample : source) sample = static_cast<uint16_t>(random());
            // A strip as high as the output takes everything in one turn and serves as the
            // reference.
            const auto whole = Scale(sizes, source, height);
            EXPECT_EQ(Scale(sizes, source, 1), whole) << width << " " << kernels;
            EXPECT_EQ(Scale(sizes, source, 16), whole) << width << " " << kernels;
        }
    }
}

TEST(StripResampler, KeepsAnEvenSurfaceAndItsBorders) {
    const ResampleSizes sizes{1, 100, 100, 33, 33};
    // The weights have to add up to one, at the borders too, or 200 would shift. 33 rows in strips
    // of 5 end with a strip of 3.
    const auto output = Scale(sizes, std::vector<uint8_t>(100 * 100, 200), 5);
    EXPECT_EQ(output, std::vector<uint8_t>(33 * 33, 200));
}

}  // namespace
}  // namespace qm
