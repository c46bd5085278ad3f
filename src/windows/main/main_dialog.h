// The main window of a session: the preview with its column of tools at the left, and below it the
// zoom menu and the line that explains what is under the mouse. It runs inside the host's Start
// step, beside the control palette and the other own windows. `GetMainWindow` and `kPreviewItem`
// lead to it from everywhere.
#pragma once

#include <optional>

#include "platform/window.h"

namespace qm {

// Opens the window and returns when the person has closed it. True: deliver the frames to the host.
bool RunMainDialog();
bool IsMainDialogOpen();
// The person is done with it; it closes as soon as the present input is handled.
bool IsMainDialogEnding();
// Ends it. False, and nothing changed, when something else has to be finished first.
bool CloseMainDialog(bool delivers);

// While it isn't idle, commands are refused (`RunCommand`).
enum class MainBusy {
    kIdle,
    kReadingPreview,
    kStoppingPreview,  // the person doesn't want to wait for it
    kOutput,           // files are written or pages printed
};
MainBusy MainBusyState();

// Sets the state for as long as it lives.
class BusyTime {
 public:
    explicit BusyTime(MainBusy state);
    ~BusyTime();
    BusyTime(const BusyTime&) = delete;
    BusyTime& operator=(const BusyTime&) = delete;

 private:
    MainBusy m_previous;
};
// Of what runs at this moment; makes `kReadingPreview` end early.
void StopReadingPreview();
// For `PreviewWatch` during `kReadingPreview`: lets a person stop it with Cancel on the palette,
// Escape, Ctrl and the point, or by closing a window. What else they do waits, in order.
bool PollPreviewInterrupt();

// Shows the preview picture, `changed` in pixels of the unturned picture or all of it, and what
// lies above it. Without a preview the place is empty.
void DrawPreview(const std::optional<RECT>& changed = {});
// Fills the preview for the current image and view, from its file if `fromFile`.
void ReadPreview(bool fromFile);

}  // namespace qm
