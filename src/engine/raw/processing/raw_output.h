// The last steps on the way of a raw picture, row by row, while it is handed on.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <span>

#include "engine/base/math/matrix.h"
#include "engine/raw/processing/raw_picture.h"

namespace qm {

// What the last steps make of balanced colours: these lose a part of their saturation.
Matrix3x3 GetOutputSaturation();

class RawOutput {
 public:
    // `limitsToNeighbours`: no pixel may stand out from the eight around it.
    RawOutput(const RawPicture& picture, bool limitsToNeighbours);

    using Pixel = std::array<uint16_t, 3>;  // red, green, blue

    // Hands on the pixels `left` up to `right` of a row, part by part. Several threads may do so.
    void FinishRow(
        int64_t row, int64_t left, int64_t right,
        const std::function<void(int64_t column, std::span<const Pixel> part)>& take) const;

 private:
    void LimitPart(int64_t row, int64_t column, std::span<uint16_t> out) const;

    const RawPicture& m_picture;
    bool m_limitsToNeighbours;
    float m_saturation;
    std::array<uint32_t, 3> m_factors{};
    int m_bits = 16;  // behind the point of the factors
};

}  // namespace qm
