// What a person's two values for the infrared correction, detection and defect size, mean in pixels
// and levels: it depends on the resolution and on the scanner that made the picture.
#pragma once

#include <cstdint>

namespace qm {

// As the picture file names it; 0 for files of other programs.
struct ScannerModel {
    int32_t family = 0;
    int32_t model = 0;
};

struct InfraredStrength {
    int32_t detection = 12;  // 1..20
    int32_t defectSize = 5;  // 1..10
};

struct InfraredThresholds {
    double level = 0;        // a defect is so much darker than the film around it, of 255 levels
    double spread = 0;       // surroundings that vary less are taken as they are
    double radius = 0;       // of a defect, in pixels
    double largestGain = 0;  // a defect that takes more light is filled from around it
};
// `isGrainy`: the infrared channel shows the picture, see `IsInfraredGrainy`.
InfraredThresholds ComputeInfraredThresholds(const InfraredStrength& strength, int32_t resolution,
                                             bool isGrainy);

// Above this influence of the visible channels the infrared channel counts as grainy.
double GetGrainLimit(const ScannerModel& scanner);

// How far the infrared channel is to be blurred first, because its scanner makes it grainy; 0: not.
double GetInfraredBlur(const ScannerModel& scanner, int32_t resolution);

// The values for a picture whose infrared channel has this noise, see `MeasureInfraredNoise`.
InfraredStrength ChooseInfraredStrength(double noise, const ScannerModel& scanner,
                                        int32_t resolution, bool isGrainy);

// Shifts between both channels that a scanner may have made, in pixels, ends included.
struct OffsetRange {
    int32_t left = 0;
    int32_t right = 0;
    int32_t top = 0;
    int32_t bottom = 0;
};
// `isAcross`: the scanner moved along the rows of the picture.
OffsetRange GetOffsetSearchRange(const ScannerModel& scanner, bool isAcross);

}  // namespace qm
