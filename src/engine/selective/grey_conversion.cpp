#include "engine/selective/grey_conversion.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/base/session_value.h"
#include "engine/base/threads/vector_code.h"
#include "engine/color/pixel_layout.h"
#include "engine/selective/apply_corrections.h"

namespace qm {
namespace {

std::shared_ptr<const GreyConversion> gCurrentGreyConversion;

// Calls `mix(red, green, blue)` for each pixel of one row.
template <class Sample, class Mix>
[[gnu::always_inline]] inline void MixChannels(const Rows<const Sample>& in,
                                               const Rows<Sample>& out, const Mix& mix) {
    const Sample* red = in.Row(0, 0);
    const Sample* green = in.Row(0, 1);
    const Sample* blue = in.Row(0, 2);
    Sample* grey = out.data;
    const int32_t width = in.width;
    const ptrdiff_t step = in.pixelStep;
    const ptrdiff_t greyStep = out.pixelStep;
    for (int32_t x = 0; x < width; ++x) {
        grey[x * greyStep] = mix(red[x * step], green[x * step], blue[x * step]);
    }
}

template <class Sample>
QM_WIDE_VECTORS void WeighChannels(std::array<double, 3> weights, const Rows<const Sample>& in,
                                   const Rows<Sample>& out) {
    constexpr double kFull = std::numeric_limits<Sample>::max();
    MixChannels(in, out, [&](Sample red, Sample green, Sample blue) {
        // The order of the sum decides the last bit.
        const double grey = blue * weights[2] + green * weights[1] + red * weights[0];
        return static_cast<Sample>(static_cast<int32_t>(std::min(std::max(grey, 0.0), kFull)));
    });
}

template <class Sample>
QM_WIDE_VECTORS void AverageChannels(const Rows<const Sample>& in, const Rows<Sample>& out) {
    MixChannels(in, out, [](Sample red, Sample green, Sample blue) {
        return static_cast<Sample>((uint32_t{red} + green + blue + 1) / 3);
    });
}

GreyConversionSettings gSettings;

}  // namespace

const GreyConversionSettings& gGreyConversionSettings = gSettings;
const SessionValue kGreyConversionSettingsValue(gSettings);
GreyConversionSettings& WritableGreyConversionSettings() { return gSettings; }

void RepairGreyConversionSettings(GreyConversionSettings& settings) {
    const GreyConversionSettings defaults;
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
    constexpr int32_t kPart = 512;  // pixels that are corrected at a time
    std::array<Sample, 3 * kPart> corrected;
    const int32_t width = std::min(in.width, out.width);
    for (int32_t row = 0; row < std::min(in.count, out.count); ++row) {
        for (int32_t left = 0; left < width; left += kPart) {
            Rows<const Sample> part = CutRow(in, row, left, std::min(kPart, width - left));
            if (m_mode == kSixColorGrey || m_mode == kTwelveColorGrey) {
                const auto target = PlanarRows(corrected.data(), part.width, 1, 3);
                if (m_mode == kSixColorGrey) {
                    ApplySixColorTable(m_sixColorTables, part, target);
                } else {
                    ApplyRangeTables(m_rangeTables, part, target);
                }
                part = target;
            }
            const Rows<Sample> target = CutRow(out, row, left, part.width);
            if (m_mode == kWeightedGrey) {
                WeighChannels(m_weights, part, target);
            } else {
                AverageChannels(part, target);
            }
        }
    }
}
template void GreyConversion::Apply(const Rows<const uint8_t>&, const Rows<uint8_t>&) const;
template void GreyConversion::Apply(const Rows<const uint16_t>&, const Rows<uint16_t>&) const;

void PrepareGreyConversion() {
    gCurrentGreyConversion = std::make_shared<const GreyConversion>(gGreyConversionSettings);
}

std::shared_ptr<const GreyConversion> CurrentGreyConversion() {
    if (!gCurrentGreyConversion) PrepareGreyConversion();
    return gCurrentGreyConversion;
}

bool IsGreyConversionActive() { return CurrentGreyConversion()->IsActive(); }

}  // namespace qm
