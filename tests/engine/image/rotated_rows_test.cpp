#include "engine/image/rotated_rows.h"

#include <gtest/gtest.h>

#include <numbers>
#include <vector>

namespace qm {
namespace {

constexpr float kQuarterTurn = float(std::numbers::pi / 2);

template <class Sample>
std::vector<Sample> Rotate(std::vector<Sample> source, int width, int count,
                           const RotatedTile& tile, int planes = 1, int smooth = -1) {
    std::vector<Sample> result(source.size());
    RotateRowsAnyAngle<Sample>(InterleavedRows(source.data(), width, count, planes),
                               InterleavedRows(result.data(), width, count, planes), tile,
                               {0, 0, width, count}, smooth);
    return result;
}

TEST(RotateRowsAnyAngle, TurnsClockwiseAboutTheCentre) {
    const std::vector<uint16_t> source{1000, 2000, 3000, 4000, 5000, 6000, 7000, 8000, 9000};
    const RotatedTile still{{1, 1}, {}, {}, {}, 0};
    EXPECT_EQ(Rotate(source, 3, 3, still)[4], 5000);
    const RotatedTile quarter{{1, 1}, {}, {}, {}, kQuarterTurn};
    const std::vector<uint16_t> turned = Rotate(source, 3, 3, quarter);
    // The left neighbour of the centre went up. Steps left of and above the centre are cut towards
    // it, so one sixteenth of the centre is mixed in.
    EXPECT_EQ(turned[1], 4063);
    EXPECT_EQ(turned[3], 8000);  // the lower one went left
}

TEST(RotateRowsAnyAngle, MixesNeighboursInSixteenths) {
    // 45 degrees about pixel (1, 1): pixel (2, 1) comes from 11/16 right of the centre and 10/16
    // above it, which is column 1 + 11/16 and row 0 + 6/16.
    const std::vector<uint8_t> source{0, 100, 200, 0, 40, 80, 0, 0, 0};
    const RotatedTile tile{{1, 1}, {}, {}, {}, kQuarterTurn / 2};
    const int u = 11;
    const int v = 6;
    const int expected =
        ((16 - u) * (16 - v) * 100 + u * (16 - v) * 200 + (16 - u) * v * 40 + u * v * 80 + 128) /
        256;
    EXPECT_EQ(Rotate(source, 3, 3, tile)[5], expected);
}

TEST(RotateRowsAnyAngle, StaysInsideTheSource) {
    // Sources of one row or column have no second neighbour; far positions repeat the border.
    for (const SIZE size : {SIZE{1, 4}, SIZE{4, 1}, SIZE{1, 1}}) {
        const std::vector<uint8_t> source(size.cx * size.cy, 77);
        for (const int32_t far : {0, 100000, -100000}) {
            const RotatedTile tile{{0, 0}, {far, far}, {}, {}, 0.3F};
            EXPECT_EQ(Rotate(source, size.cx, size.cy, tile), source);
        }
    }
}

TEST(RotateRowsAnyAngle, CopiesPlanesThatAreNotInterpolated) {
    // Second plane of the pixels: 0 or 255 only, as in masks.
    const std::vector<uint8_t> source{10, 0, 20, 255, 30, 0, 40, 255,
                                      50, 0, 60, 255, 70, 0, 80, 255};
    const RotatedTile tile{{2, 2}, {}, {}, {}, 0.4F};
    const std::vector<uint8_t> result = Rotate(source, 4, 2, tile, 2, 1);
    for (size_t i = 1; i < result.size(); i += 2) EXPECT_TRUE(result[i] == 0 || result[i] == 255);
}

TEST(RotatePointAboutCentre, AgreesWithThePixels) {
    EXPECT_EQ(RotatePointAboutCentre({1, 0}, {1, 1}, {0, 0}, kQuarterTurn), (POINT{0, 1}));
    EXPECT_EQ(RotatePointAboutCentre({2, 1}, {1, 1}, {0, 0}, kQuarterTurn), (POINT{1, 0}));
    EXPECT_EQ(RotatePointAboutCentre({7, 6}, {10, 10}, {0, 0}, 0), (POINT{7, 6}));
    EXPECT_EQ(RotatePointAboutCentre({14, 10}, {10, 10}, {100, 200}, 0), (POINT{114, 210}));
}

TEST(PointPairAngle, CountsFromDownwardsToTheRight) {
    EXPECT_DOUBLE_EQ(PointPairAngleDegrees(0, 1, 0, 0), 0);
    EXPECT_DOUBLE_EQ(PointPairAngleDegrees(1, 0, 0, 0), 90);
    EXPECT_DOUBLE_EQ(PointPairAngleDegrees(0, -1, 0, 0), 180);
    EXPECT_DOUBLE_EQ(PointPairAngleDegrees(-1, 0, 0, 0), -90);
    EXPECT_DOUBLE_EQ(PointPairAngleDegrees(5, 5, 5, 5), 0);
    double x = 7;
    double y = 5;
    RotatePointByDegrees(x, y, 90, 5, 5);
    EXPECT_NEAR(x, 5, 1e-9);
    EXPECT_NEAR(y, 3, 1e-9);
}

}  // namespace
}  // namespace qm
