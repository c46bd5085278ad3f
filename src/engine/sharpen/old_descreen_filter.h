// `OldDescreenFilter` removes the halftone screen of printed originals with a two-dimensional
// low-pass kernel, in any rows of an image that are asked for.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/image/rows.h"

namespace qm {

class OldDescreenFilter {
 public:
    // `kernel` holds `size` rows of `size` weights; `size` is odd.
    OldDescreenFilter(std::span<const double> kernel, int size);

    int ContextRows() const { return m_radius; }

    // Filters the rows of `in` from `firstRow` on into `out`, which lies elsewhere. `in` holds
    // `ContextRows()` more rows on both sides; beyond its borders the last row or column repeats.
    template <class Sample>
    void Apply(const Rows<const Sample>& in, int32_t firstRow, const Rows<Sample>& out) const;

    // The same for single rows, whose numbers rise. `out` has one row for each.
    template <class Sample>
    void Apply(const Rows<const Sample>& in, std::span<const int32_t> rows,
               const Rows<Sample>& out) const;

 private:
    int m_radius;
    std::vector<float> m_kernel;
};

}  // namespace qm
