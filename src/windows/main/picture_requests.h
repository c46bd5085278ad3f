// Opens the pictures that a person hands to the program while it runs (engine/host/open_request.h).
#pragma once

#include <memory>
#include <optional>

#include "engine/host/open_request.h"
#include "windows/kit/window_tasks.h"

namespace qm {

// Lives as long as the main window is open, and doesn't listen when another run does.
class PictureRequests {
 public:
    explicit PictureRequests(HWND main);
    ~PictureRequests() { m_tasks->Close(); }
    PictureRequests(const PictureRequests&) = delete;
    PictureRequests& operator=(const PictureRequests&) = delete;

    // When the window gets `WindowTasks::kMessage`.
    void Run() { m_tasks->Run(); }

 private:
    std::shared_ptr<WindowTasks> m_tasks;
    std::optional<OpenRequestListener> m_listener;
};

}  // namespace qm
