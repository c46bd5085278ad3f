#include "engine/raw/processing/raw_output.h"

#include <algorithm>
#include <array>

#include "engine/raw/camera_models.h"

namespace qm {
namespace {

// Pixels that are worked on together. Whole rows of large pictures would need so much room that the
// C library takes fresh pages from the system for each, and clearing those takes most of the time.
constexpr int64_t kPart = 512;
constexpr size_t kPixel = RawImageBuffer::kChannels;

constexpr float kSaturation = 0.9f;
constexpr Vector3 kBrightness{0.299, 0.587, 0.114};

// `std::min` and `std::max` answer references, which keep the compiler from vector code.
uint16_t Least(uint16_t a, uint16_t b) { return a < b ? a : b; }
uint16_t Most(uint16_t a, uint16_t b) { return a > b ? a : b; }

}  // namespace

Matrix3x3 GetOutputSaturation() {
    Matrix3x3 matrix;
    for (size_t i = 0; i < matrix.size(); ++i)
        matrix[i] = (i / 3 == i % 3 ? kSaturation : 0) + (1 - kSaturation) * kBrightness[i % 3];
    return matrix;
}

RawOutput::RawOutput(const RawPicture& picture, bool limitsToNeighbours)
    : m_picture(picture), m_limitsToNeighbours(limitsToNeighbours) {
    const RawDescription& raw = picture.raw;
    m_saturation = raw.modelId == camera::kFinePixS2Pro ? 0.8f : kSaturation;
    std::array<double, 3> factors;
    factors.fill(picture.exposureScale);
    if (picture.keepsCameraColors && raw.colors == 3) {
        for (size_t c = 0; c < 3; ++c) factors[c] /= raw.preMultipliers[c];
    }
    const double largest = std::ranges::max(factors);
    while (m_bits > 0 && (1 << (16 - m_bits)) < largest) --m_bits;
    double one = 1 << m_bits;
    if (!picture.keepsCameraColors) one /= picture.scaleCorrection;
    constexpr double kMost = UINT32_MAX;  // only damaged files have more
    for (size_t c = 0; c < 3; ++c)
        m_factors[c] = static_cast<uint32_t>(std::min(one * factors[c] + 0.5, kMost));
}

// The pixels as they are, or with each sample between the least and the most of the eight around
// it. The outermost ones of the picture stay.
void RawOutput::LimitPart(int64_t row, int64_t column, std::span<uint16_t> out) const {
    const RawImageBuffer& image = m_picture.image;
    std::copy_n(image.Pixel(row, column), out.size(), out.begin());
    if (!m_limitsToNeighbours || row == 0 || row == image.Height() - 1) return;
    // First up and down, then to the sides: loops that the compiler turns into vector code. They
    // begin one pixel to the left and end one to the right.
    const uint16_t* own = image.Pixel(row, column - 1);
    const uint16_t* up = image.Pixel(row - 1, column - 1);
    const uint16_t* down = image.Pixel(row + 1, column - 1);
    std::array<uint16_t, (kPart + 2) * kPixel> least, most, leastBeside, mostBeside;
    for (size_t i = 0; i < out.size() + 2 * kPixel; ++i) {
        least[i] = Least(up[i], down[i]);
        most[i] = Most(up[i], down[i]);
        leastBeside[i] = Least(least[i], own[i]);
        mostBeside[i] = Most(most[i], own[i]);
    }
    const size_t first = column == 0 ? kPixel : 0;
    const bool isLast = column + static_cast<int64_t>(out.size() / kPixel) == image.Width();
    const size_t end = out.size() - (isLast ? kPixel : 0);
    for (size_t i = first; i < end; ++i) {
        const uint16_t lowest =
            Least(least[i + kPixel], Least(leastBeside[i], leastBeside[i + 2 * kPixel]));
        const uint16_t highest =
            Most(most[i + kPixel], Most(mostBeside[i], mostBeside[i + 2 * kPixel]));
        out[i] = Most(lowest, Least(highest, out[i]));
    }
}

void RawOutput::FinishRow(
    int64_t row, int64_t left, int64_t right,
    const std::function<void(int64_t column, std::span<const Pixel> part)>& take) const {
    std::array<uint16_t, kPart * kPixel> limited;
    std::array<Pixel, kPart> part;
    for (int64_t column = left; column < right; column += kPart) {
        const auto count = static_cast<size_t>(std::min(kPart, right - column));
        LimitPart(row, column, std::span(limited).first(count * kPixel));
        for (size_t x = 0; x < count; ++x) {
            const uint16_t* color = &limited[x * kPixel];
            const int brightness = static_cast<int>(
                kBrightness[0] * color[0] + kBrightness[2] * color[2] + kBrightness[1] * color[1]);
            for (size_t k = 0; k < 3; ++k) {
                const int level =
                    static_cast<int>(m_saturation * static_cast<float>(color[k] - brightness) +
                                     static_cast<float>(brightness));
                const uint64_t scaled =
                    uint64_t{static_cast<uint32_t>(level)} * m_factors[k] >> m_bits;
                part[x][k] = static_cast<uint16_t>(std::min<uint64_t>(scaled, 65535));
            }
        }
        take(column, std::span(part).first(count));
    }
}

}  // namespace qm
