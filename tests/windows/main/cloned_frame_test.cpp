// Cloned pixels stay on the picture when their frame is moved.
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

TEST_F(ClonedFrameTest, AsksWhenItsPixelsAreCutOff) {
    RunSession([](HWND) {
        const DoubleRect place{0.5, 0.5, 2, 1};
        PlaceFrame(CurrentFrame(), place, 0.1);
        const DoubleRect outer = CurrentFrame().frameRect;
        // The second one copies from the right.
        const CloneBrush brush{.width = 100, .height = 100};
        const std::vector<CloneStroke> strokes{{brush, {{{900, 500}, {1200, 600}}}},
                                               {brush, {{{900, 700}, {2000, 700}}}}};
        ASSERT_TRUE(StoreCloning(CurrentFrame(), {.frameRect = outer, .strokes = strokes}));
        const auto move = [&](const DoubleRect& other) {
            SaveFrameSnapshot();
            PlaceFrame(CurrentFrame(), other);
            GuardClonedPixels();
        };
        const auto expectFirstStroke = [&](size_t count) {
            const std::optional<Cloning> cloning = LoadCloning(CurrentFrame());
            ASSERT_EQ(cloning->strokes.size(), count);
            const POINT target = cloning->strokes[0].stamps[0].target;
            const DoubleRect& frame = CurrentFrame().frameRect;
            EXPECT_NEAR(frame.x + target.x / 1200.0, outer.x + 0.75, 1e-3);
            EXPECT_NEAR(frame.y + target.y / 1200.0, outer.y + 500 / 1200.0, 1e-3);
        };
        GuardClonedPixels();
        move({1, 0.75, outer.x + outer.width - 1, 0.75});
        EXPECT_EQ(test::LastAlert(), "");
        expectFirstStroke(2);

        const FrameSettings retouched = CurrentFrame();
        const DoubleRect withoutRightPart{1, 0.75, 1, 0.75};
        test::AnswerAlert(IDNO);
        move(withoutRightPart);
        EXPECT_NE(test::LastAlert(), "");
        EXPECT_EQ(CurrentFrame(), retouched);
        test::AnswerAlert(IDYES);
        move(withoutRightPart);
        EXPECT_EQ(CurrentFrame().frameRect, withoutRightPart);
        expectFirstStroke(1);
        UndoFrameChange();
        expectFirstStroke(2);
    });
}

}  // namespace
}  // namespace qm
