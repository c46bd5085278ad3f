#include "windows/main/held_views.h"

#include <utility>

#include "engine/frames/extreme_point.h"
#include "engine/frames/frame_list.h"
#include "engine/frames/frame_source.h"
#include "engine/frames/selection_masks.h"
#include "engine/preview/preview.h"
#include "engine/settings/general_settings.h"
#include "engine/source/resolution_steps.h"
#include "platform/dialog.h"
#include "platform/menu.h"
#include "platform/resources.h"
#include "windows/batch/jobs/job_window.h"
#include "windows/frames/frame_overlay.h"
#include "windows/kit/command_ids.h"
#include "windows/kit/draw_dib.h"
#include "windows/kit/main_window.h"
#include "windows/kit/own_windows.h"
#include "windows/kit/preview_item.h"
#include "windows/main/main_dialog.h"
#include "windows/main/palette.h"

namespace qm {
namespace {

constexpr int kMarker = 305;

enum class HeldView { kNone, kDarkest, kBrightest, kMask };
HeldView gView = HeldView::kNone;
uintptr_t gHeldKey = 0;  // 0: the mouse, or none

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
        ImageRectToPreviewRect(preview, {0, 0, preview.imageWidth, preview.imageHeight}, false);
    const auto mask = LoadMaskForImage(kMaskType, CurrentFrame().maskName.data(), image);
    const PackedDib masked = mask ? DuplicateDib(PreviewDisplay()) : PackedDib();
    if (!masked) return;
    DarkenOutsideRegion(GetDibRows(masked), -image.left, -image.top, *mask);
    DrawDib(masked, GetMainWindow(), kPreviewItem, true);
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

// The mask also helps where single colours are corrected inside of it.
bool WorksHere(uintptr_t key) {
    constexpr int kSelectiveDialog = 1581;
    // The job window is no place from which to look at the picture.
    if (key == VK_F5 && GetActiveWindow() == GetJobWindow()) return false;
    return IsActiveWindowOwn() ||
           (key == VK_F7 && GetDialogId(GetActiveWindow()) == kSelectiveDialog);
}

bool HandleViewKey(const MSG& message) {
    const uintptr_t key = message.wParam;
    if (key < VK_F5 || key > VK_F7) return false;
    if (message.message == WM_KEYUP) {
        if (key == gHeldKey) EndHeldView();
        return true;
    }
    if (message.message != WM_KEYDOWN || !WorksHere(key)) return false;
    // A held key repeats itself.
    if (key != gHeldKey) {
        HoldView(key == VK_F5   ? HeldView::kDarkest
                 : key == VK_F6 ? HeldView::kBrightest
                                : HeldView::kMask);
        gHeldKey = key;
    }
    return true;
}

// Ctrl showed the darkest point once. Who presses it alone may still expect that.
bool gIsControlAlone = false;

void FollowControlKey(const MSG& message) {
    const bool isKey = message.message == WM_KEYDOWN || message.message == WM_KEYUP;
    const bool isControl = isKey && message.wParam == VK_CONTROL;
    if (message.message == WM_KEYUP) {
        if (isControl && std::exchange(gIsControlAlone, false))
            PostMessage(GetMainWindow(), WM_COMMAND, kShortcutNoticeCommand);
    } else if (message.message != WM_MOUSEMOVE && message.message != WM_NCMOUSEMOVE) {
        gIsControlAlone = isControl && IsActiveWindowOwn();
    }
}

// The small windows beside the preview have no keys of their own but those that close them. Those
// of the main window work there too.
bool PassKeyOn(const MSG& message) {
    constexpr int kPictureSettings = 1608, kDensitometer = 1549, kPipettes = 1556;
    const HWND window = GetTopWindow(message.hwnd);
    const int dialog = GetDialogId(window);
    if ((dialog != kPictureSettings && dialog != kDensitometer && dialog != kPipettes) ||
        !IsWindowEnabled(window) || message.wParam == 'W') {
        return false;
    }
    const bool isTyping = GetWindowType(message.hwnd) == WindowType::Edit;
    if (isTyping && (message.keys & MK_CONTROL) != 0 && (message.keys & MK_ALT) == 0) return false;
    return TranslateAccelerator(GetMainWindow(), GetMainAccelerators(), message);
}

intptr_t FilterInput(int, uintptr_t, intptr_t lParam) {
    const MSG& message = *reinterpret_cast<const MSG*>(lParam);
    FollowControlKey(message);
    return HandleViewKey(message) || PassKeyOn(message);
}

}  // namespace

void WatchViewKeys(bool isOpen) {
    static HHOOK hook;
    if (isOpen) {
        hook = SetWindowsHookEx(WH_MSGFILTER, FilterInput);
    } else {
        UnhookWindowsHookEx(hook);
    }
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
