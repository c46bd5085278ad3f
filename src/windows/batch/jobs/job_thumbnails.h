// The small pictures of a job's entries, which are made in the background while its window is open.
#pragma once

#include "engine/batch/jobs/job.h"

namespace qm {

// Begins to make those that entries lack.
void StartJobThumbnailWorker(const Job& job);
// Hands over what is ready and corrects it, for a moment only. True when entries have changed.
bool TakeJobThumbnails(Job& job);
void StopJobThumbnailWorker();

}  // namespace qm
