/*
 * Checks the rules of the page model: the first size of a picture, how frames react to new pixel
 * sizes, places, turns, crops and mirrors, and how layers, pages, guides and free room are
 * handled. A layout holds its frames in layer order, the lowest first, and a picture and its
 * template place point to each other by layer number. Operations on one of the two have to keep
 * both ends of that link right, which several tests verify. The order of the vector can change, so
 * tests look frames up by number with FindFrame where that matters. Lengths are in millimetres,
 * except for the size defaults, which are in centimetres.
 */
#include "engine/layout/page_layout.h"

#include <gtest/gtest.h>

#include "engine/layout/frames_on_page.h"

namespace qm {
namespace {

constexpr Orientation kUpright;

// SetFrameRect scales the picture along with its window, so a place that is not 3:2 stretches the
// picture unless the frame crops. The test with a stretched picture relies on this.
LayoutFrame Picture(DoubleRect place, int page = 1) {
    LayoutFrame frame = MakePictureFrame({"a.jpg", {3000, 2000}, 300, kUpright}, {});
    SetFrameRect(frame, place);
    frame.page = page;
    return frame;
}

LayoutFrame Slot(DoubleRect place) {
    LayoutFrame frame;
    frame.isTemplateFrame = true;
    SetFrameRect(frame, place);
    return frame;
}

void ExpectRect(const DoubleRect& rect, const DoubleRect& expected) {
    EXPECT_NEAR(rect.x, expected.x, 1e-9);
    EXPECT_NEAR(rect.y, expected.y, 1e-9);
    EXPECT_NEAR(rect.width, expected.width, 1e-9);
    EXPECT_NEAR(rect.height, expected.height, 1e-9);
}

TEST(PageLayout, NewPicturesGetTheSizeThatWasChosen) {
    struct Case {
        SIZE pixels;
        SizeDefaults defaults;
        DoubleRect frame, picture;
    };
    const SizeDefaults exact{SizeMode::kExactSize, 15.24, 10.16, 300};  // 6 x 4 inch
    // An upright picture swaps the sides of an exact size. The square one has to cover 152.4 x
    // 101.6, so it becomes 152.4 high and hangs over by (152.4 - 101.6) / 2 = 25.4 at top and
    // bottom. For the original size, 600 pixels at the 300 per inch of the file are 50.8 mm; at a
    // chosen resolution of 600 they are 25.4 mm.
    const Case cases[] = {
        {{3000, 2000}, {}, {0, 0, 150, 100}, {0, 0, 150, 100}},
        {{2000, 3000}, {}, {0, 0, 100, 150}, {0, 0, 100, 150}},
        {{3000, 2000}, {SizeMode::kShortSide, 15, 10, 300}, {0, 0, 150, 100}, {0, 0, 150, 100}},
        {{3000, 2000}, exact, {0, 0, 152.4, 101.6}, {0, 0, 152.4, 101.6}},
        {{2000, 3000}, exact, {0, 0, 101.6, 152.4}, {0, 0, 101.6, 152.4}},
        {{500, 500}, exact, {0, 0, 152.4, 101.6}, {0, -25.4, 152.4, 152.4}},
        {{900, 600}, {SizeMode::kExactSize, 0.9, 0.6, 300}, {0, 0, 9, 6}, {0, 0, 9, 6}},
        {{600, 300}, {SizeMode::kOriginalSize, 1, 1, 1}, {0, 0, 50.8, 25.4}, {0, 0, 50.8, 25.4}},
        {{600, 300}, {SizeMode::kResolution, 1, 1, 600}, {0, 0, 25.4, 12.7}, {0, 0, 25.4, 12.7}},
    };
    for (const Case& test : cases) {
        // The 300 is the resolution that the file states. The case with kOriginalSize goes by it
        // and not by the 1 in its defaults.
        const FrameSize size = InitialFrameSize(test.pixels, 300, test.defaults);
        ExpectRect(size.frame, test.frame);
        ExpectRect(size.picture, test.picture);
    }
}

TEST(PageLayout, PicturesWhoseFilesHaveOtherProportionsAreNotStretched) {
    struct Case {
        SIZE pixels;
        DoubleRect frame, picture;  // of a picture of 300 x 200 pixels
        DoubleRect newFrame, newPicture;
    };
    const DoubleRect whole{10, 10, 60, 40}, square{10, 10, 40, 40};
    // 1001 x 667 differs from 3:2 only by rounding and must change nothing. 200 x 300 in a whole
    // 60 x 40 frame keeps the height and the centre at x = 40 and gets 40 * 2 / 3 = 80 / 3 wide.
    // The square window already crops, so it stays and the picture turns behind it. In the last
    // case 20 mm of height would give 40 / 3 of width, and the earlier stretching by two makes
    // that 80 / 3.
    const Case cases[] = {
        {{150, 100}, whole, whole, whole, whole},
        {{1001, 667}, whole, whole, whole, whole},
        {{200, 300},
         whole,
         whole,
         {40 - 40. / 3, 10, 80. / 3, 40},
         {40 - 40. / 3, 10, 80. / 3, 40}},
        {{200, 300}, square, {0, 10, 60, 40}, square, {10, 0, 40, 60}},
        // Stretched to twice its width, and then turned.
        {{200, 300},
         {0, 0, 60, 20},
         {0, 0, 60, 20},
         {30 - 40. / 3, 0, 80. / 3, 20},
         {30 - 40. / 3, 0, 80. / 3, 20}},
    };
    for (const Case& test : cases) {
        PageLayout layout;
        LayoutFrame frame = Picture(test.frame);
        frame.pictureRectMm = test.picture;
        frame.pictureSize = {300, 200};
        const uint32_t number = AppendFrame(layout, frame);
        // The result tells whether a rectangle changed. The pixel size is taken over in either
        // case, also when the result is false.
        EXPECT_EQ(TakePictureSize(layout, number, test.pixels),
                  test.newFrame != test.frame || test.newPicture != test.picture);
        ExpectRect(layout.FindFrame(number)->pageRectMm, test.newFrame);
        ExpectRect(layout.FindFrame(number)->pictureRectMm, test.newPicture);
        EXPECT_EQ(layout.FindFrame(number)->pictureSize, test.pixels);
    }
    // A print of an exact size keeps it.
    PageLayout layout;
    LayoutFrame exact = Picture(whole);
    exact.pictureSize = {300, 200};
    exact.croppingMode = true;
    const uint32_t print = AppendFrame(layout, exact);
    // The window stays 60 x 40 and the picture must cover it: 190 pixels on 40 mm make 300 pixels
    // 1200 / 19, about 63.2 mm, centred on x = 40.
    EXPECT_TRUE(TakePictureSize(layout, print, {300, 190}));
    ExpectRect(layout.FindFrame(print)->pageRectMm, whole);
    ExpectRect(layout.FindFrame(print)->pictureRectMm, {40 - 600. / 19, 10, 1200. / 19, 40});

    // In a place of a template it gets as large as the place allows.
    layout = {};
    const uint32_t slot = AppendFrame(layout, Slot({0, 0, 60, 60}));
    LayoutFrame frame = Picture(whole);
    frame.pictureSize = {300, 200};
    const uint32_t number = AppendFrame(layout, frame);
    ASSERT_TRUE(ReplaceFramePicture(layout, slot, number, {}));
    // On its own the frame would shrink to a height of 40. Linked to a place of 60 x 60 it may
    // grow to 40 x 60, centred in it.
    EXPECT_TRUE(TakePictureSize(layout, number, {200, 300}));
    ExpectRect(layout.FindFrame(number)->pageRectMm, {10, 0, 40, 60});
}

TEST(PageLayout, FramesKeepTheirLinksWhenLayersChange) {
    PageLayout layout;
    EXPECT_EQ(AppendFrame(layout, Picture({10, 10, 30, 20})), 1u);
    const uint32_t slot = AppendFrame(layout, Slot({50, 50, 60, 40}));
    EXPECT_EQ(slot, 2u);
    ASSERT_TRUE(ReplaceFramePicture(layout, slot, 1, {}));
    ExpectRect(layout.FindFrame(1)->pageRectMm, {50, 50, 60, 40});
    // The place lies below its picture although it was added later.
    EXPECT_EQ(layout.frames[0].layerNumber, slot);

    // Copying a place copies its picture as well, and the two copies must be linked to each other
    // and not to the originals. That makes four frames.
    const uint32_t copy = DuplicateFrameToPage(layout, slot, 2);
    const LayoutFrame* copied = layout.FindFrame(copy);
    ASSERT_TRUE(copied && layout.LinkedFrameOf(*copied));
    EXPECT_EQ(layout.LinkedFrameOf(*copied)->page, 2);
    EXPECT_EQ(layout.frames.size(), 4u);

    // A gap in the numbers, with both ends of the link changed alike. RenumberLayers has to
    // translate linkedLayer together with layerNumber, or the partners would lose each other.
    layout.frames[0].layerNumber = 70;
    layout.frames[1].linkedLayer = 70;
    RenumberLayers(layout);
    for (const LayoutFrame& frame : layout.frames) {
        ASSERT_TRUE(layout.LinkedFrameOf(frame));
        EXPECT_EQ(layout.LinkedFrameOf(frame)->linkedLayer, frame.layerNumber);
    }

    layout.guides = {{true, 1, 20}, {true, 2, 30}};
    layout.pageCount = 2;
    // The new page comes after page 1, so what was on page 2 moves to page 3, guides as well as
    // frames. Deleting page 1 then removes its guide and its two frames and moves the rest back to
    // page 2.
    InsertPage(layout, 1);
    EXPECT_EQ(layout.guides[1].page, 3);
    DeletePage(layout, 1);
    EXPECT_EQ(layout.guides, (std::vector<PageGuide>{{true, 2, 30}}));
    EXPECT_EQ(FramesOnPage(layout, 2).size(), 2u);
    EXPECT_EQ(layout.frames.size(), 2u);
}

TEST(PageLayout, APictureStaysUprightInEveryPlace) {
    struct Case {
        Orientation upright;
        double slotAngle;
        DoubleRect slot;
        bool rotates;
        double angle;
        DoubleRect seen;  // bounds of the picture on the page
    };
    // A camera that was held upright, upside down and to the other side.
    constexpr Orientation kTurned{false, false, true}, kHalf{true, true, false},
        kBack{true, true, true};
    const DoubleRect high{20, 20, 40, 60}, wide{20, 20, 60, 40};
    // Without rotates a picture gets just the angle that its camera asks for. With it, the picture
    // may be turned further if it then fills the place better: the upright one in a high place
    // gets 90, while those that fit already keep 180 and 270. In the last case 30 mm of width
    // allow 20 mm of height, centred on y = 50.
    const Case cases[] = {
        {kUpright, 0, wide, false, 0, wide},
        {kTurned, 0, high, false, 90, high},
        {kBack, 0, high, false, 270, high},
        {kHalf, 0, wide, false, 180, wide},
        {kHalf, 0, wide, true, 180, wide},
        {kBack, 0, high, true, 270, high},
        {kUpright, 0, high, true, 90, high},
        {kUpright, 0, {20, 20, 30, 60}, false, 0, {20, 40, 30, 20}},
    };
    for (const Case& test : cases) {
        PageLayout layout;
        LayoutFrame slot = Slot(test.slot);
        slot.angle = test.slotAngle;
        const uint32_t place = AppendFrame(layout, slot);
        const uint32_t picture =
            AppendFrame(layout, MakePictureFrame({"a.jpg", {3000, 2000}, 300, test.upright}, {}));
        ASSERT_TRUE(ReplaceFramePicture(layout, place, picture, {test.rotates, false}));
        const LayoutFrame& frame = *layout.FindFrame(picture);
        EXPECT_EQ(frame.angle, test.angle);
        // pageRectMm is the rectangle before the turn, so a picture at 90 or 270 degrees has its
        // sides swapped there. Only the bounds of the turned frame can be compared with the place.
        ExpectRect(BoundsOfTurned(frame.pageRectMm, frame.angle), test.seen);
        const LayoutFrame& filled = *layout.FindFrame(place);
        // Filling a place must not alter the area that it covers, whatever its own rectangle and
        // angle are afterwards.
        ExpectRect(BoundsOfTurned(filled.pageRectMm, filled.angle), test.slot);
    }
}

TEST(PageLayout, CroppedPicturesKeepTheirPart) {
    LayoutFrame frame = Picture({0, 0, 150, 100});
    frame.pageRectMm = {30, 20, 60, 40};
    const LayoutFrame before = frame;
    // The window doubles, and so does everything about the picture: its left edge was 30 before
    // the window's and is now 60 before it, at 10 - 60 = -50. Going back must restore the old
    // rectangle.
    SetFrameRect(frame, {10, 10, 120, 80});
    ExpectRect(frame.pictureRectMm, {-50, -30, 300, 200});
    SetFrameRect(frame, before.pageRectMm);
    ExpectRect(frame.pictureRectMm, before.pictureRectMm);
    // What lies at the left edge lies at the right one in a mirror.
    Turn(frame, 0, true, false);
    ExpectRect(frame.pictureRectMm, {-30, 0, 150, 100});
    // A frame that gets another shape cuts it, and never stretches it.
    frame.croppingMode = true;
    // 180 mm of width need a 3:2 picture of 180 x 120, which hangs over the 60 mm high window by
    // 30 at top and bottom.
    SetFrameRect(frame, {0, 0, 180, 60});
    ExpectRect(frame.pictureRectMm, {0, -30, 180, 120});
}

TEST(PageLayout, PicturesThatLeaveThePaperComeBackWithTheirPlaces) {
    PageLayout layout;
    const uint32_t slot = AppendFrame(layout, Slot({20, 150, 60, 100}));
    const uint32_t picture = AppendFrame(layout, Picture({20, 210, 60, 40}));
    LinkFrames(layout, picture, slot);
    // The area ends at y = 205. The picture starts at 210 and cannot be seen, but its place starts
    // at 150 and can, so neither counts as lost.
    EXPECT_TRUE(FramesOutside(layout, {5, 5, 200, 200}).empty()) << "its place can be seen";
    const DoubleRect smaller{5, 5, 200, 140};
    // The area now ends at 145, above both. The place moves up by 105 to end there, and the
    // picture must move by the same 105 just once, even if both frames of the pair are in the
    // list.
    for (const uint32_t frame : FramesOutside(layout, smaller))
        MoveFrameInside(layout, frame, smaller);
    ExpectRect(layout.FindFrame(slot)->pageRectMm, {20, 45, 60, 100});
    ExpectRect(layout.FindFrame(picture)->pageRectMm, {20, 105, 60, 40});
}

TEST(PageLayout, MirrorsWhatIsSeen) {
    struct Case {
        double angle;
        bool mirrorH, mirrorV;
    };
    // A camera that was held upright, to both sides, and a picture that hangs a little askew.
    for (const Case& test :
         {Case{0, true, false}, {90, false, true}, {270, false, true}, {12, true, false}}) {
        PageLayout layout;
        LayoutFrame frame = Picture({20, 20, 60, 40});
        frame.angle = test.angle;
        frame.isSelected = true;
        AppendFrame(layout, frame);
        TurnSelectedFrames(layout, 1, 0, true, false, {}, false);
        EXPECT_EQ(layout.frames[0].isMirroredH, test.mirrorH) << test.angle;
        EXPECT_EQ(layout.frames[0].isMirroredV, test.mirrorV) << test.angle;
    }
}

TEST(PageLayout, KeepsFramesThatAreOnlyUnusual) {
    PageLayout layout;
    layout.frames = {Picture({0, 0, 22'000, 900}),
                     Picture({20, 20, 60, 40})};  // both without number
    layout.frames.push_back(layout.frames[0]);
    // Only the frame without width is dropped. One of 22 metres is unusual but valid, and the two
    // that remain need different numbers, as links and FindFrame go by them.
    layout.frames[2].pageRectMm.width = 0;
    MakeSound(layout);
    ASSERT_EQ(layout.frames.size(), 2u);
    EXPECT_NE(layout.frames[0].layerNumber, layout.frames[1].layerNumber);
}

TEST(PageLayout, SlotsAreFilledAsOneReads) {
    PageLayout layout;
    const uint32_t low = AppendFrame(layout, Slot({10, 50, 20, 20}));
    const uint32_t high = AppendFrame(layout, Slot({100, 20, 20, 20}));
    // The place further up comes first although it lies further right and was added later. A
    // selected free place goes before the reading order.
    EXPECT_EQ(FirstFreeSlot(layout, 1, 297), high);
    layout.FindFrame(low)->isSelected = true;
    EXPECT_EQ(FirstFreeSlot(layout, 1, 297), low);
    ReplaceFramePicture(layout, high, AppendFrame(layout, Picture({0, 0, 30, 20})), {});
    EXPECT_EQ(SlotsInReadingOrder(layout, 1, 297, FrameKind::kFreeSlots), std::vector{low});
}

TEST(PageLayout, FindsTheFirstFreePlace) {
    const DoubleRect area{5, 5, 200, 287};
    const DoubleRect frame{0, 0, 90, 60};
    EXPECT_EQ(SearchFreeRect(area, {}, frame, {}, 5, 5), (DoublePoint{5, 5}));
    std::vector<DoubleRect> taken = {{5, 5, 90, 60}};
    // The next free place in the row is 95 + 5 = 100. After the second rectangle the row is full,
    // and the search goes on below the first one at 65 + 5 = 70, although the second reaches down
    // to 85.
    EXPECT_EQ(SearchFreeRect(area, taken, frame, {}, 5, 5), (DoublePoint{100, 5}));
    taken.push_back({100, 5, 90, 80});
    EXPECT_EQ(SearchFreeRect(area, taken, frame, {}, 5, 5), (DoublePoint{5, 70}));
    // A caption above the frame needs room, too.
    EXPECT_EQ(SearchFreeRect(area, taken, frame, {0, -10, 90, 10}, 5, 5), (DoublePoint{5, 80}));
    // This blocks y 60 to 260. Below it 27 mm remain after the gap, too little for a height of 60.
    taken.push_back({0, 60, 210, 200});
    EXPECT_EQ(SearchFreeRect(area, taken, frame, {}, 5, 5), std::nullopt);
}

TEST(PageLayout, GuidesAndGridTakeFrames) {
    PageLayout layout;
    const LayoutPaper paper;
    const uint32_t number = AppendFrame(layout, Picture({20, 20, 20, 20}));
    layout.FindFrame(number)->isSelected = true;
    // The guide at 42 would be nearer but belongs to page 2, and the one at 41 runs horizontally.
    // So the frame's right edge goes from 40 to 50 and its left edge to 30.
    layout.guides = {{false, 1, 50}, {false, 2, 42}, {true, 1, 41}};
    SnapToNextLine(layout, 1, paper, Direction::kRight, 0.5);
    EXPECT_DOUBLE_EQ(layout.FindFrame(number)->pageRectMm.x, 30);
    layout.grid.isShown = true;  // every centimetre from 5 mm on
    // Lines lie at 5, 15, 25, 35 and so on. The frame spans 30 to 50, and moving by 5 brings its
    // left edge to 35 and its right edge to 55.
    SnapToNextLine(layout, 1, paper, Direction::kRight, 0.5);
    EXPECT_DOUBLE_EQ(layout.FindFrame(number)->pageRectMm.x, 35);

    const SnapResult snap = SnapToGuides(layout.guides, 1, {39, 20, 20, 20}, 1.5);
    EXPECT_DOUBLE_EQ(snap.dx, 1);  // its middle is the nearest to the guide at 50
    // Its lower edge at 40 is 1 mm from the horizontal guide at 41. Both directions snap
    // independently, each within 1.5 mm.
    EXPECT_DOUBLE_EQ(snap.dy, 1);
    EXPECT_FALSE(SnapToGuides(layout.guides, 1, {10, 10, 20, 20}, 1.5).isSnapped);

    // Nearly a thousand lines for each millimetre are far too close together to show. The result
    // has to be empty and not a huge list.
    layout.grid.spacingX = layout.grid.spacingY = 999.9;
    layout.grid.mode = GridSpacing::kPointsPerUnit;
    layout.grid.unit = LayoutUnit::kMm;
    EXPECT_TRUE(GetGridLines(layout.grid, paper.printable, 0.5).x.empty());
    // A new grid with the default unit, centimetres: from 10 to 200 mm there are 19 gaps and, with
    // both ends, 20 lines.
    layout.grid = {.spacingX = 1, .spacingY = 1};
    EXPECT_EQ(GetGridLines(layout.grid, {10, 0, 190, 100}, 0.5).x.size(), 20u);
}

}  // namespace
}  // namespace qm
