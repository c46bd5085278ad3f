/*
 * Finds, sorts and restores frames on a made-up scan of two prints, with the menu answers given in
 * advance. The fixture opens a preview on the scan, and the commands then work on the global
 * gFrameList. Finding has to come before sorting, and the snapshot takes back the last sort.
 */
#include "windows/main/palette/frame_menus.h"

#include <gtest/gtest.h>

#include "engine/frames/frame_list.h"
#include "engine/session/frame_snapshots.h"
#include "platform/test.h"
#include "support/alert_list.h"
#include "support/scan_scene.h"
#include "support/windows/preview_window.h"

namespace qm {
namespace {

constexpr int kFirstEntry = 10651;  // of both menus

// Two prints, the right one a little higher.
test::TestPicture TwoPrints() {
    test::ScanScene scene(60, 54, 300, {245, 245, 245});
    scene.DrawPicture({16, 30, 22, 28}, {20, 20, 20}, {200, 200, 200}, 1);
    scene.DrawPicture({44, 24, 22, 28}, {20, 20, 20}, {200, 200, 200}, 2);
    return test::MakePicture(scene.Scan());
}

class FrameMenus : public testing::Test {
 protected:
    test::AlertList alerts;
    test::PreviewWindow preview{TwoPrints()};
};

TEST_F(FrameMenus, FindSortAndUndo) {
    const FrameList before = gFrameList;
    // An answer of 0 closes the menu without a choice, so the list must stay as it is.
    test::AnswerMenu(0);
    ChooseFramesToFind();
    EXPECT_EQ(gFrameList, before);

    test::AnswerMenu(kFirstEntry);
    ChooseFramesToFind();
    ASSERT_EQ(gFrameList.size(), 2u);

    for (const bool isLeftFirst : {true, false}) {
        // The third entry puts the higher print first, which is the right one: its y is 24 against
        // 30.
        test::AnswerMenu(isLeftFirst ? kFirstEntry : kFirstEntry + 2);
        ChooseFrameOrder();
        EXPECT_EQ(gFrameList.front().frameRect.x < gFrameList.back().frameRect.x, isLeftFirst);
    }
    SwapFrameSnapshot();
    EXPECT_LT(gFrameList.front().frameRect.x, gFrameList.back().frameRect.x);
    EXPECT_TRUE(alerts.texts.empty());
}

TEST_F(FrameMenus, JobsFindFramesWithoutAQuestion) {
    FindFramesOfJob();
    EXPECT_EQ(gFrameList.size(), 2u);
}

}  // namespace
}  // namespace qm
