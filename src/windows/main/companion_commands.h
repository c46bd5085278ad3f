// Carries out what the windows of the companion library ask for: that of Basic mode, and the
// assistant that profiles printers.
#pragma once

#include "platform/window.h"
#include "windows/companion/companion_protocol.h"

namespace qm {

// Lives as long as the main window, on whose thread everything is done.
class CompanionCommands {
 public:
    explicit CompanionCommands(HWND main);
    ~CompanionCommands();
    CompanionCommands(const CompanionCommands&) = delete;
    CompanionCommands& operator=(const CompanionCommands&) = delete;

    // When the window gets `WindowTasks::kMessage`.
    void Run();
};

// The library calls it, on any thread.
void TakeCompanionCommand(const CompanionCommand* command);
// Whether the person has asked since the last call to stop what is running.
bool TakeCompanionStop();

}  // namespace qm
