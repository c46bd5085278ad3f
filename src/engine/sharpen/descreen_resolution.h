// How a printed original must be read so that its halftone screen can be removed: resolution,
// filter window and screen ruling. Also takes the values of the automatic sharpening levels from
// the device's table. The sharpening dialog and everything that starts a final image use it.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/frames/frame_settings.h"
#include "engine/sharpen/sharpen_settings.h"
#include "platform/base/types.h"

namespace qm {

// What the image source can do.
struct ScanLimits {
    std::vector<int32_t> resolutionSteps;  // pixels per inch, ascending
    int32_t smallestScale = 10;            // percent
    int32_t largestScale = 1000;
    double extentWidth = 0;  // inches
    double extentHeight = 0;
    int32_t sourceResolutionX = 0;  // pixels per inch
    // By which resolutions are multiplied for the sharpening table; 0 / 0 for none.
    uint32_t ratioNumerator = 0;
    uint32_t ratioDenominator = 0;
};

// The output geometry that a person asked for, kept while the frame is read for descreening.
struct DescreenOutput {
    double qFactor = 0;
    int16_t outputResolution = 0;
    int16_t inputResolution = 0;
    float scaleX = 0;  // percent
    float scaleY = 0;
    SIZE size;  // pixels
    int16_t rotation = 0;
};

// Sets input resolution, descreen window and scale of a frame for a descreen scan. With `useSteps`
// (the dialog) resolutions up to 1600 are rounded up to 800, 1200 or 1600.
void ComputeDescreenResolution(FrameSettings& frame, const ScanLimits& limits, bool useSteps);

// Turns the copy of a frame that is handed to the final image into a plain scan at the descreen
// resolution, and answers what was asked for. The person's own frame stays as it is. `outputSize`
// is the size in pixels that the frame would have had.
DescreenOutput PrepareDescreenScan(FrameSettings& delivery, const ScanLimits& limits,
                                   SIZE outputSize);

// A row of a table for automatic sharpening; rows ascend in resolution.
struct AutoSharpenRow {
    int32_t resolution;
    int32_t matrixScore;  // below 4: 3x3, below 6: 5x5, else 7x7
    int32_t intensity;
};
// The table for devices without one of their own; empty for other modes.
std::vector<AutoSharpenRow> DefaultAutoSharpenTable(SharpenMode mode);
// Sets intensity and matrix of a frame with an automatic sharpening level; others stay as they are.
void SetDescreenParamsFromScreen(FrameSettings& frame, std::span<const AutoSharpenRow> table,
                                 const ScanLimits& limits);
// The same with the table of picture files. Every job does it to its copy of the frame.
void AdaptAutoSharpening(FrameSettings& frame);

// A screen ruling (lines per inch) that the source can resolve.
int32_t ClampScreenFrequency(int32_t ruling, const ScanLimits& limits);
// Keeps the ruling per scan pixel in the frame, and the ruling that belongs to such a value.
void SetScreenFrequencyNorm(FrameSettings& frame, double ruling);
void ApplyScreenFrequencyNorm(FrameSettings& frame, double norm);

}  // namespace qm
