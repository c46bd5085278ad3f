// The small pictures of a job's entries, which are made in the background while its window is open.
#pragma once

#include "engine/batch/jobs/job.h"

namespace qm {

// Begins to make those that entries lack.
void StartJobThumbnailWorker(const Job& job);
// Hands over what is ready, and corrects those from `first` up to `end` for a moment. These should
// be the ones in sight: large negatives are measured first, which holds up the window. True when
// entries have changed.
bool TakeJobThumbnails(Job& job, size_t first, size_t end);
void StopJobThumbnailWorker();

}  // namespace qm
