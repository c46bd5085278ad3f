// The windows behind `image/progress.h`: one for long operations, with a bar, a Cancel button
// and the picture of the image in work, and a small one for short waits.
#pragma once

#include <chrono>
#include <optional>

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

// For work that is done in a moment unless a slow disk is asked: shows progress above the window
// once people would wonder. Hand `Report` to the function that works.
class LateProgress {
 public:
    LateProgress(HWND owner, int messageId) : m_owner(owner), m_messageId(messageId) {}
    ProgressReport Report();
    bool IsCancelled() const { return m_isCancelled; }

 private:
    const HWND m_owner;
    const int m_messageId;
    const std::chrono::steady_clock::time_point m_start = std::chrono::steady_clock::now();
    std::optional<ProgressAbove> m_progress;
    bool m_isCancelled = false;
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
