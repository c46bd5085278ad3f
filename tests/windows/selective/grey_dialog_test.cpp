/*
 * Runs the grey conversion dialog over a picture that is half red and half green, so that a change
 * of one colour can be told from a change of the other. The settings are global: a test sets them,
 * calls PrepareGreyConversion and then refreshes the preview, in this order, to see their effect.
 * The dialog shows its changes on the preview at once, OK stores them and Cancel brings the old
 * ones back.
 */
#include "windows/selective/grey_dialog.h"

#include <gtest/gtest.h>

#include "dialogs/grey_conversion.h"
#include "engine/selective/grey_edits.h"
#include "engine/session/general_preferences.h"
#include "platform/test_waiting.h"
#include "support/windows/dialog_input.h"
#include "support/windows/preview_window.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/timers.h"

namespace qm {
using namespace dialogs::grey_conversion;
namespace {

constexpr POINT kRed{50, 50}, kGreen{150, 50};

// Red on the left, green on the right.
test::TestPicture MakeTwoColors() {
    test::TestPicture picture(200, 100, 3, 8);
    for (int32_t y = 0; y < picture.height; ++y) {
        for (int32_t x = 0; x < picture.width; ++x) {
            // Picks the channel that is bright: red for x below 100, green from there on. The two
            // others stay at 40.
            for (int c = 0; c < 3; ++c) picture.At(x, y, c) = (x < 100 ? 0 : 1) == c ? 200 : 40;
        }
    }
    return picture;
}

class GreyDialogTest : public testing::Test {
 protected:
    GreyDialogTest() : preview(MakeTwoColors()) {
        CurrentFrame().imageKind = 1;
        // The preview was built before the kind of image changed, so it has to be drawn again.
        RefreshPreviewFromStore();
    }
    ~GreyDialogTest() override {
        // The settings and what is prepared from them outlive the test, so both go back to their
        // defaults.
        WritableGreyConversionSettings() = {};
        PrepareGreyConversion();
    }
    void Run(int lastButton, const std::function<void(HWND)>& act) {
        test::WhenModal([&](HWND dialog) {
            MoveWindow(dialog, 400, 0, 400, 400);  // beside the preview
            act(dialog);
            test::ClickItem(dialog, lastButton);
        });
        RunGreyConversionDialog(preview.Window());
    }
    const test::PreviewWindow preview;
};

TEST_F(GreyDialogTest, MixesChannelsAndShowsTheColours) {
    WritableGreyConversionSettings().mode = kWeightedGrey;
    PrepareGreyConversion();
    RefreshPreviewFromStore();
    const COLORREF before = preview.ColorAt(kRed);
    Run(IDOK, [&](HWND dialog) {
        EXPECT_EQ(GetItemText(dialog, kRedWeight), "0.30");
        const HWND bar = GetDlgItem(dialog, kWeightBar);
        RECT area;
        GetClientRect(bar, &area);
        const int middle = area.bottom / 2;
        // The red part of the bar ends at three tenths of its width, in line with the weight of
        // 0.30, and dragging that edge to the middle gives 0.50. If the weights add up to 1, red
        // pixels go from 0.3 * 200 + 0.7 * 40 = 88 to 0.5 * 200 + 0.5 * 40 = 120, well beyond the
        // 20 asked for.
        test::Press(bar, {area.right * 3 / 10, middle});
        test::Move(bar, {area.right / 2, middle});
        test::Release(bar, {area.right / 2, middle});
        EXPECT_EQ(GetItemText(dialog, kRedWeight), "0.50");
        EXPECT_GT(GetRValue(preview.ColorAt(kRed)), GetRValue(before) + 20);

        test::ClickItem(dialog, kShowColor);
        EXPECT_GT(GetGValue(preview.ColorAt(kGreen)), GetRValue(preview.ColorAt(kGreen)) + 50);
    });
    EXPECT_EQ(GetGValue(preview.ColorAt(kGreen)), GetRValue(preview.ColorAt(kGreen)));
    EXPECT_DOUBLE_EQ(gGreyConversionSettings.weights[0], 0.5);
    // Clears the settings in memory, so the weight can only come back from what OK has stored.
    WritableGreyConversionSettings() = {};
    LoadGeneralPreferences({});
    EXPECT_DOUBLE_EQ(gGreyConversionSettings.weights[0], 0.5) << "also after a crash";
}

TEST_F(GreyDialogTest, MakesColoursDarkerUntilItIsCancelled) {
    WritableGreyConversionSettings().mode = kTwelveColorGrey;
    const GreyConversionSettings saved = gGreyConversionSettings;
    const COLORREF red = preview.ColorAt(kRed), green = preview.ColorAt(kGreen);
    Run(IDCANCEL, [&](HWND dialog) {
        // The dialog works with six colours and switches the mode on opening, so Cancel has to
        // restore the mode too.
        EXPECT_EQ(gGreyConversionSettings.mode, kSixColorGrey);
        const HWND bar = GetDlgItem(dialog, kRedBar);
        test::KeysDown({VK_SHIFT});
        test::Press(bar, {5, 100});
        test::Release(bar, {5, 100});
        test::KeysDown({});
        EXPECT_TRUE(test::IsTimerRunning(dialog, kStepTimer));
        // The timer goes on after the button is released and notices that only at its next tick,
        // which is sent by hand here.
        test::FireTimer(dialog, kStepTimer);  // it sees that the button is up
        EXPECT_GT(GetDlgItemInt(dialog, kRedDarkness), 0);
        EXPECT_LT(GetRValue(preview.ColorAt(kRed)), GetRValue(red));
        EXPECT_EQ(preview.ColorAt(kGreen), green);
    });
    EXPECT_EQ(gGreyConversionSettings, saved);
    EXPECT_EQ(preview.ColorAt(kRed), red);
}

TEST_F(GreyDialogTest, NeedsTheWhiteFilter) {
    WritableGeneralSettings().specialColourFilter = 2;
    // With No the dialog doesn't open, so it is called without Run, whose function would find no
    // dialog to act on. With Yes the filter is set to 0 and the dialog appears.
    test::AnswerAlert(IDNO);
    RunGreyConversionDialog(preview.Window());
    EXPECT_EQ(gGeneralSettings.specialColourFilter, 2);
    test::AnswerAlert(IDYES);
    Run(IDOK, [](HWND) {});
    EXPECT_EQ(gGeneralSettings.specialColourFilter, 0);
}

}  // namespace
}  // namespace qm
