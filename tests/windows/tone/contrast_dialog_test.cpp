/*
 * Opens the contrast dialog on a grey ramp and checks that the preview follows it live, then that
 * Cancel restores both the frame and the picture. Colours read before the dialog opens are the
 * reference for the later comparisons.
 */
#include "windows/tone/contrast_dialog.h"

#include <gtest/gtest.h>

#include "dialogs/contrast.h"
#include "support/windows/dialog_input.h"
#include "support/windows/preview_window.h"
#include "windows/kit/controls/dialog_items.h"

namespace qm {
using namespace dialogs::contrast;
namespace {

// The level of the ramp equals its column, so these points lie near black, at about 20, and near
// white, at about 230.
constexpr POINT kShadow{20, 60}, kHighlight{230, 60};

// Rises from black to white.
test::TestPicture MakeRamp() {
    test::TestPicture picture(256, 128, 3, 8);
    for (int32_t y = 0; y < picture.height; ++y) {
        for (int32_t x = 0; x < picture.width; ++x) {
            for (int c = 0; c < 3; ++c) picture.At(x, y, c) = static_cast<uint16_t>(x);
        }
    }
    return picture;
}

TEST(ContrastDialog, LiftsShadowsOnThePreviewWhileItIsOpen) {
    const test::PreviewWindow preview(MakeRamp());
    CurrentFrame().contrastStrength = 100;
    CurrentFrame().contrastShadowWidth = 50;
    CurrentFrame().contrastSaturation = 100;
    const COLORREF shadow = preview.ColorAt(kShadow), highlight = preview.ColorAt(kHighlight);
    test::WhenModal([&](HWND dialog) {
        // The dialog turns the correction on by itself; the test has set just its values.
        EXPECT_TRUE(IsItemChecked(dialog, kSwitch));
        const COLORREF lifted = preview.ColorAt(kShadow);
        EXPECT_GT(GetRValue(lifted), GetRValue(shadow) + 5);
        EXPECT_EQ(preview.ColorAt(kHighlight), highlight);

        test::TypeInto(dialog, kStrength, "0");
        EXPECT_EQ(CurrentFrame().contrastStrength, 0);
        EXPECT_EQ(GetTrackbarPos(dialog, kStrengthSlider), 0);
        EXPECT_LT(GetRValue(preview.ColorAt(kShadow)), GetRValue(lifted));

        test::ClickItem(dialog, kSwitch);
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, kStrength)));
        // Switched off, the preview must match the colour from before, whatever the strength.
        EXPECT_EQ(preview.ColorAt(kShadow), shadow);
        test::ClickItem(dialog, IDCANCEL);
    });
    RunContrastOptimisationDialog(preview.Window());
    // Cancel has two things to undo: the switch and the strength, which was typed as 0.
    EXPECT_EQ(CurrentFrame().contrastOptimisationOn, 0);
    EXPECT_EQ(CurrentFrame().contrastStrength, 100);
    EXPECT_EQ(preview.ColorAt(kShadow), shadow);
}

}  // namespace
}  // namespace qm
