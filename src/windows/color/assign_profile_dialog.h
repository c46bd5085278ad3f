// Asks which colour profile describes the current image, when its file brings none or another one
// than the preferences say.
#pragma once

#include "engine/source/image_profile.h"
#include "platform/window.h"

namespace qm {

// For `SessionView::ChooseImageProfile`. False when the person gave no answer.
bool AskImageProfile(HWND owner, ProfileQuestion& question);

}  // namespace qm
