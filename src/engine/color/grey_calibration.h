// The grey balance of a calibrated device, as control points of one curve for each channel. The
// gamma tables of calibrated sources read it.
#pragma once

#include <array>
#include <vector>

namespace qm {

struct GreyCalibrationPoint {
    double input = 0;
    double output = 0;
};

// By channel: red, green, blue; both sides from 0 to 1. Empty ones stand for no calibration. May be
// called while other threads read the points.
void SetGreyCalibration(const std::array<std::vector<GreyCalibrationPoint>, 3>& points);

// Rising points from (0, 0) to (inputRange, outputRange), at most 24; channel 0 red, 1 green,
// 2 blue. Empty when no calibration is loaded.
std::vector<GreyCalibrationPoint> GetGreyCalibrationPoints(double inputRange, double outputRange,
                                                           int channel);

}  // namespace qm
