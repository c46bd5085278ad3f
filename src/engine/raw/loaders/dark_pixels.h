// Finds the black level in the pixels at the edge of a sensor that never see light.
#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <vector>

#include "engine/raw/raw_description.h"

namespace qm {

class DarkPixels {
 public:
    // Where the file doesn't say which they are, the leftmost columns of the raster are taken:
    // others beside the image may be lit.
    explicit DarkPixels(const RawDescription& raw)
        : m_area(raw.shaded.value_or(PixelArea{0, raw.topMargin, std::min(raw.leftMargin, kColumns),
                                               raw.topMargin + raw.height})) {}

    void Add(int64_t row, int64_t column, uint16_t sample) {
        if (row < m_area.top || row >= m_area.bottom) return;
        if (column < m_area.left || column >= m_area.right) return;
        m_samples.push_back(sample);
    }
    // The median; nothing when there are no such pixels.
    std::optional<int32_t> Level() {
        if (m_samples.empty()) return std::nullopt;
        const auto middle = m_samples.begin() + static_cast<ptrdiff_t>(m_samples.size() / 2);
        std::nth_element(m_samples.begin(), middle, m_samples.end());
        return *middle;
    }

 private:
    static constexpr int32_t kColumns = 8;
    PixelArea m_area;
    std::vector<uint16_t> m_samples;
};

}  // namespace qm
