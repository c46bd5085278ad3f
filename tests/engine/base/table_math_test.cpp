/*
 * Checks the table functions on short tables whose results can be worked out by hand. A range of n
 * stands for the values 0 to n - 1, and the length of a table is independent of it: lookups
 * interpolate between entries and scale from one range to the other.
 */
#include "engine/base/math/table_math.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace qm {
namespace {

using Bytes = std::vector<uint8_t>;
using Words = std::vector<uint16_t>;

TEST(TableMath, InverseLookupFindsPositionsBetweenEntries) {
    // 20 stands twice and is found at its first place, 1. What lies above it is measured from the
    // second: 30 is halfway from place 2 to 3. Values beyond the ends get the first or last place.
    const Bytes rising{10, 20, 20, 40, 100};
    const std::pair<int, double> cases[] = {{0, 0},    {10, 0},   {15, 0.5}, {20, 1},
                                            {30, 2.5}, {70, 3.5}, {100, 4},  {200, 4}};
    for (const auto& [value, position] : cases) {
        EXPECT_DOUBLE_EQ(InverseLookup(rising, value), position) << value;
    }
}

TEST(TableMath, CompositionWithAnInverseReachesLevelsAbove255) {
    // q doubles: level v is reached at v / 2; five entries stand for the levels 0 .. 1000.
    const Words q{0, 250, 500, 750, 1000};
    const Words p{0, 100, 200, 300, 400};
    Words output(5);
    ComposeWithInverse16(output, p, q, 1001);
    EXPECT_EQ(output, (Words{0, 100, 200, 300, 400}));

    // The square of i / 4: levels 0, 250, .. lie at 0, 2 and 1 / 3, ..
    const Words square{0, 62, 250, 562, 1000};
    ComposeWithInverse16(output, p, square, 1001);
    // 250 lies at 2; 500 at 2 + 250 / 312; 750 at 3 + 188 / 438
    EXPECT_EQ(output, (Words{0, 200, 280, 343, 400}));

    Bytes bytes{0, 100, 200};
    ApplyInverseInPlace8(bytes, square, 1001);
    EXPECT_EQ(bytes, (Bytes{0, 140, 200}));  // 500 lies at 2.801 of 4, so 1.4006 of 2
}

TEST(TableMath, ComposeAndResampleTakeLengthsAndRangesApart) {
    const Words a{0, 10, 20, 30};  // range 31
    const Words b{3, 2, 1, 0};     // range 4
    Words output(4);
    // Gives a[b[i]]: b starts with 3, and a[3] is 30.
    ComposeTables16(output, 31, a, 31, b, 4);
    EXPECT_EQ(output, (Words{30, 20, 10, 0}));
    Words longer(7);
    // Seven entries go through b in half steps, 3, 2.5, 2 and so on, which gives 30, 25, 20 in a;
    // the larger range doubles them.
    ComposeTables16(longer, 61, a, 31, b, 4);
    EXPECT_EQ(longer, (Words{60, 50, 40, 30, 20, 10, 0}));
    ResampleTable16(longer, 31, a, 31);
    EXPECT_EQ(longer, (Words{0, 5, 10, 15, 20, 25, 30}));
    // Takes every second of the seven entries and scales 30 to 300.
    ResampleTable16(output, 301, longer, 31);
    EXPECT_EQ(output, (Words{0, 100, 200, 300}));
}

TEST(TableMath, RampsReversalAndPlacesBetweenEntries) {
    Bytes bytes(5);
    FillLinearBytes(bytes);
    EXPECT_EQ(bytes, (Bytes{0, 64, 128, 191, 255}));
    InvertBytes(bytes);
    EXPECT_EQ(bytes, (Bytes{255, 191, 127, 64, 0}));
    Words words(4);
    FillLinearTable16(words, 4096);
    EXPECT_EQ(words, (Words{0, 1365, 2730, 4095}));
    ReverseTable16(words);
    EXPECT_EQ(words, (Words{4095, 2730, 1365, 0}));

    const std::vector<double> doubles{1, 2, 4};
    EXPECT_DOUBLE_EQ(InterpolateTable(doubles, -1), 1);
    // The position is a share of the whole table: 0.75 of the two steps is 1.5, halfway between 2
    // and 4. Positions outside 0 to 1 give the end values.
    EXPECT_DOUBLE_EQ(InterpolateTable(doubles, 0.75), 3);
    EXPECT_DOUBLE_EQ(InterpolateTable(doubles, 2), 4);
}

TEST(TableMath, ContrastCurveLiftsTheMiddle) {
    Words table(256);
    FillLinearTable16(table, 256);
    ApplyContrastSCurve(table, 256);
    // Both ends stay in place and the order of the levels is kept, while 128 rises by 49.
    EXPECT_EQ(table[0], 0);
    EXPECT_EQ(table[128], 177);
    EXPECT_EQ(table[255], 255);
    EXPECT_TRUE(std::is_sorted(table.begin(), table.end()));
}

}  // namespace
}  // namespace qm
