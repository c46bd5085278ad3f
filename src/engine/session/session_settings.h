// Sets up the working state of a session from what is stored, and carries the session from one kind
// of original to another.
#pragma once

#include "engine/session/general_preferences.h"
#include "engine/settings/original_kind.h"

namespace qm {

struct FrameSettings;

// Loads preferences, colour transforms and frames for the kind of original in `gOriginalKind` and
// the image in `gFrameSource`. New frames begin as `source`, else as the person has set it up.
void InitSessionSettings(const PreferenceContext& context, const FrameSettings* source = nullptr);

// Stores frames and preferences, then starts again with another kind of original. False, and
// nothing but the stores changed, when not everything could be stored.
bool SaveSessionSettings(const OriginalKind& next, const PreferenceContext& context);

// The settings set that the preferences name as the default, else `InitFrameSettings`; then what is
// stored for the image's camera. The frame is the whole image. True when values of the camera were
// applied.
bool LoadDefaultFrameSettings(FrameSettings& frame);

}  // namespace qm
