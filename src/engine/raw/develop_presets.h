// Develop presets: the raw development settings that are stored for a camera.
#pragma once

namespace qm {

struct FrameSettings;

// Applies what is stored for the camera of the current image. False when nothing is, as long as
// camera raw can't be developed.
bool LoadCameraDevelopPreset(FrameSettings& frame);
// Stores the current values for that camera. False when there are none, as above.
bool SaveCameraDevelopRecord();

}  // namespace qm
