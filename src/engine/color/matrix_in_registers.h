// The quick form of `ApplyColorMatrix` for planar rows: eight pixels at once in the 512-bit
// registers of newer processors. Results are those of the portable form, to the last bit.
#pragma once

#include <cstdint>

#include "engine/base/matrix.h"
#include "engine/image/rows.h"

namespace qm {

// Rows of three planes with a pixel step of 1; both may be the same rows. `matrix` comes from
// `LimitFactors`. False where the processor has no such registers: then nothing is done.
template <class Sample>
bool MultiplyInRegisters(const Matrix3x3& matrix, const Rows<const Sample>& in,
                         const Rows<Sample>& out, Sample lowest, Sample highest);

}  // namespace qm
