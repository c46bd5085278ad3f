// Colour matrices on groups of pixels (`color/pixel_groups.h`), for stages that go on computing
// with the sums. `ApplyColorMatrix` does the same for whole rows.
#pragma once

#include "engine/base/math/matrix.h"
#include "engine/color/pixel_groups.h"

namespace qm {

using LevelGroup = PixelGroup<int32_t>;

// With factors of up to 10,000 the sums of all samples fit into 32 bits. Colour matrices have small
// ones; only damaged ones are changed.
Matrix3x3 LimitFactors(Matrix3x3 matrix);

// The rounded sums of each pixel. `matrix` comes from `LimitFactors`.
template <class Sample>
void MultiplyGroup(const Matrix3x3& matrix, const PixelGroup<Sample>& pixels, LevelGroup& levels);

template <class Sample>
void LimitLevels(const LevelGroup& levels, Sample lowest, Sample highest,
                 PixelGroup<Sample>& pixels);

}  // namespace qm
