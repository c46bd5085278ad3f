// The kernels of selective colour correction: they run rows of red, green and blue through prepared
// tables, at 8 and 16 bits. Source and destination may be the same rows. Both may be called from
// many threads at once.
#pragma once

#include <optional>

#include "engine/image/rows.h"
#include "engine/selective/correction_tables.h"

namespace qm {

// `place` says where the first pixel lies in the image, for the mask of the tables. Colours that
// have no place in the image (cells of a colour cube) go without one, and the mask doesn't count.
template <class Sample>
void ApplySixColorTable(const SixColorTableRecord& tables, const Rows<const Sample>& in,
                        const Rows<Sample>& out, std::optional<PixelPlace> place = {});

template <class Sample>
void ApplyRangeTables(const RangeCorrectionRecord& tables, const Rows<const Sample>& in,
                      const Rows<Sample>& out, std::optional<PixelPlace> place = {});

}  // namespace qm
