/*
 * Checks that near-duplicate lines merge into the heavier one, whichever comes first, while
 * distant or differently turned lines stay.
 */
#include "engine/base/geometry/line_segments.h"

#include <gtest/gtest.h>

namespace qm {
namespace {

TEST(LineSegments, KeepTheHeavierOfTwoPiecesOfOneLine) {
    const LineSegment light{10, 0.5, {0, 0}, {40, 0}, 3};
    // Differs from the light one by 1 and 0.005 and overlaps it from 10 to 40; the next starts 130
    // past its end.
    const LineSegment heavy{11, 0.505, {10, 0}, {70, 0}, 7};
    const LineSegment apart{10, 0.5, {200, 0}, {240, 0}, 1};
    const LineSegment otherAngle{10, 0.52, {0, 0}, {40, 0}, 1};
    for (const auto& order : {std::vector{light, heavy, apart, otherAngle},
                              std::vector{heavy, light, apart, otherAngle}}) {
        std::vector<LineSegment> segments = order;
        MergeNearDuplicateLines(segments);
        ASSERT_EQ(segments.size(), 3U);
        EXPECT_EQ(segments[0].weight, 7U);
    }
}

}  // namespace
}  // namespace qm
