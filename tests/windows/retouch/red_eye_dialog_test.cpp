/*
 * Marks red pupils in a drawn face by dragging rectangles over them and checks on the preview
 * which ones turn dark. Each mark goes into a mask record of the session file, which the frame
 * refers to by name, so the tests look at both the frame and the record. A plain drag starts
 * afresh, Shift adds and Alt takes away. Undo and Cancel have to restore marks as well as names.
 */
#include "windows/retouch/red_eye_dialog.h"

#include <gtest/gtest.h>

#include "dialogs/red_eyes.h"
#include "engine/base/text/text_cut.h"
#include "engine/frames/selection_masks.h"
#include "support/windows/dialog_input.h"
#include "support/windows/preview_window.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/main_window/command_ids.h"

namespace qm {
using namespace dialogs::red_eyes;
namespace {

constexpr POINT kLeftEye{80, 60}, kRightEye{200, 60};

// Skin with two red pupils.
test::TestPicture MakeFace() {
    test::TestPicture picture(300, 120, 3, 8);
    for (int32_t y = 0; y < 120; ++y) {
        for (int32_t x = 0; x < 300; ++x) {
            const auto isNear = [&](POINT eye) {
                // Each pupil is 15 by 15 pixels, seven to either side of its middle.
                return std::abs(x - eye.x) < 8 && std::abs(y - eye.y) < 8;
            };
            const bool isRed = isNear(kLeftEye) || isNear(kRightEye);
            picture.At(x, y, 0) = isRed ? 150 : 200;
            picture.At(x, y, 1) = isRed ? 30 : 160;
            picture.At(x, y, 2) = isRed ? 40 : 140;
        }
    }
    return picture;
}

class RedEyeDialogTest : public testing::Test {
 protected:
    RedEyeDialogTest() : preview(MakeFace()) {
        SetMainAccelerators(nullptr);
        EXPECT_TRUE(gSessionFile.Open(folder.File("session.prf")));
    }
    ~RedEyeDialogTest() override { gSessionFile.Close(); }

    void Run(const std::function<void(HWND)>& act) {
        test::WhenModal([&](HWND dialog) {
            MoveWindow(dialog, 400, 0, 400, 200);  // beside the preview
            act(dialog);
            // Tests that cancel close the dialog themselves, so OK is clicked only if it is still
            // there.
            if (IsWindow(dialog)) test::ClickItem(dialog, IDOK);
        });
        RunRedEyeDialog(preview.Window());
    }
    // Drags from one corner to the opposite one, so the default reach of 15 encloses a pupil with
    // room to spare: 65 to 95 across for the left eye. The keys are held together with the button
    // until the last entry, which has neither and ends the drag.
    static void Mark(POINT eye, std::vector<int> keys = {}, int reach = 15) {
        std::vector<int> held = keys;
        held.push_back(VK_LBUTTON);
        std::vector<test::Input> script;
        for (POINT point :
             {POINT{eye.x - reach, eye.y - reach}, POINT{eye.x + reach, eye.y + reach}}) {
            ClientToScreen(PreviewItem(), &point);
            for (int i = 0; i < 8; ++i) script.push_back({point, held});
        }
        script.push_back({script.back().cursor});
        test::Script(script);
        test::Press(PreviewItem(), {eye.x - reach, eye.y - reach});
        test::KeysDown({});
    }
    bool IsRed(POINT eye) const {
        const COLORREF color = preview.ColorAt(eye);
        // Pupils start with a red value of 150, and darkened ones fall below 100. Skin has 200 and
        // would pass as well, so this only makes sense at the eyes.
        return GetRValue(color) > 100;
    }

    const test::PreviewWindow preview;
    test::TempFolder folder;
};

TEST_F(RedEyeDialogTest, DarkensWhatIsMarked) {
    Run([&](HWND dialog) {
        EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, kOff)));
        Mark(kLeftEye);
        EXPECT_FALSE(IsRed(kLeftEye));
        EXPECT_TRUE(IsRed(kRightEye));
        // Without Shift this mark would replace the first one and the left eye would be red again.
        Mark(kRightEye, {VK_SHIFT});
        EXPECT_FALSE(IsRed(kLeftEye));
        EXPECT_FALSE(IsRed(kRightEye));
        Mark(kLeftEye, {VK_ALT});
        EXPECT_TRUE(IsRed(kLeftEye));
        EXPECT_FALSE(IsRed(kRightEye));
        SendCommand(dialog, kUndoCommand);
        EXPECT_FALSE(IsRed(kLeftEye)) << "after Undo";
        // Off removes the marks of both eyes in one step, which a single Undo brings back.
        test::ClickItem(dialog, kOff);
        EXPECT_TRUE(IsRed(kRightEye));
        SendCommand(dialog, kUndoCommand);
        EXPECT_FALSE(IsRed(kRightEye)) << "after Undo of Off";
    });
    // One record stays, that of the frame, and perhaps the one that Undo brings back.
    EXPECT_TRUE(ReadMaskRegion(kRedEyeType, LoadText(CurrentFrame().redEyeName)));
    EXPECT_LE(CountResources(gSessionFile, kRedEyeType), 2);
}

// An album page with two prints, each with a frame of its own.
TEST_F(RedEyeDialogTest, MarksEyesOfTheOtherPicturesOnAPage) {
    // Both references are used after the frame is added, so the list must leave its elements where
    // they are.
    FrameSettings& left = CurrentFrame();
    left.frameRect.width /= 2;
    left.unrotatedRect = left.frameRect;
    FrameSettings& right = gFrameList.emplace_back(left);
    // The width is already halved, so the second frame begins at pixel 150 and holds the right eye
    // at 200, while the left one at 80 stays in the first.
    right.frameRect.x += left.frameRect.width;
    right.unrotatedRect = right.frameRect;
    const DoubleRect leftPlace = left.frameRect, rightPlace = right.frameRect;
    Run([&](HWND dialog) {
        Mark(kLeftEye);
        Mark(kRightEye);
        // A drag on the other print makes its frame the current one. That finishes the work on the
        // left frame, so Cancel takes back only the marks of the right one.
        EXPECT_EQ(&CurrentFrame(), &right);
        EXPECT_FALSE(IsRed(kRightEye));
        test::ClickItem(dialog, IDCANCEL);
    });
    EXPECT_TRUE(IsRed(kRightEye));
    EXPECT_TRUE(ReadMaskRegion(kRedEyeType, LoadText(left.redEyeName))) << "was done before";
    EXPECT_EQ(LoadText(right.redEyeName), "");
    // Dragging on the page must mark eyes and not move the frames.
    EXPECT_EQ(left.frameRect, leftPlace);
    EXPECT_EQ(right.frameRect, rightPlace);
}

TEST_F(RedEyeDialogTest, CancelBringsMarksBackThatOtherFramesShare) {
    Run([&](HWND) { Mark(kLeftEye); });
    const FrameSettings marked = CurrentFrame();
    // Keeps the content of the record, since an equal name in the frame wouldn't show that the
    // marks behind it had changed.
    const auto mask = ReadMaskRegion(kRedEyeType, LoadText(marked.redEyeName));
    ASSERT_TRUE(mask);
    Run([&](HWND dialog) {
        Mark(kRightEye, {VK_SHIFT});
        Mark(kRightEye, {}, 1);  // a click removes all
        EXPECT_TRUE(IsRed(kLeftEye));
        test::ClickItem(dialog, IDCANCEL);
    });
    EXPECT_EQ(CurrentFrame(), marked);
    EXPECT_EQ(ReadMaskRegion(kRedEyeType, LoadText(marked.redEyeName)), mask);
    EXPECT_FALSE(IsRed(kLeftEye));
}

}  // namespace
}  // namespace qm
