// Files that a camera writes beside a picture and that belong to it, such as "IMG_1.THM" with the
// thumbnail of "IMG_1.CRW". Whoever copies, moves, renames or deletes pictures takes them along.
#pragma once

#include <optional>
#include <string>

#include "engine/base/files/file_moves.h"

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
// The same under this path or a free one like it, which is answered. Nothing when that fails.
std::optional<std::string> TransferPictureToFreeName(const std::string& from,
                                                     const std::string& wanted, bool isMove,
                                                     const CopyProgress& progress = {});

}  // namespace qm
