#include "engine/selective/apply_corrections.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <type_traits>
#include <vector>

#include "engine/base/threads/vector_code.h"
#include "engine/color/pixel_layout.h"
#include "engine/image/fetch_ahead.h"
#include "engine/selective/color_classes.h"

namespace qm {
namespace {

constexpr int32_t kPart = 256;  // pixels that are worked on at a time
constexpr int32_t kGroup = 8;   // of these, in one vector

// The pixels of a part of a row: amounts of cyan, magenta and yellow, and the classes of the
// correction that they take part in. There are at most two, with these weights; 0 is none.
struct Part {
    std::array<std::array<int32_t, kPart>, 3> inks;
    std::array<std::array<int32_t, kPart>, 2> classes;
    std::array<std::array<int32_t, kPart>, 2> weights;
    std::array<std::array<int32_t, kPart>, 3> deltas;  // what the correction adds to the inks
};

template <class Sample, int Classes>
[[gnu::always_inline]] inline void Classify(Part& part, int32_t count) {
    for (int32_t x = 0; x < count; ++x) {
        const int32_t cyan = part.inks[0][x];
        const int32_t magenta = part.inks[1][x];
        const int32_t yellow = part.inks[2][x];
        const int32_t low = std::min(std::min(cyan, magenta), yellow);
        const int32_t high = std::max(std::max(cyan, magenta), yellow);
        const int32_t middle = cyan + magenta + yellow - low - high;
        const int32_t lowToMiddle = middle - low;
        const int32_t middleToHigh = high - middle;
        const int32_t order =
            (cyan <= magenta ? 1 : 0) + (magenta <= yellow ? 2 : 0) + (yellow <= cyan ? 4 : 0);
        if constexpr (Classes == kColorRanges) {
            constexpr int32_t kWeakest = RangeClasses::kWeakest<Sample>;
            const int32_t difference = lowToMiddle - middleToHigh;
            part.classes[0][x] = difference > 0 ? RangeClasses::kNearLowest[order]
                                                : RangeClasses::kNearHighest[order];
            part.classes[1][x] = RangeClasses::kBetween[order];
            part.weights[0][x] = std::max(std::abs(difference) - kWeakest, 0);
            part.weights[1][x] = std::max(2 * std::min(lowToMiddle, middleToHigh) - kWeakest, 0);
        } else {
            part.classes[0][x] = SixColorClasses::kByLowest[order];
            part.classes[1][x] = SixColorClasses::kByHighest[order];
            part.weights[0][x] = lowToMiddle;
            part.weights[1][x] = middleToHigh;
        }
    }
}

// Between arrays and vectors.
template <class Vector>
[[gnu::always_inline]] inline void Load(const int32_t* numbers, Vector& vector) {
    std::memcpy(&vector, numbers, sizeof(vector));
}
template <class Vector>
[[gnu::always_inline]] inline void Store(const Vector& vector, int32_t* numbers) {
    std::memcpy(numbers, &vector, sizeof(vector));
}

// Looks the deltas up by class and weight.
template <int Classes>
class DeltaSource8 {
 public:
    explicit DeltaSource8(const CorrectionRecord<Classes>& record)
        : m_tables(record.tables.data()) {}

    [[gnu::always_inline]] void Fill(Part& part, int32_t count) const {
        for (int32_t x = 0; x < count; x += 4) {
            const Numbers a = LookUp(part, x);
            const Numbers b = LookUp(part, x + 1);
            const Numbers c = LookUp(part, x + 2);
            const Numbers d = LookUp(part, x + 3);
            // From pixels with three inks each to inks with four pixels each.
            const Numbers ab = __builtin_shufflevector(a, b, 0, 4, 1, 5);
            const Numbers cd = __builtin_shufflevector(c, d, 0, 4, 1, 5);
            const Numbers yellow =
                __builtin_shufflevector(__builtin_shufflevector(a, b, 2, 6, 2, 6),
                                        __builtin_shufflevector(c, d, 2, 6, 2, 6), 0, 1, 4, 5);
            Store(__builtin_shufflevector(ab, cd, 0, 1, 4, 5), &part.deltas[0][x]);
            Store(__builtin_shufflevector(ab, cd, 2, 3, 6, 7), &part.deltas[1][x]);
            Store(yellow, &part.deltas[2][x]);
        }
    }

 private:
    using Numbers [[gnu::vector_size(16)]] = int32_t;

    [[gnu::always_inline]] Numbers LookUp(const Part& part, int32_t x) const {
        Numbers steps[2];
        for (int side = 0; side < 2; ++side) {
            const ColorClassTable& table = m_tables[part.classes[side][x]];
            Load(table.steps[part.weights[side][x]].data(), steps[side]);
        }
        return steps[0] + steps[1];
    }

    const ColorClassTable* m_tables;
};

// Multiplies weights by the factors of the class, because there are too many for tables. Works on
// eight pixels at a time: the factors of as many classes fit into one vector, and a shuffle looks
// all eight up. Of twelve ranges, those with even numbers are always in the first place of a pixel
// and the others in the second.
template <int Classes>
class DeltaSource16 {
 public:
    explicit DeltaSource16(const CorrectionRecord<Classes>& record) {
        for (int i = 0; i < Classes; ++i) {
            for (int side = 0; side < 2; ++side) {
                if (kIsHalved && i % 2 != side) continue;
                for (int k = 0; k < kColorComponents; ++k) {
                    m_factors[side][k][kIsHalved ? i / 2 : i] = record.tables[i].factors[k];
                }
            }
        }
    }

    [[gnu::always_inline]] void Fill(Part& part, int32_t count) const {
        for (int32_t x = 0; x < count; x += kGroup) {
            Numbers amounts[kColorComponents] = {};
            for (int side = 0; side < 2; ++side) {
                Numbers classes;
                Numbers weights;
                Load(&part.classes[side][x], classes);
                Load(&part.weights[side][x], weights);
                if (kIsHalved) classes >>= 1;
                for (int k = 0; k < kColorComponents; ++k) {
                    Factors factors;
                    PickNumbers(m_factors[side][k], classes, factors);
                    amounts[k] += __builtin_convertvector(
                        __builtin_convertvector(weights, Factors) * factors + 0.5f, Numbers);
                }
            }
            Store(amounts[kGreen] + amounts[kBlue] + amounts[kCyan], &part.deltas[0][x]);
            Store(amounts[kRed] + amounts[kBlue] + amounts[kMagenta], &part.deltas[1][x]);
            Store(amounts[kRed] + amounts[kGreen] + amounts[kYellow], &part.deltas[2][x]);
        }
    }

 private:
    static constexpr bool kIsHalved = Classes > kGroup;
    using Factors [[gnu::vector_size(4 * kGroup)]] = float;
    using Numbers [[gnu::vector_size(4 * kGroup)]] = int32_t;

    Factors m_factors[2][kColorComponents] = {};
};

// Corrects up to `kPart` pixels of one row. `coverage` is null without a mask.
template <int Classes, class Sample, class Deltas>
QM_WIDE_VECTORS void CorrectPart(const Deltas& deltas, const Rows<const Sample>& in,
                                 const Rows<Sample>& out, const uint8_t* coverage) {
    constexpr int32_t kFull = std::numeric_limits<Sample>::max();
    const int32_t count = in.width;
    const ptrdiff_t inStep = in.pixelStep;
    const ptrdiff_t outStep = out.pixelStep;
    Part part;
    for (int i = 0; i < 3; ++i) {
        const Sample* source = in.Row(0, i);
        for (int32_t x = 0; x < count; ++x) part.inks[i][x] = kFull - source[x * inStep];
    }
    // Deltas are found for groups of pixels; those behind the last one are black.
    const int32_t whole = (count + kGroup - 1) / kGroup * kGroup;
    for (auto& ink : part.inks) std::fill(ink.begin() + count, ink.begin() + whole, 0);
    Classify<Sample, Classes>(part, whole);
    deltas.Fill(part, whole);
    for (int i = 0; i < 3; ++i) {
        Sample* __restrict destination = out.Row(0, i);
        if (coverage == nullptr) {
            for (int32_t x = 0; x < count; ++x) {
                const int32_t ink = part.inks[i][x] + part.deltas[i][x];
                destination[x * outStep] =
                    static_cast<Sample>(kFull - std::min(std::max(ink, 0), kFull));
            }
            continue;
        }
        for (int32_t x = 0; x < count; ++x) {
            // The full effect at 16 bits is 65280, so the source keeps a trace.
            const uint32_t share = coverage[x] * (sizeof(Sample) == 1 ? 1u : 256u);
            const uint32_t source = kFull - part.inks[i][x];
            const int32_t ink = part.inks[i][x] + part.deltas[i][x];
            const uint32_t corrected = kFull - std::min(std::max(ink, 0), kFull);
            destination[x * outStep] =
                static_cast<Sample>(source * (kFull - share) / kFull + corrected * share / kFull);
        }
    }
}

template <int Classes, class Sample>
void CorrectRow(const CorrectionRecord<Classes>& record, const Rows<const Sample>& in,
                const Rows<Sample>& out, const uint8_t* coverage) {
    const std::conditional_t<sizeof(Sample) == 1, DeltaSource8<Classes>, DeltaSource16<Classes>>
        deltas(record);
    for (int32_t left = 0; left < in.width; left += kPart) {
        const int32_t count = std::min(kPart, in.width - left);
        FetchAhead(in, 0, left + 2 * kPart, kPart);
        FetchAhead(out, 0, left + 2 * kPart, kPart);
        CorrectPart<Classes>(deltas, CutRow(in, 0, left, count), CutRow(out, 0, left, count),
                             coverage != nullptr ? coverage + left : nullptr);
    }
}

template <int Classes, class Sample>
void ApplyRecord(const CorrectionRecord<Classes>& record, const Rows<const Sample>& in,
                 const Rows<Sample>& out, std::optional<PixelPlace> place) {
    if (record.IsNeutral()) {
        CopyChannels(in, out);
        return;
    }
    const int32_t width = std::min(in.width, out.width);
    const bool isMasked = place && record.mask.region;
    std::vector<uint8_t> coverage(isMasked ? width : 0);
    for (int32_t row = 0; row < std::min(in.count, out.count); ++row) {
        if (isMasked && !record.mask.FillCoverage({place->x, place->y + row}, coverage)) {
            CopyChannels(in.Part(row, 1), out.Part(row, 1));
            continue;
        }
        CorrectRow(record, CutRow(in, row, 0, width), CutRow(out, row, 0, width),
                   isMasked ? coverage.data() : nullptr);
    }
}

}  // namespace

template <class Sample>
void ApplySixColorTable(const SixColorTableRecord& tables, const Rows<const Sample>& in,
                        const Rows<Sample>& out, std::optional<PixelPlace> place) {
    ApplyRecord(tables, in, out, place);
}

template <class Sample>
void ApplyRangeTables(const RangeCorrectionRecord& tables, const Rows<const Sample>& in,
                      const Rows<Sample>& out, std::optional<PixelPlace> place) {
    ApplyRecord(tables, in, out, place);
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
