// Colour and tone of deep pictures (more than 8 bits a sample) in the final image: from the samples
// of the file through its profile and the gradation of the frame to finished rows.
#pragma once

#include <memory>
#include <string>

#include "engine/tone/tone_chain.h"
#include "engine/tone/tone_context.h"

namespace qm {

struct ImageJob;
struct JobSource;

// The part of a job's picture that tone tables need.
TonePicture DescribeTonePicture(const JobSource& source);
// With the film of the job.
ToneContext MakeToneContext(const ImageJob& job, const TonePicture& picture);
ToneContext MakeToneContext(const ImageJob& job);

struct FinalToneInput {
    TonePicture picture;
    // From the profile that the picture carries or was assigned into the working space, or, for
    // pictures that become grey, into the grey profile. Null without one.
    std::shared_ptr<const IcmTransform> pictureTransform;
    // A negative is taken through the default profiles of its scanner, as a colour grid.
    bool usesModelProfiles = false;
};

// What the samples of the file carry: 1 for camera raw files and scans that were stored
// unprocessed.
double GetSourceGamma(const ImageJob& job);

// Why the tones of this image can't be made, as a text for the person; empty when they can.
std::string FindToneObstacle(const ImageJob& job);

// The chain for one final image. Its tones are 16 bits wide when the frame's output is, else 8.
// Rows that the frame delivers as raw data and those of previews get their colours but keep their
// tones.
ToneChain PrepareFinalToneTables(const ImageJob& job, const FinalToneInput& input);

}  // namespace qm
