#include "windows/main/picture_requests.h"

#include "engine/session/host_identity.h"
#include "engine/settings/session_stores.h"
#include "platform/base/files.h"
#include "platform/message_depth.h"
#include "windows/batch/jobs/job_editing.h"
#include "windows/kit/main_window.h"
#include "windows/lighttable/light_table.h"
#include "windows/main/main_dialog.h"
#include "windows/main/mode_switch.h"

namespace qm {
namespace {

// Under a dialog, in a drag or during an output the picture must stay.
bool IsPictureFree() {
    // The window is also held back while film curves are edited.
    return MainBusyState() == MainBusy::kIdle && !IsInsideOtherMessage() && !IsEditingJobEntry() &&
           IsWindowEnabled(GetMainWindow());
}

void ShowPicture(const WaitingRequest& waiting) {
    const OpenRequest& request = waiting.Request();
    // The other run opens the picture itself when it is refused. It waits only a moment, and a
    // camera raw file may take longer to read; what is wrong with a file is told here.
    if (!IsPictureFree() || !GetFileStatus(request.path)) return;
    const bool wasLightTable = IsLightTableVisible();
    if (!CloseLightTable()) return;
    const bool isOpen =
        waiting.Accept() &&
        SwitchMode({.path = request.path, .forgetsSettings = request.forgetsSettings}) !=
            SwitchResult::kFailed;
    if (!isOpen) {
        if (wasLightTable) ShowLightTable();
        return;
    }
    const HWND main = GetMainWindow();
    if (IsIconic(main)) ShowWindow(main, SW_RESTORE);
    SetForegroundWindow(main);
}

}  // namespace

PictureRequests::PictureRequests(HWND main) : m_tasks(std::make_shared<WindowTasks>(main)) {
    if (!gPreferenceFile.IsStored() || IsHostLightTableLauncher()) return;
    m_listener.emplace([tasks = m_tasks](std::shared_ptr<const WaitingRequest> waiting) {
        tasks->Post([waiting = std::move(waiting)] { ShowPicture(*waiting); });
    });
}

}  // namespace qm
