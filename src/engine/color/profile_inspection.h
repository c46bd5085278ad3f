// Single facts out of ICC profiles: gamma, colorants, origin. The calibration, the working space
// and the control palette ask for them.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "engine/color/color_matrix.h"
#include "engine/color/color_profile.h"
#include "engine/color/icm_transform.h"

namespace qm {

// Whether the profile is whole and can be that of a picture with so many channels. Grey pictures
// may have one for RGB.
bool DescribesPicture(const IccProfile& profile, int channels);

// The gamma of the green curve; a curve that is no power counts as 1.0. None without such a curve.
std::optional<float> GetProfileGamma(const IccProfile& profile);
// Whether the curve is a plain power. That of sRGB isn't: its shadows are lighter.
bool FollowsItsGamma(const IccProfile& profile);

// An element of one XYZ colour; none when it is missing or damaged.
std::optional<std::array<float, 3>> ReadXyzElement(const IccProfile& profile, uint32_t signature);

// The XYZ values of red, green and blue; none when one is missing or damaged.
std::optional<ColorMatrix::Colorants> ReadProfileColorants(const IccProfile& profile);

// Those of the working profile, else of the program's own working space.
ColorMatrix::Colorants GetWorkingColorants(const std::string& path);

// True for profiles that this program's calibration has written.
bool IsOwnCalibrationProfile(const std::string& path);

// From a profile file to Lab, for measuring colours. Null when the profile can't be read.
std::shared_ptr<const IcmTransform> CreateTransformToLab(const std::string& path, int32_t intent);

}  // namespace qm
