// Files that a camera writes beside a picture and that belong to it, such as "IMG_1.THM" with the
// thumbnail of "IMG_1.CRW". Whoever copies, moves, renames or deletes pictures takes them along.
#pragma once

#include <optional>
#include <string>

#include "engine/base/files/file_moves.h"
#include "engine/batch/photographs.h"

namespace qm {

// In any letter case. Nothing for pictures that have none.
std::optional<std::string> FindCompanion(const std::string& picture);

// How pictures that people rename lead a JPEG version of themselves.
enum class Companions { kThumbnails, kThumbnailsAndJpegs };

// Copies or moves a picture to exactly this path, its companion under the same new name beside it.
// The copy takes along what a person has made of the picture; whoever moves one tells that to
// `FollowRenamedFiles`. `NameTaken` when either name is in use. After anything but `Done` both are
// where they were.
MoveResult TransferPicture(const std::string& from, const std::string& to, bool isMove,
                           const CopyProgress& progress = {},
                           Companions companions = Companions::kThumbnails);
// The same into a folder, where it keeps the name of its photograph or gets a free one like it. The
// new path is answered, nothing when that fails.
std::optional<std::string> TransferPictureIntoFolder(const std::string& from,
                                                     const std::string& folder, bool isMove,
                                                     const CopyProgress& progress = {},
                                                     const PhotographFiles& photograph = {});

}  // namespace qm
