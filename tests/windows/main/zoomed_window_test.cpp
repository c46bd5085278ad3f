// How the main window follows the zoom of its preview.
#include "engine/color/standard_profiles.h"
#include "engine/frames/frame_source.h"
#include "engine/preview/preview.h"
#include "engine/session/frame_drags.h"
#include "engine/source/current_image.h"
#include "main_session.h"
#include "platform/base/files.h"
#include "platform/dialog.h"
#include "platform/test_waiting.h"
#include "support/tiff_fixture.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/main/commands.h"
#include "windows/main/preview/preview_cursor.h"
#include "windows/main/preview/preview_zoom.h"

namespace qm {
namespace {

// A client area begins at 0,0, so its right and bottom edges are its width and height.
SIZE PreviewSizeNow() {
    RECT area{};
    GetClientRect(PreviewItem(), &area);
    return {area.right, area.bottom};
}

TEST_F(MainWindowTest, TakesTheProportionsOfAZoomedFrame) {
    RunSession([](HWND window) {
        const SIZE whole = PreviewSizeNow();
        FrameSettings& frame = CurrentFrame();
        // Left, top, width and height: 0.5 wide and 1 high, hence the proportion of 2 below. Both
        // rectangles are equal because the frame isn't turned.
        frame.frameRect = frame.unrotatedRect = {0.1, 0.1, 0.5, 1};
        ZoomToCurrentFrame();
        const SIZE zoomed = PreviewSizeNow();
        EXPECT_NEAR(double(zoomed.cy) / zoomed.cx, 2, 0.05);
        EXPECT_EQ(GetDibHeight(PreviewDisplay()), zoomed.cy);

        // A person makes it smaller, and gets that size the next time.
        RECT rect{};
        GetWindowRect(window, &rect);
        MoveWindow(window, rect.left, rect.top, (rect.right - rect.left) * 3 / 4,
                   (rect.bottom - rect.top) * 3 / 4);
        // MoveWindow doesn't send this message. It stands for the moment in which a person lets go
        // of the border, after which the size is remembered.
        SendMessage(window, WM_EXITSIZEMOVE);
        const SIZE smaller = PreviewSizeNow();
        EXPECT_LT(smaller.cy, zoomed.cy);
        EXPECT_EQ(GetDibHeight(PreviewDisplay()), smaller.cy);
        LeaveZoomIfZoomed();
        EXPECT_EQ(PreviewSizeNow(), whole);
        ZoomToCurrentFrame();
        // The size is worked out again from the remembered one, so rounding may cost a pixel or
        // two.
        EXPECT_NEAR(PreviewSizeNow().cy, smaller.cy, 2);
    });
}

TEST_F(MainWindowTest, ZoomsIntoWhatAnotherProgramHasSaved) {
    const std::string path = m_home.Folder().File("a.tif");
    const auto save = [&](int32_t width, int32_t height) {
        test::TestPicture picture(width, height, 3, 8);
        picture.profile = GetStandardProfile(StandardSpace::kSrgb).GetProfileBytes();
        for (int32_t x = 0; x < width; ++x) {
            // Red rises from left to right, from 0 to 254 for 900 columns. Another part of the
            // picture would therefore show other pixels.
            for (int32_t y = 0; y < height; ++y)
                picture.At(x, y, 0) = static_cast<uint16_t>(x * 255 / width);
        }
        static int64_t second = 0;
        test::WriteTiff(path, picture);
        // Moves the time on by 1, 2 and 3 seconds, counted in nanoseconds. Saves that follow
        // within one tick of the clock would otherwise look like the same file.
        SetFileModifiedTime(path, GetFileStatus(path)->modified + ++second * 1'000'000'000);
    };
    const auto shown = [] {
        const uint8_t* const bits = GetDibBits(PreviewDisplay());
        // A copy of the pixels, because the next zoom draws the preview anew.
        return std::vector(
            bits, bits + GetDibHeight(PreviewDisplay()) * GetDibRowBytes(PreviewDisplay()));
    };
    save(900, 600);
    RunSession([&](HWND) {
        ASSERT_EQ(OpenPicture(path), SwitchResult::kSwitched);
        FrameSettings& frame = CurrentFrame();
        PlaceFrame(frame, {1, 0, 0.5, 2});
        ZoomToCurrentFrame();
        const SIZE size = PreviewSizeNow();
        const auto part = shown();
        // The frame is four times as high as wide; the window may miss that a little.
        EXPECT_GT(size.cy, 3 * size.cx);
        LeaveZoomIfZoomed();

        // New time, same size: the frame still fits, and the same part must come back.
        save(900, 600);
        ZoomToCurrentFrame();
        EXPECT_EQ(PreviewSizeNow(), size);
        EXPECT_TRUE(shown() == part);
        LeaveZoomIfZoomed();

        save(600, 900);
        // Other proportions bring up a question about the frames during the zoom, so the answer is
        // set before it.
        test::WhenModal([](HWND keepsFrames) { test::Click(GetDlgItem(keepsFrames, IDOK)); });
        ZoomToCurrentFrame();
        EXPECT_FALSE(IsPreviewZoomed()) << "the part was the old picture's";
        // The whole new picture is shown, 900 / 600 = 1.5.
        EXPECT_NEAR(double(PreviewSizeNow().cy) / PreviewSizeNow().cx, 1.5, 0.02);
    });
}

TEST_F(MainWindowTest, DeletesNoFrameThatNobodySees) {
    RunSession([](HWND) {
        PlaceFrame(CurrentFrame(), {0.1, 0.1, 0.3, 0.3});
        gFrameList.push_back(CurrentFrame());
        PlaceFrame(gFrameList.back(), {1.2, 0.1, 0.3, 0.3});
        // The list was changed directly, so the view has to be told.
        TheSessionView().FrameListChanged();
        ZoomToImageRect({1.2, 0.1, 0.3, 0.3});
        // The current frame covers 0.1 to 0.4 and the view begins at 1.2. The first command just
        // leaves the zoom, and the second one deletes.
        RunCommand(kDeleteFrameCommand);
        EXPECT_FALSE(IsPreviewZoomed());
        EXPECT_EQ(gFrameList.size(), 2u);
        RunCommand(kDeleteFrameCommand);
        EXPECT_EQ(gFrameList.size(), 1u);
        // Undo would bring it back out of sight.
        ZoomToImageRect({1.2, 0.1, 0.3, 0.3});
        RunCommand(kUndoCommand);
        EXPECT_FALSE(IsPreviewZoomed());
        EXPECT_EQ(gFrameList.size(), 1u);
        RunCommand(kUndoCommand);
        EXPECT_EQ(gFrameList.size(), 2u);
        // What is seen in part can be meant.
        ZoomToImageRect({0.2, 0.2, 0.3, 0.3});
        // The view from 0.2 to 0.5 shows the frame from 0.2 to 0.4, which is enough for deleting
        // at once.
        RunCommand(kDeleteFrameCommand);
        EXPECT_TRUE(IsPreviewZoomed());
        EXPECT_EQ(gFrameList.size(), 1u);
    });
}

// As if a person had clicked on the preview with Ctrl while the program was doing something else:
// the click waits.
void LeaveClickWaiting() {
    // Static, because the window procedure is a plain function without captures. It has to be
    // reset for a second call.
    static bool isDone;
    isDone = false;
    SubclassWindow(PreviewItem(),
                   [](HWND item, unsigned message, uintptr_t wParam, intptr_t lParam) {
                       // The exchange lets the first paint alone send the click; later paints find
                       // the flag set.
                       if (message == WM_PAINT && !std::exchange(isDone, true))
                           test::Click(item, {20, 20}, VK_LBUTTON, MK_CONTROL);
                       return DefWindowProc(item, message, wParam, lParam);
                   });
    InvalidateRect(PreviewItem());
    while (!isDone) IsKeyDown(VK_LBUTTON);
}

TEST_F(MainWindowTest, CompletesAZoomedPartWhenNoOtherZoomFollows) {
    RunSession([](HWND) {
        // Looks at the middle of the second row from below. White means that the picture hasn't
        // been read that far.
        const auto isLowestRowRead = [] {
            const PackedDib& shown = PreviewDisplay();
            return AverageDibColor(shown, GetDibWidth(shown) / 2, GetDibHeight(shown) - 2, 1) !=
                   RGB(255, 255, 255);
        };
        LeaveClickWaiting();
        SetActivePreviewTool(PreviewTool::kFixedPipette);  // to which the click belongs
        ZoomToImageRect({0.1, 0.1, gCurrentImage.width / 2, gCurrentImage.height / 2});
        // The waiting click has interrupted the reading, so the zoom returns with the lower part
        // still empty. Handling messages must then complete it.
        EXPECT_FALSE(isLowestRowRead());
        EXPECT_TRUE(test::PumpUntil(isLowestRowRead));
    });
}

}  // namespace
}  // namespace qm
