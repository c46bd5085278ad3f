#include "windows/kit/notices/splash.h"

#include "dialogs/splash.h"
#include "engine/base/files/system_folders.h"
#include "engine/base/product_version.h"
#include "platform/controls.h"
#include "platform/dialog.h"
#include "platform/resources.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/places/window_places.h"

namespace qm {
using namespace dialogs::splash;
namespace {

HWND gSplash;

intptr_t SplashProc(HWND window, unsigned message, uintptr_t, intptr_t lParam) {
    if (message == WM_INITDIALOG) {
        ShowProgramName(window);
        SetItemString(window, kStatus, static_cast<int>(lParam));
    }
    // A host may prepare a session and never start it.
    if (message == WM_LBUTTONDOWN) CloseSplash();
    return 0;
}

}  // namespace

void ShowSplash(int statusText) {
    CloseSplash();
    gSplash = CreateDialogParam(kDialog, nullptr, SplashProc, statusText);
    CenterWindowOnWindow(gSplash, nullptr);
    ShowWindow(gSplash, SW_SHOWNOACTIVATE);
    PaintSplash();
}

void PaintSplash() {
    if (gSplash) TakeMessages([](const MSG&) { return Take::Keep; });
}

void CloseSplash() {
    if (gSplash) DestroyWindow(gSplash);
    gSplash = nullptr;
}

bool IsSplash(HWND window) { return window && window == gSplash; }

void ShowProgramName(HWND window) {
    SetItemText(window, kProgramName, "Quillomere");
    SetItemText(window, kVersion, "V " + GetFileVersionText() + "  ---  Linux");

    // Who sets up the program for others can put a picture beside it, which takes the place of
    // ours.
    constexpr int kWidth = 552, kHeight = 355;
    // It stays for the length of the program, as those from the resources do.
    static const HBITMAP picture =
        LoadBitmapFile(GetModuleFolder() + "Customize/Splash_DCKwt.bmp",
                       {UnitsToPixels(window, kWidth), UnitsToPixels(window, kHeight)});
    if (picture) SendDlgItemMessage(window, kPicture, STM_SETIMAGE, IMAGE_BITMAP, picture.Param());
}

}  // namespace qm
