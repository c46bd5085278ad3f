// What a person is asked and told before a job runs.
#pragma once

#include <string>
#include <vector>

#include "engine/batch/jobs/job_run.h"
#include "platform/window.h"

namespace qm {

// Asks once about all pictures of these jobs that may be others by now. Those that aren't wanted
// are looked for elsewhere, and leave the plans where the person stops that. False when the person
// stopped the look at the files.
struct PlannedJob {
    Job& job;
    std::vector<PlannedFile>& plan;
};
bool AskAboutChangedPictures(HWND owner, const std::vector<PlannedJob>& jobs);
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
