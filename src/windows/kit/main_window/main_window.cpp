/*
 * Keeps the handle of the preview window and the table of its keys, and decides which window gets
 * the command of a key. PressMainKey joins the two: FindKeyWindow names the target,
 * GetMainAccelerators the table.
 */
#include "windows/kit/main_window/main_window.h"

#include "engine/settings/general_settings.h"
#include "windows/kit/dialogs/tool_dialog.h"
#include "windows/kit/places/own_windows.h"

namespace qm {
namespace {

HWND gPreviewWindow;
HACCEL gMainAccelerators;

}  // namespace

// The stored handle may outlive its window, so it is checked at each call.
HWND GetMainWindow() { return IsWindow(gPreviewWindow) ? gPreviewWindow : HWND(); }

bool IsBasicMode() { return gGeneralSettings.internalIsInQMSVCMode != 0; }

void SetPreviewWindow(HWND window) { gPreviewWindow = window; }

HACCEL GetMainAccelerators() {
    if (gMainAccelerators) return gMainAccelerators;
    constexpr uint8_t kControl = FVIRTKEY | FCONTROL;
    // Made at the first need and then kept. A table set later goes before it, and setting null
    // brings it back.
    static const HACCEL common = CreateAcceleratorTable(std::vector<ACCEL>{
        {kControl, 'Z', kUndoCommand},
        {kControl, 'W', kCloseCommand},
        {kControl, 'A', kSelectAllCommand},
    });
    return common;
}

void SetMainAccelerators(HACCEL keys) { gMainAccelerators = keys; }

HWND FindKeyWindow(const KeyInput& key) {
    const HWND pressedIn = GetTopWindow(key.control);
    // A window without the main keys keeps its key even when a tool is open.
    if (!HasMainKeys(pressedIn)) return pressedIn;
    if (const HWND tool = GetOpenTool()) return tool;
    // While film curves are edited, all windows but theirs wait.
    return IsWindowEnabled(GetMainWindow()) ? GetMainWindow() : pressedIn;
}

bool PressMainKey(const KeyInput& key) {
    return TranslateAccelerator(FindKeyWindow(key), GetMainAccelerators(), MakeKeyMessage(key));
}

}  // namespace qm
