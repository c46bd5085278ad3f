// The grey balance that the calibration of a scanner with an IT8 target found, as control points of
// one curve for each channel. The gamma tables of calibrated sources read it.
#pragma once

#include <vector>

namespace qm {

struct GreyCalibrationPoint {
    double input = 0;
    double output = 0;
};

// Rising points from (0, 0) to (inputRange, outputRange), at most 24; channel 0 red, 1 green,
// 2 blue. Empty when no calibration is loaded.
std::vector<GreyCalibrationPoint> GetGreyCalibrationPoints(double inputRange, double outputRange,
                                                           int channel);

}  // namespace qm
