// The main window of a session: the preview with its column of tools at the left, and below it the
// zoom menu and the line that explains what is under the mouse. It runs inside the host's Start
// step, beside the control palette and the other own windows. `GetMainWindow` and `kPreviewItem`
// lead to it from everywhere.
#pragma once

namespace qm {

// Opens the window and returns when the person has closed it. True: deliver the frames to the host.
bool RunMainDialog();
bool IsMainDialogOpen();
// The person is done with it; it closes as soon as the present input is handled.
bool IsMainDialogEnding();
enum class AfterMainDialog { kNothing, kDelivery };
// Ends it. False, and nothing changed, when something else has to be finished first.
bool CloseMainDialog(AfterMainDialog next = AfterMainDialog::kNothing);

}  // namespace qm
