// Carries out what the windows of the companion library ask for: that of Basic mode, and the
// assistant that profiles printers.
#pragma once

#include <memory>

#include "windows/companion/companion_protocol.h"
#include "windows/kit/dialogs/window_tasks.h"

namespace qm {

// Lives as long as the main window, on whose thread everything is done.
class CompanionCommands {
 public:
    explicit CompanionCommands(std::shared_ptr<WindowTasks> tasks);
    ~CompanionCommands();
    CompanionCommands(const CompanionCommands&) = delete;
    CompanionCommands& operator=(const CompanionCommands&) = delete;
};

// The library calls it, on any thread.
void TakeCompanionCommand(const CompanionCommand* command);
// Whether the person has asked since the last call to stop what is running.
bool TakeCompanionStop();

}  // namespace qm
