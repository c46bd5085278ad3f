// Default settings of frames. New frames, resets and batch jobs start from them.
#pragma once

#include <array>

#include "engine/frames/frame_settings.h"
#include "engine/frames/frame_source.h"
#include "engine/settings/general_settings.h"

namespace qm {

enum class FrameDefaults {
    kPreferences,  // as the person set them up
    kNeutral       // without corrections
};

// Sets every field that has a default. Fields that only tools set, and reserved bytes, keep what
// they hold, so a new frame begins as `FrameSettings{}`.
void InitFrameSettings(FrameSettings& frame, FrameDefaults defaults,
                       const GeneralSettings& settings, const FrameSource& source);
// A family code as frames store it: four characters in reverse order.
std::array<char, 4> StoredFilmFamilyCode(const std::string& code);

}  // namespace qm
