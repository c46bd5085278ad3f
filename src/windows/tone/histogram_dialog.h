// The tool for the tone range of the current frame, beside the histogram of its picture.
#pragma once

#include "platform/window.h"

namespace qm {

void RunHistogramDialog(HWND owner);

}  // namespace qm
