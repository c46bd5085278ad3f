/*
 * Checks what lies under a point of the preview: a handle, the rotation mark or the inside of the
 * first frame, or the outline or inside of another. FrameAt starts from pixels and converts back
 * to the image, so each test states where a frame appears on the screen. The hit test then has to
 * undo the same orientation to find it there.
 */
#include "engine/frames/frame_hits.h"

#include <gtest/gtest.h>

#include "engine/session/frame_drags.h"

namespace qm {
namespace {

FrameSettings FrameAt(const PreviewGeometry& preview, const RECT& shown, double angle = 0) {
    FrameSettings frame;
    frame.bitsPerChannel = 8;
    // Afterwards the frame holds image coordinates; the given rectangle is only where this preview
    // shows it.
    PlaceFrame(frame, PreviewRectToImageRect(preview, shown), angle);
    return frame;
}

TEST(FrameHits, FindsTheSamePlaceInEveryOrientation) {
    struct Case {
        POINT point;
        FramePlace place;
        FrameHandle handle;
        // 0 means that no other frame is expected, since the first one is not reported as another.
        int other;  // position in the list
    };
    // Bits 0 and 1 mirror, bit 2 turns. Control and image are both square, so the same pixels stay
    // valid in all eight orientations.
    for (int bits = 0; bits < 8; ++bits) {
        const Orientation orientation{(bits & 1) != 0, (bits & 2) != 0, bits > 3};
        const PreviewGeometry preview = MakePreviewGeometry({0, 0, 500, 500}, orientation, 5, 5);
        FrameList frames{FrameAt(preview, {100, 100, 300, 200}),
                         FrameAt(preview, {250, 150, 400, 400}),
                         FrameAt(preview, {350, 350, 450, 450})};
        // The order of precedence shows where places overlap. (200, 103) is also within reach of
        // the top edge, yet the rotation mark wins. (251, 180) is inside the first frame, yet the
        // outline of the second, at x = 250, wins.
        for (const Case& c : {
                 Case{{50, 50}, FramePlace::kOutside, kNoHandle, 0},
                 Case{{150, 150}, FramePlace::kInside, kNoHandle, 0},
                 Case{{200, 103}, FramePlace::kRotationMark, kNoHandle, 0},
                 Case{{150, 101}, FramePlace::kHandle, kTop, 0},
                 Case{{99, 199}, FramePlace::kHandle, kBottomLeft, 0},
                 Case{{298, 101}, FramePlace::kHandle, kTopRight, 0},
                 Case{{251, 180}, FramePlace::kOtherOutline, kNoHandle, 1},
                 Case{{320, 300}, FramePlace::kOtherFrame, kNoHandle, 1},
                 Case{{380, 380}, FramePlace::kOtherFrame, kNoHandle, 1},  // the first in the list
                 Case{{420, 420}, FramePlace::kOtherFrame, kNoHandle, 2},
             }) {
            SCOPED_TRACE(testing::Message() << c.point.x << "," << c.point.y << " case " << bits);
            const FrameHit hit = HitTestFrames(frames, preview, c.point);
            EXPECT_EQ(hit.place, c.place);
            EXPECT_EQ(hit.handle, c.handle);
            EXPECT_EQ(hit.other, c.other ? &*std::next(frames.begin(), c.other) : nullptr);
        }
    }
}

TEST(FrameHits, FollowsTheDrawnOutlineOfTurnedFrames) {
    // A mirrored preview shows the turn the other way round.
    for (const bool mirrored : {false, true}) {
        const PreviewGeometry preview =
            MakePreviewGeometry({0, 0, 500, 500}, {.mirrorX = mirrored}, 5, 5);
        FrameList frames{FrameAt(preview, {10, 10, 30, 30}),
                         FrameAt(preview, {150, 230, 350, 270}, 0.5)};
        // Anticlockwise on the image: the right end of the frame goes up.
        const POINT up{335, 205};
        const POINT down{335, 295};
        EXPECT_EQ(HitTestFrames(frames, preview, mirrored ? down : up).place,
                  FramePlace::kOtherFrame);
        EXPECT_EQ(HitTestFrames(frames, preview, mirrored ? up : down).place, FramePlace::kOutside);
    }
}

TEST(FrameHits, LineArtCannotBeTurned) {
    const PreviewGeometry preview = MakePreviewGeometry({0, 0, 500, 500}, {}, 5, 5);
    FrameList frames{FrameAt(preview, {100, 100, 300, 200})};
    frames.front().bitsPerChannel = 1;
    // The point is 2 pixels from where the rotation mark would sit, (200, 103), but with one bit
    // per channel the edge handle is found instead.
    EXPECT_EQ(HitTestFrames(frames, preview, {200, 101}).place, FramePlace::kHandle);
}

}  // namespace
}  // namespace qm
