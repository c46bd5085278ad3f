#include "engine/image/resample_kernel.h"

#include <algorithm>
#include <cmath>

namespace qm {
namespace {

// Scaling results are compared between versions, so the constant keeps its ten decimals.
constexpr double kPi = 3.1415926535;

}  // namespace

ResampleKernel::ResampleKernel(int32_t sourceLength, int32_t outputLength)
    : m_outputLength(outputLength) {
    const double ratio =
        outputLength > 1 ? static_cast<double>(sourceLength - 1) / (outputLength - 1) : 0.0;
    const bool reduces = ratio > 1;
    const double support = reduces ? 2 * ratio : 2;
    m_taps = static_cast<int32_t>(support * 2);
    m_indices.resize(size_t{1} * outputLength * m_taps);
    m_weights.resize(m_indices.size());
    if (reduces) {
        BuildSinc(ratio, support, sourceLength);
    } else {
        BuildCubic(ratio, sourceLength);
    }
}

void ResampleKernel::BuildSinc(double ratio, double support, int32_t sourceLength) {
    for (int32_t output = 0; output < m_outputLength; ++output) {
        const double x = output * ratio;
        int32_t* const indices = m_indices.data() + size_t{1} * output * m_taps;
        double* const weights = m_weights.data() + size_t{1} * output * m_taps;
        double sum = 0;
        for (int32_t tap = 0; tap < m_taps; ++tap) {
            const int32_t source = static_cast<int32_t>(x + support) + tap - m_taps + 1;
            const double distance = std::abs(source - x);
            double weight = 0;
            if (distance < support) {
                const double angle = distance * kPi / ratio;
                weight = angle <= kPi / 1000 ? 1.0 : std::sin(angle) / angle;
            }
            indices[tap] = std::clamp(source, 0, sourceLength - 1);
            weights[tap] = weight;
            sum += weight;
        }
        if (sum != 0) {
            for (int32_t tap = 0; tap < m_taps; ++tap) weights[tap] /= sum;
        }
    }
}

void ResampleKernel::BuildCubic(double ratio, int32_t sourceLength) {
    for (int32_t output = 0; output < m_outputLength; ++output) {
        const double x = output * ratio;
        const int32_t n = static_cast<int32_t>(x);
        const double t = x - n;
        const double t2 = t * t;
        const double t3 = t2 * t;
        int32_t* const indices = m_indices.data() + size_t{1} * output * m_taps;
        double* const weights = m_weights.data() + size_t{1} * output * m_taps;
        for (int32_t tap = 0; tap < 4; ++tap) {
            indices[tap] = std::clamp(n - 1 + tap, 0, sourceLength - 1);
        }
        weights[0] = t2 - 0.5 * t3 - 0.5 * t;
        weights[1] = 1.5 * t3 - 2.5 * t2 + 1;
        weights[2] = 2 * t2 - 1.5 * t3 + 0.5 * t;
        weights[3] = 0.5 * t3 - 0.5 * t2;
    }
}

}  // namespace qm
