// Every pixel reads its whole cell with one load, whatever its neighbours look like, and
// permutations pick the four corners that count. Shares and sums are the whole numbers of the
// portable form and none overflows, so the results are the same.
//
// Loops are unrolled so that their arrays are registers.
#include "engine/color/grid_in_registers.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "engine/base/wide_registers.h"
#include "engine/color/color_grid.h"
#include "engine/color/pixel_layout.h"
#include "engine/image/sample_registers.h"

#ifdef QM_WIDE_REGISTERS

namespace qm {
namespace {

constexpr int kCells = kGridNodes - 1;  // along each axis
constexpr int kRunCells = 4;
constexpr int kFractionBits = 12;  // that sums for 16 bits have beyond whole levels

// A `CellRun` holds the five squares of nodes that cut through it along blue; a cell is a square
// and the next one. These are the ways from a cell's first corner to others, in samples.
constexpr int kGreenCorner = 3;
constexpr int kRedCorner = 6;
constexpr int kBlueCorner = 12;
constexpr int kLastCorner = kRedCorner + kGreenCorner + kBlueCorner;
constexpr int kCorners[4] = {kLastCorner, kRedCorner, kGreenCorner, kBlueCorner};

// A cell is read as 32 samples from its "start", which is counted in units of 8 samples. So no load
// leaves its run, and a start has 16 bits: from the highest down 5 for red, 3 for the run along
// blue, 5 for green and 3 for the unit in the run. Odd cells lie 4 samples behind their start.
constexpr int kLoadSamples = 32;
constexpr int kUnit = 8;
constexpr int UnitInRun(int blueCell) { return blueCell % kRunCells * kBlueCorner / kUnit; }

using Register = __m512i;
using Colors = Register[3];  // red, green and blue of as many pixels as a register has lanes

using wide::kLanes;

// A register's worth of constants: `rule(lane)`.
template <class Sample, class Rule>
constexpr auto MakePattern(Rule rule) {
    std::array<Sample, kLanes<Sample>> pattern{};
    for (int i = 0; i < kLanes<Sample>; ++i) pattern[i] = static_cast<Sample>(rule(i));
    return pattern;
}

QM_IN_REGISTERS Register Load(const void* from) { return _mm512_loadu_si512(from); }

// What differs between registers of bytes and of words.
template <class Sample>
struct Lanes;

template <>
struct Lanes<uint8_t> {
    using Numbers [[gnu::vector_size(64)]] = int8_t;
    static constexpr int kWayBits = 3;
    static constexpr uint8_t kBias = 0;

    // The lanes of one half of each quarter of `a` and `b`, in turns.
    QM_IN_REGISTERS static Register Join(Register a, Register b, int half) {
        return half == 0 ? _mm512_unpacklo_epi8(a, b) : _mm512_unpackhi_epi8(a, b);
    }
    QM_IN_REGISTERS static void FindStarts(const Colors& colors, uint16_t* starts) {
        static constexpr auto kUnits = MakePattern<uint8_t>([](int i) { return UnitInRun(i / 8); });
        const Register cell = _mm512_set1_epi8(~7);
        const Register low = (colors[1] & cell) | _mm512_permutexvar_epi8(colors[2], Load(&kUnits));
        const Register high = (colors[0] & cell) | (_mm512_srli_epi16(colors[2], 5) & ~cell);
        _mm512_storeu_si512(starts, Join(low, high, 0));
        _mm512_storeu_si512(starts + 32, Join(low, high, 1));
    }
    // Two cells. Their starts are read at once, since loads are what the processor is short of.
    QM_IN_REGISTERS static Register LoadCells(const uint8_t* cells, const uint16_t* starts) {
        uint32_t both;
        std::memcpy(&both, starts, sizeof(both));
        const __m256i first = _mm256_loadu_epi8(cells + size_t{both & 0xffff} * kUnit);
        const __m256i second = _mm256_loadu_epi8(cells + size_t{both >> 16} * kUnit);
        return _mm512_inserti64x4(_mm512_castsi256_si512(first), second, 1);
    }
    // Each half of `places` is looked up in two registers of its own.
    QM_IN_REGISTERS static Register Pick(const Register (&from)[4], Register places) {
        places = _mm512_mask2_permutex2var_epi8(from[0], places, 0xffffffff, from[1]);
        return _mm512_mask2_permutex2var_epi8(from[2], places, ~0xffffffffull, from[3]);
    }
    QM_IN_REGISTERS static Register SumProducts(const Register (&nodes)[2],
                                                const Register (&shares)[2]) {
        return _mm512_add_epi16(_mm512_maddubs_epi16(nodes[0], shares[0]),
                                _mm512_maddubs_epi16(nodes[1], shares[1]));
    }
    QM_IN_REGISTERS static Register DivideAndPack(Register a, Register b) {
        return _mm512_packus_epi16(_mm512_srli_epi16(a, kWayBits + 1),
                                   _mm512_srli_epi16(b, kWayBits + 1));
    }
};

// Words are multiplied as signed numbers, so cells hold samples less 32768. Since the shares of
// all pixels have the same sum, the result is less by as much.
template <>
struct Lanes<uint16_t> {
    using Numbers [[gnu::vector_size(64)]] = int16_t;
    static constexpr int kWayBits = kFractionBits - 1;
    static constexpr uint16_t kBias = 32768;

    QM_IN_REGISTERS static Register Join(Register a, Register b, int half) {
        return half == 0 ? _mm512_unpacklo_epi16(a, b) : _mm512_unpackhi_epi16(a, b);
    }
    QM_IN_REGISTERS static void FindStarts(const Colors& colors, uint16_t* starts) {
        static constexpr auto kBlueBits =
            MakePattern<uint16_t>([](int cell) { return cell / kRunCells << 8 | UnitInRun(cell); });
        const Register red = colors[0] & _mm512_set1_epi16(~0x7ff);
        const Register green = _mm512_srli_epi16(colors[1], 8) & _mm512_set1_epi16(~7);
        const Register blue =
            _mm512_permutexvar_epi16(_mm512_srli_epi16(colors[2], kWayBits), Load(&kBlueBits));
        _mm512_storeu_si512(starts, red | green | blue);
    }
    QM_IN_REGISTERS static Register LoadCells(const uint16_t* cells, const uint16_t* starts) {
        return Load(cells + size_t{*starts} * kUnit);
    }
    QM_IN_REGISTERS static Register Pick(const Register (&from)[4], Register places) {
        places = _mm512_mask2_permutex2var_epi16(from[0], places, 0xffff, from[1]);
        return _mm512_mask2_permutex2var_epi16(from[2], places, ~0xffffu, from[3]);
    }
    QM_IN_REGISTERS static Register SumProducts(const Register (&nodes)[2],
                                                const Register (&shares)[2]) {
        return _mm512_add_epi32(_mm512_madd_epi16(nodes[0], shares[0]),
                                _mm512_madd_epi16(nodes[1], shares[1]));
    }
    QM_IN_REGISTERS static Register DivideAndPack(Register a, Register b) {
        return _mm512_packs_epi32(_mm512_srai_epi32(a, kFractionBits),
                                  _mm512_srai_epi32(b, kFractionBits)) ^
               _mm512_set1_epi16(INT16_MIN);
    }
    QM_IN_REGISTERS static Register PackFractions(Register a, Register b) {
        const Register bits = _mm512_set1_epi32((1 << kFractionBits) - 1);
        return _mm512_packs_epi32(a & bits, b & bits);
    }
};

// The four corners between which each pixel lies, and their shares in it.
struct Places {
    Register corners[4];  // samples from the cell's start, less `kCorners`
    Register shares[4];
};

// What `FindPlaces` of the portable form does, for all lanes.
template <class Sample>
QM_IN_REGISTERS Places FindPlaces(const Colors& colors) {
    using Numbers = typename Lanes<Sample>::Numbers;
    constexpr int kWayBits = Lanes<Sample>::kWayBits;
    Numbers shares[4] = {Numbers{} - (1 << kWayBits)};
#pragma GCC unroll 3
    for (int i = 0; i < 3; ++i) {
        const Numbers way = Numbers(colors[i]) & ((1 << kWayBits) - 1);
        shares[0] += way;
        shares[i + 1] = way + way;
    }
    Numbers outside{};
#pragma GCC unroll 4
    for (int i = 0; i < 4; ++i) {
        if (i > 0) shares[i] -= shares[0];
        outside = shares[i] < outside ? shares[i] : outside;
    }
    const Numbers behindStart = Numbers(_mm512_srli_epi16(colors[2], kWayBits - 2)) & 4;
    Places places;
#pragma GCC unroll 4
    for (int i = 0; i < 4; ++i) {
        const auto toOpposite = static_cast<int8_t>(kLastCorner - 2 * kCorners[i]);
        places.corners[i] = Register(shares[i] < 0 ? behindStart + toOpposite : behindStart);
        const Numbers share = shares[i] + outside;
        places.shares[i] = Register(share < 0 ? -share : share);
    }
    return places;
}

// Pixels are mixed in eight steps. A step takes the next 16 bits from each quarter of the planes'
// registers, two pixels or one, and fills that quarter of its own with their red, green and blue
// and a fourth channel that doesn't count.
constexpr int kSteps = 8;
template <class Sample>
constexpr int kStepPixels = 2 / sizeof(Sample);

// What `two` holds for the pixels of a step, side by side as the multiplication takes it, and once
// for every channel.
template <class Sample, int Step>
QM_IN_REGISTERS Register Spread(const Register* two) {
    constexpr auto kEverywhere = static_cast<_MM_PERM_ENUM>(Step % 4 * 0b01010101);
    return _mm512_shuffle_epi32(Lanes<Sample>::Join(two[0], two[1], Step / 4), kEverywhere);
}

// What turns spread corners, `first` and the next, into places among the cells that are loaded.
template <class Sample>
constexpr auto MakeOffsets(int first) {
    return MakePattern<Sample>([first](int lane) {
        constexpr int kPixels = kStepPixels<Sample>;
        const int pixel = lane / 2 % kPixels;
        const int channel = lane / 2 / kPixels % 4;
        const int quarter = lane / 2 / kPixels / 4;
        return (quarter * kPixels + pixel) * kLoadSamples + kCorners[first + lane % 2] + channel;
    });
}

template <class Sample, int Step = 0>
QM_IN_REGISTERS void Mix(const Sample* cells, const uint16_t* starts, const Places& places,
                         Register (&sums)[kSteps]) {
    using L = Lanes<Sample>;
    using Numbers = typename L::Numbers;
    static constexpr std::array kOffsets = {MakeOffsets<Sample>(0), MakeOffsets<Sample>(2)};
    // A register of starts has eight in each quarter.
    constexpr int kFirst = Step * kStepPixels<Sample>;
    Register loaded[4];
#pragma GCC unroll 4
    for (int quarter = 0; quarter < 4; ++quarter) {
        loaded[quarter] = L::LoadCells(cells, starts + kFirst / 8 * 32 + quarter * 8 + kFirst % 8);
    }
    Register nodes[2];
    Register shares[2];
#pragma GCC unroll 2
    for (int i = 0; i < 2; ++i) {
        const auto corners = Numbers(Spread<Sample, Step>(places.corners + 2 * i));
        nodes[i] = L::Pick(loaded, Register(corners + Numbers(Load(&kOffsets[i]))));
        shares[i] = Spread<Sample, Step>(places.shares + 2 * i);
    }
    sums[Step] = L::SumProducts(nodes, shares);
    if constexpr (Step + 1 < kSteps) Mix<Sample, Step + 1>(cells, starts, places, sums);
}

// Turns the channels of the steps back into planes. `Pack` makes samples of two steps' sums.
template <auto Pack, class Sample>
QM_IN_REGISTERS void StorePlanes(const Register (&sums)[kSteps], Sample* red, ptrdiff_t planeStep) {
    Register packed[4];
#pragma GCC unroll 4
    for (int i = 0; i < 4; ++i) packed[i] = Pack(sums[i], sums[i + 4]);
    Register redGreen[2];  // of the first four steps, and of the others
    Register blue[2];
#pragma GCC unroll 2
    for (int half = 0; half < 2; ++half) {
        const Register first = Lanes<uint16_t>::Join(packed[0], packed[1], half);
        const Register second = Lanes<uint16_t>::Join(packed[2], packed[3], half);
        redGreen[half] = _mm512_unpacklo_epi32(first, second);
        blue[half] = _mm512_unpackhi_epi32(first, second);
    }
    _mm512_storeu_si512(red, _mm512_unpacklo_epi64(redGreen[0], redGreen[1]));
    _mm512_storeu_si512(red + planeStep, _mm512_unpackhi_epi64(redGreen[0], redGreen[1]));
    _mm512_storeu_si512(red + 2 * planeStep, _mm512_unpacklo_epi64(blue[0], blue[1]));
}

// Pixels are read a register ahead of the work on them. So their starts have arrived in memory when
// they are needed, and the last register of a row may overlap the one before it, also in place.
template <class Sample, bool WithFractions>
QM_WIDE_REGISTERS void LookUpRows(const GridCells<Sample>& runs, const Rows<const Sample> in,
                                  const Rows<Sample> out, const Rows<Sample> fractions) {
    using L = Lanes<Sample>;
    const auto* cells = reinterpret_cast<const Sample*>(runs.data());
    const int32_t count = std::min(in.count, out.count);
    const ptrdiff_t width = std::min(in.width, out.width);
    const ptrdiff_t last = width - kLanes<Sample>;
    const ptrdiff_t lead = std::min<ptrdiff_t>(8 * kLanes<Sample>, width);
    for (int32_t row = 0; row < count; ++row) {
        const int32_t nextRow = std::min(row + 1, count - 1);
        alignas(64) uint16_t starts[2][kLanes<Sample>];
        Colors colors = {Load(in.Row(row, 0)), Load(in.Row(row, 1)), Load(in.Row(row, 2))};
        L::FindStarts(colors, starts[0]);
        for (ptrdiff_t x = 0, turn = 0;; turn ^= 1) {
            const Places places = FindPlaces<Sample>(colors);
            const ptrdiff_t next = std::min(x + kLanes<Sample>, last);
            // Near the end of a row, memory is asked for the start of the next.
            const bool isInRow = x + lead < width;
            const ptrdiff_t ahead = isInRow ? x + lead : x + lead - width;
            const Sample* inAhead = (isInRow ? in.Row(row) : in.Row(nextRow)) + ahead;
            const Sample* outAhead = (isInRow ? out.Row(row) : out.Row(nextRow)) + ahead;
#pragma GCC unroll 3
            for (int i = 0; i < 3; ++i) {
                colors[i] = Load(in.Row(row, i) + next);
                __builtin_prefetch(inAhead + i * in.planeStep);
                __builtin_prefetch(outAhead + i * out.planeStep, 1);
            }
            L::FindStarts(colors, starts[turn ^ 1]);
            Register sums[kSteps];
            Mix(cells, starts[turn], places, sums);
            StorePlanes<L::DivideAndPack>(sums, out.Row(row) + x, out.planeStep);
            if constexpr (WithFractions) {
                StorePlanes<L::PackFractions>(sums, fractions.Row(row) + x, fractions.planeStep);
            }
            if (x == last) break;
            x = next;
        }
    }
}

// What `table` has between its entries for 16 levels with their fractions, and half a level more.
// The results have as many bits of fraction.
QM_IN_REGISTERS Register ReadBetweenEntries(const uint16_t* table, const uint16_t* levels,
                                            const uint16_t* fractions) {
    using Numbers [[gnu::vector_size(64)]] = uint32_t;
    constexpr uint32_t kWhole = 1 << kFractionBits;
    const auto level = Numbers(_mm512_cvtepu16_epi32(_mm256_loadu_epi16(levels)));
    const auto fraction = Numbers(_mm512_cvtepu16_epi32(_mm256_loadu_epi16(fractions)));
    // The last entry has none behind it, so it is reached from the one before.
    const Numbers index = level < 65534 ? level : 65534;
    const Numbers way = (level - index) * kWhole + fraction;
    const auto pairs = Numbers(_mm512_i32gather_epi32(Register(index), table, sizeof(uint16_t)));
    return Register((pairs & 65535) * (kWhole - way) + (pairs >> 16) * way + kWhole / 2);
}

constexpr int32_t kPartPixels = 512;  // so many stay in the nearest cache

// Whole registers of pixels, up to `kPartPixels`. Those with a tie stay and are added to `ties`.
QM_WIDE_REGISTERS void LookUpPart(const GridCells<uint16_t>& cells, const uint16_t* table,
                                  const Rows<uint16_t>& row, int32_t first, int32_t count,
                                  std::vector<int32_t>& ties) {
    alignas(64) uint16_t samples[2][3 * kPartPixels];
    const Rows<uint16_t> levels = PlanarRows(samples[0], count, 1, 3);
    const Rows<uint16_t> fractions = PlanarRows(samples[1], count, 1, 3);
    const Rows<uint16_t> part = CutRow(row, 0, first, count);
    LookUpRows<uint16_t, true>(cells, part, levels, fractions);
    for (int32_t x = 0; x < count; x += 16) {
        Register results[3];
        __mmask16 isSure = 0xffff;
#pragma GCC unroll 3
        for (int i = 0; i < 3; ++i) {
            results[i] = ReadBetweenEntries(table, levels.Row(0, i) + x, fractions.Row(0, i) + x);
            isSure &=
                _mm512_test_epi32_mask(results[i], _mm512_set1_epi32((1 << kFractionBits) - 1));
        }
#pragma GCC unroll 3
        for (int i = 0; i < 3; ++i) {
            const Register rounded = _mm512_srli_epi32(results[i], kFractionBits);
            _mm256_mask_storeu_epi16(part.Row(0, i) + x, isSure, _mm512_cvtepi32_epi16(rounded));
        }
        for (uint16_t rest = ~isSure; rest != 0; rest &= rest - 1) {
            ties.push_back(first + x + std::countr_zero(rest));
        }
    }
}

}  // namespace

template <class Sample>
GridCells<Sample> ArrangeCells(const ColorGrid<Sample>& grid) {
    GridCells<Sample> runs(kCells * kCells * kCells / kRunCells);
    auto run = runs.begin();
    for (int red = 0; red < kCells; ++red) {
        for (int blue = 0; blue < kCells; blue += kRunCells) {
            for (int green = 0; green < kCells; ++green, ++run) {
#pragma GCC unroll 20
                for (int i = 0; i < 4 * (kRunCells + 1); ++i) {
                    const int node = ((red + i / 2 % 2) * kGridNodes + green + i % 2) * kGridNodes +
                                     blue + i / 4;
                    // Four samples are quicker to copy than three.
                    std::memcpy(&run->samples[3 * i], &grid.samples[3 * node], 4 * sizeof(Sample));
                }
            }
        }
    }
    for (CellRun<Sample>& each : runs) {
        for (Sample& sample : each.samples) sample ^= Lanes<Sample>::kBias;
    }
    return runs;
}
template GridCells<uint8_t> ArrangeCells(const ColorGrid8&);
template GridCells<uint16_t> ArrangeCells(const ColorGrid16&);

template <class Sample>
void LookUpInRegisters(const GridCells<Sample>& cells, const Rows<const Sample>& in,
                       const Rows<Sample>& out) {
    LookUpRows<Sample, false>(cells, in, out, {});
}
template void LookUpInRegisters(const GridCells<uint8_t>&, const Rows<const uint8_t>&,
                                const Rows<uint8_t>&);
template void LookUpInRegisters(const GridCells<uint16_t>&, const Rows<const uint16_t>&,
                                const Rows<uint16_t>&);

std::vector<int32_t> LookUpThroughTable(const GridCells<uint16_t>& cells, const uint16_t* table,
                                        const Rows<uint16_t>& row) {
    std::vector<int32_t> left;
    const int32_t end = row.width - row.width % kLanes<uint16_t>;
    for (int32_t x = 0; x < end; x += kPartPixels) {
        LookUpPart(cells, table, row, x, std::min(kPartPixels, end - x), left);
    }
    for (int32_t x = end; x < row.width; ++x) left.push_back(x);
    return left;
}

}  // namespace qm

#endif
