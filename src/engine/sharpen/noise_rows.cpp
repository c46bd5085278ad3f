#include "engine/sharpen/noise_rows.h"

#include <cstring>

#include "engine/base/threads/vector_code.h"

namespace qm {
namespace {

constexpr float kPull = 0.8F;

using Eight = float __attribute__((vector_size(32)));

// Two vectors are worked on at a time, so that sums don't wait for each other.
constexpr int kVectors = kNoiseBlock / 8;

[[gnu::always_inline]] inline void Load(const float* from, Eight& to) {
    std::memcpy(&to, from, sizeof(to));
}

}  // namespace

QM_WIDE_VECTORS void AverageColor(const LabTap& centre, std::span<const LabTap> taps, float amount,
                                  int32_t width, float* a, float* b) {
    const float limit = amount * amount;
    const Eight none = {};
    for (int32_t x = 0; x < width; x += kNoiseBlock) {
        for (int i = 0; i < kVectors; ++i) {
            const int32_t at = x + 8 * i;
            Eight ownLightness, ownA, ownB;
            Load(centre.lightness + at, ownLightness);
            Load(centre.a + at, ownA);
            Load(centre.b + at, ownB);
            Eight sumA = none;
            Eight sumB = none;
            Eight weights = none;
            for (const LabTap& tap : taps) {
                Eight lightness, tapA, tapB;
                Load(tap.lightness + at, lightness);
                Load(tap.a + at, tapA);
                Load(tap.b + at, tapB);
                const Eight dL = lightness - ownLightness;
                const Eight dA = tapA - ownA;
                const Eight dB = tapB - ownB;
                const Eight weight = dL * dL + dA * dA + dB * dB < limit ? none + tap.weight : none;
                sumA += weight * tapA;
                sumB += weight * tapB;
                weights += weight;
            }
            const Eight resultA = weights > 0 ? sumA / weights : ownA;
            const Eight resultB = weights > 0 ? sumB / weights : ownB;
            std::memcpy(a + at, &resultA, sizeof(Eight));
            std::memcpy(b + at, &resultB, sizeof(Eight));
        }
    }
}

QM_WIDE_VECTORS void PullLightness(const LabTap& centre, std::span<const LabTap> taps, float amount,
                                   int32_t width, float* lightness) {
    const float limit = amount * amount;
    const Eight none = {};
    for (int32_t x = 0; x < width; x += kNoiseBlock) {
        Eight own[kVectors];
        Eight sums[kVectors] = {};
        Eight weights[kVectors] = {};
        for (int i = 0; i < kVectors; ++i) Load(centre.lightness + x + 8 * i, own[i]);
        for (const LabTap& tap : taps) {
            for (int i = 0; i < kVectors; ++i) {
                Eight other;
                Load(tap.lightness + x + 8 * i, other);
                const Eight difference = other - own[i];
                const Eight square = difference * difference;
                const Eight weight = square < limit ? (1 - square / limit) * tap.weight : none;
                sums[i] += difference * weight;
                weights[i] += weight;
            }
        }
        for (int i = 0; i < kVectors; ++i) {
            const Eight result = weights[i] > 0 ? own[i] + kPull * sums[i] / weights[i] : own[i];
            std::memcpy(lightness + x + 8 * i, &result, sizeof(Eight));
        }
    }
}

}  // namespace qm
