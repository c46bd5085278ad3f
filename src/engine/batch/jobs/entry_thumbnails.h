// The small pictures of job entries: one as the picture is, which is stored, and one with the
// corrections of its frame, which the list shows.
#pragma once

#include <chrono>
#include <vector>

#include "engine/batch/jobs/job_entry.h"

namespace qm {

// Both, for the current frame as the preview shows it. Nothing happens without a preview.
void RenderThumbnailFromPreview(JobEntry& entry);
// The uncorrected one, of a whole picture as it lies in its file. It stands as the frame says.
void TakeFileThumbnail(const PackedDib& picture, JobEntry& entry);
// After its frame was turned or mirrored in another way than `before`.
void ReorientThumbnail(Orientation before, JobEntry& entry);
// With its thumbnails. It waits to be written again.
void TurnEntry(JobEntry& entry, const OrientationChoice& choice);
// Brings the thumbnails to the corrections, and the frames to what their pictures allow. Looks into
// each file; lends the session. Ends after `time`, and leaves the others as they are.
void RefreshEntries(const std::vector<JobEntry*>& entries, std::chrono::milliseconds time);

}  // namespace qm
