// A person works with frames on the preview: what the mouse does on the screen, and which frames
// come out of it.
#include <gtest/gtest.h>

#include "engine/frames/frame_source.h"
#include "engine/frames/session_frames.h"
#include "engine/preview/preview.h"
#include "engine/session/frame_drags.h"
#include "engine/session/frame_snapshots.h"
#include "engine/settings/general_settings.h"
#include "engine/sharpen/sharpen_settings.h"
#include "engine/source/current_image.h"
#include "engine/tone/fixed_pipettes.h"
#include "platform/base/files.h"
#include "platform/dialog.h"
#include "platform/test.h"
#include "support/temp_folder.h"
#include "windows/frames/frame_mouse.h"
#include "windows/frames/frame_overlay.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/places/own_windows.h"
#include "windows/main/preview/preview_clicks.h"
#include "windows/main/preview/preview_cursor.h"

namespace qm {
namespace {

// Plays mouse and keyboard input on a small dialog with a preview in it, and compares the
// resulting frames in pixels of that preview. A press reaches PreviewWindowProc, which hands it to
// the real mouse code; Drag scripts where the cursor and the keys are from then on, and Frames
// converts the frame list back to pixels. The tests run once for each of eight orientations with
// the same expected pixels, so mirrored and turned images have to behave alike on the screen.
// Frame list, source and settings are global, so the fixture sets them up before each test.
constexpr COLORREF kOutline = RGB(255, 0, 0);

// Stands in for the main window.
intptr_t PreviewWindowProc(HWND window, unsigned message, uintptr_t, intptr_t lParam) {
    if (message == WM_SETCURSOR) return HandleMainDialogSetCursor(window);
    if (message != WM_LBUTTONDOWN) return false;
    POINT pressed = PointOf(lParam);
    // The point arrives relative to the dialog, while the preview code counts from the corner of
    // the picture item.
    MapWindowPoints(window, PreviewItem(), &pressed, 1);
    if (!IsOnPreview(pressed)) return false;
    HandlePreviewMouseDown(pressed);
    return true;
}

// An image of 6 x 4 inches, shown with 100 pixels an inch.
class PreviewSession : public testing::TestWithParam<int> {
 protected:
    // The two lowest bits of the parameter mirror, and 4 and above swap the axes. So 5 is a
    // mirrored image with its axes swapped, and 0 a plain one.
    PreviewSession() : orientation{(GetParam() & 1) != 0, (GetParam() & 2) != 0, GetParam() > 3} {
        // Static, because the fixture is built anew for each test and each orientation, but a
        // template needs to be added only once.
        static const int kUpright =
            test::AddTemplate("dialog 90111 \"Preview\"\n  picture 1047 600x400\n");
        static const int kTurned =
            test::AddTemplate("dialog 90112 \"Preview\"\n  picture 1047 400x600\n");
        // With swapped axes the 6 x 4 inches are shown 4 wide and 6 high, so the item is 400 x 600
        // and keeps to 100 pixels an inch.
        window = CreateDialogParam(orientation.swapAxes ? kTurned : kUpright, nullptr,
                                   PreviewWindowProc);
        // PreviewItem() is used below to measure the preview, so the window has to be made known
        // first.
        SetPreviewWindow(window);
        AddOwnWindow(window);
        ShowWindow(window, SW_SHOW);
        SetActiveWindow(window);
        test::Pump();
        RECT client;
        GetClientRect(PreviewItem(), &client);
        WritableFrameSource() = {};
        WritableFrameSource().preview = MakePreviewGeometry(client, orientation, 6, 4);
        WritableFrameSource().xResolution = 300;
        WritableGeneralSettings() = {};
        WritableDefaultFrameSettings() = {};
        WritableDefaultFrameSettings().version = kFrameSettingsVersion;
        WritableDefaultFrameSettings().bitsPerChannel = 8;
        WritableDefaultFrameSettings().scaleX = WritableDefaultFrameSettings().scaleY = 100;
        WritableDefaultFrameSettings().imageKind = kColorImageKind;
        gFrameList.clear();
        // On the screen this is 150 x 100 pixels, or 1.5 x 1 inches. The tests count on it as
        // their first frame.
        AddFrameAt({100, 100, 250, 200});
        AcceptFrameDrops();
        ResetFrameOverlay();
    }
    ~PreviewSession() override {
        DestroyWindow(window);
        SetPreviewWindow(nullptr);
        gFrameList.clear();
        WritableFrameSource() = {};
    }

    void AddFrameAt(const RECT& shown) {
        FrameSettings frame = gDefaultFrameSettings;
        PlaceFrame(frame, PreviewRectToImageRect(gFrameSource.preview, shown));
        // The current frame stands at the front of the list, so the frame added last becomes the
        // current one.
        gFrameList.push_front(frame);
    }

    // Presses the button at the first point, goes to the others and lets go at the last one.
    void Drag(const std::vector<POINT>& way, std::vector<int> keys = {}) {
        const HWND item = PreviewItem();
        test::KeysDown(keys);
        test::Move(item, way[0]);
        std::vector<test::Input> script;
        std::vector<int> held = keys;
        held.push_back(VK_LBUTTON);
        for (POINT point : way) {
            ClientToScreen(item, &point);
            // Tools also ask for keys at each place.
            for (int i = 0; i < 6; ++i) script.push_back({point, held});
        }
        // The button is up at the last place while the other keys are still held, which is how the
        // tool learns that the drag has ended.
        script.push_back({script.back().cursor, keys});
        // Has to be in place before the press, as the mouse code may follow the whole drag while
        // it handles that press.
        test::Script(script);
        test::Press(item, way[0]);
        test::Release(item, way.back());
        // Leaves the cursor where it is with no key down, so that Ctrl or Alt doesn't leak into
        // the next step.
        test::Script({{script.back().cursor}});
    }

    std::vector<RECT> Frames() const {
        std::vector<RECT> shown;
        for (const FrameSettings& frame : gFrameList) {
            shown.push_back(ImageRectToPreviewRect(gFrameSource.preview, frame.frameRect));
        }
        return shown;
    }

    Orientation orientation;
    HWND window;
};

TEST_P(PreviewSession, FramesFollowTheMouse) {
    const RECT first{100, 100, 250, 200};
    Drag({{300, 50}, {320, 90}, {380, 130}});
    EXPECT_EQ(Frames(), (std::vector<RECT>{{300, 50, 380, 130}, first})) << "drawn";
    SwapFrameSnapshot();
    EXPECT_EQ(Frames(), std::vector<RECT>{first}) << "undone";
    // A swap exchanges the present state with the one before, so a second swap does again what the
    // first has undone.
    SwapFrameSnapshot();
    Drag({{300, 300}, {303, 350}});
    EXPECT_EQ(Frames().size(), 2) << "too small";
    // Opens to 50 x 50 pixels and shrinks back to 1 x 1. This must not replace the snapshot
    // either: the next swap still has to undo the frame drawn before.
    Drag({{300, 300}, {350, 350}, {301, 301}});
    SwapFrameSnapshot();
    EXPECT_EQ(Frames(), std::vector<RECT>{first}) << "back at the start, so nothing to undo";
    SwapFrameSnapshot();

    Drag({{340, 80}, {342, 82}, {330, 95}});
    // From 340,80 to 330,95 is 10 to the left and 15 down, so 300,50 becomes 290,65. The size
    // stays 80 x 80.
    EXPECT_EQ(Frames()[0], (RECT{290, 65, 370, 145})) << "moved";
    SwapFrameSnapshot();
    EXPECT_EQ(Frames()[0], (RECT{300, 50, 380, 130})) << "undone";
    SwapFrameSnapshot();

    Drag({{340, 80}, {342, 82}, {310, 300}}, {VK_CONTROL});
    EXPECT_EQ(Frames().size(), 2) << "Ctrl is for zooming";

    // Every handle: where the frame was gripped, where it was let go, and the frame then.
    struct Grip {
        POINT from;
        POINT to;
        RECT frame;
    };
    // Goes clockwise from the top left corner. Each row starts from the frame that the row before
    // has left, so their order matters. A corner moves two sides, a side only itself: 300,60 to
    // 300,70 changes just the top.
    for (const Grip& grip : {Grip{{290, 65}, {280, 60}, {280, 60, 370, 145}},
                             Grip{{300, 60}, {300, 70}, {280, 70, 370, 145}},
                             Grip{{370, 70}, {380, 80}, {280, 80, 380, 145}},
                             Grip{{380, 90}, {360, 90}, {280, 80, 360, 145}},
                             Grip{{360, 145}, {390, 180}, {280, 80, 390, 180}},
                             Grip{{300, 180}, {300, 170}, {280, 80, 390, 170}},
                             Grip{{280, 170}, {290, 190}, {290, 80, 390, 190}},
                             Grip{{290, 100}, {270, 100}, {270, 80, 390, 190}}}) {
        Drag({grip.from, grip.to});
        EXPECT_EQ(Frames()[0], grip.frame);
    }

    // Another frame becomes the current one, and follows at once.
    Drag({{150, 150}, {155, 155}, {150, 160}});
    EXPECT_EQ(Frames(), (std::vector<RECT>{{100, 110, 250, 210}, {270, 80, 390, 190}}));

    CurrentFrame().saturation[0] = 40;
    const FrameList before = gFrameList;
    Drag({{320, 150}, {325, 155}, {320, 160}}, {VK_ALT});
    // Alt on another frame gives it the settings of the current one and makes it current. The 10
    // pixels of movement must not shift it.
    EXPECT_EQ(Frames(), (std::vector<RECT>{{270, 80, 390, 190}, {100, 110, 250, 210}}));
    EXPECT_EQ(CurrentFrame().saturation[0], 40) << "copied, though the hand has slipped";
    SwapFrameSnapshot();
    EXPECT_EQ(gFrameList, before) << "undone";

    // Alt on an empty place puts a copy of the current frame there, with its corner at the click:
    // 30 + 150 = 180 and 240 + 100 = 340. The copy goes behind the current frame, which stays in
    // front.
    Drag({{30, 240}}, {VK_ALT});
    EXPECT_EQ(Frames(),
              (std::vector<RECT>{{100, 110, 250, 210}, {30, 240, 180, 340}, {270, 80, 390, 190}}))
        << "duplicated";

    const FrameList three = gFrameList;
    DeleteCurrentFrame();
    EXPECT_EQ(Frames(), (std::vector<RECT>{{30, 240, 180, 340}, {270, 80, 390, 190}}));
    SwapFrameSnapshot();
    EXPECT_EQ(gFrameList, three) << "undone";
    SwapFrameSnapshot();
    EXPECT_EQ(gFrameList.size(), 2) << "done again";
    DeleteCurrentFrame();
    // One frame is left by now, so this call has to change nothing.
    DeleteCurrentFrame();
    EXPECT_EQ(Frames(), (std::vector<RECT>{{270, 80, 390, 190}})) << "the last frame stays";
}

// Also when the frame is opened again, which sets the scales anew.
TEST_P(PreviewSession, ResizedFramesKeepALockedOutputSizeAndThePixels) {
    WritableCurrentImage().info.info.xResolution = WritableCurrentImage().info.info.yResolution =
        300;
    WritableCurrentImage().resolutionSteps = {50, 300, 2400};
    WritableGeneralSettings().outputWidthLock = WritableGeneralSettings().internalProplock = 1;
    for (const bool equalScales : {true, false}) {
        WritableGeneralSettings().internalLock = equalScales;
        FrameSettings& frame = CurrentFrame();
        PlaceFrame(frame, PreviewRectToImageRect(gFrameSource.preview, {100, 100, 250, 200}));
        frame.lockPixelDimension = 1;
        frame.inputResolution = 300;
        frame.scaleX = frame.scaleY = 100;
        // A copy, since frame is a reference and the drag changes what it refers to.
        const DoubleRect old = frame.unrotatedRect;
        // Halves both sides, from 150 x 100 to 75 x 50 pixels. To keep the output size, the scales
        // have to double to 200.
        Drag({{250, 200}, {175, 150}});
        EXPECT_EQ(Frames()[0], (RECT{100, 100, 175, 150}));
        KeepSourcePixels(frame, gFrameSource);
        EXPECT_NEAR(frame.unrotatedRect.width * frame.scaleX / 100, old.width, 0.01);
        EXPECT_NEAR(frame.unrotatedRect.height * frame.scaleY / 100, old.height, 0.01);
        // Upright, 0.75 inches at 300 hold 225 source pixels. Spread over the locked 1.5 inches
        // that makes 150 an inch, although 150 isn't among the resolution steps.
        EXPECT_EQ(frame.inputResolution, 150);
    }
    // The fixture doesn't reset the current image, so its resolution would reach the tests that
    // follow.
    WritableCurrentImage() = {};
}

// A picture begins with one frame around all of it, which takes the first place that is drawn.
TEST_P(PreviewSession, DrawnFramesAreSharpenedAlike) {
    for (const SharpenMode chosen : {SharpenMode::NoFilter, SharpenMode::Grain}) {
        RECT all;
        GetClientRect(PreviewItem(), &all);
        gFrameList.clear();
        AddFrameAt(all);
        ChooseSharpenMode(CurrentFrame(), chosen);
        Drag({{50, 50}, {60, 60}, {150, 150}});
        // Still a single frame: the drawn one has replaced the frame around the whole picture.
        ASSERT_EQ(Frames(), std::vector<RECT>{(RECT{50, 50, 150, 150})});
        const SharpenMode first = GetSharpenMode(CurrentFrame());
        Drag({{200, 200}, {210, 210}, {300, 300}});
        const SharpenMode second = GetSharpenMode(CurrentFrame());
        EXPECT_EQ(second, SharpenMode::AutoSharpen);
        // The first drawn frame keeps Grain, as that was chosen, but NoFilter counts as no choice
        // and gives way to AutoSharpen. The second gets AutoSharpen in both rounds.
        EXPECT_EQ(first, chosen == SharpenMode::NoFilter ? second : chosen);
    }
}

TEST_P(PreviewSession, FramesTurnWithTheMouse) {
    // The mark in the middle of the right side, a tenth of a half width down.
    Drag({{248, 150}, {248, 157}});
    const FrameSettings& frame = CurrentFrame();
    const bool mirrored = orientation.mirrorX != orientation.mirrorY;
    // The frame's middle is at 175,150, so the grip is 73 pixels to the right of it and goes down
    // by 7, about 0.096 radians. One mirror reverses the sense of the turn; two cancel each other.
    EXPECT_NEAR(frame.fineRotation, (mirrored ? 1 : -1) * std::atan(7.0 / 73), 1e-6);
    // Turning changes only the angle, and the frame without its turn stays where it was.
    const RECT plain = ImageRectToPreviewRect(gFrameSource.preview, frame.unrotatedRect);
    EXPECT_EQ(plain, (RECT{100, 100, 250, 200}));
    SwapFrameSnapshot();
    EXPECT_EQ(CurrentFrame().fineRotation, 0);
    EXPECT_EQ(Frames()[0], (RECT{100, 100, 250, 200}));
}

TEST_P(PreviewSession, OutlinesLeaveNothingBehind) {
    const test::TempFolder folder;
    const auto picture = [&](const char* name) {
        EXPECT_TRUE(test::SaveScreenshot(PreviewItem(), folder.File(name)));
        return ReadWholeFile(folder.File(name), 10'000'000);
    };
    const auto before = picture("before.png");
    // Without this, two pictures that both failed to load would count as equal at the end.
    ASSERT_TRUE(before);
    // The outline is two pixels thick and lies within the frame: rows 100 and 101 are drawn, row
    // 99 is not. On the right, 249 is the last column before the edge at 250.
    EXPECT_EQ(test::PixelOf(PreviewItem(), {140, 100}), kOutline);
    EXPECT_EQ(test::PixelOf(PreviewItem(), {140, 101}), kOutline);
    EXPECT_NE(test::PixelOf(PreviewItem(), {140, 99}), kOutline);
    EXPECT_EQ(test::PixelOf(PreviewItem(), {249, 120}), kOutline);

    Drag({{300, 150}, {320, 190}, {380, 230}});
    // Moves the new frame to 140,140 to 220,220, across the lower side of the first one, so that
    // outlines cross and have to be restored where they overlap.
    Drag({{340, 180}, {342, 182}, {180, 170}});
    Drag({{260, 210}, {264, 225}}, {VK_SHIFT});
    EXPECT_NE(picture("between.png"), before);
    // The drawn frame is the current one, so the first frame remains as it was in the earlier
    // picture.
    DeleteCurrentFrame();
    ClearFixedPipettes();
    ResetFrameOverlay();  // the numbers of the frames would go after a while
    EXPECT_EQ(picture("after.png"), before);
}

// The end is not included, so this gives 0 to 7: two mirrors and the swapped axes in all
// combinations.
INSTANTIATE_TEST_SUITE_P(AllOrientations, PreviewSession, testing::Range(0, 8));

}  // namespace
}  // namespace qm
