/*
 * Checks how PicturePlacer distributes pictures over a layout: into free template places first,
 * else into free room on the page, and onto new pages when there is none. The placer changes the
 * layout that it was given and reaches its surroundings through two callbacks, one that asks what
 * to do when space runs out and one that adds a page. The fixture answers them and counts the
 * questions. The last test moves pictures and places around and checks both ends of their links.
 */
#include "engine/layout/picture_placing.h"

#include <gtest/gtest.h>

namespace qm {
namespace {

constexpr SIZE kLandscape{3000, 2000};

PlacedPicture Picture(const std::string& path, Orientation upright = {}) {
    return {path, kLandscape, 300, upright};
}

class PicturePlacing : public testing::Test {
 protected:
    // The callbacks use the fixture through this, so a placer must not outlive it; the tests keep
    // theirs as local variables. addPage also has to advance currentPage, since the next picture
    // is expected on the new page.
    PlacingRules Rules() {
        return {.askForSpace =
                    [this] {
                        ++m_asked;
                        return m_answer;
                    },
                .addPage =
                    [this] {
                        InsertPage(m_layout, m_layout.currentPage);
                        ++m_layout.currentPage;
                    }};
    }
    uint32_t AddSlot(const DoubleRect& rect) {
        LayoutFrame slot;
        slot.isTemplateFrame = true;
        slot.pageRectMm = slot.pictureRectMm = rect;
        return AppendFrame(m_layout, slot);
    }

    PageLayout m_layout;
    SpaceAnswer m_answer = SpaceAnswer::kNewPage;
    int m_asked = 0;
};

// An A4 page has room for two pictures of 15 x 10 cm.
TEST_F(PicturePlacing, FillsPageAfterPageAndAsksOnce) {
    PicturePlacer placer(m_layout, Rules());
    // Pictures of 150 x 100 start at y = 5 and y = 110. A third would start at 215 and end at 315,
    // below the 297 mm of the sheet. Five pictures thus fill pages with 2, 2 and 1, and the first
    // answer holds for the second new page too.
    for (int i = 0; i < 5; ++i) EXPECT_NE(placer.PlacePicture(Picture("a"), {}), 0u);
    EXPECT_EQ(m_asked, 1);
    EXPECT_EQ(m_layout.pageCount, 3);
    EXPECT_EQ(FramesOnPage(m_layout, 1).size(), 2u);
    const DoubleRect& second = m_layout.frames[1].pageRectMm;
    EXPECT_NEAR(second.x, 5, 1e-6);
    EXPECT_NEAR(second.y, 110, 1e-3) << "5 mm below the first one";
}

TEST_F(PicturePlacing, CancelEndsTheList) {
    m_answer = SpaceAnswer::kCancel;
    PicturePlacer placer(m_layout, Rules());
    // The third picture finds no room and asks. After the cancel the remaining two are refused
    // without another question.
    for (int i = 0; i < 5; ++i) placer.PlacePicture(Picture("a"), {});
    EXPECT_EQ(m_asked, 1);
    EXPECT_EQ(m_layout.frames.size(), 2u);
}

// A picture that its camera held upright covers 10 x 15 cm of the page.
TEST_F(PicturePlacing, TurnedPicturesNeedTheRoomThatTheyCover) {
    PicturePlacer placer(m_layout, Rules());
    const uint32_t frame = placer.PlacePicture(
        Picture("a", {.mirrorX = false, .mirrorY = false, .swapAxes = true}), {});
    const LayoutFrame& placed = *m_layout.FindFrame(frame);
    EXPECT_EQ(placed.angle, 90);
    // The unturned rectangle is 150 x 100 and sticks out to the left of the paper, at x = 5 + 50 -
    // 75 = -20. What has to start at the margin is the area that the turned picture covers.
    const DoubleRect bounds = BoundsOfTurned(placed.pageRectMm, placed.angle);
    EXPECT_NEAR(bounds.x, 5, 1e-6);
    EXPECT_NEAR(bounds.y, 5, 1e-6);
    EXPECT_NEAR(bounds.height, 150, 1e-6);
}

TEST_F(PicturePlacing, PicturesChangePlacesOrPushOthersAway) {
    const uint32_t left = AddSlot({10, 10, 60, 40}), right = AddSlot({100, 10, 60, 40});
    PicturePlacer placer(m_layout, Rules());
    const uint32_t a = placer.PlacePicture(Picture("a"), {});
    const uint32_t b = placer.PlacePicture(Picture("b"), {});
    ASSERT_EQ(m_layout.FindFrame(a)->linkedLayer, left);
    ASSERT_EQ(m_layout.FindFrame(b)->linkedLayer, right);
    // The place on the right is taken by b. As a comes from a place itself, b can go there, and
    // the two change places.
    MoveIntoSlot(m_layout, a, right, {});
    EXPECT_EQ(m_layout.FindFrame(a)->linkedLayer, right);
    EXPECT_EQ(m_layout.FindFrame(b)->linkedLayer, left);
    const uint32_t c = placer.PlacePicture(Picture("c"), {.usesSlots = false});
    // c comes from no place, so b has nowhere to go and is removed from the layout.
    MoveIntoSlot(m_layout, c, left, {});
    EXPECT_EQ(m_layout.FindFrame(b), nullptr);
    EXPECT_EQ(m_layout.FindFrame(left)->linkedLayer, c);

    InsertPage(m_layout, 1);
    // The copy lies exactly where c will arrive on page 2, so c has to be put on top of it. The
    // last entry of FramesOnPage is the topmost frame.
    DuplicateFrameToPage(m_layout, c, 2);
    MoveFrameToPage(m_layout, c, 2);
    EXPECT_EQ(m_layout.FindFrame(left)->linkedLayer, 0u) << "a picture leaves its place";
    EXPECT_EQ(FramesOnPage(m_layout, 2).back(), c) << "it would be hidden";
    MoveFrameToPage(m_layout, right, 2);
    EXPECT_EQ(m_layout.FindFrame(a)->page, 2) << "a place takes its picture along";
    EXPECT_EQ(FramesOnPage(m_layout, 2).back(), a);
}

}  // namespace
}  // namespace qm
