// The windows behind `image/progress.h`: one for long operations, with a bar, a Cancel button
// and the picture of the image in work, and a small one for short waits.
#pragma once

#include "engine/image/progress.h"
#include "platform/window.h"

namespace qm {

// Makes the progress of all rooms appear as windows, until the program ends.
void InstallProgressWindows();

// A level of progress above this window, with a Cancel button.
class ProgressAbove : public ProgressScope {
 public:
    ProgressAbove(HWND owner, int messageId)
        : ProgressScope(messageId, 0, true, static_cast<uintptr_t>(owner.Param())) {}
};

// Null while nothing is shown. Messages of a running operation belong to this window.
HWND GetProgressWindow();

// While an operation runs, the mouse reaches only its Cancel button. This lets it reach another
// window too, such as the list of jobs; a closed window is forgotten by itself.
void LetMouseThroughProgress(HWND window);

// Ctrl and the point, with which people stop whatever is running.
bool IsStopKeyDown();
// For work that reports no steps: lets the person press Cancel. True when they want to stop.
bool PollProgressAbort();

}  // namespace qm
