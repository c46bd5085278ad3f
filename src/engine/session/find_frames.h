// Finds the pictures on the original that the current image shows, and makes them its frames. The
// main window, jobs and the automatic adjustment of batches call it.
#pragma once

#include <cstddef>
#include <optional>

#include "engine/frames/frame_settings.h"
#include "engine/session/frame_presets.h"

namespace qm {

// Replaces the frames by those that are found; on a zoomed preview the largest is added. False,
// and nothing changed, when nothing was found.
bool FindImageFrames(const FramePreset& preset);
// For an entry of a job, which has one frame: it gets the place of the picture that is found, and
// keeps all else. Answers how many there are; when there are several nothing changes.
size_t PlaceOnlyFrame(const FramePreset& preset);
// The printed chart that a printer is profiled with becomes the frame.
bool FindPrintedChart();
// Gives all frames the settings of the current one. Each keeps its place, its name and what was
// retouched in it.
void CopySettingsToAllFrames();

// Where a single slide lies on the current image, for a frame that has no preview. Nothing when
// none or more than one is found.
std::optional<FrameSettings> PlaceFrameOnSlide(const FrameSettings& frame);

}  // namespace qm
