// What a person is asked and told before a job runs.
#pragma once

#include <string>
#include <vector>

#include "engine/batch/jobs/job_run.h"
#include "platform/window.h"

namespace qm {

struct PlannedJob {
    Job& job;
    std::vector<PlannedFile>& plan;
};
// Looks for pictures that were moved, and for those in whose places there are others by now; where
// nobody can know, the person is asked. Entries whose pictures aren't found stay in their jobs and
// leave the plans. False when nothing is to run.
bool FindJobPictures(HWND owner, const std::vector<PlannedJob>& jobs);
// Whether files may go that were made of other photographs.
bool MayReplaceResults(HWND owner, const std::vector<PlannedJob>& jobs);

// False when the run must not begin.
bool ConfirmJobRun(HWND owner, const JobProblems& problems);

// At the end, so that nothing is held up: which files weren't written or added, and why.
void ShowJobFailures(const std::vector<std::string>& problems);

// Nothing runs, since all that was chosen has run before. `textId` says so, and that it can run
// again with what is called `reset`.
void ShowNothingToRun(HWND owner, int textId, const std::string& reset);

}  // namespace qm
