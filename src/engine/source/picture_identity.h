// Which picture is this? A path doesn't tell: memory cards begin their numbers anew, another disk
// can stand at the same place, and other programs move files. What a store recorded of its picture
// is compared with the file itself.
#pragma once

#include <string>

#include "engine/frames/picture_record.h"

namespace qm {

// As the file says now. One that isn't there has only its path.
PictureIdentity IdentifyPicture(const std::string& path);
// Whether both have the same pixels. `now` is a file, or a record of the same age; no file is read.
bool HaveSameContent(const PictureIdentity& recorded, const PictureIdentity& now);

enum class SamePhotograph { kNo, kYes, kUnknown };
// Scans don't say when they were made: nobody can know whether a changed one was edited, or whether
// it is the next one of its name. Then the person has to be asked, and a run without a person takes
// it for another one.
SamePhotograph ComparePhotographs(const PictureIdentity& recorded, const PictureIdentity& now);

}  // namespace qm
