// How a scan looks, small and grey. Scanning programs note no time and begin their numbers anew, so
// only this tells an edited scan from another day's one that has got its name.
#pragma once

#include <string>

#include "engine/frames/picture_record.h"
#include "engine/image/packed_bitmap.h"

namespace qm {

// Empty for a file that can't be read.
PictureLook ReadPictureLook(const std::string& path);
// Of a file with so many pixels, whose whole picture is in `thumbnail`.
PictureLook MakePictureLook(const PackedDib& thumbnail, SIZE pixels);

// Whether the file shows another picture than `before` was made of. Edited ones don't: brightness,
// colours and sharpness may change, and the picture may be mirrored or turned. In doubt false, as
// for one with other sides, which may have been cropped.
bool ShowsOtherPicture(const PictureLook& before, const std::string& path);
// Whether it shows the same one, but mirrored or turned.
bool ShowsPictureTurned(const PictureLook& before, const std::string& path);

}  // namespace qm
