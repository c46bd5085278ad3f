// `NoiseReductionStage` quietens camera raw pictures: it averages the colour of neighbours with
// similar colour and pulls lightness towards neighbours of similar lightness, in CIE Lab. The final
// image and the preview use it on 16-bit RGB rows before the tone corrections.
#pragma once

#include <array>
#include <atomic>
#include <cstdint>

#include "engine/image/rows.h"

namespace qm {

struct ImageJob;

struct NoiseReductionSettings {
    int colorAmount = 0;        // 0 to 100; 0 leaves colour alone
    int luminanceAmount = 0;    // 0 to 100; 0 leaves lightness alone
    double scale = 1;           // pixels of the rows for each pixel of the finished image
    double exposureFactor = 1;  // of the raw development
    // XYZ of the working space's red, green and blue.
    std::array<std::array<float, 3>, 3> colorants{
        {{0.6097F, 0.3111F, 0.0195F}, {0.2053F, 0.6257F, 0.0609F}, {0.1492F, 0.0632F, 0.7446F}}};

    // Off for pictures that are not camera raw and for quick views.
    static NoiseReductionSettings FromJob(const ImageJob& job);
};

class NoiseReductionStage {
 public:
    explicit NoiseReductionStage(const NoiseReductionSettings& settings);

    bool IsNeutral() const;
    int ContextRows() const;

    // Writes the rows of `in` from `firstRow` on to `out`, which may be the same memory. `in` holds
    // `ContextRows()` more rows on both sides; where there are fewer, the last one counts for the
    // missing ones. False, and `out` unchanged, when `cancel` (may be null) was set meanwhile
    // or the colorants lie in one plane.
    bool Apply(const Rows<const uint16_t>& in, int32_t firstRow, const Rows<uint16_t>& out,
               const std::atomic<bool>* cancel = nullptr) const;

 private:
    // One of the two filters: differences from `amount` on don't mix, weights fall with `sigma`.
    struct Filter {
        float amount = 0;
        float sigma = 0;
        int step = 1;
        int radius = 0;
    };

    NoiseReductionSettings m_settings;
    Filter m_chroma;
    Filter m_luminance;
};

}  // namespace qm
