/*
 * Checks the edge search along a line and the correction of rough chart corners against one dark
 * rectangle on bright paper, whose borders are known to the pixel. The fixture paints it afresh
 * for each test. The first test probes single lines, the second hands in corners a few pixels off
 * and wants them within 2 pixels of the true ones.
 */
#include "engine/detect/chart_corners.h"

#include <gtest/gtest.h>

#include <vector>

namespace qm {
namespace {

// Dark patches on white paper, 40 pixels away from the picture's edges.
class ChartCorners : public testing::Test {
 protected:
    ChartCorners() : m_samples(size_t{460} * 350 * 3, 60000) {
        for (int32_t y = 40; y < 40 + 270; ++y)
            for (int32_t x = 40; x < 40 + 380; ++x) {
                m_picture.At(x, y, 0) = 30000;
                m_picture.At(x, y, 1) = m_picture.At(x, y, 2) = 9000;
            }
    }
    std::vector<uint16_t> m_samples;
    // Has to be declared after m_samples, because its initializer takes the address of that
    // vector's data.
    Rows<uint16_t> m_picture = InterleavedRows(m_samples.data(), 460, 350, 3);
};

TEST_F(ChartCorners, EdgesAreWhereItGetsBrighter) {
    EXPECT_EQ(FindEdgeAlongLine(m_picture, {410, 100}, {430, 100}), (POINT{419, 100}));
    EXPECT_EQ(FindEdgeAlongLine(m_picture, {50, 100}, {30, 100}), (POINT{41, 100}));
    EXPECT_FALSE(FindEdgeAlongLine(m_picture, {100, 100}, {120, 100}));
    EXPECT_FALSE(FindEdgeAlongLine(m_picture, {10, 100}, {-5, 100}));
}

TEST_F(ChartCorners, RoughCornersMoveToThePatches) {
    const PointList rough{{42, 43}, {418, 38}, {421, 308}, {38, 311}};
    const PointList exact{{40, 40}, {420, 40}, {420, 310}, {40, 310}};
    const PointList refined = RefineChartCorners(m_picture, rough);
    ASSERT_EQ(refined.size(), 4u);
    for (size_t i = 0; i < 4; ++i) EXPECT_LE(DistanceTo(refined[i], exact[i]), 2) << i;
    // These corners lie 60 pixels or more inside the dark area, so there is no edge near them and
    // they come back unchanged.
    const PointList elsewhere{{100, 100}, {200, 100}, {200, 200}, {100, 200}};
    EXPECT_EQ(RefineChartCorners(m_picture, elsewhere), elsewhere);
}

}  // namespace
}  // namespace qm
