#include "windows/kit/main_window/main_window.h"

namespace qm {
namespace {

HWND gPreviewWindow;
HACCEL gMainAccelerators;

}  // namespace

HWND GetMainWindow() { return IsWindow(gPreviewWindow) ? gPreviewWindow : HWND(); }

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
