// Reads the preview of the current image and shows it in the main window.
#pragma once

#include <optional>

#include "platform/window.h"

namespace qm {

// Fill the preview for the current image and view.
void ReadPreview();  // from what was read before, where that is there and nobody wants it new
void ReadPreviewFromFile();
// Another memory card may have come into the place of the open picture's, or the next scan of its
// name. Answers whether that picture was opened anew, with the frames that are its own or that the
// person wants to keep; then there is nothing left to read.
bool OpenOtherPictureInPlace();
// Shows the picture, `changed` in pixels of the unturned one or all of it, and what lies above it.
// Without a preview the place is empty.
void DrawPreview(const std::optional<RECT>& changed = {});
// The window was sized or turned since the picture was computed.
bool IsPreviewStretched();

}  // namespace qm
