// Weights that take one axis of an image from one length to another: a windowless sinc when
// reducing, a Catmull-Rom cubic when enlarging. The strip resampler keeps one for each axis.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace qm {

class ResampleKernel {
 public:
    ResampleKernel(int32_t sourceLength, int32_t outputLength);

    int32_t OutputLength() const { return m_outputLength; }
    int32_t Taps() const { return m_taps; }
    // Source samples of one output sample, limited to the source, and their weights.
    std::span<const int32_t> Indices(int32_t output) const {
        return {m_indices.data() + size_t{1} * output * m_taps, static_cast<size_t>(m_taps)};
    }
    std::span<const double> Weights(int32_t output) const {
        return {m_weights.data() + size_t{1} * output * m_taps, static_cast<size_t>(m_taps)};
    }

 private:
    void BuildSinc(double ratio, double support, int32_t sourceLength);
    void BuildCubic(double ratio, int32_t sourceLength);

    int32_t m_outputLength;
    int32_t m_taps;
    std::vector<int32_t> m_indices;
    std::vector<double> m_weights;
};

}  // namespace qm
