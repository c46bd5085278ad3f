// Between the entries of a job and the person's session: a new entry takes over all that its image
// depends on, and before it is written or edited all of that is put back.
#pragma once

#include <string>

#include "engine/batch/jobs/job_entry.h"
#include "engine/image/image_error.h"
#include "engine/settings/general_settings.h"

namespace qm {

// A frame of the current image with the settings in force.
JobEntry MakeEntry(const FrameSettings& frame, JobEntryKind kind);
// Of a picture that nobody has opened. Another one that gets its path isn't taken for it.
JobEntry MakeDroppedEntry(const FrameSettings& frame, const std::string& path);
// The same for an entry that there is: its kind, picture and status stay.
void TakeSessionIntoEntry(JobEntry& entry, const FrameSettings& frame);
JobColorSettings CaptureColorSettings();
// That of a camera raw picture. Others have none, and take none away.
void CopyDevelopment(const JobEntry& from, JobEntry& to);

// Gives the session the entry's settings; its frame becomes the only one. The picture is opened
// before. Only for a lent session (`session/lent_session.h`).
//
// Another program may have changed the file since the frame was made. With other inches the frame,
// also that of the entry, keeps its pixels. `kFrameOfOtherPicture` for another photograph, and for
// another size unless the whole of a dropped photograph is wanted: then the frame lies anywhere and
// must not be written. Nor while the pixels can't be read, so that nobody knows.
ImageError MakeEntryCurrent(JobEntry& entry);

// The preferences `now`, with those of `before` that entries have of their own. A person who edits
// an entry may change others meanwhile, such as units.
GeneralSettings RestoreEntryPreferences(const GeneralSettings& before, GeneralSettings now);

// Whether a person has changed something, apart from what the program itself notes in a frame.
bool HasSameSettings(const JobEntry& a, const JobEntry& b);

}  // namespace qm
