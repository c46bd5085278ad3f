// Unsharp masking of a single row, the inner part of `SharpenStage`.
#pragma once

#include <cstdint>
#include <vector>

#include "engine/image/rows.h"
#include "engine/sharpen/sharpen_settings.h"

namespace qm {

template <class Sample>
class UnsharpMask {
 public:
    // `planes` (1 or 3) are judged by their sum and moved alike.
    UnsharpMask(const SharpenSettings& settings, int planes);

    // Memory that one thread uses for row after row.
    struct Scratch {
        std::vector<int32_t> sums[4];  // of rows at the distances 0 to 3
        std::vector<int32_t> surround;
        std::vector<int32_t> change;
    };

    // Filters row `row` of `in` into row `outRow` of `out`. Pixels of a plane stand side by side,
    // and `in` has as many rows above and below as the settings' radius.
    void FilterRow(const Rows<const Sample>& in, int32_t row, const Rows<Sample>& out,
                   int32_t outRow, Scratch& scratch) const;

 private:
    void SoftenProtected(const Rows<const Sample>& in, int32_t row, const Rows<Sample>& out,
                         int32_t outRow, const Scratch& scratch) const;
    int LimitOvershoot(int value, int lowest, int highest) const;

    int m_radius;
    int m_planes;
    int m_weightSum;  // of the kernel, over all planes
    int m_threshold;  // tenths of a level
    int m_light;      // percent of the difference by which pixels are moved
    int m_dark;
    int m_protectedLevel;  // weighted sum up to which tones are protected
    int m_ramp;            // width of the way from there to full strength
    bool m_isNegative;
    bool m_shadowsSoft;
    float m_reach;  // 1: results stay within the neighbours' range
};

}  // namespace qm
