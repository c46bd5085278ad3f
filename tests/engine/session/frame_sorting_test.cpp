/*
 * Sorts twelve shuffled, slightly uneven frames by several orders and compares the letters they
 * carry with the expected string. MakeFrames builds a new list for each case, SortFrames
 * rearranges it in place by the preview geometry, and Order reads the letters back. A mirrored
 * preview and frames left at their defaults follow.
 */
#include "engine/session/frame_sorting.h"

#include <gtest/gtest.h>

#include <string>

namespace qm {
namespace {

// Three uneven rows of four frames on a large preview. Their numbers are those of their places in
// rows from the left.
FrameList MakeFrames() {
    FrameList frames;
    constexpr double kUneven[] = {0.02, -0.03, 0.04, 0};
    for (const int i : {7, 3, 11, 0, 5, 9, 1, 10, 2, 8, 6, 4}) {
        FrameSettings frame;
        const int row = i / 4, column = i % 4;
        // The offsets depend on the column alone: the tops of the first row are 0.12, 0.07, 0.14
        // and 0.1, so a sort by the bare top would give b, d, a, c. The width grows with the
        // number, which makes the last frame the largest.
        frame.frameRect = {0.1 + column * 2.4 + kUneven[(i + 1) % 4],
                           0.1 + row * 1.9 + kUneven[i % 4], 1.5 + i * 0.01, 1};
        frame.redEyeName[0] = static_cast<char>('a' + i);
        frames.push_back(frame);
    }
    return frames;
}

std::string Order(const FrameList& frames) {
    std::string order;
    for (const FrameSettings& frame : frames) order += frame.redEyeName[0];
    return order;
}

TEST(FrameSorting, FollowsRowsAndColumnsOfThePreview) {
    const PreviewGeometry preview = MakePreviewGeometry({0, 0, 2500, 1500}, {}, 10, 6);
    struct Case {
        FrameOrder order;
        const char* expected;
    };
    for (const Case& c : {Case{FrameOrder::kRowsFromLeft, "abcdefghijkl"},
                          Case{FrameOrder::kColumnsFromTop, "aeibfjcgkdhl"},
                          Case{FrameOrder::kRowsFromRight, "dcbahgfelkji"},
                          Case{FrameOrder::kColumnsFromBottom, "ieajfbkgclhd"},
                          Case{FrameOrder::kLargestFirst, "lkjihgfedcba"},
                          Case{FrameOrder::kInverse, "egickbjfaldh"}}) {
        FrameList frames = MakeFrames();
        // The inverse order turns the list itself round, so its expected string is the shuffle
        // above read from the end.
        SortFrames(frames, c.order, preview);
        EXPECT_EQ(Order(frames), c.expected);
    }
    // The order is that of the screen.
    FrameList frames = MakeFrames();
    SortFrames(frames, FrameOrder::kRowsFromLeft,
               MakePreviewGeometry({0, 0, 2500, 1500}, {.mirrorX = true}, 10, 6));
    EXPECT_EQ(Order(frames), "dcbahgfelkji");
}

TEST(FrameSorting, BearsFramesWithoutASize) {
    FrameList frames(3);
    SortFrames(frames, FrameOrder::kRowsFromLeft, {});
    EXPECT_EQ(frames.size(), 3u);
}

}  // namespace
}  // namespace qm
