// Which picture the frame of a job's entry was made for, and what other programs have done to its
// file since. An entry notes how large the picture was, how it stood, and which photograph it is.
#pragma once

#include "engine/batch/jobs/job_entry.h"
#include "engine/frames/stored_work.h"
#include "engine/image/image_error.h"
#include "engine/source/picture_identity.h"

namespace qm {

// The current image.
void NoteFramedPicture(JobEntry& entry);
// The file that the entry names. Another program may change it before anybody looks at it here.
void NoteUnopenedPicture(JobEntry& entry);

// Zeros: nobody has noted it.
FramedPicture ReadFramedPicture(const JobEntry& entry);
// Whether nobody has turned it by hand. False when nobody knows.
bool StandsAsItsFile(const JobEntry& entry);
// Whether a file is the photograph that the entry's frame was made for, and not a namesake. Yes
// where nobody has noted it, as in jobs of earlier versions.
SamePhotograph ComparePhotographs(const JobEntry& entry, const PictureIdentity& now);
// For a person who wants the file at the entry's path as it is now.
void TakePhotographAsItIs(JobEntry& entry);

// Another program may have noted a turn in the file since: `now` is what it says. An entry that
// somebody has turned in another way stays as it is.
void FollowTurnOfFile(JobEntry& entry, const OrientationChoice& now);
// Brings the entry's frame to the current image and into its limits, unless nobody knows where it
// belongs there.
ImageError FitToCurrentImage(JobEntry& entry);

}  // namespace qm
