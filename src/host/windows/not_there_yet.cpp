// Answers of windows that are still being written. The real functions take their place as soon as
// they are linked; when all are there, this file goes.
#include "host/windows/commands.h"
#include "host/windows/main_dialog.h"
#include "host/windows/mode_switch.h"
#include "host/windows/preview_area.h"
#include "host/windows/session_windows.h"

#define QM_NOT_THERE_YET __attribute__((weak))

namespace qm {

QM_NOT_THERE_YET void AddSessionWindow(SessionView* window) { InstallSessionView(window); }
QM_NOT_THERE_YET void RemoveSessionWindow(SessionView*) { InstallSessionView(nullptr); }
QM_NOT_THERE_YET MainBusy MainBusyState() { return MainBusy::kIdle; }
QM_NOT_THERE_YET void ReadPreview(bool) {}
QM_NOT_THERE_YET SwitchResult SwitchMode(const ModeSwitch&) { return SwitchResult::kKept; }
QM_NOT_THERE_YET void ResizePreviewArea() {}

QM_NOT_THERE_YET bool RunCommand(int) { return false; }
QM_NOT_THERE_YET bool IsCommandAvailable(int) { return false; }
QM_NOT_THERE_YET void GreyUnavailableCommands(HWND) {}
QM_NOT_THERE_YET void ExplainUnavailableCommand(NMHDR*) {}

}  // namespace qm
