/*
 * Checks the selective colour corrections pixel by pixel, then the mask that limits them and the
 * colour grid that can stand in for them. A table of percentages is built into a record, the
 * record is applied to rows of samples, and the result is compared with worked values at 8 and 16
 * bits. The grid tests first settle single pixels and then use these as the reference for whole
 * rows in several layouts. Random input comes from fixed seeds, so a failure can be repeated.
 */
#include <gtest/gtest.h>

#include <limits>
#include <memory>
#include <random>

#include "engine/color/color_grid.h"
#include "engine/color/pixel_layout.h"
#include "engine/selective/apply_corrections.h"
#include "engine/selective/correction_grid.h"
#include "platform/base/region.h"
#include "support/row_stages.h"

namespace qm {
namespace {

template <class Sample>
using Pixel = std::array<Sample, 3>;

// Corrects one pixel in place: the same row serves as input and output, and the caller's pixel
// stays as it was because it is passed by value. The type of the record chooses the function.
// Without a place the mask of the record has no effect.
template <class Sample, class Record>
Pixel<Sample> Correct(const Record& record, Pixel<Sample> pixel,
                      std::optional<PixelPlace> place = {}) {
    const Rows<Sample> row = InterleavedRows(pixel.data(), 1, 1, 3);
    if constexpr (std::is_same_v<Record, SixColorTableRecord>) {
        ApplySixColorTable<Sample>(record, row, row, place);
    } else {
        ApplyRangeTables<Sample>(record, row, row, place);
    }
    return pixel;
}

struct Worked {
    Pixel<uint8_t> color;  // times 257 at 16 bits
    Pixel<uint8_t> corrected8;
    Pixel<uint16_t> corrected16;
};

// The factor 257 maps 255 to 65535 exactly. The 16-bit results are listed separately because they
// are not 257 times the 8-bit ones: red 200 becomes 55 or 14120, while 55 * 257 is 14135.
template <class Record>
void ExpectWorked(const Record& record, std::span<const Worked> cases) {
    for (const Worked& worked : cases) {
        const auto& [red, green, blue] = worked.color;
        SCOPED_TRACE(testing::Message() << int{red} << ' ' << int{green} << ' ' << int{blue});
        EXPECT_EQ(Correct(record, worked.color), worked.corrected8);
        const Pixel<uint16_t> deep{static_cast<uint16_t>(red * 257),
                                   static_cast<uint16_t>(green * 257),
                                   static_cast<uint16_t>(blue * 257)};
        EXPECT_EQ(Correct(record, deep), worked.corrected16);
    }
}

std::array<int16_t, 72> MakeRangeTable() {
    std::array<int16_t, 72> table{};
    const auto set = [&](int range, SelectiveColor component, int16_t percentage) {
        // Six components per range, so green in range 7 is cell 7 * 6 + 1 = 43. Ranges 3, 5 and 9
        // stay empty.
        table[range * 6 + component] = percentage;
    };
    set(0, kCyan, 100);
    set(1, kMagenta, -40);
    set(2, kRed, 30);
    set(4, kYellow, 55);
    set(6, kCyan, -80);
    set(7, kGreen, 25);
    set(8, kMagenta, 60);
    set(10, kYellow, -70);
    set(11, kCyan, 35);
    return table;
}

// The expected values come from a separate program that follows the definition step by step: hue,
// three ranges around it, six components each.
TEST(Corrections, TwelveRanges) {
    // Positive ink lowers its channel and negative ink raises it. In range 0, cyan 100 takes red
    // from 200 to 55; in range 1, magenta -40 lifts green from 128 to 223. In the seventh case
    // yellow -70 takes blue to its limit of 255.
    const Worked cases[] = {
        {{200, 40, 40}, {55, 40, 40}, {14120, 10280, 10280}},
        {{255, 128, 0}, {255, 223, 0}, {65535, 57470, 0}},
        {{230, 210, 60}, {230, 184, 25}, {59110, 47674, 6549}},
        {{70, 180, 60}, {70, 180, 13}, {17990, 46260, 3397}},
        {{40, 200, 210}, {146, 200, 209}, {37722, 51400, 53645}},
        {{60, 110, 220}, {39, 83, 199}, {9955, 21322, 51075}},
        {{180, 50, 190}, {180, 50, 255}, {46260, 12850, 65535}},
        {{220, 60, 120}, {158, 60, 120}, {40650, 15420, 30840}},
        {{120, 120, 120}, {120, 120, 120}, {30840, 30840, 30840}},
        {{100, 110, 104}, {100, 110, 104}, {25700, 28270, 26728}},  // too weak a colour
    };
    ExpectWorked(BuildSelectiveColorTables(MakeRangeTable()), cases);
}

TEST(Corrections, SixColors) {
    // Each row changes just its own component and the opposite one, so colours lose strength: 200,
    // 40, 40 shrinks from a spread of 160 to one of 89. Grey has no hue and stays the same.
    const std::array<int16_t, 36> table{-19, 0,  0,   26, 0,   0,  0,  -11, 0,  0,   22, 0,
                                        0,   0,  -11, 0,  0,   22, 11, 0,   0,  -22, 0,  0,
                                        0,   11, 0,   0,  -22, 0,  0,  0,   11, 0,   0,  -22};
    const Worked cases[] = {
        {{200, 40, 40}, {158, 69, 69}, {40709, 18092, 18092}},
        {{255, 128, 0}, {208, 137, 50}, {53430, 35477, 13436}},
        {{230, 210, 60}, {208, 196, 95}, {53533, 50705, 24876}},
        {{70, 180, 60}, {80, 155, 72}, {20816, 39758, 19093}},
        {{40, 200, 210}, {74, 182, 190}, {19607, 47159, 48882}},
        {{60, 110, 220}, {81, 115, 190}, {21355, 29965, 48907}},
        {{180, 50, 190}, {166, 78, 174}, {42867, 20481, 44590}},
        {{220, 60, 120}, {187, 90, 131}, {48162, 23693, 34026}},
        {{120, 120, 120}, {120, 120, 120}, {30840, 30840, 30840}},
    };
    ExpectWorked(BuildSixColorTables(table), cases);
}

TEST(Corrections, PrimariesBecomeInksOnlyBesideInks) {
    std::array<int16_t, 72> table{};
    table[0] = 10;  // red beside magenta
    table[4] = 5;
    table[6] = 10;  // red alone
    std::array<int16_t, 72> expected{};
    // Beside an ink, red 10 turns into magenta 10 and yellow 10, so magenta becomes 5 + 10 = 15.
    // The second row has no ink and keeps its red.
    expected[4] = 15;
    expected[5] = 10;
    expected[6] = 10;
    EXPECT_EQ(NormaliseRangeTable(table), expected);
}

TEST(Corrections, MaskBlendsAtItsEdge) {
    std::array<int16_t, 72> table{};
    table[kCyan] = 100;
    RangeCorrectionRecord record = BuildSelectiveColorTables(table);
    record.mask = {std::make_shared<Region>(RECT{10, 10, 30, 30}), 4};

    // Pure red becomes (15, 0, 0) in full effect.
    const Pixel<uint8_t> red{255, 0, 0};
    // The depth counts from the nearest edge, and the right and bottom edges of the rectangle are
    // exclusive. At 11, 12 the pixel is 2 of 4 deep, so coverage is 2 * 255 / 4 = 127 and red is
    // 128 + 7 = 135. Both products are rounded down before they are added, which the expected
    // values repeat.
    const struct {
        PixelPlace place;
        int value;  // of the red channel
    } cases[] = {
        {{9, 20}, 255},                               // outside
        {{10, 20}, 255 * 192 / 255 + 15 * 63 / 255},  // a quarter inside
        {{11, 12}, 255 * 128 / 255 + 15 * 127 / 255},
        {{25, 27}, 255 * 64 / 255 + 15 * 191 / 255},
        {{13, 16}, 15},
        {{20, 30}, 255},
    };
    for (const auto& [place, value] : cases) {
        EXPECT_EQ(Correct(record, red, place)[0], value) << place.x << ' ' << place.y;
    }
    EXPECT_EQ(Correct(record, red)[0], 15) << "no place, no mask";
    // At 16 bits the full effect is 65280 of 65535.
    const Pixel<uint16_t> deepRed{65535, 0, 0};
    // Full coverage of 255 is widened to 255 * 256 = 65280, so 255 parts of the original remain
    // even deep inside. The corrected red is 3840, which gives 255 + 3825 = 4080.
    EXPECT_EQ(Correct(record, deepRed, PixelPlace{20, 20})[0], 255 + 3840 * 65280 / 65535);
}

// The soft edge, row by row, is what remains when the region is shrunk step by step.
TEST(Corrections, FeatherFollowsTheRegion) {
    const std::vector<POINT> points{{5, 3}, {60, 10}, {40, 25}, {58, 44}, {20, 50}, {2, 30}};
    // The slanted sides and the small hole produce distances to edges in many directions, which a
    // plain rectangle would not.
    const auto region =
        std::make_shared<Region>(Region::FromPolygon(points) - Region(RECT{25, 20, 28, 22}));
    constexpr int kFeather = 9;
    const LayerMask mask{region, kFeather};
    std::vector<Region> inner;
    for (int i = 0; i <= kFeather; ++i) inner.push_back(region->Shrunk(i));
    for (int32_t y = 0; y < 55; ++y) {
        std::vector<uint8_t> coverage(70);
        // The row starts at x = -3, outside the region, so position and index differ by 3 in the
        // checks below.
        const bool any = mask.FillCoverage({-3, y}, coverage);
        EXPECT_EQ(any, !region->Spans(y).empty());
        // Each shrunken region that still holds the pixel adds one to its depth, up to 9. Depth 1
        // of 9 gives 255 / 9 = 28.
        for (int32_t x = 0; x < 70; ++x) {
            int depth = 0;
            while (depth < kFeather && inner[depth].Contains(x - 3, y)) ++depth;
            ASSERT_EQ(coverage[x], depth * 255 / kFeather) << x - 3 << ' ' << y;
        }
    }
}

TEST(Corrections, RowsAreIndependent) {
    RangeCorrectionRecord record = BuildSelectiveColorTables(MakeRangeTable());
    // The left edge and the upper edge lie inside the rows and the soft border is 30 wide. The row
    // number must go into the place; otherwise all rows would be masked like the first.
    record.mask = {std::make_shared<Region>(RECT{40, 2, 60000, 700}), 30};
    test::ExpectIndependentRows<uint8_t>([&](const auto& in, const auto& out, int32_t row) {
        ApplyRangeTables<uint8_t>(record, in, out, PixelPlace{0, row});
    });
    test::ExpectIndependentRows<uint16_t>([&](const auto& in, const auto& out, int32_t row) {
        ApplyRangeTables<uint16_t>(record, in, out, PixelPlace{0, row});
    });
}

TEST(ColorGrid, IdentityKeepsColors) {
    const ColorGrid8 grid = MakeIdentityGrid<uint8_t>();
    // The node with red 0, green 0 and blue 31; the 2 picks its blue output. Nodes are 8 apart, so
    // this one is 31 * 8 = 248. The next would be 256 and is held at 255.
    EXPECT_EQ(grid.samples[31 * 3 + 2], 248);
    EXPECT_EQ(grid.samples[32 * 3 + 2], 255);
    EXPECT_EQ(MakeIdentityGrid<uint16_t>().samples[31 * 3 + 2], 63488);

    const auto lookUp = []<class Sample>(const ColorGrid<Sample>& cube, Pixel<Sample> pixel) {
        const Rows<Sample> row = InterleavedRows(pixel.data(), 1, 1, 3);
        ApplyColorGrid<Sample>(cube, row, row);
        return pixel;
    };
    EXPECT_EQ(lookUp(grid, Pixel<uint8_t>{0, 100, 247}), (Pixel<uint8_t>{0, 100, 247}));
    // The last cell is one step narrower than it counts.
    EXPECT_EQ(lookUp(grid, Pixel<uint8_t>{255, 255, 255}), (Pixel<uint8_t>{254, 254, 254}));
    const ColorGrid16 deep = MakeIdentityGrid<uint16_t>();
    EXPECT_EQ(lookUp(deep, Pixel<uint16_t>{12345, 63487, 65535}),
              (Pixel<uint16_t>{12345, 63487, 65534}));
    const ColorGridDouble exact = MakeIdentityGrid<double>();
    // Values outside 0 to 1 are limited and NaN counts as 0. The upper limit may end slightly
    // below 1, hence the tolerance.
    const Pixel<double> outside = lookUp(exact, Pixel<double>{-1, 2, NAN});
    EXPECT_EQ(outside[0], 0);
    EXPECT_NEAR(outside[1], 1, 1.0 / 65535);
    EXPECT_EQ(outside[2], 0);
}

// Colours in each of the five parts of a cell, between nodes whose values are not on one plane.
TEST(ColorGrid, InterpolatesInFiveParts) {
    ColorGrid16 grid;
    // First cell: the red output of the node (r, g, b).
    const int values[2][2][2] = {{{1000, 9000}, {5000, 20000}}, {{3000, 30000}, {14000, 60000}}};
    for (int r = 0; r < 2; ++r) {
        for (int g = 0; g < 2; ++g) {
            for (int b = 0; b < 2; ++b) {
                // 33 nodes along each axis with blue changing fastest, and three outputs per node.
                // Only red is set, so only red is compared.
                grid.samples[((r * 33 + g) * 33 + b) * 3] = static_cast<uint16_t>(values[r][g][b]);
            }
        }
    }
    // Four parts are cut off at corners and the fifth is the middle. The first colour lies 1/4,
    // 1/8 and 1/2 along red, green and blue, so it belongs to the corner 000 and adds these shares
    // of the differences to its neighbours, which gives 6000.
    const struct {
        Pixel<uint16_t> color;  // 2048 is the width of the cell
        int red;
    } cases[] = {
        {{512, 256, 1024}, 1000 + 8000 / 2 + 4000 / 8 + 2000 / 4},
        // 011 with 3/8 of the way to 001, 1/8 to 010 and 1/4 to 111
        {{512, 1280, 1792}, 20000 - 11000 * 3 / 8 - 15000 / 8 + 40000 / 4},
        // 101 with 1/8 to 100, 1/4 to 111 and 1/4 to 001
        {{1536, 512, 1792}, 30000 - 27000 / 8 + 30000 / 4 - 21000 / 4},
        // 110 with 1/4 to 111, 1/8 to 100 and 1/4 to 010
        {{1536, 1792, 512}, 14000 + 46000 / 4 - 11000 / 8 - 9000 / 4},
        // the middle: a quarter of each of 111, 100, 010 and 001
        {{1024, 1024, 1024}, (60000 + 3000 + 5000 + 9000) / 4},
    };
    for (const auto& [color, red] : cases) {
        Pixel<uint16_t> pixel = color;
        const Rows<uint16_t> row = InterleavedRows(pixel.data(), 1, 1, 3);
        ApplyColorGrid<uint16_t>(grid, row, row);
        EXPECT_EQ(pixel[0], red);
    }
}

// Nodes at random, many of them black or full, where sums would overflow.
template <class Sample>
ColorGrid<Sample> MakeRoughGrid() {
    std::mt19937 random(1);
    ColorGrid<Sample> grid;
    for (Sample& sample : grid.samples) {
        // In the second branch 1 - 1 is black, and 0 - 1 wraps round in unsigned arithmetic and is
        // cut to the full sample. About a quarter of the samples become black and a quarter full.
        sample = static_cast<Sample>(random() % 2 == 0 ? random() : random() % 2 - 1);
    }
    return grid;
}

// In place; the samples between rows and the fourth of a bitmap's pixels must stay.
template <class Sample>
void ExpectColorsOfTheGridInAnyRows() {
    const ColorGrid<Sample> grid = MakeRoughGrid<Sample>();
    std::mt19937 random(2);
    constexpr int kCellWidth = (std::numeric_limits<Sample>::max() + 1) / 32;
    for (int32_t width = 0; width <= 200; ++width) {
        // Planes with one spare sample after each row of a plane. The next layout has pixels of
        // four samples and a plane step of -1: starting at offset 2, red, green and blue lie at
        // falling addresses and the fourth sample follows red.
        const Rows<Sample> planar{nullptr, width, 3, 3, 3 * width + 3, 1, width + 1};
        const Rows<Sample> bitmap{nullptr, width, 3, 3, 4 * width, 4, -1};
        for (Rows<Sample> rows : {planar, bitmap}) {
            std::vector<Sample> expected(rows.count * rows.rowStep + 2);
            for (Sample& sample : expected) {
                // Half of them on the borders of cells and of their five parts, or just before.
                const auto border = random() * (kCellWidth / 2) - random() % 2;
                sample = static_cast<Sample>(random() % 2 == 0 ? border : random());
            }
            // Must be copied before the loop below overwrites the input with the expected colours.
            std::vector<Sample> result = expected;
            rows.data = expected.data() + 2;
            for (int32_t x = 0; x < width; ++x) {
                for (int32_t row = 0; row < rows.count; ++row) {
                    // The reference takes the pixels one at a time, so no form for longer rows can
                    // have a part in it.
                    const Rows<Sample> pixel = CutRow(rows, row, x, 1);
                    ApplyColorGrid<Sample>(grid, pixel, pixel);
                }
            }
            rows.data = result.data() + 2;
            ApplyColorGrid<Sample>(grid, rows, rows);
            // Whole buffers are compared, including the spare samples, so a stray write shows as
            // well as a wrong colour.
            ASSERT_EQ(result, expected) << width << " pixels, step " << rows.pixelStep;
        }
    }
    test::ExpectIndependentRows<Sample>(
        [&](const auto& in, const auto& out, int32_t) { ApplyColorGrid<Sample>(grid, in, out); });
}

TEST(ColorGrid, TakesRowsOfAnyLengthAndLayout) {
    ExpectColorsOfTheGridInAnyRows<uint8_t>();
    ExpectColorsOfTheGridInAnyRows<uint16_t>();
}

TEST(ColorGrid, StandsForACorrection) {
    const RangeCorrectionRecord record = BuildSelectiveColorTables(MakeRangeTable());
    const ColorGrid8 grid = BuildColorGrid8(record);
    // At the nodes both agree.
    for (const Pixel<uint8_t> color : {Pixel<uint8_t>{200, 40, 40}, Pixel<uint8_t>{64, 8, 240}}) {
        Pixel<uint8_t> pixel = color;
        const Rows<uint8_t> row = InterleavedRows(pixel.data(), 1, 1, 3);
        ApplyColorGrid<uint8_t>(grid, row, row);
        EXPECT_EQ(pixel, Correct(record, color));
    }
    test::ExpectIndependentRows<uint8_t>([&](const auto& in, const auto& out, int32_t row) {
        ApplyMaskedColorGrid(grid, record.mask, in, out, {0, row});
    });
    const ColorGrid16 deep = MakeIdentityGrid<uint16_t>();
    test::ExpectIndependentRows<uint16_t>(
        [&](const auto& in, const auto& out, int32_t) { ApplyColorGrid<uint16_t>(deep, in, out); });
}

}  // namespace
}  // namespace qm
