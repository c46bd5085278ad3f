// The inner loops of `NoiseReductionStage`: averages over neighbours that are alike, for a whole
// row.
#pragma once

#include <cstdint>
#include <span>

namespace qm {

// Rows may be read and written up to the next multiple of this many pixels.
constexpr int32_t kNoiseBlock = 16;

// A neighbour of each pixel, seen as a row that is moved by its distance.
struct LabTap {
    const float* lightness;
    const float* a;
    const float* b;
    float weight;
};

// Writes the mean a and b over the neighbours whose colour differs from the pixel's own, `centre`,
// by less than `amount`.
void AverageColor(const LabTap& centre, std::span<const LabTap> taps, float amount, int32_t width,
                  float* a, float* b);

// Pulls the lightness towards neighbours that differ by less than `amount`, the more the less they
// differ. Uses the lightness of the taps only.
void PullLightness(const LabTap& centre, std::span<const LabTap> taps, float amount, int32_t width,
                   float* lightness);

}  // namespace qm
