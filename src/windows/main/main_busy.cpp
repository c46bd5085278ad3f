#include "windows/main/main_busy.h"

#include <string>

#include "platform/dialog.h"
#include "platform/resources.h"
#include "windows/batch/jobs/job_editing.h"
#include "windows/kit/controls/dialog_items.h"
#include "windows/kit/dialogs/input.h"
#include "windows/kit/main_window/main_window.h"
#include "windows/kit/main_window/main_window_rest.h"
#include "windows/kit/notices/progress_window.h"
#include "windows/main/companion/basic_mode.h"
#include "windows/main/companion/companion_commands.h"
#include "windows/main/palette/palette.h"
#include "windows/main/preview/preview_area.h"

namespace qm {
namespace {

MainBusy gBusy = MainBusy::kIdle;
int gRests = 0;  // see `MainWindowRest`

void SetBusyState(MainBusy state) {
    constexpr int kQuitText = 31, kCancelText = 32;
    gBusy = state;
    const bool isReading =
        state == MainBusy::kReadingPreview || state == MainBusy::kStoppingPreview;
    const std::string text = LoadString(isReading || IsEditingJobEntry() ? kCancelText : kQuitText);
    SetItemTextIfChanged(GetControlPalette(), kQuitCommand, text);
    ShowBasicBusyState(isReading, text);
}

}  // namespace

MainBusy MainBusyState() { return gBusy; }
BusyTime::BusyTime(MainBusy state) : m_previous(gBusy) { SetBusyState(state); }
BusyTime::~BusyTime() { SetBusyState(m_previous); }

MainWindowRest::MainWindowRest() {
    if (gRests++ == 0) SetBusyState(MainBusy::kOutput);
}
MainWindowRest::~MainWindowRest() {
    if (--gRests > 0) return;
    SetBusyState(MainBusy::kIdle);
    // It may have been sized meanwhile.
    if (GetMainWindow()) LayoutMainWindow();
}
bool IsMainWindowResting() { return gRests > 0; }

void StopReadingPreview() {
    if (gBusy == MainBusy::kReadingPreview) gBusy = MainBusy::kStoppingPreview;
}

bool PollPreviewInterrupt() {
    if (TakeGivingUp({GetDlgItem(GetControlPalette(), kQuitCommand),
                      GetDlgItem(GetBasicWindow(), kQuitCommand)}))
        StopReadingPreview();
    if (IsQuitting() || IsStopKeyDown() || TakeCompanionStop()) StopReadingPreview();
    return gBusy == MainBusy::kStoppingPreview;
}

}  // namespace qm
