// The titles of the main window and the control palette.
#pragma once

#include <string>

#include "engine/source/current_image.h"

namespace qm {

// Names the program, and in the main window's title the picture and the channels that are shown.
void ShowWindowTitles(const std::string& picture = gCurrentImage.path);

}  // namespace qm
