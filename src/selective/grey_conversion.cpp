/*
 * Turns rows of colour into grey, either by fixed weights or by the mean of the three channels,
 * taken as they are or after a selective correction. A GreyConversion prepares its tables once,
 * from settings, and Apply then only reads them. One current object, made from the global settings
 * at the first request, is shared by callers until PrepareGreyConversion replaces it.
 */
#include "selective/grey_conversion.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>
#include <vector>

#include "color/pixel_layout.h"
#include "selective/apply_corrections.h"

namespace qm {
namespace {

// Whoever holds a copy of the pointer keeps that object alive after a replacement.
std::shared_ptr<const GreyConversion> gCurrentGreyConversion;

template <class Sample>
Sample Mean(Sample red, Sample green, Sample blue) {
    // Adding 1 rounds to the nearest: 10, 10 and 12 give 33 / 3 = 11. Three 16-bit samples need
    // the wider sum.
    return static_cast<Sample>((uint32_t{red} + green + blue + 1) / 3);
}

}  // namespace

GreyConversionSettings gGreyConversionSettings;

void RepairGreyConversionSettings(GreyConversionSettings& settings) {
    const GreyConversionSettings defaults;
    // The test is negated so that NaN, which fails the comparison, also brings back the defaults.
    // Only the sum counts: 1.5, -0.5 and 0 pass.
    const auto& weights = settings.weights;
    // Sums of decimal fractions miss 1 by a few of the last bits.
    if (!(std::abs(weights[0] + weights[1] + weights[2] - 1) < 1e-6)) {
        settings.weights = defaults.weights;
    }
    std::ranges::copy(defaults.reserved4, settings.reserved4);
    std::ranges::copy(defaults.reserved104, settings.reserved104);
    std::ranges::copy(defaults.reserved520, settings.reserved520);
}

GreyConversion::GreyConversion(const GreyConversionSettings& settings)
    : m_weights(settings.weights) {
    // A table mode is taken on only if its tables aren't neutral; otherwise m_mode keeps its
    // initial value.
    if (settings.mode == kSixColorGrey) {
        m_sixColorTables = BuildSixColorTables(settings.sixColorTable);
        if (!m_sixColorTables.IsNeutral()) m_mode = kSixColorGrey;
    } else if (settings.mode == kTwelveColorGrey) {
        m_rangeTables = BuildSelectiveColorTables(settings.twelveColorTable);
        if (!m_rangeTables.IsNeutral()) m_mode = kTwelveColorGrey;
    } else if (settings.mode == kWeightedGrey) {
        m_mode = kWeightedGrey;
    }
}

// Runs the pixel through Apply as an image of one pixel, so single values and whole rows follow
// the same arithmetic.
template <class Sample>
Sample GreyConversion::ComputeGreyValue(Sample red, Sample green, Sample blue) const {
    const std::array<Sample, 3> pixel{red, green, blue};
    Sample grey = 0;
    Apply<Sample>(InterleavedRows(pixel.data(), 1, 1, 3), InterleavedRows(&grey, 1, 1, 1));
    return grey;
}
template uint8_t GreyConversion::ComputeGreyValue(uint8_t, uint8_t, uint8_t) const;
template uint16_t GreyConversion::ComputeGreyValue(uint16_t, uint16_t, uint16_t) const;

template <class Sample>
void GreyConversion::Apply(const Rows<const Sample>& in, const Rows<Sample>& out) const {
    constexpr double kFull = std::numeric_limits<Sample>::max();
    constexpr int32_t kPart = 512;  // pixels that are corrected at a time
    std::array<Sample, 3 * kPart> corrected;
    const int32_t width = std::min(in.width, out.width);
    for (int32_t row = 0; row < std::min(in.count, out.count); ++row) {
        for (int32_t left = 0; left < width; left += kPart) {
            Rows<const Sample> part = CutRow(in, row, left, std::min(kPart, width - left));
            // The kernels get no place in the image, so a mask in the tables doesn't count.
            // Afterwards `part` points at the buffer, and the loop below reads corrected and plain
            // pixels alike.
            if (m_mode == kSixColorGrey || m_mode == kTwelveColorGrey) {
                const auto target = PlanarRows(corrected.data(), part.width, 1, 3);
                if (m_mode == kSixColorGrey) {
                    ApplySixColorTable(m_sixColorTables, part, target);
                } else {
                    ApplyRangeTables(m_rangeTables, part, target);
                }
                part = target;
            }
            for (int32_t x = 0; x < part.width; ++x) {
                const Sample red = part.At(x, 0, 0);
                const Sample green = part.At(x, 0, 1);
                const Sample blue = part.At(x, 0, 2);
                if (m_mode == kWeightedGrey) {
                    // The order of the sum decides the last bit.
                    const double grey =
                        blue * m_weights[2] + green * m_weights[1] + red * m_weights[0];
                    // The fraction is dropped: 100, 50, 25 with weights 0.5, 0.25, 0.25 make 68.75
                    // and give 68. Single weights may be negative or above 1, hence the limits.
                    out.At(left + x, row) = static_cast<Sample>(std::clamp(grey, 0.0, kFull));
                } else {
                    out.At(left + x, row) = Mean(red, green, blue);
                }
            }
        }
    }
}
template void GreyConversion::Apply(const Rows<const uint8_t>&, const Rows<uint8_t>&) const;
template void GreyConversion::Apply(const Rows<const uint16_t>&, const Rows<uint16_t>&) const;

// Once an object exists, changed settings take effect only through this call. The old object isn't
// altered, so work in progress keeps its tables.
void PrepareGreyConversion() {
    gCurrentGreyConversion = std::make_shared<const GreyConversion>(gGreyConversionSettings);
}

std::shared_ptr<const GreyConversion> CurrentGreyConversion() {
    if (!gCurrentGreyConversion) PrepareGreyConversion();
    return gCurrentGreyConversion;
}

bool IsGreyConversionActive() { return CurrentGreyConversion()->IsActive(); }

}  // namespace qm
