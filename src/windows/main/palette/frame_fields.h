// The number fields of the palette's frame page: sizes, scales and resolutions of the current
// frame.
#pragma once

namespace qm {

// A typed value that was out of range is corrected after a while. Whoever changes frames asks
// first: true when nothing waits; otherwise the correction is done now, and the answer is false.
bool FlushPendingFieldCorrection();

}  // namespace qm
