// A raw picture on its way from sensor samples to finished colours, and the steps of that way. Each
// works in place on the buffer and is shown as a step of the progress.
#pragma once

#include "engine/raw/raw_description.h"
#include "engine/raw/raw_image_buffer.h"
#include "engine/raw/raw_progress.h"

namespace qm {

struct RawPicture {
    RawDescription raw;
    RawImageBuffer image;
    RawProgress progress;
    // The copy keeps the colours of the camera without white balance; the development applies a
    // profile of the camera later.
    bool keepsCameraColors = false;
    double exposureScale = 1;    // what the samples are still to be multiplied with
    double scaleCorrection = 1;  // the part of that by which highlights were held back
};

// All answer false when they can't be done or somebody wants to stop.

// Takes the black level off, balances white and uses the whole range.
bool ScaleColors(RawPicture& picture);
// Where green is near its limit, the other colours around have their say too.
bool BlendGreenHighlights(RawPicture& picture);

// Sensors with layers need more than that, and before it.
bool ProcessFoveon(RawPicture& picture);

// The missing colours of a mosaic, quickly for small pictures, or as well as possible.
bool InterpolateBilinear(RawPicture& picture);
bool Interpolate(RawPicture& picture);

// From the colours of the camera to red, green and blue, where its matrix is known.
bool ConvertToRgb(RawPicture& picture);

// Makes the picture smaller, so that it just covers the given size. One that isn't at least twice
// as large stays as it is.
bool FitToSize(RawPicture& picture, int32_t width, int32_t height);

}  // namespace qm
