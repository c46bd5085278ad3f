// Smoothing of grain and noise in a single row, the inner part of `SharpenStage`.
#pragma once

#include <cstdint>
#include <vector>

#include "engine/image/rows.h"

namespace qm {

// Replaces pixels of even areas by a mean over 3x3, 5x5 or 7x7 pixels: the largest block that is
// even.
class GrainFilter {
 public:
    // Memory that one thread uses for row after row: sums of columns and of their squares, over 3,
    // 5 and 7 rows. Doubles hold them without rounding.
    struct Scratch {
        std::vector<double> sums[3];
        std::vector<double> squares[3];
    };

    // `variance` is the square of the standard deviation, in samples, below which an area is even.
    GrainFilter(double variance, int intensity)
        : m_variance(variance), m_share(intensity / 100.0) {}

    // Filters plane `plane` of row `row`. Pixels of a plane stand side by side, and `in` has three
    // rows more above and below.
    template <class Sample>
    void FilterRow(const Rows<const Sample>& in, int32_t row, int plane, Sample* out,
                   Scratch& scratch) const;

 private:
    double m_variance;
    double m_share;  // of the mean in the result
};

}  // namespace qm
