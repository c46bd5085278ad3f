// Cloned pixels lie where their frame was.
#include "engine/frames/cloning_record.h"
#include "engine/session/frame_drags.h"
#include "engine/session/frame_snapshots.h"
#include "main_session.h"
#include "platform/dialog.h"
#include "windows/main/main_commands.h"
#include "windows/main/palette/palette_tools.h"

namespace qm {
namespace {

using ClonedFrameTest = MainWindowTest;

TEST_F(ClonedFrameTest, AsksWhenItIsMoved) {
    RunSession([](HWND) {
        const DoubleRect place{0.5, 0.5, 2, 1};
        const DoubleRect other{1, 0.5, 2, 1};
        PlaceFrame(CurrentFrame(), place, 0.1);
        const DoubleRect outer = CurrentFrame().frameRect;
        const CloneStroke stroke{{.width = 100, .height = 100}, {{{50, 50}, {300, 300}}}};
        ASSERT_TRUE(StoreCloning(CurrentFrame(), {.frameRect = outer, .strokes = {stroke}}));
        const FrameSettings retouched = CurrentFrame();
        GuardClonedPixels();
        EXPECT_EQ(test::LastAlert(), "");

        const auto move = [&](int answer) {
            SaveFrameSnapshot();
            PlaceFrame(CurrentFrame(), other, 0.1);
            test::AnswerAlert(answer);
            GuardClonedPixels();
            EXPECT_NE(test::LastAlert(), "");
        };
        move(IDNO);
        EXPECT_EQ(CurrentFrame(), retouched);
        move(IDYES);
        EXPECT_FALSE(HasCloning(CurrentFrame()));
        EXPECT_EQ(CurrentFrame().unrotatedRect, other);
        UndoFrameChange();
        EXPECT_EQ(LoadCloning(CurrentFrame())->strokes.size(), 1u);
    });
}

}  // namespace
}  // namespace qm
