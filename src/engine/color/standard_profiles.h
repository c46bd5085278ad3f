// The two RGB spaces that the program needs on every machine: sRGB for displays and unknown images,
// and the wide space that pictures are corrected in by default.
#pragma once

#include <string>

#include "engine/color/color_profile.h"

namespace qm {

enum class StandardSpace { kSrgb, kWideRgb };

// The installed profile of the space, else one that the program makes in memory.
ColorProfile GetStandardProfile(StandardSpace space);

// The path of the installed profile. Where the machine has none, the program's own is saved in the
// user's profile folder first; empty when that fails.
std::string InstallStandardProfile(StandardSpace space);
std::string GetDefaultWorkingProfilePath();

}  // namespace qm
