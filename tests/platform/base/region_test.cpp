/*
 * Compares regions with a plain grid of pixel flags, a model so simple that its results are
 * evident. Random rectangles become regions; set operations, mirrors, axis swaps and shrinking are
 * then checked pixel by pixel, and the resulting lists of rectangles for their canonical form.
 * That form matters because regions are compared through their lists. Fixed examples cover
 * scaling, polygons and the stored form, including data that must be refused.
 */
#include "platform/base/region.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <random>

namespace qm {
namespace {

constexpr int kSize = 24;

// The slow twin of a region: one flag for each pixel of a small square.
struct Pixels {
    bool set[kSize][kSize] = {};
    // Positions outside the square count as empty, so shrinking also eats from the square's
    // border.
    bool At(int x, int y) const { return x >= 0 && y >= 0 && x < kSize && y < kSize && set[y][x]; }
};

// Sets the flags without a bounds check, so the region must lie within 0 to kSize on both axes. A
// pixel that is met twice reveals overlapping rectangles.
Pixels PixelsOf(const Region& region) {
    Pixels pixels;
    for (const RECT& rect : region.Rects())
        for (int y = rect.top; y < rect.bottom; ++y)
            for (int x = rect.left; x < rect.right; ++x) {
                EXPECT_FALSE(pixels.set[y][x]) << "rectangles overlap";
                pixels.set[y][x] = true;
            }
    return pixels;
}

// Bands in order, spans apart, no two equal neighbours: only then equal areas have equal lists.
void ExpectCanonical(const Region& region) {
    const auto& rects = region.Rects();
    for (size_t i = 1; i < rects.size(); ++i) {
        const RECT& last = rects[i - 1];
        // The same top means the same band, which needs a common bottom. Spans must leave a gap,
        // as touching ones, such as 1..3 and 3..5, belong in one rectangle 1..5.
        if (rects[i].top == last.top) {
            EXPECT_EQ(rects[i].bottom, last.bottom);
            EXPECT_GT(rects[i].left, last.right);
        } else {
            EXPECT_GE(rects[i].top, last.bottom);
        }
    }
    // Rebuilding the area from single pixels must lead to the same list. This catches neighbouring
    // bands with equal spans that weren't joined.
    std::vector<RECT> single;
    const Pixels pixels = PixelsOf(region);
    for (int y = 0; y < kSize; ++y)
        for (int x = 0; x < kSize; ++x)
            if (pixels.set[y][x]) single.push_back({x, y, x + 1, y + 1});
    EXPECT_EQ(Region::FromRects(single), region);
}

// Gives up to 8 rectangles of up to 8 pixels a side, cut at the edge of the square. Sides of 0
// occur too, so empty rectangles and empty regions are tested along with the rest.
std::vector<RECT> RandomRects(std::mt19937& random) {
    std::vector<RECT> rects(random() % 9);
    for (RECT& rect : rects) {
        rect.left = static_cast<int>(random() % kSize);
        rect.top = static_cast<int>(random() % kSize);
        rect.right = std::min<int>(kSize, rect.left + static_cast<int>(random() % 9));
        rect.bottom = std::min<int>(kSize, rect.top + static_cast<int>(random() % 9));
    }
    return rects;
}

TEST(Region, OperationsAgreeWithPixels) {
    // The fixed seed makes a failing round come back at the next run.
    std::mt19937 random(7);
    for (int round = 0; round < 400; ++round) {
        const auto rectsA = RandomRects(random);
        const Region a = Region::FromRects(rectsA);
        const Region b = Region::FromRects(RandomRects(random));
        const Pixels inA = PixelsOf(a);
        const Pixels inB = PixelsOf(b);
        const Pixels both = PixelsOf(a & b), any = PixelsOf(a | b), rest = PixelsOf(a - b),
                     one = PixelsOf(a ^ b), shrunk = PixelsOf(a.Shrunk(2));
        Region turned = a;
        turned.SwapAxes();
        Region mirrored = a;
        mirrored.MirrorX(0, kSize);
        Region flipped = a;
        flipped.MirrorY(0, kSize);
        const Pixels turnedPixels = PixelsOf(turned), mirroredPixels = PixelsOf(mirrored),
                     flippedPixels = PixelsOf(flipped);
        for (int y = 0; y < kSize; ++y) {
            for (int x = 0; x < kSize; ++x) {
                const bool covered = std::any_of(rectsA.begin(), rectsA.end(), [&](const RECT& r) {
                    return x >= r.left && x < r.right && y >= r.top && y < r.bottom;
                });
                ASSERT_EQ(inA.set[y][x], covered);
                ASSERT_EQ(a.Contains(x, y), covered);
                ASSERT_EQ(both.set[y][x], inA.set[y][x] && inB.set[y][x]);
                ASSERT_EQ(any.set[y][x], inA.set[y][x] || inB.set[y][x]);
                ASSERT_EQ(rest.set[y][x], inA.set[y][x] && !inB.set[y][x]);
                ASSERT_EQ(one.set[y][x], inA.set[y][x] != inB.set[y][x]);
                // Swapping the axes moves pixel (x, y) to (y, x), so the indices change places.
                ASSERT_EQ(turnedPixels.set[x][y], covered);
                // Mirroring within 0 to 24 sends pixel 0 to 23: the edges x and x + 1 become 24 -
                // x and 23 - x, and the latter is the new left edge.
                ASSERT_EQ(mirroredPixels.set[y][kSize - 1 - x], covered);
                ASSERT_EQ(flippedPixels.set[kSize - 1 - y][x], covered);
                // A pixel survives shrinking by 2 only if the whole square of 5 x 5 pixels around
                // it lies in the region.
                bool deep = true;
                for (int dy = -2; dy <= 2; ++dy)
                    for (int dx = -2; dx <= 2; ++dx) deep = deep && inA.At(x + dx, y + dy);
                ASSERT_EQ(shrunk.set[y][x], deep) << x << ' ' << y;
            }
        }
        for (const Region& region :
             {a, b, a & b, a | b, a - b, a ^ b, turned, mirrored, flipped, a.Shrunk(1)})
            ExpectCanonical(region);
        const RECT probe{5, 6, 9, 8};
        EXPECT_EQ(a.Intersects(probe), !(a & Region(probe)).IsEmpty());
    }
}

TEST(Region, ScalesEdgesSoThatNeighboursStayNeighbours) {
    Region region = Region::FromRects(std::vector<RECT>{{0, 0, 3, 1}, {1, 1, 4, 3}});
    region.Scale(2, 2);
    EXPECT_EQ(region.Rects(), (std::vector<RECT>{{0, 0, 6, 2}, {2, 2, 8, 6}}));
    // Edges are rounded, not widths: the right edge 6 becomes 1.5 and then 2, the left edge 2
    // becomes 0.5 and then 1. An edge shared by two rectangles rounds alike for both, so no gap or
    // overlap arises.
    region.Scale(0.25f, 0.25f);
    // Rows 0..2 become 0..0.5, rounded up to one row; rows 2..6 become 0.5..1.5.
    EXPECT_EQ(region.Rects(), (std::vector<RECT>{{0, 0, 2, 1}, {1, 1, 2, 2}}));
}

TEST(Region, FillsPolygonsByPixelCentres) {
    const std::vector<POINT> square{{2, 1}, {6, 1}, {6, 4}, {2, 4}};
    EXPECT_EQ(Region::FromPolygon(square), Region(RECT{2, 1, 6, 4}));
    const std::vector<POINT> triangle{{0, 0}, {4, 4}, {0, 4}};
    // Pixels whose centre falls on the slanting edge stay out. In row 1 the edge passes x = 1.5,
    // the centre of pixel 1, so only pixel 0 is filled; row 0 gets none.
    EXPECT_EQ(Region::FromPolygon(triangle).Rects(),
              (std::vector<RECT>{{0, 1, 1, 2}, {0, 2, 2, 3}, {0, 3, 3, 4}}));
    // A square wound twice has a hole only under the alternating rule.
    std::vector<POINT> twice{{0, 0}, {9, 0}, {9, 9}, {0, 9}, {0, 0},
                             {3, 3}, {6, 3}, {6, 6}, {3, 6}, {3, 3}};
    EXPECT_FALSE(Region::FromPolygon(twice).Contains(4, 4));
    EXPECT_EQ(Region::FromPolygon(twice, Region::FillRule::kWinding), Region(RECT{0, 0, 9, 9}));
    // Two points enclose no area.
    EXPECT_TRUE(Region::FromPolygon(std::span(square).first(2)).IsEmpty());
}

std::vector<uint8_t> Bytes(const std::vector<int32_t>& words) {
    std::vector<uint8_t> bytes(words.size() * 4);
    std::memcpy(bytes.data(), words.data(), bytes.size());
    return bytes;
}

TEST(Region, StoredFormHasAHeaderAndSortedRectangles) {
    const Region region = Region::FromRects(std::vector<RECT>{{4, 2, 6, 5}, {1, 2, 3, 3}});
    // Eight header words come first: the header's 32 bytes, a 1, the count 3, the 3 * 16 = 48
    // bytes of rectangles, and the bounds 1, 2, 6, 5. The two rectangles given become three, since
    // the band of rows 2..3 holds parts of both and rows 3..5 only the second.
    const auto expected = Bytes({32, 1, 3, 48, 1, 2, 6, 5,                //
                                 1,  2, 3, 3,  4, 2, 6, 3, 4, 3, 6, 5});  //
    EXPECT_EQ(region.ToStored(), expected);
    EXPECT_EQ(Region::FromStored(expected), region);
}

TEST(Region, RefusesStoredDataThatLies) {
    const std::vector<int32_t> good{32, 1, 1, 16, 1, 2, 3, 4, 1, 2, 3, 4};
    ASSERT_TRUE(Region::FromStored(Bytes(good)));
    struct Case {
        size_t index;
        int32_t value;
    };
    // Each case spoils one word. The count 0x10000001 times 16 bytes would wrap to 16 in 32 bits
    // and seem to match the size. Words 8 and 9 are left and top of the rectangle: 3 and 4 make it
    // empty, and with INT32_MIN its width no longer fits an int.
    for (const Case& c : {Case{0, 31}, Case{1, 2}, Case{2, 2}, Case{2, -1}, Case{2, 0x10000001},
                          Case{3, 15}, Case{8, 3}, Case{9, 4}, Case{8, INT32_MIN}}) {
        auto words = good;
        words[c.index] = c.value;
        EXPECT_FALSE(Region::FromStored(Bytes(words))) << c.index << ' ' << c.value;
    }
    const auto bytes = Bytes(good);
    // Any shorter piece of the good data must be refused, whether it ends in the header or in the
    // rectangle.
    for (size_t size = 0; size < bytes.size(); ++size)
        EXPECT_FALSE(Region::FromStored(std::span(bytes).first(size))) << size;
    // Two rectangles that overlap.
    EXPECT_FALSE(Region::FromStored(Bytes({32, 1, 2, 32, 0, 0, 9, 9, 0, 0, 5, 5, 4, 0, 9, 5})));
}

}  // namespace
}  // namespace qm
