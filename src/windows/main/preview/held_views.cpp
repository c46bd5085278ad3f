#include "windows/main/preview/held_views.h"

#include "dialogs/selective_color.h"
#include "engine/frames/extreme_point.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/selection_masks.h"
#include "engine/preview/preview.h"
#include "engine/settings/general_settings.h"
#include "engine/source/resolution_steps.h"
#include "platform/dialog.h"
#include "platform/resources.h"
#include "windows/batch/jobs/job_window.h"
#include "windows/frames/frame_overlay.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/input.h"
#include "windows/kit/drawing/draw_dib.h"
#include "windows/kit/main_window/command_ids.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/preview_item.h"
#include "windows/kit/places/own_windows.h"
#include "windows/main/main_busy.h"
#include "windows/main/palette/palette.h"
#include "windows/main/preview/shown_preview.h"

namespace qm {
namespace {

constexpr int kMarker = 305;

enum class HeldView { kNone, kDarkest, kBrightest, kMask };
HeldView gView = HeldView::kNone;
int gHeldKey = 0;  // 0: the mouse, or none

void ShowExtremePointView(bool brightest) {
    const PreviewGeometry& preview = gFrameSource.preview;
    auto point = FindExtremePoint(PreviewDisplay(), preview, CurrentFrame(),
                                  gGeneralSettings.autoAutoFrameInset, brightest);
    if (!point) return;
    MirrorPointInBounds(*point, preview.area, preview.orientation);
    const HBITMAP marker = LoadBitmap(kMarker);
    const SIZE size = GetBitmapSize(marker);
    const int left = point->x - size.cx / 2, top = point->y - size.cy / 2;
    const RECT place{left, top, left + size.cx, top + size.cy};
    SetOverlayTool({[marker, place](HDC dc) { AlphaBlend(dc, place, marker); }});
    ShowDensitometerAt(*point);
}

// The rest of the picture is darkened.
void ShowMaskView() {
    const PreviewGeometry& preview = gFrameSource.preview;
    const RECT image =
        ImageRectToPreviewRect(preview.Unturned(), {0, 0, preview.imageWidth, preview.imageHeight});
    const auto mask = LoadMaskForImage(kMaskType, CurrentFrame().maskName.data(), image);
    const PackedDib masked = mask ? DuplicateDib(PreviewDisplay()) : PackedDib();
    if (!masked) return;
    DarkenOutsideRegion(GetDibRows(masked), -image.left, -image.top, *mask);
    DrawDib(masked, GetMainWindow(), kPreviewItem);
}

// What the brightest place is delivered with, and the darkest one read with.
void ShowResolutionOfView(bool brightest) {
    const FrameSettings& frame = CurrentFrame();
    ShowOtherResolution(brightest
                            ? static_cast<int>(frame.inputResolution * frame.scaleX / 100 + 0.5)
                            : SourceScanResolutionForFrame(frame));
}

void HoldView(HeldView view) {
    EndHeldView();
    if (!HasPreview() || MainBusyState() != MainBusy::kIdle) return;
    gView = view;
    if (view == HeldView::kMask) {
        ShowMaskView();
    } else {
        ShowExtremePointView(view == HeldView::kBrightest);
        ShowResolutionOfView(view == HeldView::kBrightest);
    }
}

bool WorksHere(const KeyInput& key) {
    const HWND window = GetTopWindow(key.control);
    // The job window is no place from which to look at the picture.
    if (key.key == VK_F5 && window == GetJobWindow()) return false;
    // The mask also helps where single colours are corrected inside of it.
    if (GetDialogId(FindKeyWindow(key)) == dialogs::selective_color::kDialog)
        return key.key == VK_F7;
    // Other tools, and windows that stand in place of this one, have keys of their own.
    return IsActiveWindowOwn() && IsWindowEnabled(GetMainWindow()) &&
           IsWindowVisible(GetMainWindow());
}

bool HandleViewKey(const KeyInput& input) {
    const int key = input.key;
    if (key < VK_F5 || key > VK_F7) return false;
    if (!input.isPressed) {
        if (key == gHeldKey) EndHeldView();
        return true;
    }
    if (input.keys & MK_ALT || !WorksHere(input)) return false;
    // A held key repeats itself.
    if (key != gHeldKey) {
        HoldView(key == VK_F5   ? HeldView::kDarkest
                 : key == VK_F6 ? HeldView::kBrightest
                                : HeldView::kMask);
        gHeldKey = key;
    }
    return true;
}

}  // namespace

void WatchViewKeys(bool isOpen) {
    static std::optional<InputWatch> watch;
    watch.reset();
    if (isOpen) watch.emplace(InputWatch::Watcher{.key = HandleViewKey});
}

void HoldExtremePoint(bool brightest) {
    HoldView(brightest ? HeldView::kBrightest : HeldView::kDarkest);
}

void EndHeldView() {
    if (gView == HeldView::kMask) {
        DrawPreview();
    } else if (gView != HeldView::kNone) {
        SetOverlayTool();
        ShowOtherResolution({});
    }
    gView = HeldView::kNone;
    gHeldKey = 0;
}

}  // namespace qm
