/*
 * Stacks the main window's tool icons in one column and picks the pictures that depend on the
 * current frame. Sizes are in template units, multiplied by the window's scale. `LayoutToolIcons`
 * places the icons and then calls `RefreshToolIcons`, which changes pictures alone; when the
 * adjusted mark is to appear or vanish, the layout has to run again.
 */
#include "host/windows/tool_column.h"

#include <algorithm>
#include <string>

#include "frames/frame_list.h"
#include "platform/dialog.h"
#include "platform/resources.h"
#include "ui/windows/dialog_items.h"
#include "ui/windows/main_window.h"
#include "ui/windows/window_places.h"

namespace qm {
namespace {

// Units of templates.
constexpr int kMargin = 6;
constexpr int kToolSize = 30;
// One unit more than the size, as the gap: tops lie at 6, 37, 68 and so on.
constexpr int kStep = 31;

constexpr int kAdjustedMark = 1393;
constexpr int kContrastTool = 1235, kRedEyeTool = 1367;

// From top to bottom. Tools that only scanners have aren't in the window.
constexpr int kTools[] = {1200, 1201, 1221, 1207, 1217, 40019, 1213, 1223, 1408,
                          1224, 1228, 1367, 1368, 1235, 1232,  1233, 1220, kAdjustedMark};

// The same test makes `OptimiseContrast` do nothing, so the two must stay in step.
bool IsUnprocessed(const FrameSettings& frame) {
    return frame.bitsPerChannel == 16 && frame.hdrOutput;
}

// The mark shows once any global colour value of the current frame isn't zero.
bool IsToolOffered(int tool) {
    if (tool != kAdjustedMark) return true;
    return !gFrameList.empty() &&
           std::ranges::any_of(CurrentFrame().globalColorValues, [](int value) { return value; });
}

// Unprocessed data outranks the switch: such a frame gets 7233 even with the optimisation on.
int ContrastPicture(const FrameSettings& frame) {
    if (IsUnprocessed(frame)) return 7233;
    return frame.contrastOptimisationOn ? 7200 : 7199;
}

int RedEyePicture(const FrameSettings& frame) {
    if (IsUnprocessed(frame)) return 7128;
    return frame.redEyeName[0] ? 7129 : 7126;
}

}  // namespace

void LayoutToolIcons() {
    const HWND window = GetMainWindow();
    const int scale = GetWindowScale(window);
    int top = kMargin * scale;
    for (const int tool : kTools) {
        const bool isOffered = IsToolOffered(tool);
        ShowWindow(GetDlgItem(window, tool), isOffered ? SW_SHOWNOACTIVATE : SW_HIDE);
        // A hidden tool takes no step, so those below it would move up; the mark comes last and
        // moves none.
        if (!isOffered) continue;
        const int left = kMargin * scale, size = kToolSize * scale;
        MoveItemToRect(window, tool, {left, top, left + size, top + size});
        top += kStep * scale;
    }
    RefreshToolIcons();
}

int GetToolColumnRight() { return (kMargin + kToolSize) * GetWindowScale(GetMainWindow()); }

// With 18 entries this is 6 + 18 * 31 = 564 units, whether the mark is shown or not.
int GetToolColumnBottom() {
    // The mark has a place of its own, so that the window doesn't grow when it appears.
    return (kMargin + static_cast<int>(std::size(kTools)) * kStep) *
           GetWindowScale(GetMainWindow());
}

void RefreshToolIcons() {
    const HWND window = GetMainWindow();
    // `CurrentFrame` needs a frame in the list, and the buttons may not exist yet.
    if (gFrameList.empty() || !GetDlgItem(window, kContrastTool)) return;
    const FrameSettings& frame = CurrentFrame();
    SetButtonImageIfChanged(window, kContrastTool, LoadBitmap(ContrastPicture(frame)));
    SetButtonImageIfChanged(window, kRedEyeTool, LoadBitmap(RedEyePicture(frame)));
}

}  // namespace qm
