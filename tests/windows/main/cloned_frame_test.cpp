// Cloned pixels lie where their frame was.
#include "engine/frames/cloning_record.h"
#include "engine/session/frame_drags.h"
#include "engine/session/frame_snapshots.h"
#include "engine/source/current_image.h"
#include "main_session.h"
#include "platform/base/files.h"
#include "platform/dialog.h"
#include "support/alert_list.h"
#include "support/tagged_picture.h"
#include "windows/main/main_commands.h"
#include "windows/main/open_picture.h"
#include "windows/main/palette/palette_tools.h"

namespace qm {
namespace {

using ClonedFrameTest = MainWindowTest;

// A frame with cloned pixels is guarded after each move: No puts it back, Yes lets the cloning go.
// Undo has to recover the cloning even after a Yes.
TEST_F(ClonedFrameTest, AsksWhenItIsMoved) {
    RunSession([](HWND) {
        const DoubleRect place{0.5, 0.5, 2, 1};
        const DoubleRect other{1, 0.5, 2, 1};
        PlaceFrame(CurrentFrame(), place, 0.1);
        // With an angle, frameRect is no longer the rectangle that was passed in. The cloning is
        // stored with the value after turning, since the guard must find the frame unmoved at
        // first.
        const DoubleRect outer = CurrentFrame().frameRect;
        const CloneStroke stroke{{.width = 100, .height = 100}, {{{50, 50}, {300, 300}}}};
        ASSERT_TRUE(StoreCloning(CurrentFrame(), {.frameRect = outer, .strokes = {stroke}}));
        const FrameSettings retouched = CurrentFrame();
        // Nothing has moved yet, so there must be no question.
        GuardClonedPixels();
        EXPECT_EQ(test::LastAlert(), "");

        // The snapshot comes before the move, so that undo returns to the retouched frame. The
        // answer comes before the guard, which waits for it.
        const auto move = [&](int answer) {
            SaveFrameSnapshot();
            PlaceFrame(CurrentFrame(), other, 0.1);
            test::AnswerAlert(answer);
            GuardClonedPixels();
            EXPECT_NE(test::LastAlert(), "");
        };
        move(IDNO);
        // The whole frame is compared, so No must restore its place, angle and cloning together.
        // The second move therefore starts from the same state as the first.
        EXPECT_EQ(CurrentFrame(), retouched);
        move(IDYES);
        EXPECT_FALSE(HasCloning(CurrentFrame()));
        EXPECT_EQ(CurrentFrame().unrotatedRect, other);
        UndoFrameChange();
        EXPECT_EQ(LoadCloning(CurrentFrame())->strokes.size(), 1u);
    });
}

// Opening it has moved the frame into what is there now. Outside, the image would be stretched.
TEST_F(ClonedFrameTest, StaysInsideAPictureThatAnotherProgramHasCroppedOrTurned) {
    // The places are parts of 600 by 400 pixels. Half of the width from 0.5 on covers 300 to 600,
    // which reaches beyond both 450 and 400, so the frame can't stay where it was.
    const struct {
        const char* name;
        DoubleRect place;  // parts of the picture
        double angle;
        SIZE now;
    } cases[] = {{"cropped", {0.5, 0.25, 0.5, 0.5}, 0, {450, 400}},
                 {"cropped beside a turned frame", {0.5, 0.25, 0.4, 0.5}, 0.1, {450, 400}},
                 {"cropped, all of it", {0, 0, 1, 1}, 0, {450, 400}},
                 {"turned", {0.5, 0.25, 0.5, 0.5}, 0, {400, 600}},
                 {"turned, all of it", {0, 0, 1, 1}, 0, {400, 600}}};
    const std::string other = CopySample("other.jpg");
    RunSession([&](HWND) {
        WritableGeneralSettings().specialCmPoliciesAskMissing = 0;
        int second = 0;
        for (const auto& [name, place, angle, now] : cases) {
            SCOPED_TRACE(name);
            const std::string path = m_home.Folder().File(std::string(name) + ".tif");
            constexpr int kTimeTaken = 36867;  // tells that it's still the same photograph
            TiffDirectory tags;
            // Each case gets a second of its own and counts as another photograph. The text has
            // room for one digit, which is enough for up to nine cases.
            tags.SetTagText(kTimeTaken, "2026:12:27 08:00:0" + std::to_string(++second));
            test::WriteTaggedPicture(path, tags, 600, 400);
            ASSERT_EQ(OpenPicture(path), SwitchResult::kSwitched);
            const double width = gCurrentImage.width, height = gCurrentImage.height;
            const DoubleRect inches{place.x * width, place.y * height, place.width * width,
                                    place.height * height};
            PlaceFrame(CurrentFrame(), inches, angle);
            // One empty stroke is enough for the frame to count as cloned.
            const Cloning cloning{.frameRect = CurrentFrame().frameRect, .strokes = {{}}};
            ASSERT_TRUE(StoreCloning(CurrentFrame(), cloning));
            // Leaving the picture puts its frame away, so that opening it again has to fit that
            // frame into the new size.
            ASSERT_EQ(OpenPicture(other), SwitchResult::kSwitched);

            test::WriteTaggedPicture(path, tags, now.cx, now.cy);
            SetFileModifiedTime(path, GetFileStatus(path)->modified + 5'000'000'000);
            test::AlertList alerts;
            alerts.answer = IDNO;
            ASSERT_EQ(OpenPicture(path), SwitchResult::kSwitched);
            // Whatever opening the picture had to say is dropped. The check below is about the
            // guard alone, which must not take the move made by opening for one made by the
            // person.
            alerts.texts.clear();
            GuardClonedPixels();
            EXPECT_TRUE(alerts.texts.empty()) << "nobody has moved it";
            EXPECT_TRUE(HasCloning(CurrentFrame()));
            const DoubleRect& frame = CurrentFrame().frameRect;
            EXPECT_LE(frame.x + frame.width, gCurrentImage.width + 1e-6);
            EXPECT_LE(frame.y + frame.height, gCurrentImage.height + 1e-6);
        }
    });
}

}  // namespace
}  // namespace qm
