// The quick form of the kernels in "selective/apply_corrections.h", for processors with wide
// registers (base/wide_registers.h). It has the same results.
#pragma once

#include <cstdint>
#include <memory>

#include "engine/image/rows.h"
#include "engine/selective/correction_tables.h"

namespace qm {

// The tables of a record that isn't neutral, in the arrangement that the quick form needs.
template <int Classes>
std::shared_ptr<const RegisterTables> BuildRegisterTables(const CorrectionRecord<Classes>& record);

// Corrects the first row; `coverage` has a value for each of its pixels, or is null without a mask.
// Does nothing and answers false if the processor, the layout of the rows or the percentages (at 8
// bits, more than about 600 for one ink) need the portable form.
template <int Classes, class Sample>
bool CorrectInRegisters(const CorrectionRecord<Classes>& record, const Rows<const Sample>& in,
                        const Rows<Sample>& out, const uint8_t* coverage);

}  // namespace qm
