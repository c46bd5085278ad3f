#include "windows/main/picture_requests.h"

#include <deque>
#include <utility>

#include "platform/base/files.h"
#include "platform/front.h"
#include "platform/message_depth.h"
#include "windows/batch/jobs/job_editing.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/lighttable/light_table.h"
#include "windows/main/main_busy.h"
#include "windows/main/main_commands.h"
#include "windows/main/open_picture.h"

namespace qm {
namespace {

using Waiting = std::shared_ptr<const WaitingRequest>;
std::deque<Waiting> gWaiting;
bool gIsListening = false;

void Receive(Waiting waiting) {
    const std::string& path = waiting->Request().path;
    if (!path.empty() && !GetFileStatus(path)) return;  // told where it was asked for
    BringProgramToFront([waiting = std::move(waiting)] {
        if (!gIsListening) return;  // any more
        if (waiting->Request().path.empty()) {
            waiting->Accept();
        } else {
            waiting->Hold();
            gWaiting.push_back(waiting);
        }
    });
}

bool IsPictureFree() {
    // The window is also held back while film curves are edited.
    return MainBusyState() == MainBusy::kIdle && !IsInsideOtherMessage() && !IsEditingJobEntry() &&
           IsWindowEnabled(GetMainWindow()) && CanCloseLightTable();
}

}  // namespace

PictureRequests::PictureRequests() : m_listener(Receive) {
    if (IsListening()) gIsListening = true;
}

PictureRequests::~PictureRequests() {
    if (!IsListening()) return;
    gIsListening = false;
    gWaiting.clear();
}

bool IsRequestedPictureNext() { return !gWaiting.empty() && IsPictureFree(); }

void ShowRequestedPicture() {
    if (!IsRequestedPictureNext()) return;
    const Waiting waiting = std::move(gWaiting.front());
    gWaiting.pop_front();
    // The other run ends now, or has ended before. What is wrong with the file is told here.
    if (!waiting->Accept()) return;
    const bool wasLightTable = IsLightTableVisible();
    if (!CloseLightTable()) return;
    if (SwitchMode({.path = waiting->Request().path}) == SwitchResult::kFailed) {
        if (wasLightTable) ShowLightTable();
        return;
    }
    if (waiting->Request().beginsAfresh) StartAfresh();
    SetForegroundWindow(GetMainWindow());
}

}  // namespace qm
