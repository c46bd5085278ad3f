// The dialog in which a person chooses how JPEG files are compressed. The save dialog and the
// settings of jobs open it.
#pragma once

#include "engine/formats/jpeg_options.h"
#include "platform/window.h"

namespace qm {

// Changes `options`, or without them those of the preferences. False when the person cancels or the
// choice can't be stored.
bool ShowJpegOptionsDialog(HWND parent, JpegOptions* options = nullptr);

}  // namespace qm
