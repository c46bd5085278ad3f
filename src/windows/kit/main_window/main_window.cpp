#include "windows/kit/main_window/main_window.h"

#include "engine/settings/general_settings.h"

namespace qm {
namespace {

HWND gPreviewWindow;
HACCEL gMainAccelerators;

}  // namespace

HWND GetMainWindow() { return IsWindow(gPreviewWindow) ? gPreviewWindow : HWND(); }

bool IsBasicMode() { return gGeneralSettings.internalIsInQMSVCMode != 0; }

void SetPreviewWindow(HWND window) { gPreviewWindow = window; }

HACCEL GetMainAccelerators() {
    if (gMainAccelerators) return gMainAccelerators;
    constexpr uint8_t kControl = FVIRTKEY | FCONTROL;
    static const HACCEL common = CreateAcceleratorTable(std::vector<ACCEL>{
        {kControl, 'Z', kUndoCommand},
        {kControl, 'W', kCloseCommand},
        {kControl, 'A', kSelectAllCommand},
    });
    return common;
}

void SetMainAccelerators(HACCEL keys) { gMainAccelerators = keys; }

bool PressMainKey(const KeyInput& key) {
    if (!key.isPressed) return false;
    const MSG message{.hwnd = key.control,
                      .message = WM_KEYDOWN,
                      .wParam = static_cast<uintptr_t>(key.key),
                      .pt = {},
                      .keys = key.keys};
    return TranslateAccelerator(GetMainWindow(), GetMainAccelerators(), message);
}

}  // namespace qm
