// Turns the measurement of a colour target into the content of an input profile: a curve for each
// channel, then a grid from RGB to colours.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "engine/calibration/it8_target.h"

namespace qm {

struct DeviceModel {
    static constexpr int kGridNodes = 33;

    std::array<std::vector<uint16_t>, 3> curves;  // 65535 is the full level
    std::vector<double> grid;                     // as `CalibrationProfileData` has it
    bool isLab = false;
    // How far the patches are from their reference after all this, on average.
    double deltaE = 0;
};

// From a target for scanners. `gamma` is that of the picture's levels. Nothing when the colours
// can't be explained: the reference lacks XYZ, or the grid stands beside the patches.
std::optional<DeviceModel> FitScannerModel(const TargetMeasurement& measurement, double gamma,
                                           bool limitsSlope);
// From a photographed target whose patches are in linear light already. `gamma` is that of the
// picture's levels.
std::optional<DeviceModel> FitCameraModel(const TargetMeasurement& measurement, double gamma);

}  // namespace qm
