// The last steps on the way of a raw picture, row by row, while it is handed on.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "engine/raw/processing/raw_picture.h"

namespace qm {

class RawOutput {
 public:
    // `limitsToNeighbours`: no pixel may stand out from the eight around it.
    RawOutput(const RawPicture& picture, bool limitsToNeighbours);

    // Red, green and blue of each pixel of a row of the picture, the outermost pixels included.
    // Rows may be asked for on several threads.
    void FinishRow(int64_t row, std::span<std::array<uint16_t, 3>> out) const;

 private:
    void LimitRow(int64_t row, std::span<uint16_t> out) const;

    const RawPicture& m_picture;
    bool m_limitsToNeighbours;
    float m_saturation;
    std::array<uint32_t, 3> m_factors{};
    int m_bits = 16;  // behind the point of the factors
};

}  // namespace qm
