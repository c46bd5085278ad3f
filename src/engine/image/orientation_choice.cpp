#include "engine/image/orientation_choice.h"

namespace qm {

OrientationChoice ChooseOrientation(Orientation orientation) {
    // Under one mirror a turn goes the other way.
    const bool isMirrored = orientation.mirrorX != orientation.mirrorY;
    const int quarterTurns = orientation.swapAxes ? (isMirrored ? 3 : 1) : 0;
    if (orientation.mirrorX && orientation.mirrorY) return {false, false, quarterTurns + 2};
    return {orientation.mirrorX, orientation.mirrorY, quarterTurns};
}

}  // namespace qm
