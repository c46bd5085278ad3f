#include "engine/selective/corrections_in_registers.h"

#include <array>

#include "engine/image/fetch_ahead.h"
#include "engine/image/sample_registers.h"
#include "engine/selective/color_classes.h"

namespace qm {

#ifdef QM_WIDE_REGISTERS
namespace {

using namespace wide;

// Half of the classes can stand on each side of a pixel. There they are counted as slots.
template <int Classes>
constexpr int SlotOf(int colorClass) {
    return Classes == kColorRanges ? colorClass / 2 : colorClass % 3;
}
template <int Classes>
constexpr int ClassOf(int side, int slot) {
    return Classes == kColorRanges ? 2 * slot + side : 3 * side + slot;
}

// As many bytes as one instruction can choose from.
using Page = std::array<int8_t, 128>;

// Steps of 8 bits have ties that were rounded in doubles, some up and some down, so no formula
// gives them all and they are looked up. A step doesn't fit into a byte, but those of 16 weights in
// a row lie close together. So it is taken apart into `kCoarseUnit * coarse + fine`, where all 16
// have the same coarse part. Both parts stay within 7 bits, which lets the two sides be added as
// bytes.
constexpr int kCoarseUnit = 32;
// A page of fine parts holds one level of weights for a pair of slots. So neighbouring pixels need
// few pages, whether they have a strong colour in common or are grain of all hues.
constexpr int kLevelWeights = 64;
constexpr int kLevels = 256 / kLevelWeights;
template <int Classes>
constexpr int kPairs = (Classes / 2 + 1) / 2;

struct alignas(64) SideTables {
    float factors[kColorComponents][kLanes<float>];  // by component and slot
    Page coarse[3];                                  // by ink; at 16 * slot + weight / 16
    Page fine[kLevels][kPairs<kColorRanges>][3];     // by level, pair and ink
};

// False if the steps are too steep.
bool SplitSteps(const ColorClassTable& table, int slot, SideTables& side) {
    const auto fits = [](int32_t part) { return part >= -64 && part < 64; };
    for (int ink = 0; ink < 3; ++ink) {
        for (int weight = 0; weight < 256; ++weight) {
            const int32_t middle = table.steps[weight / 16 * 16 + 8][ink];
            const int32_t coarse =
                (middle + (middle < 0 ? -kCoarseUnit : kCoarseUnit) / 2) / kCoarseUnit;
            const int32_t fine = table.steps[weight][ink] - kCoarseUnit * coarse;
            if (!fits(coarse) || !fits(fine)) return false;
            side.coarse[ink][16 * slot + weight / 16] = static_cast<int8_t>(coarse);
            Page& page = side.fine[weight / kLevelWeights][slot / 2][ink];
            page[slot % 2 * kLevelWeights + weight % kLevelWeights] = static_cast<int8_t>(fine);
        }
    }
    return true;
}

}  // namespace

struct RegisterTables {
    SideTables sides[2];
    bool hasSteps;  // `coarse` and `fine` hold all of them
};

namespace {

using Bytes = Register<uint8_t>;
using Words = Register<uint16_t>;

template <class Sample>
struct Sides {
    Register<Sample> slots[2];
    Register<Sample> weights[2];
};

template <class Vector>
QM_IN_REGISTERS Vector Min(Vector a, Vector b) {
    return a < b ? a : b;
}
template <class Vector>
QM_IN_REGISTERS Vector Max(Vector a, Vector b) {
    return a > b ? a : b;
}

// One half (0 or 1) of the samples as numbers of twice their size, with `upper` as their upper
// bits. Which samples belong to a half is of no concern, since `Narrow` puts them back in their
// places.
QM_IN_REGISTERS Register<int16_t> Widen(Register<uint8_t> samples, int half,
                                        Register<uint8_t> upper = Register<uint8_t>{}) {
    return As<int16_t>(half == 0 ? _mm512_unpacklo_epi8(Bits(samples), Bits(upper))
                                 : _mm512_unpackhi_epi8(Bits(samples), Bits(upper)));
}
QM_IN_REGISTERS Register<int32_t> Widen(Register<uint16_t> samples, int half) {
    return As<int32_t>(half == 0 ? _mm512_unpacklo_epi16(Bits(samples), __m512i{})
                                 : _mm512_unpackhi_epi16(Bits(samples), __m512i{}));
}

// Limits the numbers to the range of samples.
QM_IN_REGISTERS Register<uint8_t> Narrow(const Register<int16_t> (&halves)[2]) {
    return As<uint8_t>(_mm512_packus_epi16(Bits(halves[0]), Bits(halves[1])));
}
QM_IN_REGISTERS Register<uint16_t> Narrow(const Register<int32_t> (&halves)[2]) {
    return As<uint16_t>(_mm512_packus_epi32(Bits(halves[0]), Bits(halves[1])));
}

template <int Classes, const ClassByOrder& kClasses, class Sample>
QM_IN_REGISTERS Register<Sample> FindSlots(Register<Sample> orders) {
    constexpr auto slot = [](int order) {
        return static_cast<Sample>(SlotOf<Classes>(kClasses[order]));
    };
    constexpr Register<Sample> kSlots{slot(0), slot(1), slot(2), slot(3),
                                      slot(4), slot(5), slot(6), slot(7)};
    return __builtin_shuffle(kSlots, orders);
}

// As in the portable form, but on the samples themselves: the largest is the smallest ink.
template <int Classes, class Sample>
QM_IN_REGISTERS Sides<Sample> Classify(const Pixels<Sample>& pixels) {
    using Samples = Register<Sample>;
    const auto& [red, green, blue] = pixels.planes;
    const Samples largest = Max(Max(red, green), blue);
    const Samples smallest = Min(Min(red, green), blue);
    const Samples middle = Max(Min(red, green), Min(Max(red, green), blue));
    const Samples lowToMiddle = largest - middle;
    const Samples middleToHigh = middle - smallest;
    Samples order = red >= green ? Samples{} + 1 : Samples{};
    order = green >= blue ? order + 2 : order;
    order = blue >= red ? order + 4 : order;
    if constexpr (Classes == kColorRanges) {
        const Samples weakest = Samples{} + RangeClasses::kWeakest<Sample>;
        const Samples lesser = Min(lowToMiddle, middleToHigh);  // at most half of the range
        const Samples difference = Max(lowToMiddle, middleToHigh) - lesser;
        return {{lowToMiddle > middleToHigh
                     ? FindSlots<Classes, RangeClasses::kNearLowest, Sample>(order)
                     : FindSlots<Classes, RangeClasses::kNearHighest, Sample>(order),
                 FindSlots<Classes, RangeClasses::kBetween, Sample>(order)},
                {Max(difference, weakest) - weakest, Max(lesser + lesser, weakest) - weakest}};
    } else {
        return {{FindSlots<Classes, SixColorClasses::kByLowest, Sample>(order),
                 FindSlots<Classes, SixColorClasses::kByHighest, Sample>(order)},
                {lowToMiddle, middleToHigh}};
    }
}

// Replaces the chosen places by what the page has there.
QM_IN_REGISTERS Bytes LookUp(const Page& page, Bytes places, __mmask64 chosen = ~__mmask64{0}) {
    return As<uint8_t>(_mm512_mask2_permutex2var_epi8(_mm512_load_si512(&page[0]), Bits(places),
                                                      chosen, _mm512_load_si512(&page[64])));
}

// Every pixel belongs to one page, which turns its place into the fine part.
template <int Classes>
QM_IN_REGISTERS void AddFineParts(const SideTables& tables, Bytes slots, Bytes weights,
                                  Bytes (&sums)[3]) {
    static_assert(kLevelWeights == 1 << 6);
    const Bytes places = As<uint8_t>(As<uint16_t>(slots & 1) << 6) | (weights & 0x3F);
    const Bytes pages = (weights & 0xC0) | (slots & 6);
    Bytes parts[3] = {places, places, places};
#pragma GCC unroll 4
    for (int level = 0; level < kLevels; ++level) {
        const int lowest = level * kLevelWeights;
        if (level > 0 && _mm512_cmpge_epu8_mask(Bits(weights), _mm512_set1_epi8(lowest)) == 0)
            break;
#pragma GCC unroll 3
        for (int pair = 0; pair < kPairs<Classes>; ++pair) {
            const __mmask64 chosen =
                _mm512_cmpeq_epi8_mask(Bits(pages), _mm512_set1_epi8(lowest + 2 * pair));
            if (chosen == 0) continue;
#pragma GCC unroll 3
            for (int k = 0; k < 3; ++k) {
                parts[k] = LookUp(tables.fine[level][pair][k], parts[k], chosen);
            }
        }
    }
#pragma GCC unroll 3
    for (int k = 0; k < 3; ++k) sums[k] += parts[k];
}

template <int Classes>
QM_IN_REGISTERS Pixels<uint8_t> Correct(const RegisterTables& tables, const Pixels<uint8_t>& pixels,
                                        const Sides<uint8_t>& sides) {
    Bytes coarse[3] = {};
    Bytes fine[3] = {};
#pragma GCC unroll 2
    for (int side = 0; side < 2; ++side) {
        const Bytes slots = sides.slots[side];
        const Bytes weights = sides.weights[side];
        AddFineParts<Classes>(tables.sides[side], slots, weights, fine);
        const Bytes places = As<uint8_t>(As<uint16_t>(slots) << 4) | weights >> 4;
#pragma GCC unroll 3
        for (int k = 0; k < 3; ++k) coarse[k] += LookUp(tables.sides[side].coarse[k], places);
    }
    // What is added to an ink is taken from its sample.
    const __m512i units = _mm512_set1_epi16(kCoarseUnit << 8 | 1);
    Pixels<uint8_t> result;
#pragma GCC unroll 3
    for (int k = 0; k < 3; ++k) {
        Register<int16_t> halves[2];
#pragma GCC unroll 2
        for (int half = 0; half < 2; ++half) {
            const __m512i steps =
                _mm512_maddubs_epi16(units, Bits(Widen(fine[k], half, coarse[k])));
            halves[half] = Widen(pixels.planes[k], half) - As<int16_t>(steps);
        }
        result.planes[k] = Narrow(halves);
    }
    return result;
}

// The operations of the portable form, one for one.
template <int Classes>
QM_IN_REGISTERS Pixels<uint16_t> Correct(const RegisterTables& tables,
                                         const Pixels<uint16_t>& pixels,
                                         const Sides<uint16_t>& sides) {
    using Numbers = Register<int32_t>;
    using Floats = Register<float>;
    Numbers halves[3][2];
#pragma GCC unroll 2
    for (int half = 0; half < 2; ++half) {
        Numbers amounts[kColorComponents] = {};
#pragma GCC unroll 2
        for (int side = 0; side < 2; ++side) {
            const Numbers slots = Widen(sides.slots[side], half);
            const auto weights = __builtin_convertvector(Widen(sides.weights[side], half), Floats);
#pragma GCC unroll 6
            for (int k = 0; k < kColorComponents; ++k) {
                const Floats factors = __builtin_shuffle(
                    As<float>(_mm512_load_ps(tables.sides[side].factors[k])), slots);
                amounts[k] += __builtin_convertvector(weights * factors + 0.5f, Numbers);
            }
        }
        const Numbers deltas[3] = {amounts[kGreen] + amounts[kBlue] + amounts[kCyan],
                                   amounts[kRed] + amounts[kBlue] + amounts[kMagenta],
                                   amounts[kRed] + amounts[kGreen] + amounts[kYellow]};
#pragma GCC unroll 3
        for (int k = 0; k < 3; ++k) halves[k][half] = Widen(pixels.planes[k], half) - deltas[k];
    }
    return {Narrow(halves[0]), Narrow(halves[1]), Narrow(halves[2])};
}

// samples * shares / 255. The factor is 2^23 / 255, too large by less than any product could show.
QM_IN_REGISTERS Bytes TakeShare(Bytes samples, Bytes shares) {
    const __m512i factor = Bits(Words{} + ((1 << 23) / 255 + 1));
    Register<int16_t> halves[2];
#pragma GCC unroll 2
    for (int half = 0; half < 2; ++half) {
        const Words products =
            As<uint16_t>(Widen(samples, half)) * As<uint16_t>(Widen(shares, half));
        halves[half] = As<int16_t>(As<uint16_t>(_mm512_mulhi_epu16(Bits(products), factor)) >> 7);
    }
    return Narrow(halves);
}

// samples * shares / 65535. The product is 65535 * upper + (upper + lower), and that sum holds
// 65535 at most once.
QM_IN_REGISTERS Words TakeShare(Words samples, Words shares) {
    const Words upper = As<uint16_t>(_mm512_mulhi_epu16(Bits(samples), Bits(shares)));
    const Words lower = samples * shares;
    return lower >= ~upper ? upper + 1 : upper;
}

template <class Sample>
QM_IN_REGISTERS Register<Sample> LoadShares(const uint8_t* coverage, int32_t left) {
    const Bytes values = Load(coverage, left);
    if constexpr (sizeof(Sample) == 1) {
        return values;
    } else {
        return As<uint16_t>(_mm512_cvtepu8_epi16(_mm512_castsi512_si256(Bits(values)))) << 8;
    }
}

template <class Vector>
QM_IN_REGISTERS bool IsAnySet(Vector vector) {
    return _mm512_test_epi64_mask(Bits(vector), Bits(vector)) != 0;
}

template <int Classes, bool kIsMasked, class Sample>
QM_WIDE_REGISTERS void CorrectRow(const RegisterTables& tables, const Rows<const Sample> in,
                                  const Rows<Sample> out, const uint8_t* coverage) {
    // Pixels are classified one round ahead, or the processor would wait for its own results.
    Pixels<Sample> next = LoadPixels(in, 0);
    Sides<Sample> nextSides = Classify<Classes>(next);
    for (int32_t x = 0; x < in.width; x += kLanes<Sample>) {
        const int32_t left = in.width - x;
        const Pixels<Sample> source = next;
        const Sides<Sample> sides = nextSides;
        if (left > kLanes<Sample>) {
            next = LoadPixels(in, x + kLanes<Sample>);
            nextSides = Classify<Classes>(next);
        }
        Pixels<Sample> result = source;
        if constexpr (!kIsMasked) {
            result = Correct<Classes>(tables, source, sides);
        } else if (const auto shares = LoadShares<Sample>(coverage + x, left); IsAnySet(shares)) {
            result = Correct<Classes>(tables, source, sides);
            if (IsAnySet(~shares)) {  // always at 16 bits, where the full share is 65280
#pragma GCC unroll 3
                for (int k = 0; k < 3; ++k) {
                    result.planes[k] =
                        TakeShare(source.planes[k], ~shares) + TakeShare(result.planes[k], shares);
                }
            }
        }
#pragma GCC unroll 3
        for (int k = 0; k < 3; ++k) {
            FetchAhead(in.Row(0, k) + x);
            FetchAhead(out.Row(0, k) + x);
            Store(result.planes[k], out.Row(0, k) + x, left);
        }
    }
}

}  // namespace

template <int Classes>
std::shared_ptr<const RegisterTables> BuildRegisterTables(const CorrectionRecord<Classes>& record) {
    auto result = std::make_shared<RegisterTables>();
    result->hasSteps = true;
    for (int side = 0; side < 2; ++side) {
        for (int slot = 0; slot < Classes / 2; ++slot) {
            const ColorClassTable& table = record.tables[ClassOf<Classes>(side, slot)];
            for (int k = 0; k < kColorComponents; ++k) {
                result->sides[side].factors[k][slot] = table.factors[k];
            }
            if (!SplitSteps(table, slot, result->sides[side])) result->hasSteps = false;
        }
    }
    return result;
}

template <int Classes, class Sample>
bool CorrectInRegisters(const CorrectionRecord<Classes>& record, const Rows<const Sample>& in,
                        const Rows<Sample>& out, const uint8_t* coverage) {
    if (!HasWideRegisters() || in.pixelStep != 1 || out.pixelStep != 1) return false;
    const RegisterTables& tables = *record.registerTables;
    if (sizeof(Sample) == 1 && !tables.hasSteps) return false;
    if (coverage != nullptr) {
        CorrectRow<Classes, true>(tables, in, out, coverage);
    } else {
        CorrectRow<Classes, false>(tables, in, out, coverage);
    }
    return true;
}
#else
template <int Classes>
std::shared_ptr<const RegisterTables> BuildRegisterTables(const CorrectionRecord<Classes>&) {
    return nullptr;
}

template <int Classes, class Sample>
bool CorrectInRegisters(const CorrectionRecord<Classes>&, const Rows<const Sample>&,
                        const Rows<Sample>&, const uint8_t*) {
    return false;
}
#endif

template std::shared_ptr<const RegisterTables> BuildRegisterTables(const SixColorTableRecord&);
template std::shared_ptr<const RegisterTables> BuildRegisterTables(const RangeCorrectionRecord&);
template bool CorrectInRegisters(const SixColorTableRecord&, const Rows<const uint8_t>&,
                                 const Rows<uint8_t>&, const uint8_t*);
template bool CorrectInRegisters(const SixColorTableRecord&, const Rows<const uint16_t>&,
                                 const Rows<uint16_t>&, const uint8_t*);
template bool CorrectInRegisters(const RangeCorrectionRecord&, const Rows<const uint8_t>&,
                                 const Rows<uint8_t>&, const uint8_t*);
template bool CorrectInRegisters(const RangeCorrectionRecord&, const Rows<const uint16_t>&,
                                 const Rows<uint16_t>&, const uint8_t*);

}  // namespace qm
