#include "selective/apply_corrections.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <type_traits>
#include <vector>

#include "base/vector_code.h"
#include "color/pixel_layout.h"
#include "pipeline/fetch_ahead.h"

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

// Says which classes belong to an order of the three inks: 1 for cyan <= magenta, 2 for magenta <=
// yellow, 4 for yellow <= cyan. Where two inks are equal, the orders on both sides of the tie give
// the same result. All three equal is 7, none true can't be.
class ClassByOrder {
 public:
    constexpr ClassByOrder(const std::array<uint32_t, 8>& classes) {
        for (int i = 0; i < 8; ++i) m_classes |= classes[i] << 4 * i;
    }
    // Shifting takes the place of a table here, because vectors of numbers can be shifted.
    int32_t operator[](int32_t order) const { return m_classes >> 4 * order & 15; }

 private:
    uint32_t m_classes = 0;
};

// The smallest ink makes a pixel red, green or blue, the largest makes it cyan, magenta or yellow.
struct SixColorClasses {
    static constexpr ClassByOrder kByLowest{{0, kRed, kGreen, kRed, kBlue, kBlue, kGreen, 0}};
    static constexpr ClassByOrder kByHighest{
        {0, kMagenta, kYellow, kYellow, kCyan, kMagenta, kCyan, 0}};

    template <class Sample>
    [[gnu::always_inline]] static void Weigh(int32_t order, int32_t lowToMiddle,
                                             int32_t middleToHigh, Part& part, int32_t x) {
        part.classes[0][x] = kByLowest[order];
        part.classes[1][x] = kByHighest[order];
        part.weights[0][x] = lowToMiddle;
        part.weights[1][x] = middleToHigh;
    }
};

// The weight of a range is the pixel's chroma at the centre of the range and falls to 0 at the
// centres beside it. So a hue between two of the six colours lies in the range between them and in
// that of the nearer colour. Weak colours take no part.
struct RangeClasses {
    // For hues that are nearer to the colour of the smallest or of the largest ink.
    static constexpr ClassByOrder kNearLowest{{0, 0, 4, 0, 8, 8, 4, 0}};
    static constexpr ClassByOrder kNearHighest{{0, 10, 2, 2, 6, 10, 6, 0}};
    static constexpr ClassByOrder kBetween{{0, 11, 3, 1, 7, 9, 5, 0}};

    template <class Sample>
    [[gnu::always_inline]] static void Weigh(int32_t order, int32_t lowToMiddle,
                                             int32_t middleToHigh, Part& part, int32_t x) {
        constexpr int32_t kWeakest = sizeof(Sample) == 1 ? 15 : 3840;
        const int32_t difference = lowToMiddle - middleToHigh;
        part.classes[0][x] = difference > 0 ? kNearLowest[order] : kNearHighest[order];
        part.classes[1][x] = kBetween[order];
        part.weights[0][x] = std::max(std::abs(difference) - kWeakest, 0);
        part.weights[1][x] = std::max(2 * std::min(lowToMiddle, middleToHigh) - kWeakest, 0);
    }
};

template <class Sample, class Classes>
[[gnu::always_inline]] inline void Classify(Part& part, int32_t count) {
    for (int32_t x = 0; x < count; ++x) {
        const int32_t cyan = part.inks[0][x];
        const int32_t magenta = part.inks[1][x];
        const int32_t yellow = part.inks[2][x];
        const int32_t low = std::min(std::min(cyan, magenta), yellow);
        const int32_t high = std::max(std::max(cyan, magenta), yellow);
        const int32_t middle = cyan + magenta + yellow - low - high;
        const int32_t order =
            (cyan <= magenta ? 1 : 0) + (magenta <= yellow ? 2 : 0) + (yellow <= cyan ? 4 : 0);
        Classes::template Weigh<Sample>(order, middle - low, high - middle, part, x);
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
            const Numbers ab = __builtin_shuffle(a, b, Numbers{0, 4, 1, 5});
            const Numbers cd = __builtin_shuffle(c, d, Numbers{0, 4, 1, 5});
            const Numbers yellow = __builtin_shuffle(__builtin_shuffle(a, b, Numbers{2, 6, 2, 6}),
                                                     __builtin_shuffle(c, d, Numbers{2, 6, 2, 6}),
                                                     Numbers{0, 1, 4, 5});
            Store(__builtin_shuffle(ab, cd, Numbers{0, 1, 4, 5}), &part.deltas[0][x]);
            Store(__builtin_shuffle(ab, cd, Numbers{2, 3, 6, 7}), &part.deltas[1][x]);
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
                    const Factors factors = __builtin_shuffle(m_factors[side][k], classes);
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
    Classify<Sample, std::conditional_t<Classes == kColorRanges, RangeClasses, SixColorClasses>>(
        part, whole);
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
void ApplyRecord(const CorrectionRecord<Classes>& record, const Rows<const Sample>& in,
                 const Rows<Sample>& out, std::optional<PixelPlace> place) {
    if (record.IsNeutral()) {
        CopyChannels(in, out);
        return;
    }
    const std::conditional_t<sizeof(Sample) == 1, DeltaSource8<Classes>, DeltaSource16<Classes>>
        deltas(record);
    const int32_t width = std::min(in.width, out.width);
    const bool isMasked = place && record.mask.region;
    std::vector<uint8_t> coverage(isMasked ? width : 0);
    for (int32_t row = 0; row < std::min(in.count, out.count); ++row) {
        if (isMasked && !record.mask.FillCoverage({place->x, place->y + row}, coverage)) {
            CopyChannels(in.Part(row, 1), out.Part(row, 1));
            continue;
        }
        for (int32_t left = 0; left < width; left += kPart) {
            const int32_t count = std::min(kPart, width - left);
            FetchAhead(in, row, left + 2 * kPart, kPart);
            FetchAhead(out, row, left + 2 * kPart, kPart);
            CorrectPart<Classes>(deltas, CutRow(in, row, left, count),
                                 CutRow(out, row, left, count),
                                 isMasked ? coverage.data() + left : nullptr);
        }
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
