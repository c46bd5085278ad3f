// Weights of a bell curve, and the noise of an infrared channel, from which the correction chooses
// its strength by itself.
#pragma once

#include <cstdint>
#include <vector>

#include "engine/image/rows.h"
#include "engine/retouch/dust/pass_progress.h"

namespace qm {

// 2 * radius + 1 weights with a sum of 1; `reach` is three times the deviation.
std::vector<double> MakeGaussianWeights(int32_t radius, double reach);

// Of 255 levels, from the rows' strongest deviations from their surroundings. False: stopped.
template <class Sample>
bool MeasureInfraredNoise(const Rows<const Sample>& infrared, const PassProgress& progress,
                          double& noise);

}  // namespace qm
