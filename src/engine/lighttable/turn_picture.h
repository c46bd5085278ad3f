// Turns and mirrors picture files as the light table shows them, without loss.
#pragma once

#include <string>

#include "engine/image/orientation.h"

namespace qm {

// Makes the file's pixels lie as `shown` puts them, which counts from how they lie now (as
// `PictureItem::GetOrientation` does). Only JPEG files can be turned without loss, and of those
// only the ones in which no pixel would be cut off. False leaves the file untouched: the turn then
// stays with the picture on the light table. Links aren't turned.
bool ApplyOrientationToFile(const std::string& path, Orientation shown);

// The same for pictures that are used elsewhere, too. It also leaves a file alone when somebody
// counts on the pixels as they lie: it is open, a person has worked on it, or a job needs it.
bool TurnUnusedPicture(const std::string& path, Orientation shown);

}  // namespace qm
