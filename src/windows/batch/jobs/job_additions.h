// How frames and pictures come into a job: from the main window, and dropped on the list. Pictures
// are listed at once; their small pictures follow in the background (job_thumbnails.h).
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/batch/jobs/job.h"
#include "platform/transfer.h"

namespace qm {

// Whether the main window shows a whole picture.
bool CanAddFrames();
// The current frame of the main window, or all of them. False when the person cancelled.
bool AddFramesToJob(HWND owner, Job& job, bool all);

bool CanDropOnJobList(const Drop& drop);
// What was dropped, to be added when the drop is over: whoever drags waits for its end.
struct DroppedContent {
    std::vector<uint8_t> frame;     // of a preview
    std::vector<uint8_t> pictures;  // of the light table
    std::vector<std::string> files;
};
DroppedContent TakeDropped(const Drop& drop);
bool AddDroppedToJob(HWND owner, const DroppedContent& dropped, Job& job);

}  // namespace qm
