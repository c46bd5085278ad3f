#include "engine/color/grey_calibration.h"

#include <mutex>

namespace qm {
namespace {

std::mutex gMutex;
std::array<std::vector<GreyCalibrationPoint>, 3> gPoints;

}  // namespace

void SetGreyCalibration(const std::array<std::vector<GreyCalibrationPoint>, 3>& points) {
    const std::lock_guard lock(gMutex);
    gPoints = points;
}

std::vector<GreyCalibrationPoint> GetGreyCalibrationPoints(double inputRange, double outputRange,
                                                           int channel) {
    const std::lock_guard lock(gMutex);
    std::vector<GreyCalibrationPoint> points = gPoints[channel];
    for (GreyCalibrationPoint& point : points) {
        point.input *= inputRange;
        point.output *= outputRange;
    }
    return points;
}

}  // namespace qm
