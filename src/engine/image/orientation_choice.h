// The way back from an `Orientation` to what a person would choose for it.
#pragma once

#include "engine/image/orientation.h"

namespace qm {

// Of the choices that lead there, the one that says two mirrors as a half turn.
OrientationChoice ChooseOrientation(Orientation orientation);

}  // namespace qm
