// The shadow, highlight and neutral pipettes: a click on the preview sets tone values of the
// current frame from the colour under the cursor.
#pragma once

#include "platform/base/types.h"

namespace qm {

// The values are those of the preview's hover state.
enum class Pipette { kShadow = 301, kHighlight = 302, kNeutral = 303 };

// `point` is on the preview as it is shown. May ask the person whether the colour is meant.
void ApplyPipettePick(Pipette pipette, POINT point);

}  // namespace qm
