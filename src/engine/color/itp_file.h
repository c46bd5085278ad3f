// Calibration files (".itp") of devices that were calibrated by other programs of the family:
// curves by which greys become grey, and a grid for all colours. The program only reads them.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "engine/color/color_grid.h"
#include "engine/color/grey_calibration.h"

namespace qm {

struct GeneralSettings;

struct DeviceCalibration {
    // Rising, both from 0 to 1, by channel: red, green, blue.
    std::array<std::vector<GreyCalibrationPoint>, 3> greys;
    std::shared_ptr<const ColorGrid8> grid8;
    std::shared_ptr<const ColorGrid16> grid16;
};

// Null when the file can't be used.
std::shared_ptr<const DeviceCalibration> ReadItpFile(const std::string& path, bool limitsSlope);

// The calibration that the preferences name, read anew only when its file has changed; null when it
// isn't there. `GetGreyCalibrationPoints` then answers for it.
std::shared_ptr<const DeviceCalibration> GetDeviceCalibration(const GeneralSettings& settings);

}  // namespace qm
