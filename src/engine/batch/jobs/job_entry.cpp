/*
 * Changes the file, orientation and status of an entry so that the fields which depend on each
 * other stay in step.
 */
#include "engine/batch/jobs/job_entry.h"

#include "engine/base/text/text_cut.h"
#include "engine/frames/frame_orientation.h"

namespace qm {

std::string JobEntry::OwnName() const {
    return Frame().hasOwnName ? LoadText(Frame().outputName) : std::string();
}

void JobEntry::ForgetFile() {
    file.clear();
    hasFormerName = false;
    // Both hold 1 more than a number, so 0 says that none is noted, not that the number is 0.
    settings.fileNumber = settings.extras.namesake = 0;
    settings.status = JobStatus::kWaiting;
}

void SetEntryOrientation(JobEntry& entry, const OrientationChoice& choice) {
    SetFrameOrientation(entry.Frame(), choice);
    entry.settings.mirrorH = choice.mirrorH;
    entry.settings.mirrorV = choice.mirrorV;
    entry.settings.rotation = static_cast<int16_t>(choice.rotation);
}

void WriteAgain(JobEntry& entry) {
    if (entry.Status() == JobStatus::kDone) entry.settings.status = JobStatus::kWaiting;
}

}  // namespace qm
