/*
 * Checks the arithmetic that places pictures in a view: corners on a grid, the next free corner,
 * the order of reading and the neighbour an arrow key leads to. The tests hand plain rectangles to
 * free functions and compare the corners or indices they return.
 */
#include "engine/lighttable/cell_places.h"

#include <gtest/gtest.h>

namespace qm {
namespace {

// A step is 84 across and 111 down; a fourth column would end at 10 + 3 * 84 + 74 = 336, past the
// width.
constexpr CellGrid kGrid{.cell = {74, 101}, .gap = 10, .width = 300};  // three in a row

RECT CellAt(int x, int y) { return {x, y, x + kGrid.cell.cx, y + kGrid.cell.cy}; }
RECT CellAt(POINT corner) { return CellAt(corner.x, corner.y); }

TEST(CellGrid, PutsPicturesInRows) {
    EXPECT_EQ(MakeCellGrid({.sizeClass = 2}, 300).cell, kGrid.cell);
    EXPECT_EQ(kGrid.PlaceOf(0), (POINT{10, 10}));
    EXPECT_EQ(kGrid.PlaceOf(4), (POINT{94, 121}));
    // However narrow the view is, it has one column.
    EXPECT_EQ((CellGrid{.cell = {74, 101}, .width = 20}.PlaceOf(2)), (POINT{10, 232}));
}

TEST(FreePlaces, AreBehindTheLastPictureOrBelowIt) {
    EXPECT_EQ(FindFreePosition({}, kGrid), (POINT{10, 10}));
    std::vector<RECT> cells{CellAt(10, 10)};
    EXPECT_EQ(FindFreePosition(cells, kGrid), (POINT{94, 10}));
    cells.push_back(CellAt(100, 5));  // stands in the way, a little higher
    // The picture in the way ends at 100 + 74 = 174, and the gap of 10 is added to that edge, not
    // to the grid's column at 178.
    EXPECT_EQ(FindFreePosition(cells, kGrid), (POINT{184, 10}));
    cells.push_back(CellAt(184, 10));
    EXPECT_EQ(FindFreePosition(cells, kGrid), (POINT{10, 121}));
}

TEST(FreePlaces, KeepEveryPictureInSight) {
    const RECT cells[] = {CellAt(50, 50), CellAt(60, 60)};
    // 10 past the first corner is (60, 60), which is taken too, so the result is 10 past the
    // second.
    EXPECT_EQ(MoveApart(cells, {54, 54}, 10), (POINT{70, 70}));
    EXPECT_EQ(MoveApart(cells, {40, 50}, 10), (POINT{40, 50}));
}

TEST(FreePlaces, SnapToTheNearestOnes) {
    // The third is nearest to (10, 10), but the first has that place and the second has (94, 10),
    // so it goes a row down.
    const RECT cells[] = {CellAt(12, 14), CellAt(90, 8), CellAt(16, 18), CellAt(10, 232)};
    const std::vector<POINT> corners = SnapToGrid(cells, kGrid);
    EXPECT_EQ(corners, (std::vector<POINT>{{10, 10}, {94, 10}, {10, 121}, {10, 232}}));
}

TEST(ReadingOrder, GoesRowByRowAlsoWhenPicturesStandAskew) {
    const std::vector<RECT> cells{
        {120, 0, 220, 100}, {0, 125, 100, 225}, {0, 30, 100, 130}, {240, 20, 340, 120}, {}};
    // Index 4 is the empty rectangle. Picture 1 overlaps picture 2 by 5 in height and still counts
    // as the next row.
    EXPECT_EQ(ReadingOrder(cells), (std::vector<size_t>{4, 2, 0, 3, 1}));
}

TEST(ArrowKeys, LeadToTheNextPicture) {
    // Three in a row, one below the second, and a lower one far to the right.
    const RECT cells[] = {CellAt(10, 10),  CellAt(94, 10),   CellAt(178, 10),
                          CellAt(94, 121), CellAt(400, 300), {}};
    const auto next = [&](int from, Direction direction) {
        return FindNextCell(cells, cells[from], direction);
    };
    EXPECT_EQ(next(0, Direction::kRight), 1);
    EXPECT_EQ(next(1, Direction::kLeft), 0);
    EXPECT_EQ(next(1, Direction::kDown), 3);
    EXPECT_EQ(next(3, Direction::kUp), 1);
    // From one row or column to another.
    EXPECT_EQ(next(2, Direction::kRight), 4);
    EXPECT_EQ(next(0, Direction::kDown), 3);
    EXPECT_EQ(next(0, Direction::kLeft), -1);
    // The empty rectangle has its top at 0, above the pictures, yet it is not taken for the upper
    // edge.
    EXPECT_EQ(FindEdgePicture(cells, Direction::kDown), 4);
    EXPECT_EQ(FindEdgePicture(cells, Direction::kUp), 0);
}

TEST(ArrowKeys, SkipNothingInAThousandRows) {
    std::vector<RECT> cells;
    for (size_t n = 0; n < 3000; ++n) cells.push_back(CellAt(kGrid.PlaceOf(n)));
    int at = 1;
    for (int row = 1; row < 1000; ++row) {
        // Each result is the start of the next search, so the loop has to stop at a wrong one: -1
        // would be used as an index.
        at = FindNextCell(cells, cells[at], Direction::kDown);
        ASSERT_EQ(at, 3 * row + 1);
    }
}

}  // namespace
}  // namespace qm
