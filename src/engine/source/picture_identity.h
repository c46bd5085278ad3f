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

// What speaks for it that a recorded picture is the one at hand, the strongest reason last.
enum class Likeness {
    kNone,
    kNameOnly,       // nothing was recorded
    kPlaceOnly,      // the file there was changed, replaced or is away
    kMoved,          // it isn't where it was, and this is the same file
    kMovedWithName,  // the same, in another folder
    kFormerPlace,    // it was here once
    kPlace
};
Likeness ComparePictures(const PictureIdentity& recorded, const PictureIdentity& picture);
// False when they were taken at different times, or when a scan clearly shows something else than
// the one that was recorded at its place. Many pictures don't say when.
bool MayBeOnePicture(const PictureIdentity& recorded, const PictureIdentity& picture);
// Whether the file is there, and no other picture in its place.
bool IsAtItsPlace(const PictureIdentity& recorded);

}  // namespace qm
