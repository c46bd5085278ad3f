/*
 * Checks what dragging does to a frame: resizing by a handle, cropping, panning, turning, hit
 * testing, setting a print resolution, and where texts are put beside or inside a frame. The drag
 * tests build a page with one picture frame, which gets number 1, hand a mouse position in
 * millimetres to the function and then look at two rectangles. pageRectMm is the window seen on
 * the page, pictureRectMm the whole picture behind it; they differ once a frame crops. Both
 * describe the frame before it is turned about its centre, so tests with an angle convert their
 * points with TurnAbout. y grows downwards.
 */
#include "engine/layout/layout_frame_drags.h"

#include <gtest/gtest.h>

#include "engine/base/geometry/rects.h"
#include "engine/layout/text_places.h"

namespace qm {
namespace {

constexpr HandleSizes kSizes{3, 1.5, 0.5, 6};
// The rectangle is an A4 sheet in millimetres. Its left edge at x = 0 is what stops the symmetric
// resize in the last case of the first test.
constexpr ResizeRules kRules{{0, 0, 210, 297}, 3};

// Both rectangles start out equal, so nothing is cropped. The picture has 3:2 pixels, so callers
// pass rectangles of that shape, such as 60 x 40, to start with an unstretched picture.
PageLayout WithFrame(const DoubleRect& rect, double angle = 0) {
    PageLayout layout;
    LayoutFrame frame;
    frame.picturePath = "a.jpg";
    frame.pictureSize = {3000, 2000};
    frame.pageRectMm = frame.pictureRectMm = rect;
    frame.angle = angle;
    AppendFrame(layout, frame);
    return layout;
}

void ExpectRect(const DoubleRect& rect, const DoubleRect& expected, const char* what = "") {
    EXPECT_NEAR(rect.x, expected.x, 1e-9) << what;
    EXPECT_NEAR(rect.y, expected.y, 1e-9) << what;
    EXPECT_NEAR(rect.width, expected.width, 1e-9) << what;
    EXPECT_NEAR(rect.height, expected.height, 1e-9) << what;
}

// The frame starts at x 10 to 70 and y 20 to 60. The side or corner opposite the handle stays
// fixed unless the resize is symmetric. A picture takes the larger of the two scales that the
// mouse asks for, a text frame takes width and height as they come.
TEST(FrameDrags, PicturesKeepTheirProportionsAndTextsDoNot) {
    struct Case {
        const char* what;
        LayoutFrameHandle handle;
        DoublePoint mouse;
        bool isText, isSymmetric;
        DoubleRect expected;
    };
    // For "wider" the mouse asks for 90 x 21, which is 1.5 times the width but about half the
    // height, so 1.5 wins and gives 90 x 60. "top left" grows from the fixed corner (70, 60) to
    // (-20, 0). Sizes that are too small or negative leave the frame as it was. Symmetric: 73 adds
    // 3 mm on both sides, and 150 would add 80 but gets 10, because the left side reaches the
    // paper's edge at 0.
    const Case cases[] = {
        {"wider", LayoutFrameHandle::kBottomRight, {100, 41}, false, false, {10, 20, 90, 60}},
        {"higher", LayoutFrameHandle::kBottomRight, {12, 80}, false, false, {10, 20, 90, 60}},
        {"free", LayoutFrameHandle::kBottomRight, {100, 41}, true, false, {10, 20, 90, 21}},
        {"top left", LayoutFrameHandle::kTopLeft, {-20, 30}, false, false, {-20, 0, 90, 60}},
        {"right edge", LayoutFrameHandle::kRight, {100, 0}, false, false, {10, 20, 90, 60}},
        {"bottom edge", LayoutFrameHandle::kBottom, {0, 80}, false, false, {10, 20, 90, 60}},
        {"only the height", LayoutFrameHandle::kTop, {0, 10}, true, false, {10, 10, 60, 50}},
        {"too small", LayoutFrameHandle::kBottomRight, {12, 21}, false, false, {10, 20, 60, 40}},
        {"past the other corner",
         LayoutFrameHandle::kBottomRight,
         {-9, 0},
         true,
         false,
         {10, 20, 60, 40}},
        {"both sides", LayoutFrameHandle::kRight, {73, 0}, true, true, {7, 20, 66, 40}},
        {"both sides to the paper's edge",
         LayoutFrameHandle::kRight,
         {150, 0},
         true,
         true,
         {0, 20, 80, 40}},
    };
    for (const Case& c : cases) {
        PageLayout layout = WithFrame({10, 20, 60, 40});
        layout.frames[0].isTextFrame = c.isText;
        ResizeRules rules = kRules;
        rules.isSymmetric = c.isSymmetric;
        ResizeFrame(layout, 1, c.handle, c.mouse, rules);
        ExpectRect(layout.frames[0].pageRectMm, c.expected, c.what);
    }
    PageLayout layout = WithFrame({10, 20, 60, 40});
    ResizeRules alt = kRules;
    // With isOtherWay a picture behaves the other way round: the right edge goes to 40 and leaves
    // a window 30 mm wide, while the picture behind it keeps its 60 mm.
    alt.isOtherWay = true;
    ResizeFrame(layout, 1, LayoutFrameHandle::kRight, {40, 0}, alt);
    ExpectRect(layout.frames[0].pageRectMm, {10, 20, 30, 40}, "a picture with Alt is cut");
    ExpectRect(layout.frames[0].pictureRectMm, {10, 20, 60, 40});
}

// Whoever pulls a corner of a turned frame sees the opposite corner stay where it is.
TEST(FrameDrags, ATurnedFrameKeepsTheOppositeCorner) {
    for (const double angle : {30.0, 90.0, 215.0}) {
        PageLayout layout = WithFrame({50, 60, 60, 40}, angle);
        const DoublePoint middle{80, 80};
        // Where the top left corner is seen on the page before the drag. The mouse goes to where
        // (140, 120) lies once turned, which in the frame's own axes asks for 90 x 60.
        const DoublePoint fixed = TurnAbout({50, 60}, middle, angle);
        ResizeFrame(layout, 1, LayoutFrameHandle::kBottomRight,
                    TurnAbout({140, 120}, middle, angle), kRules);
        const DoubleRect& rect = layout.frames[0].pageRectMm;
        EXPECT_NEAR(rect.width, 90, 1e-9);
        EXPECT_NEAR(rect.height, 60, 1e-9);
        // Resizing moves the centre, and the frame turns about its centre. The corner therefore
        // has to be turned about the new one; with the old middle the comparison would fail
        // although the corner is in place.
        const DoublePoint now = TurnAbout({rect.x, rect.y}, GetRectCenter(rect), angle);
        EXPECT_NEAR(now.x, fixed.x, 1e-9) << angle;
        EXPECT_NEAR(now.y, fixed.y, 1e-9) << angle;
    }
}

TEST(FrameDrags, CroppingNeverShowsMoreThanThePicture) {
    PageLayout layout = WithFrame({10, 20, 60, 40});
    layout.frames[0].croppingMode = true;
    // The window shrinks to x 25 to 70 and y 30 to 60. The picture stays where it was, so 15 mm
    // are now hidden at the left and 10 mm at the top.
    ResizeFrame(layout, 1, LayoutFrameHandle::kTopLeft, {25, 30}, kRules);
    ExpectRect(layout.frames[0].pageRectMm, {25, 30, 45, 30});
    ExpectRect(layout.frames[0].pictureRectMm, {10, 20, 60, 40});
    // The picture ends at x = 70, where the window ends already, so pulling the edge to 300
    // changes nothing.
    ResizeFrame(layout, 1, LayoutFrameHandle::kRight, {300, 0}, kRules);
    ExpectRect(layout.frames[0].pageRectMm, {25, 30, 45, 30});

    // Moving right by 5 is possible because 15 mm are hidden at the left. Moving up is not:
    // picture and window both end at y = 60, and a gap would open there.
    PanPicture(layout.frames[0], 5, -4);
    ExpectRect(layout.frames[0].pictureRectMm, {15, 20, 60, 40}, "10 mm are hidden below");
    // Panning stops when the picture's top left corner meets the window's at (25, 30).
    PanPicture(layout.frames[0], 100, 100);
    ExpectRect(layout.frames[0].pictureRectMm, {25, 30, 60, 40});
}

TEST(FrameDrags, APlaceFollowsItsCroppedPicture) {
    PageLayout layout = WithFrame({10, 20, 60, 40});
    LayoutFrame slot;
    slot.isTemplateFrame = true;
    slot.pageRectMm = slot.pictureRectMm = {10, 20, 60, 40};
    const uint32_t place = AppendFrame(layout, slot);
    // The link is what carries the crop over: the place is cut to 30 mm together with the
    // picture's window, so that both still cover the same area.
    LinkFrames(layout, 1, place);
    layout.FindFrame(1)->croppingMode = true;
    ResizeFrame(layout, 1, LayoutFrameHandle::kRight, {40, 0}, kRules);
    ExpectRect(layout.FindFrame(1)->pictureRectMm, {10, 20, 60, 40});
    ExpectRect(layout.FindFrame(place)->pageRectMm, {10, 20, 30, 40});
}

TEST(FrameDrags, TurnsTowardsTheMouse) {
    struct Case {
        DoublePoint mouse;
        bool inSteps;
        double angle;
    };
    // The centre is (40, 40) and angles run clockwise from the right. In steps, (90, 50) lies at
    // about 11 degrees and becomes 0, (50, 46) at about 31 degrees becomes 45. (90, 39) lies just
    // above the axis, at about 359 degrees, and must give 0 and not 360.
    const Case cases[] = {{{90, 40}, false, 0},  {{40, 90}, false, 90}, {{0, 40}, false, 180},
                          {{40, 0}, false, 270}, {{50, 50}, false, 45}, {{90, 50}, true, 0},
                          {{50, 46}, true, 45},  {{90, 39}, true, 0}};
    for (const Case& c : cases) {
        PageLayout layout = WithFrame({10, 20, 60, 40});
        TurnFrameTo(layout, 1, c.mouse, c.inSteps);
        EXPECT_NEAR(layout.frames[0].angle, c.angle, 1e-9) << c.mouse.x << " " << c.mouse.y;
    }
}

TEST(FrameDrags, FindsHandlesAlsoOnTurnedFrames) {
    struct Case {
        DoublePoint point;  // on the frame before it is turned
        LayoutFrameHandle handle;
    };
    // The edges are at x 10 and 70, y 20 and 60. Handles are also hit a little off the edge, such
    // as 1 mm outside at (71, 61) or 0.9 mm inside at (10.9, 40). The handle for turning is found
    // 6 mm to the right of the frame, while 3 mm below it there is nothing.
    const Case cases[] = {
        {{10, 20}, LayoutFrameHandle::kTopLeft}, {{71, 61}, LayoutFrameHandle::kBottomRight},
        {{40, 19}, LayoutFrameHandle::kTop},     {{10.9, 40}, LayoutFrameHandle::kLeft},
        {{40, 40}, LayoutFrameHandle::kInside},  {{76, 40}, LayoutFrameHandle::kTurn},
        {{40, 63}, LayoutFrameHandle::kNone},    {{69, 40}, LayoutFrameHandle::kRight}};
    for (const double angle : {0.0, 37.0, 180.0}) {
        PageLayout layout = WithFrame({10, 20, 60, 40}, angle);
        layout.frames[0].isSelected = true;
        for (const Case& c : cases) {
            // Turned with the frame about its centre, a point must hit the same handle at each
            // angle.
            const DoublePoint point = TurnAbout(c.point, {40, 40}, angle);
            EXPECT_EQ(HitTestFrames(layout, 1, point, kSizes).handle, c.handle)
                << angle << ": " << c.point.x << " " << c.point.y;
        }
        layout.frames[0].isSelected = false;
        EXPECT_EQ(HitTestFrames(layout, 1, TurnAbout({76, 40}, {40, 40}, angle), kSizes).frame, 0u)
            << "a handle that nobody sees";
    }
}

TEST(FrameDrags, PrintsAtTheChosenResolution) {
    PageLayout layout = WithFrame({50, 50, 60, 40});
    // 3000 pixels on 60 mm are 3000 / 60 * 25.4 = 1270 per inch. Twice the resolution halves the
    // frame to 30 x 20 about its centre (80, 70).
    EXPECT_EQ(GetPrintResolution(layout.frames[0]), 1270);
    SetPrintResolution(layout, 1, 2540);
    ExpectRect(layout.frames[0].pageRectMm, {65, 60, 30, 20});

    // A frame that crops keeps its size, and its picture covers it.
    layout = WithFrame({50, 50, 60, 40});
    layout.frames[0].croppingMode = true;
    layout.frames[0].pageRectMm = {60, 60, 30, 20};
    // At 635 per inch the 3000 pixels need 120 mm, and the window stays as it is. At 5000 they
    // would need only 15.24 mm and leave the window partly empty, so the picture stops at 30 x 20.
    SetPrintResolution(layout, 1, 635);
    ExpectRect(layout.frames[0].pageRectMm, {60, 60, 30, 20});
    EXPECT_NEAR(layout.frames[0].pictureRectMm.width, 120, 1e-9);
    EXPECT_EQ(GetPrintResolution(layout.frames[0]), 635);
    SetPrintResolution(layout, 1, 5000);
    ExpectRect(layout.frames[0].pictureRectMm, {60, 60, 30, 20});
}

TEST(TextPlaces, CaptionsStandBesideTheirPictureAndInnerTextsInside) {
    // 10 mm high for each 30 mm of a text that is 45 mm long.
    const MeasureText measure = [](const RichText&, double width) {
        return width >= 45 ? TextSize{45, 10} : TextSize{30, 20};
    };
    struct Case {
        TextPosition position;
        DoubleRect outer, inner;
    };
    // Outer texts keep 0.5 mm distance. Above, the 40 mm of the frame make the text wrap to 20 mm,
    // so it starts at 100 - 0.5 - 20 = 79.5. At the sides it has room for one line and is centred
    // on y = 130, hence 125. Inside, 40 mm are too narrow for one line, so the text is 30 x 20.
    const Case cases[] = {
        {TextPosition::kTop, {50, 79.5, 40, 20}, {50, 100, 40, 20}},
        {TextPosition::kBottom, {50, 160.5, 40, 20}, {50, 140, 40, 20}},
        {TextPosition::kLeft, {4.5, 125, 45, 10}, {50, 120, 30, 20}},
        {TextPosition::kRight, {90.5, 125, 45, 10}, {60, 120, 30, 20}},
    };
    LayoutFrame frame;
    frame.pageRectMm = {50, 100, 40, 60};
    // An upright photograph, as most cameras store it.
    LayoutFrame stored =
        MakePictureFrame({"a.jpg", {600, 400}, 300, {false, false, true}}, {.longSide = 6});
    // Stored as 60 x 40 at (40, 110) and turned by 90 degrees about (70, 130), this frame covers
    // the same 40 x 60 as the other one, so both must give the same places.
    Offset(stored, 40, 110);
    for (const Case& c : cases) {
        for (LayoutFrame* const tried : {&frame, &stored}) {
            tried->outerText.position = tried->innerText.position = c.position;
            ExpectRect(PlaceText(*tried, FrameText::kOuter, {}, measure).rect, c.outer, "outer");
            ExpectRect(PlaceText(*tried, FrameText::kInner, {}, measure).rect, c.inner, "inner");
        }
    }
    EXPECT_EQ(UprightAngle(stored), 0);
    // A quarter turn by hand counts as turning, unlike the camera's own orientation. The caption
    // still has the position kRight from the last case and turns along: it ends up below the
    // picture, from 150.5 on, as a strip 10 wide and 45 high.
    Turn(stored, 1, false, false);
    EXPECT_EQ(UprightAngle(stored), 90) << "a person has turned it";
    const TextPlace turned = PlaceText(stored, FrameText::kOuter, {}, measure);
    ExpectRect(BoundsOfText(stored, turned), {65, 150.5, 10, 45}, "turned");
    frame.isTextFrame = true;
    // The text of a text frame keeps 1 mm from each side, which leaves 38 x 13. At 38 mm it wraps
    // and needs 20 mm, and that is reported while the rectangle keeps its size.
    frame.pageRectMm.height = 15;
    const TextPlace place = PlaceText(frame, FrameText::kOuter, {}, measure);
    ExpectRect(place.rect, {51, 101, 38, 13});
    EXPECT_EQ(place.neededHeight, 20) << "there is more text than room";
}

}  // namespace
}  // namespace qm
