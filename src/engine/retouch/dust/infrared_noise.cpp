#include "engine/retouch/dust/infrared_noise.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <mutex>

#include "engine/base/threads/vector_code.h"

namespace qm {
namespace {

constexpr int32_t kRadius = 8;
constexpr int kLevels = 256;
constexpr double kStrongestPart = 0.1;  // of all deviations

QM_WIDE_VECTORS void AddTap(const double* __restrict samples, double weight, int32_t count,
                            double* __restrict sums) {
    for (int32_t i = 0; i < count; ++i) sums[i] += weight * samples[i];
}

// The mean of the strongest deviations. Frequent levels count less than they are.
double ComputeNoiseLevel(std::array<double, kLevels> histogram) {
    double all = 0;
    for (double& count : histogram) {
        count = std::floor(std::sqrt(count) + 0.5);
        all += count;
    }
    if (all == 0) return 0;
    double sum = 0;
    double levels = 0;
    for (int level = kLevels - 1; level >= 0; --level) {
        sum += histogram[level];
        levels += level * histogram[level];
        if (level > 0 && sum >= kStrongestPart * all) break;
    }
    return levels / sum;
}

}  // namespace

std::vector<double> MakeGaussianWeights(int32_t radius, double reach) {
    const double deviation = reach > 0 ? reach / 3 : 1.0;
    std::vector<double> weights;
    double sum = 0;
    for (int32_t i = -radius; i <= radius; ++i) {
        weights.push_back(std::exp(-double(i) * i / (2 * deviation * deviation)));
        sum += weights.back();
    }
    for (double& weight : weights) weight /= sum;
    return weights;
}

template <class Sample>
bool MeasureInfraredNoise(const Rows<const Sample>& infrared, const PassProgress& progress,
                          double& noise) {
    const std::vector<double> weights = MakeGaussianWeights(kRadius, kRadius);
    const int32_t width = infrared.width;
    std::array<double, kLevels> histogram{};
    std::mutex lock;
    const int32_t measured = (infrared.count + 1) / 2;  // every second row
    const bool isDone = progress.ForRows(
        measured, width,
        [&](int64_t first, int64_t last) {
            std::array<int64_t, kLevels> counts{};
            // With the outer samples repeated on both sides.
            std::vector<double> samples(static_cast<size_t>(width) + 2 * kRadius);
            std::vector<double> smoothed(width);
            for (auto row = first; row < last; ++row) {
                const Sample* in = infrared.Row(static_cast<int32_t>(2 * row));
                std::copy_n(in, width, samples.begin() + kRadius);
                std::fill_n(samples.begin(), kRadius, in[0]);
                std::fill_n(samples.end() - kRadius, kRadius, in[width - 1]);
                std::ranges::fill(smoothed, 0.0);
                for (size_t tap = 0; tap < weights.size(); ++tap) {
                    AddTap(samples.data() + tap, weights[tap], width, smoothed.data());
                }
                for (int32_t x = 0; x < width; ++x) {
                    const auto deviation = static_cast<int>(std::abs(in[x] - smoothed[x]));
                    ++counts[sizeof(Sample) == 2 ? deviation / 256 : deviation];
                }
            }
            const std::lock_guard guard(lock);
            for (size_t level = 0; level < kLevels; ++level) {
                histogram[level] += static_cast<double>(counts[level]);
            }
        },
        16);
    noise = ComputeNoiseLevel(histogram);
    return isDone;
}

template bool MeasureInfraredNoise(const Rows<const uint8_t>&, const PassProgress&, double&);
template bool MeasureInfraredNoise(const Rows<const uint16_t>&, const PassProgress&, double&);

}  // namespace qm
