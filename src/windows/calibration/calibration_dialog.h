// Makes an input profile of a scanner or camera from a picture of a colour target. The grid of the
// target lies on the preview, where the person drags it into place.
#pragma once

#include "platform/window.h"

namespace qm {

// True when a new profile is in use. Refuses pictures that can't have one.
bool RunIt8CalibrationDialog(HWND owner);

}  // namespace qm
