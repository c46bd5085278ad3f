// The list of frame sets on the general page of the control palette: choosing a set puts its frames
// in place of those of the image; the last entries import, delete and save sets.
#pragma once

#include "platform/window.h"

namespace qm {

void FillFrameSetList(HWND page);
void HandleFrameSetChoice(HWND page);

// Selects the set that equals the frames of the image, or none.
void MatchFrameSet(HWND page);

}  // namespace qm
