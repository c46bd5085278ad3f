#include "engine/batch/jobs/job_entry.h"

#include "engine/base/text/text_cut.h"
#include "engine/frames/frame_orientation.h"

namespace qm {

std::string JobEntry::OwnName() const {
    return Frame().hasOwnName ? LoadText(Frame().outputName) : std::string();
}

std::optional<int> JobEntry::FileNumber() const {
    return settings.fileNumber > 0 ? std::optional(settings.fileNumber - 1) : std::nullopt;
}

void JobEntry::SetFileNumber(std::optional<int> number) {
    settings.fileNumber = static_cast<uint16_t>(number ? *number + 1 : 0);
}

void JobEntry::ForgetFile() { settings.fileNumber = settings.extras.namesake = 0; }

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
