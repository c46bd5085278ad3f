// How the current image stands on the preview: the person's choice, which is kept for each picture.
// All of this belongs to the thread of the windows; a running image has its own copy in its job.
#pragma once

#include "engine/image/orientation.h"

namespace qm {

// How the current image stands: as the person left it last time, else as its file says.
void LoadImageOrientation();

void SetPreviewOrientation(const OrientationChoice& choice);
const OrientationChoice& GetPreviewOrientation();
bool TogglePreviewMirrorH();   // answers the new value
bool TogglePreviewMirrorV();   // answers the new value
int AdvancePreviewRotation();  // one more quarter turn clockwise; answers the new value
// From and to the store of the current device. Without a sound record the picture stands as it is,
// and the answer is false.
bool LoadPreviewOrientation();
bool SavePreviewOrientation();
// Whether the file says something else than at the last call for this picture, since another
// program has turned it.
bool TakeTurnOfFile();
Orientation CurrentOrientation();
inline bool OrientationMirrorsX() { return CurrentOrientation().mirrorX; }
inline bool OrientationMirrorsY() { return CurrentOrientation().mirrorY; }
inline bool OrientationSwapsAxes() { return CurrentOrientation().swapAxes; }

}  // namespace qm
