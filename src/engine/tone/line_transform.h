// The tone of lines that a multiple exposure has combined: they get the frame's curves, and for a
// colour-managed source the input gamma and the colour conversion, as the final image would.
#pragma once

#include <memory>
#include <optional>

#include "engine/frames/frame_settings.h"
#include "engine/tone/tone_chain.h"
#include "engine/tone/tone_context.h"

namespace qm {

struct LineTransformSettings {
    FrameSettings frame;
    ToneContext context;
    bool negative = false;                          // in place of the context's
    double inputGamma = 2;                          // of the samples
    double outputGamma = 2;                         // of the working space
    std::shared_ptr<const IcmTransform> transform;  // null: none
    int outputBits = 8;                             // 8 or 16
};

// None when a gamma isn't above 0.
std::optional<ToneChain> SetupLineTransform(const LineTransformSettings& settings);

}  // namespace qm
