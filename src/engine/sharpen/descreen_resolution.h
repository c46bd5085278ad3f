// How a printed original must be read so that its halftone screen can be removed: resolution,
// filter window and screen ruling. Also takes the values of the automatic sharpening levels from
// the device's table. The sharpening dialog and everything that starts a final image use it.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/frames/frame_settings.h"
#include "engine/sharpen/sharpen_settings.h"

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

// Sets input resolution, descreen window and scale of a frame for a descreen scan.
void ComputeDescreenResolution(FrameSettings& frame, const ScanLimits& limits);

// No scan of a print is as coarse as photographs claim to be that state 72 pixels per inch. They
// would be enlarged many times, to find nothing.
bool CanShowScreen(const ScanLimits& limits);

// Whether the original is to be scanned for descreening. The mode alone doesn't say so: with a
// ruling that a person chose, the frame's switch decides.
bool DescreensScan(const FrameSettings& frame);
// Makes the filter's values in a job's copy of a frame fit its scan, and answers the scan's
// resolution in pixels per inch; 0 when the frame isn't descreened, and only sharpened where that
// is asked for. Size and resolution of the image stay as the person set them.
int32_t PrepareDescreenScan(FrameSettings& frame, const ScanLimits& limits);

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
// Stores the ruling that a person chose for a print.
void SetPrintRuling(FrameSettings& frame, int32_t ruling, const ScanLimits& limits);
// The same ruling on the picture at hand, or that of magazines where nobody has chosen one.
int32_t FindPrintRuling(const FrameSettings& frame, const ScanLimits& limits);

}  // namespace qm
