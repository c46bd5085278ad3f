// The steps between the measurement of a photographed colour target and its model: even patches,
// greys among them, and even light. What a person may accept comes back as a question.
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

// The colours of the measurement are linear light. `workingColorants` is the RGB space in which
// references and measurement are compared. Of camera raw pictures, whose exposure is still to be
// chosen, the measurement becomes that of a target in even light and rightly exposed.
CameraTargetResult PrepareCameraTarget(TargetMeasurement& measurement,
                                       const std::array<std::array<float, 3>, 3>& workingColorants,
                                       bool isCameraRaw, const AskToContinue& ask);

}  // namespace qm
