// Writes the program's own ICC profiles: input profiles of calibrated devices, plain RGB spaces,
// and the Lab profile that serves as the other end of conversions to and from Lab.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/color/color_profile.h"
#include "engine/color/working_space.h"

namespace qm {

// The Lab identity profile, made once.
const ColorProfile& GetLabProfile();

// An RGB display profile. All channels have the curve, or the gamma of the space without one.
IccProfile BuildRgbProfile(std::string_view description, const WorkingSpace& space,
                           std::span<const uint16_t> curve = {});

// The rights text of calibration profiles, by which they are known again.
inline constexpr std::string_view kCalibrationRights =
    "Copyright Harrowdel Ravovev. All rights reserved.";

// What a calibration has measured.
struct CalibrationProfileData {
    // gridNodes^3 colours of three values, blue varying fastest: XYZ relative to the white of the
    // paper, or Lab as L / 100, a / 128, b / 128.
    std::span<const double> grid;
    int gridNodes = 0;
    bool isLab = false;
    double gamma = 0;
    // Input curves of red, green and blue, of any length; without them the channels stay as they
    // are.
    std::array<std::vector<uint16_t>, 3> curves;
    bool transparentOriginal = false;
};

// Writes the profile to a file; its description is the file name. An existing file is replaced only
// by a complete new one.
bool WriteCalibrationProfile(const CalibrationProfileData& data, const std::string& path);

}  // namespace qm
