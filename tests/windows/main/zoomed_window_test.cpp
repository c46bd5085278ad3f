// How the main window follows the zoom of its preview.
#include "engine/frames/frame_source.h"
#include "engine/preview/preview.h"
#include "engine/source/current_image.h"
#include "main_session.h"
#include "windows/kit/preview_item.h"
#include "windows/main/preview_cursor.h"
#include "windows/main/preview_zoom.h"

namespace qm {
namespace {

SIZE PreviewSizeNow() {
    RECT area{};
    GetClientRect(PreviewItem(), &area);
    return {area.right, area.bottom};
}

TEST_F(MainWindowTest, TakesTheProportionsOfAZoomedFrame) {
    RunSession([](HWND window) {
        const SIZE whole = PreviewSizeNow();
        FrameSettings& frame = CurrentFrame();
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
        SendMessage(window, WM_EXITSIZEMOVE);
        const SIZE smaller = PreviewSizeNow();
        EXPECT_LT(smaller.cy, zoomed.cy);
        EXPECT_EQ(GetDibHeight(PreviewDisplay()), smaller.cy);
        LeaveZoomIfZoomed();
        EXPECT_EQ(PreviewSizeNow(), whole);
        ZoomToCurrentFrame();
        EXPECT_NEAR(PreviewSizeNow().cy, smaller.cy, 2);
    });
}

// As if a person had clicked on the preview with Ctrl while the program was doing something else:
// the click waits.
void LeaveClickWaiting() {
    static bool isDone;
    isDone = false;
    SubclassWindow(PreviewItem(),
                   [](HWND item, unsigned message, uintptr_t wParam, intptr_t lParam) {
                       if (message == WM_PAINT && !std::exchange(isDone, true))
                           test::Click(item, {20, 20}, VK_LBUTTON, MK_CONTROL);
                       return DefWindowProc(item, message, wParam, lParam);
                   });
    InvalidateRect(PreviewItem());
    while (!isDone) IsKeyDown(VK_LBUTTON);
}

TEST_F(MainWindowTest, CompletesAZoomedPartWhenNoOtherZoomFollows) {
    RunSession([](HWND) {
        const auto isLowestRowRead = [] {
            const PackedDib& shown = PreviewDisplay();
            return AverageDibColor(shown, GetDibWidth(shown) / 2, GetDibHeight(shown) - 2, 1) !=
                   RGB(255, 255, 255);
        };
        LeaveClickWaiting();
        SetActivePreviewTool(PreviewTool::kFixedPipette);  // to which the click belongs
        ZoomToArea({0.1, 0.1, gCurrentImage.width / 2, gCurrentImage.height / 2});
        EXPECT_FALSE(isLowestRowRead());
        for (int i = 0; i < 1000 && !isLowestRowRead(); ++i) test::Pump(20);
        EXPECT_TRUE(isLowestRowRead());
    });
}

}  // namespace
}  // namespace qm
