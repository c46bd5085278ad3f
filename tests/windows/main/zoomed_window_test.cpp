// How the main window follows the zoom of its preview.
#include "engine/frames/frame_source.h"
#include "engine/preview/preview.h"
#include "main_session.h"
#include "windows/kit/preview_item.h"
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

}  // namespace
}  // namespace qm
