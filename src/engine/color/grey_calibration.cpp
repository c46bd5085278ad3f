#include "engine/color/grey_calibration.h"

namespace qm {

std::vector<GreyCalibrationPoint> GetGreyCalibrationPoints(double, double, int) { return {}; }

}  // namespace qm
