// The tool that chooses how colours turn into grey, for all grey frames: by shares of the three
// channels, or by how dark each of six colours becomes.
#pragma once

#include "platform/window.h"

namespace qm {

void RunGreyConversionDialog(HWND owner);

}  // namespace qm
