// `OldDescreenFilter` removes the halftone screen of printed originals with a two-dimensional
// low-pass kernel. The automatic descreening after a scan and the preview of the sharpening dialog
// run it on whole images.
#pragma once

#include <atomic>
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

    // Filters a whole image with a progress level of its own. False when the person stopped it or
    // `cancel` (may be null) was set; part of `out` is not written then.
    template <class Sample>
    bool Run(const Rows<const Sample>& in, const Rows<Sample>& out,
             const std::atomic<bool>* cancel = nullptr) const;

 private:
    int m_radius;
    std::vector<float> m_kernel;
};

}  // namespace qm
