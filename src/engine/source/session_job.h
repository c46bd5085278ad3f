// Makes the job of a final image from the person's session: the current image, the preferences, the
// colour conversions and the masks as they are now.
#pragma once

#include <optional>

#include "engine/frames/image_job.h"
#include "engine/tone/tone_context.h"

namespace qm {

// The area of the frame at its resolution and scale, or at `outputSize` when that is given
// (previews have their own size). The output may have more than 65,535 pixels a side; `FinalImage`
// refuses that.
ImageJob MakeImageJob(const FrameSettings& frame, ImagePurpose purpose,
                      std::optional<SIZE> outputSize = {});

// The frame at the size at which its dust is found and removed. Specks are told from the picture by
// their size in pixels, and fine details of a reduced image are as small: so no image is cleaned
// below its picture's own size. Infrared channels and printed originals keep the output size.
FrameSettings GetFrameForDust(const FrameSettings& frame);

// The bits of a sample in a frame's final image. Settings of a deep picture may have been given to
// one that has only 8.
uint8_t GetFinalBits(const FrameSettings& frame);

// What the tone tables of a frame of the current image depend on.
ToneContext MakeSessionToneContext(const FrameSettings& frame);

}  // namespace qm
