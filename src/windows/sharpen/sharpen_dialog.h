// The tool for sharpening, grain smoothing and descreening of the current frame. It shows a patch
// of the image before and after. In names, USM is sharpening by unsharp masking; the screen is the
// pattern of dots of a printed original, and its ruling their lines per inch.
#pragma once

#include "engine/sharpen/sharpen_settings.h"
#include "platform/window.h"

namespace qm {

// Whether the filter has values that a person sets.
bool HasSharpenDialog(SharpenMode mode);
void RunSharpenDialog(HWND owner);

}  // namespace qm
