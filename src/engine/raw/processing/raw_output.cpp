#include "engine/raw/processing/raw_output.h"

#include <algorithm>
#include <vector>

#include "engine/raw/camera_models.h"

namespace qm {

RawOutput::RawOutput(const RawPicture& picture, bool limitsToNeighbours)
    : m_picture(picture), m_limitsToNeighbours(limitsToNeighbours) {
    const RawDescription& raw = picture.raw;
    m_saturation = raw.modelId == camera::kFinePixS2Pro ? 0.8f : 0.9f;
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

// The row as it is, or with each sample between the least and the most of the eight around it.
void RawOutput::LimitRow(int64_t row, std::span<uint16_t> out) const {
    const RawImageBuffer& image = m_picture.image;
    const size_t size = out.size();
    const uint16_t* own = image.Pixel(row, 0);
    std::copy_n(own, size, out.begin());
    if (!m_limitsToNeighbours || row == 0 || row == image.Height() - 1) return;
    // First up and down, then to the sides: loops that the compiler turns into vector code.
    const uint16_t* up = image.Pixel(row - 1, 0);
    const uint16_t* down = image.Pixel(row + 1, 0);
    std::vector<uint16_t> least(size), most(size), leastBeside(size), mostBeside(size);
    for (size_t i = 0; i < size; ++i) {
        least[i] = std::min(up[i], down[i]);
        most[i] = std::max(up[i], down[i]);
        leastBeside[i] = std::min(least[i], own[i]);
        mostBeside[i] = std::max(most[i], own[i]);
    }
    constexpr size_t kPixel = RawImageBuffer::kChannels;
    for (size_t i = kPixel; i + kPixel < size; ++i) {
        const uint16_t lowest =
            std::min(least[i], std::min(leastBeside[i - kPixel], leastBeside[i + kPixel]));
        const uint16_t highest =
            std::max(most[i], std::max(mostBeside[i - kPixel], mostBeside[i + kPixel]));
        out[i] = std::max(lowest, std::min(highest, own[i]));
    }
}

void RawOutput::FinishRow(int64_t row, std::span<std::array<uint16_t, 3>> out) const {
    std::vector<uint16_t> limited(out.size() * RawImageBuffer::kChannels);
    LimitRow(row, limited);
    for (size_t x = 0; x < out.size(); ++x) {
        const uint16_t* color = &limited[x * RawImageBuffer::kChannels];
        const int brightness =
            static_cast<int>(0.299 * color[0] + 0.114 * color[2] + 0.587 * color[1]);
        for (size_t k = 0; k < 3; ++k) {
            const int level =
                static_cast<int>(m_saturation * static_cast<float>(color[k] - brightness) +
                                 static_cast<float>(brightness));
            const uint64_t scaled = uint64_t{static_cast<uint32_t>(level)} * m_factors[k] >> m_bits;
            out[x][k] = static_cast<uint16_t>(std::min<uint64_t>(scaled, 65535));
        }
    }
}

}  // namespace qm
