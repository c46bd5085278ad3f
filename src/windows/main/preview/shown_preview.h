// Reads the preview of the current image and shows it in the main window.
#pragma once

#include <optional>

#include "platform/window.h"

namespace qm {

// Fills the preview for the current image and view, from its file if `fromFile`.
void ReadPreview(bool fromFile);
// Another memory card may have come into the place of the open picture's. Answers whether its
// picture was opened, with frames of its own; then there is nothing left to read.
bool OpenOtherPictureInPlace();
// Shows the picture, `changed` in pixels of the unturned one or all of it, and what lies above it.
// Without a preview the place is empty.
void DrawPreview(const std::optional<RECT>& changed = {});
// The window was sized or turned since the picture was computed.
bool IsPreviewStretched();

}  // namespace qm
