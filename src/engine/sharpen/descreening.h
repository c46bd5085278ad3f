// Makes an image without halftone screen from the scan of a printed page, which has more pixels
// than the image. The final image and the sharpening dialog, for its patch, run the same steps.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "engine/image/image_error.h"
#include "engine/image/spooled_rows.h"
#include "platform/base/types.h"

namespace qm {

struct FrameSettings;

struct DescreenSettings {
    int32_t scanResolution = 600;   // pixels per inch
    double outputResolution = 300;  // along the rows of the image
    double ruling = 0;              // lines per inch of the print; 0: to be measured
    // The cut-off of the filters, in parts of half the sampling rate. Belongs to the ruling.
    double frequency = 0;
    int window = 17;  // pixels, for the filter that doesn't keep edges
    bool retainsEdges = false;
    bool retainsText = false;
    float sensitivity = 50;  // 1 to 100
    float adaptation = 50;   // 1 to 100

    // Of a job's copy of a frame, see `PrepareDescreenScan`.
    static DescreenSettings FromFrame(const FrameSettings& frame, int32_t scanResolution);
    void SetRuling(double linesPerInch);
};

// Looks for the screen of the print. False, and nothing changed, when there is none.
bool MeasureRuling(const SpooledRows& scan, DescreenSettings& settings);

struct DescreenedImage {
    std::optional<SpooledRows> rows;
    ImageError error;
};
// An image of the wanted size. Steps the current progress.
DescreenedImage RemoveScreen(SpooledRows scan, SIZE size, DescreenSettings settings,
                             const std::string& temporaryFolder);

}  // namespace qm
