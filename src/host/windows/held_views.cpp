/*
 * Shows a temporary view over the preview from the press of a function key until its release.
 * `gHeldKey` remembers which key owns the view, and `EndHeldView` uses it to choose how to undo
 * what was drawn. The extreme point goes through the overlay tool, while the mask view paints a
 * changed copy of the picture.
 */
#include "host/windows/held_views.h"

#include "frames/extreme_point.h"
#include "frames/frame_list.h"
#include "frames/frame_source.h"
#include "frames/selection_masks.h"
#include "frames/windows/frame_overlay.h"
#include "frames/windows/preview_item.h"
#include "host/windows/main_dialog.h"
#include "host/windows/palette.h"
#include "pipeline/preview.h"
#include "platform/resources.h"
#include "settings/general_settings.h"
#include "ui/windows/draw_dib.h"
#include "ui/windows/main_window.h"

namespace qm {
namespace {

constexpr int kMarker = 305;

// Zero while no key is held.
uintptr_t gHeldKey = 0;

void ShowExtremePointView(bool brightest) {
    const PreviewGeometry& preview = gFrameSource.preview;
    auto point = FindExtremePoint(PreviewDisplay(), preview, CurrentFrame(),
                                  gGeneralSettings.autoAutoFrameInset, brightest);
    if (!point) return;
    // The point is mirrored to the orientation shown before the marker and the densitometer use
    // it.
    MirrorPointInBounds(*point, preview.area, preview.orientation);
    const HBITMAP marker = LoadBitmap(kMarker);
    const SIZE size = GetBitmapSize(marker);
    // Centres the marker: 32 pixels wide at x = 100, it covers 84 to 116.
    const int left = point->x - size.cx / 2, top = point->y - size.cy / 2;
    const RECT place{left, top, left + size.cx, top + size.cy};
    // Captured by value, because the overlay may draw after this function has returned.
    SetOverlayTool({[marker, place](HDC dc) { AlphaBlend(dc, place, marker); }});
    ShowDensitometerAt(*point);
}

// The rest of the picture is darkened.
void ShowMaskView() {
    const PreviewGeometry& preview = gFrameSource.preview;
    const RECT image =
        ImageRectToPreviewRect(preview, {0, 0, preview.imageWidth, preview.imageHeight}, false);
    const auto mask = LoadMaskForImage(kMaskType, CurrentFrame().maskName.data(), image);
    // Darkening a duplicate keeps the displayed picture intact, so that `DrawPreview` can bring it
    // back.
    const PackedDib masked = mask ? DuplicateDib(PreviewDisplay()) : PackedDib();
    if (!masked) return;
    // The offset is counted from the image's corner: zoomed with `left` at -40, it is 40.
    DarkenOutsideRegion(GetDibRows(masked), -image.left, -image.top, *mask);
    DrawDib(masked, GetMainWindow(), kPreviewItem, true);
}

}  // namespace

// The keys are consumed even when nothing can be shown. If F6 is pressed while F5 is held, the
// later release of F5 is ignored and F6 keeps its view.
bool HandleViewKey(const MSG& message) {
    const uintptr_t key = message.wParam;
    const bool isPress = message.message == WM_KEYDOWN;
    if ((!isPress && message.message != WM_KEYUP) || key < VK_F5 || key > VK_F7) return false;
    if (!isPress) {
        if (key == gHeldKey) EndHeldView();
        return true;
    }
    // A held key repeats itself.
    if (key == gHeldKey || !HasPreview() || MainBusyState() != MainBusy::kIdle) return true;
    EndHeldView();
    // Set even if no point or mask is found, so repeats don't search again.
    gHeldKey = key;
    if (key == VK_F7) {
        ShowMaskView();
    } else {
        ShowExtremePointView(key == VK_F6);
    }
    return true;
}

void EndHeldView() {
    if (gHeldKey == VK_F7) DrawPreview();
    if (gHeldKey == VK_F5 || gHeldKey == VK_F6) SetOverlayTool();
    gHeldKey = 0;
}

}  // namespace qm
