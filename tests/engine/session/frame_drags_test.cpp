/*
 * Checks what dragging with the mouse does to a frame: moving, resizing, turning, drawing a new
 * one and dropping a copy. Turned builds a preview, FrameAt places a frame from a screen
 * rectangle, a drag function returns the changed settings, and BoxOnScreen or ShowFrame brings the
 * result back to the screen. Several tests repeat this for eight orientations, so one expected
 * result has to hold in each. A preview pixel is mostly a hundredth of an inch here, which makes
 * 200 pixels 2 inches.
 */
#include "engine/session/frame_drags.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "engine/frames/frame_hits.h"

namespace qm {
namespace {

constexpr double kPi = std::numbers::pi;

std::vector<Orientation> AllOrientations() {
    std::vector<Orientation> all;
    for (int bits = 0; bits < 8; ++bits)
        all.push_back({(bits & 1) != 0, (bits & 2) != 0, bits > 3});
    return all;
}

// An image of 6 x 4 inches at 100 pixels an inch: 600 x 400, or 400 x 600 when it is turned.
PreviewGeometry Turned(Orientation orientation) {
    // The client area swaps its sides together with the axes; otherwise a swapped picture would no
    // longer fill it at 100 pixels an inch and the expected pixel values would not hold.
    const RECT client = orientation.swapAxes ? RECT{0, 0, 400, 600} : RECT{0, 0, 600, 400};
    return MakePreviewGeometry(client, orientation, 6, 4);
}

// Takes the place in screen pixels and converts it, because PlaceFrame wants inches of the image.
// Without mirroring, {100, 100, 300, 200} becomes 2 x 1 inches at (1, 1).
FrameSettings FrameAt(const PreviewGeometry& preview, const RECT& shown, double angle = 0) {
    FrameSettings frame;
    frame.scaleX = frame.scaleY = 100;
    PlaceFrame(frame, PreviewRectToImageRect(preview, shown), angle);
    return frame;
}

RECT BoxOnScreen(const PreviewGeometry& preview, const FrameSettings& frame) {
    return ImageRectToPreviewRect(preview, frame.frameRect);
}

TEST(FrameDrags, MovesAndResizesAsTheScreenShowsIt) {
    constexpr RECT kStart{100, 120, 300, 280};
    struct Case {
        FrameHandle handle;  // kNoHandle: moves the frame
        POINT from;
        POINT to;
        RECT result;
    };
    for (const Orientation& orientation : AllOrientations()) {
        const PreviewGeometry preview = Turned(orientation);
        const FrameSettings start = FrameAt(preview, kStart);
        for (const Case& c : {
                 // A move adds the way of the mouse: 187 - 150 = 37 to the right and 133 - 150 =
                 // -17, which is upwards. A side handle follows one coordinate and ignores the
                 // other. The last case pulls the right side past the left one, and it stops at
                 // 110, ten pixels away.
                 Case{kNoHandle, {150, 150}, {187, 133}, {137, 103, 337, 263}},
                 Case{kNoHandle, {150, 150}, {-900, 150}, {0, 120, 200, 280}},  // stops at the edge
                 Case{kTopLeft, {100, 120}, {90, 131}, {90, 131, 300, 280}},
                 Case{kTop, {200, 120}, {222, 100}, {100, 100, 300, 280}},
                 Case{kTopRight, {300, 120}, {333, 99}, {100, 99, 333, 280}},
                 Case{kRight, {300, 200}, {257, 250}, {100, 120, 257, 280}},
                 Case{kBottomRight, {300, 280}, {301, 340}, {100, 120, 301, 340}},
                 Case{kBottom, {200, 280}, {0, 200}, {100, 120, 300, 200}},
                 Case{kBottomLeft, {100, 280}, {77, 299}, {77, 120, 300, 299}},
                 Case{kLeft, {100, 200}, {-40, 200}, {0, 120, 300, 280}},
                 Case{kRight, {300, 200}, {20, 200}, {100, 120, 110, 280}},  // never closer
             }) {
            const FrameSettings frame = c.handle == kNoHandle
                                            ? MoveFrame(start, preview, c.from, c.to)
                                            : ResizeFrame(start, preview, c.handle, c.to);
            SCOPED_TRACE(testing::Message() << "handle " << c.handle << " to " << c.to.x << ","
                                            << c.to.y << " mirrors " << orientation.mirrorX
                                            << orientation.mirrorY << orientation.swapAxes);
            EXPECT_EQ(BoxOnScreen(preview, frame), c.result);
            EXPECT_EQ(frame.unrotatedRect, frame.frameRect);
            EXPECT_EQ(frame.rotationBaseRect, frame.frameRect);
        }
    }
}

TEST(FrameDrags, KeepsTheOppositeCornerOfTurnedFrames) {
    for (const Orientation& orientation : AllOrientations()) {
        const PreviewGeometry preview = Turned(orientation);
        const FrameSettings start = FrameAt(preview, {150, 150, 250, 230}, 0.3);
        // The angle is read back from the screen instead of using 0.3, since mirroring can reverse
        // the direction in which a turn appears.
        const ShownFrame before = ShowFrame(preview, start);
        // Along the frame's own right side, 30 pixels outwards on the screen.
        const double angle = before.angle;
        const POINT middle{200, 190};
        // The frame is 100 pixels wide, so its right side lies 50 from the centre. A target at 80
        // pulls it out by 30 and gives a width of 130; rounding to whole pixels accounts for the
        // tolerance.
        const POINT to{static_cast<int>(std::lround(middle.x + 80 * std::cos(angle))),
                       static_cast<int>(std::lround(middle.y + 80 * std::sin(angle)))};
        const FrameSettings frame = ResizeFrame(start, preview, kRight, to);
        const ShownFrame after = ShowFrame(preview, frame);
        EXPECT_NEAR(after.rect.right - after.rect.left, 130, 1);
        EXPECT_NEAR(after.rect.bottom - after.rect.top, 80, 1);
        EXPECT_FLOAT_EQ(frame.fineRotation, start.fineRotation);
        // The middle of the left side, turned about the centre, is where it was.
        const auto leftSide = [](const ShownFrame& shown) {
            // Walks half the width back from the centre along the turned axis. As the width grows
            // by 30, the centre has to shift by 15 for this point to stay put.
            const double half = (shown.rect.right - shown.rect.left) / 2.0;
            return std::pair((shown.rect.left + shown.rect.right) / 2.0 - half * cos(shown.angle),
                             (shown.rect.top + shown.rect.bottom) / 2.0 - half * sin(shown.angle));
        };
        EXPECT_NEAR(leftSide(after).first, leftSide(before).first, 1.5);
        EXPECT_NEAR(leftSide(after).second, leftSide(before).second, 1.5);
    }
}

TEST(FrameDrags, TurnedFramesStopGrowingAtTheEdgeOfTheImage) {
    const PreviewGeometry preview = Turned({});
    const FrameSettings start = FrameAt(preview, {150, 150, 250, 230}, 0.3);
    const FrameSettings frame = ResizeFrame(start, preview, kBottomRight, {600, 400});
    const DoubleRect& box = frame.frameRect;
    EXPECT_GT(box.width, start.frameRect.width);
    EXPECT_GE(box.y, -1e-6);
    EXPECT_LE(box.x + box.width, 6 + 1e-6);
    EXPECT_LE(box.y + box.height, 4 + 1e-6);
    // One of the edges is reached.
    EXPECT_TRUE(box.y < 1e-6 || box.x + box.width > 6 - 1e-6 || box.y + box.height > 4 - 1e-6);
}

TEST(FrameDrags, LockedOutputSizesChangeTheScale) {
    const PreviewGeometry preview = Turned({});
    // The frame is 2 x 1 inches at 100 %. Holding an output size means that the scale falls as the
    // frame grows: at 4 inches wide, 50 % still gives 2.
    const FrameSettings start = FrameAt(preview, {100, 100, 300, 200});
    struct Case {
        FrameHandle handle;
        POINT to;
        FrameSizeLocks locks;
        ScaleRange scales;
        RECT result;
        float scaleX;
        float scaleY;
    };
    constexpr ScaleRange kAny{1, 1000};
    for (const Case& c : {
             // With only the height held, pulling the right side leaves both scales alone. In the
             // first corner case the width doubles to 400 pixels, so the height becomes 200
             // although the mouse is at y = 0. In the last case 2 inches at 80 % take 2.5 inches
             // of the image, which stops the right side at 350.
             Case{kRight, {500, 0}, {false, false, true}, kAny, {100, 100, 500, 200}, 100, 100},
             Case{kRight, {500, 0}, {true, false, false}, kAny, {100, 100, 500, 200}, 50, 100},
             Case{kRight, {500, 0}, {true, false, true}, kAny, {100, 100, 500, 200}, 50, 50},
             Case{kRight, {500, 0}, {false, true, true}, kAny, {100, 100, 500, 200}, 100, 100},
             Case{kBottom, {0, 150}, {false, true, false}, kAny, {100, 100, 300, 150}, 100, 200},
             // Corners keep the proportions.
             Case{kBottomRight, {500, 0}, {true, true, false}, kAny, {100, 100, 500, 300}, 50, 50},
             Case{kTopLeft, {200, 0}, {true, false, false}, kAny, {200, 150, 300, 200}, 200, 100},
             // The scale can't become smaller than 80 %.
             Case{kRight, {500, 0}, {true, false, false}, {80, 500}, {100, 100, 350, 200}, 80, 100},
         }) {
        const FrameSettings frame = ResizeFrame(start, preview, c.handle, c.to, c.locks, c.scales);
        EXPECT_EQ(BoxOnScreen(preview, frame), c.result);
        EXPECT_FLOAT_EQ(frame.scaleX, c.scaleX);
        EXPECT_FLOAT_EQ(frame.scaleY, c.scaleY);
    }
}

TEST(FrameDrags, TurnsWithTheMouse) {
    for (const Orientation& orientation : AllOrientations()) {
        const PreviewGeometry preview = Turned(orientation);
        const FrameSettings start = FrameAt(preview, {150, 170, 250, 230});
        // From the right of the centre to a tenth of the way down: clockwise on the screen.
        const auto frame = TurnFrame(start, preview, {300, 200}, {300, 210}, false);
        ASSERT_TRUE(frame);
        EXPECT_NEAR(ShowFrame(preview, *frame).angle, std::atan(0.1), 1e-6);
        EXPECT_EQ(frame->unrotatedRect, start.unrotatedRect);

        // The second point lies 60 pixels right of the centre and 60 below it, exactly an eighth
        // of a turn. The sign of fineRotation depends on the mirroring, so it is left out of the
        // comparison.
        const auto snapped = TurnFrame(start, preview, {300, 200}, {260, 260}, true);
        ASSERT_TRUE(snapped);
        EXPECT_NEAR(std::abs(snapped->fineRotation), kPi / 4, 1e-6);
    }
    // The frame below is 300 x 100 pixels and touches the left edge. Turned by atan(5 / 50), its
    // box would be about 308 pixels wide around the same centre and cross that edge, so no frame
    // is returned.
    const PreviewGeometry preview = Turned({});
    // A frame at the edge has no room to turn.
    EXPECT_FALSE(
        TurnFrame(FrameAt(preview, {0, 100, 300, 200}), preview, {200, 150}, {200, 155}, false));
}

TEST(FrameDrags, TurnsBeyondAnEighthBecomeTheOtherFormat) {
    // A 2 x 1 frame turned by a quarter and 0.1 covers the same area as a 1 x 2 frame turned by
    // 0.1, so the sides can be exchanged and the small angle kept.
    FrameSettings frame = FrameAt(Turned({}), {200, 150, 400, 250}, kPi / 2 + 0.1);
    FinishTurn(frame);
    EXPECT_NEAR(frame.fineRotation, 0.1, 1e-6);
    EXPECT_NEAR(frame.unrotatedRect.width, 1, 1e-9);
    EXPECT_NEAR(frame.unrotatedRect.height, 2, 1e-9);
    EXPECT_EQ(frame.frameRect, frame.rotationBaseRect);
}

TEST(FrameDrags, NewFramesNeedSixPixelsAndOnePercent) {
    struct Case {
        POINT from;
        POINT to;
        std::optional<DoubleRect> area;
    };
    const PreviewGeometry preview = Turned({});
    // The first two are 5 pixels wide and 4 high, which is too small; 6 pixels, 1 % of 600, are
    // just enough. A drag to the upper left gives the same area as its reverse, and one that
    // leaves the image is cut at 600 x 400.
    for (const Case& c : {Case{{100, 100}, {105, 200}, {}}, Case{{100, 100}, {300, 104}, {}},
                          Case{{100, 100}, {106, 200}, DoubleRect{1, 1, 0.06, 1}},
                          Case{{300, 200}, {100, 100}, DoubleRect{1, 1, 2, 1}},
                          Case{{500, 300}, {700, 900}, DoubleRect{5, 3, 1, 1}}}) {
        const auto area = DrawFrameArea(preview, c.from, c.to);
        ASSERT_EQ(area.has_value(), c.area.has_value()) << c.to.x;
        if (!area) continue;
        EXPECT_NEAR(area->x, c.area->x, 1e-9);
        EXPECT_NEAR(area->y, c.area->y, 1e-9);
        EXPECT_NEAR(area->width, c.area->width, 1e-9);
        EXPECT_NEAR(area->height, c.area->height, 1e-9);
    }
    // 1000 pixels wide: 6 of them are less than 1 %.
    const PreviewGeometry large = MakePreviewGeometry({0, 0, 1000, 700}, {}, 10, 7);
    // 7 pixels pass the limit of six but not 1 % of 1000, which is 10.
    EXPECT_FALSE(DrawFrameArea(large, {100, 100}, {107, 200}));
}

TEST(FrameDrags, CopiesStayInsideTheImage) {
    for (const Orientation& orientation : AllOrientations()) {
        const PreviewGeometry preview = Turned(orientation);
        const FrameSettings frame = FrameAt(preview, {10, 10, 110, 90});
        EXPECT_EQ(BoxOnScreen(preview, CopyFrameTo(frame, preview, {200, 210})),
                  (RECT{200, 210, 300, 290}));
        // Twenty pixels from the right edge there is no room for a copy 100 pixels wide, so it is
        // pushed back with its size kept.
        const int32_t right = orientation.swapAxes ? 400 : 600;
        EXPECT_EQ(BoxOnScreen(preview, CopyFrameTo(frame, preview, {right - 20, 210})),
                  (RECT{right - 100, 210, right, 290}));
    }
}

TEST(FrameDrags, FitsFramesOfGivenSizesIntoTheirBounds) {
    constexpr RECT kBounds{0, 0, 200, 100};
    EXPECT_EQ(FitRotatedFrameIntoBounds({20, 20, 80, 60}, 0.2, kBounds), (RECT{20, 20, 80, 60}));
    for (double angle : {0.2, -0.35}) {
        // 130 x 80 turned by 0.2 needs about 78 + 26 = 104 pixels of height, more than the 100
        // there are, so it has to shrink.
        const RECT fitted = FitRotatedFrameIntoBounds({60, 10, 190, 90}, angle, kBounds);
        // Keeps an empty or tiny rectangle from passing merely because it fits.
        EXPECT_GT((fitted.right - fitted.left) * (fitted.bottom - fitted.top), 2000);
        const RECT box = RotateIntRect(fitted, -angle);
        EXPECT_GE(box.left, -1);
        EXPECT_GE(box.top, -1);
        EXPECT_LE(box.right, 201);
        EXPECT_LE(box.bottom, 101);
    }
}

}  // namespace
}  // namespace qm
