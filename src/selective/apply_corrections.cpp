#include "selective/apply_corrections.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <limits>
#include <vector>

#include "color/pixel_layout.h"

namespace qm {
namespace {

// Amounts of cyan, magenta and yellow.
using Inks = std::array<int32_t, 3>;

// A pixel takes part in at most two of the classes of a record, with these weights. 0 is none.
struct ClassWeights {
    int first;
    int second;
    int32_t firstWeight;
    int32_t secondWeight;
};

// The order of the three inks, as a number: 1 for cyan <= magenta, 2 for magenta <= yellow, 4 for
// yellow <= cyan. Where two inks are equal, the orders on both sides of the tie give the same
// result. All three equal is 7, none true can't be.
struct SortedInks {
    int order;
    int32_t lowToMiddle;
    int32_t middleToHigh;

    explicit SortedInks(const Inks& inks) {
        const int32_t low = std::min({inks[0], inks[1], inks[2]});
        const int32_t high = std::max({inks[0], inks[1], inks[2]});
        const int32_t middle = inks[0] + inks[1] + inks[2] - low - high;
        order =
            int{inks[0] <= inks[1]} | int{inks[1] <= inks[2]} << 1 | int{inks[2] <= inks[0]} << 2;
        lowToMiddle = middle - low;
        middleToHigh = high - middle;
    }
};

// The smallest ink makes a pixel red, green or blue, the largest makes it cyan, magenta or yellow.
template <class Sample>
ClassWeights WeighSixColors(const Inks& inks) {
    constexpr uint8_t kByLowest[8] = {0, kRed, kGreen, kRed, kBlue, kBlue, kGreen, 0};
    constexpr uint8_t kByHighest[8] = {0, kMagenta, kYellow, kYellow, kCyan, kMagenta, kCyan, 0};
    const SortedInks sorted(inks);
    return {kByLowest[sorted.order], kByHighest[sorted.order], sorted.lowToMiddle,
            sorted.middleToHigh};
}

// The weight of a range is the pixel's chroma at the centre of the range and falls to 0 at the
// centres beside it. So a hue between two of the six colours lies in the range between them and in
// that of the nearer colour. Weak colours take no part.
template <class Sample>
ClassWeights WeighRanges(const Inks& inks) {
    constexpr int32_t kWeakest = sizeof(Sample) == 1 ? 15 : 3840;
    // Ranges of the colour at the lowest ink, the colour at the highest, and the one between.
    constexpr uint8_t kByLowest[8] = {0, 0, 4, 0, 8, 8, 4, 0};
    constexpr uint8_t kByHighest[8] = {0, 10, 2, 2, 6, 10, 6, 0};
    constexpr uint8_t kBetween[8] = {0, 11, 3, 1, 7, 9, 5, 0};
    const SortedInks sorted(inks);
    const int32_t difference = sorted.lowToMiddle - sorted.middleToHigh;
    return {difference > 0 ? kByLowest[sorted.order] : kByHighest[sorted.order],
            kBetween[sorted.order], std::max(std::max(difference, -difference) - kWeakest, 0),
            std::max(2 * std::min(sorted.lowToMiddle, sorted.middleToHigh) - kWeakest, 0)};
}

void AddClass(const ColorClassTable& table, int32_t weight, uint8_t, Inks& inks) {
    const auto& step = table.steps[weight];
    for (int ink = 0; ink < 3; ++ink) inks[ink] += step[ink];
}

void AddClass(const ColorClassTable& table, int32_t weight, uint16_t, Inks& inks) {
    if (!table.isActive) return;
    std::array<int32_t, kColorComponents> deltas;
    for (int i = 0; i < kColorComponents; ++i) {
        deltas[i] = static_cast<int32_t>(static_cast<float>(weight) * table.factors[i] + 0.5f);
    }
    inks[0] += deltas[kGreen] + deltas[kBlue] + deltas[kCyan];
    inks[1] += deltas[kRed] + deltas[kBlue] + deltas[kMagenta];
    inks[2] += deltas[kRed] + deltas[kGreen] + deltas[kYellow];
}

template <int Classes, class Sample, ClassWeights (*Weigh)(const Inks&)>
void ApplyRecord(const CorrectionRecord<Classes>& record, const Rows<const Sample>& in,
                 const Rows<Sample>& out, std::optional<PixelPlace> place) {
    if (record.IsNeutral()) {
        CopyChannels(in, out);
        return;
    }
    constexpr uint32_t kFull = std::numeric_limits<Sample>::max();
    const int32_t width = std::min(in.width, out.width);
    const bool isMasked = place && record.mask.region;
    std::vector<uint8_t> coverage(isMasked ? width : 0);
    for (int32_t row = 0; row < std::min(in.count, out.count); ++row) {
        if (isMasked && !record.mask.FillCoverage({place->x, place->y + row}, coverage)) {
            CopyChannels(in.Part(row, 1), out.Part(row, 1));
            continue;
        }
        const Sample* source = in.Row(row);
        Sample* destination = out.Row(row);
        for (int32_t x = 0; x < width; ++x) {
            Inks inks;
            for (int i = 0; i < 3; ++i) {
                inks[i] = static_cast<int32_t>(kFull) - source[i * in.planeStep];
            }
            const ClassWeights weights = Weigh(inks);
            AddClass(record.tables[weights.first], weights.firstWeight, Sample{}, inks);
            AddClass(record.tables[weights.second], weights.secondWeight, Sample{}, inks);
            for (int i = 0; i < 3; ++i) {
                uint32_t value = kFull - std::clamp<int32_t>(inks[i], 0, kFull);
                if (isMasked) {
                    // The full effect at 16 bits is 65280, so the source keeps a trace.
                    const uint32_t share = coverage[x] * (sizeof(Sample) == 1 ? 1u : 256u);
                    value =
                        source[i * in.planeStep] * (kFull - share) / kFull + value * share / kFull;
                }
                destination[i * out.planeStep] = static_cast<Sample>(value);
            }
            source += in.pixelStep;
            destination += out.pixelStep;
        }
    }
}

}  // namespace

template <class Sample>
void ApplySixColorTable(const SixColorTableRecord& tables, const Rows<const Sample>& in,
                        const Rows<Sample>& out, std::optional<PixelPlace> place) {
    ApplyRecord<kColorComponents, Sample, WeighSixColors<Sample>>(tables, in, out, place);
}

template <class Sample>
void ApplyRangeTables(const RangeCorrectionRecord& tables, const Rows<const Sample>& in,
                      const Rows<Sample>& out, std::optional<PixelPlace> place) {
    ApplyRecord<kColorRanges, Sample, WeighRanges<Sample>>(tables, in, out, place);
}

template void ApplySixColorTable(const SixColorTableRecord&, const Rows<const uint8_t>&,
                                 const Rows<uint8_t>&, std::optional<PixelPlace>);
template void ApplySixColorTable(const SixColorTableRecord&, const Rows<const uint16_t>&,
                                 const Rows<uint16_t>&, std::optional<PixelPlace>);
template void ApplyRangeTables(const RangeCorrectionRecord&, const Rows<const uint8_t>&,
                               const Rows<uint8_t>&, std::optional<PixelPlace>);
template void ApplyRangeTables(const RangeCorrectionRecord&, const Rows<const uint16_t>&,
                               const Rows<uint16_t>&, std::optional<PixelPlace>);

}  // namespace qm
