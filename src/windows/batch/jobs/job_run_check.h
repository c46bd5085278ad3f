// What a person is asked and told before a job runs.
#pragma once

#include <string>

#include "engine/batch/jobs/job_run.h"
#include "platform/window.h"

namespace qm {

// False when the run must not begin.
bool ConfirmJobRun(HWND owner, const JobProblems& problems);

// Nothing runs, since all that was chosen has run before. `textId` says so, and that it can run
// again with what is called `reset`.
void ShowNothingToRun(HWND owner, int textId, const std::string& reset);

}  // namespace qm
