#include "windows/main/preview/zoom_menu.h"

#include <string>

#include "engine/preview/preview.h"
#include "windows/frames/frame_overlay.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/controls/popup_menu.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/main/preview/preview_zoom.h"

namespace qm {
namespace {

constexpr int kFullText = 1024;
constexpr int kFullView = 1;  // commands; those of the steps follow

std::string PercentText(int percent) { return std::to_string(percent) + "%"; }

}  // namespace

void RebuildZoomMenu() {
    const int percent = IsPreviewReplaced() ? 100 : CurrentZoomRange().current;
    const bool isKnown = HasPreview() || !IsPreviewReplaced();  // else the picture isn't open yet
    SetItemTextIfChanged(GetMainWindow(), kZoomMenuCommand,
                         (isKnown ? PercentText(percent) + "  " : "") + "\u25BE");
}

void ChooseZoom() {
    const ZoomRange range = CurrentZoomRange();
    const std::vector<int> steps = ListZoomSteps(range);
    PopupMenu menu;
    menu.Add(kFullView, kFullText, {.isChecked = range.current == range.fullView});
    int command = kFullView;
    for (const int step : steps)
        menu.Add(++command, PercentText(step), {.isChecked = step == range.current});
    const int chosen = menu.ChooseAbove(GetMainWindow(), kZoomMenuCommand);

    if (chosen == kFullView) LeaveZoomIfZoomed();
    if (chosen <= kFullView) return;
    const int percent = steps[chosen - kFullView - 1];
    if (percent < range.current) {
        ZoomOutToPercent(percent / 100.0);
    } else if (percent > range.current) {
        ZoomBoxAtPercent(percent);
    }
}

}  // namespace qm
