// What a person is asked before a job runs.
#pragma once

#include "engine/batch/jobs/job_run.h"
#include "platform/window.h"

namespace qm {

// False when the run must not begin.
bool ConfirmJobRun(HWND owner, const JobProblems& problems);

}  // namespace qm
