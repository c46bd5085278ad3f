// The steps between the measurement of a photographed colour target and its model: the greys among
// the patches, even light, and white balance. What a person may accept comes back as a question.
#pragma once

#include <functional>
#include <vector>

#include "engine/calibration/it8_target.h"

namespace qm {

// Texts; `ask` answers whether to go on all the same.
enum CameraTargetQuestion : int {
    kUnevenPatches = 1728,
    kUnevenGreys = 1730,
    kUnevenLight = 1731,
};
using AskToContinue = std::function<bool(int textId)>;

enum class CameraTargetResult { kDone, kNoGreyScale, kStopped };

// Camera raw sources are also corrected for the light and balanced: `balance` gets the factors of
// red and blue beside green, and answers the matrix that the camera's colours then need.
struct CameraRawSteps {
    bool isCameraRaw = false;
    std::function<std::optional<Matrix3x3>(double red, double blue)> balance;
};

// The colours of the measurement are linear light. `workingColorants` is the RGB space in which
// references and measurement are compared.
CameraTargetResult PrepareCameraTarget(TargetMeasurement& measurement,
                                       const std::array<std::array<float, 3>, 3>& workingColorants,
                                       const CameraRawSteps& raw, const AskToContinue& ask);

}  // namespace qm
