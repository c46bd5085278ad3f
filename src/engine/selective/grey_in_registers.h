// The quick form of the conversion to grey by channel weights, for processors with wide registers
// (base/wide_registers.h). It has the same results.
#pragma once

#include <array>

#include "engine/image/rows.h"

namespace qm {

// Converts the first row. Does nothing and answers false if the processor or the layout of the rows
// needs the portable form.
template <class Sample>
bool WeighInRegisters(const std::array<double, 3>& weights, const Rows<const Sample>& in,
                      const Rows<Sample>& out);

}  // namespace qm
