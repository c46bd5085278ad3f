#include "selective/grid_in_registers.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <type_traits>

#include "base/wide_registers.h"

#ifdef QM_WIDE_REGISTERS

// Stands behind the headers, since what they define is shared with code for all processors.
#pragma GCC push_options
// GCC 12 warns of its own intrinsics.
#pragma GCC diagnostic ignored "-Wuninitialized"
#pragma GCC diagnostic ignored "-Wmaybe-uninitialized"
#pragma GCC target("avx512f,avx512bw,avx512vbmi")
#pragma GCC optimize("O3")

namespace qm {
namespace {

constexpr int kBoxNodes = 4;   // along each axis
constexpr int kMostBoxes = 8;  // for one register of pixels; with more, the portable way is quicker

using Register = __m512i;

// What differs between registers of bytes and of words.
template <class Sample>
struct Lanes;

template <>
struct Lanes<uint8_t> {
    using Places [[gnu::vector_size(64)]] = uint8_t;
    using Shares [[gnu::vector_size(64)]] = int8_t;
    using Mask = __mmask64;
    static constexpr int kWayBits = 3;
    static constexpr int kTableParts = 1;  // registers that hold one channel of a box

    static Mask IsAbove(Places lanes, uint8_t limit) {
        return _mm512_cmpgt_epu8_mask(Register(lanes),
                                      _mm512_set1_epi8(static_cast<int8_t>(limit)));
    }
    static Register Permute(Register kept, Mask mask, Places places, Register from) {
        return _mm512_mask_permutexvar_epi8(kept, mask, Register(places), from);
    }
    static Register FinishTable(Register part) { return part; }
    static Register LookUp(const Register* table, Register places) {
        return _mm512_permutexvar_epi8(places, table[0]);
    }
    static Register JoinLow(Register a, Register b) { return _mm512_unpacklo_epi8(a, b); }
    static Register JoinHigh(Register a, Register b) { return _mm512_unpackhi_epi8(a, b); }
    static Register SumProducts(Register a, Register sharesA, Register b, Register sharesB) {
        return _mm512_srli_epi16(
            _mm512_add_epi16(_mm512_maddubs_epi16(a, sharesA), _mm512_maddubs_epi16(b, sharesB)),
            kWayBits + 1);
    }
    static Register Pack(Register low, Register high) { return _mm512_packus_epi16(low, high); }
    static Register Merge(Register kept, Mask mask, Register other) {
        return _mm512_mask_mov_epi8(kept, mask, other);
    }
    static Register Load(const uint8_t* from, Mask mask) {
        return _mm512_maskz_loadu_epi8(mask, from);
    }
    static void Store(uint8_t* to, Mask mask, Register samples) {
        _mm512_mask_storeu_epi8(to, mask, samples);
    }
};

// Words are multiplied as signed numbers, so tables hold samples less 32768. Since the shares of
// all pixels have the same sum, the result is less by as much.
template <>
struct Lanes<uint16_t> {
    using Places [[gnu::vector_size(64)]] = uint16_t;
    using Shares [[gnu::vector_size(64)]] = int16_t;
    using Mask = __mmask32;
    static constexpr int kWayBits = 11;
    static constexpr int kTableParts = 2;

    static Mask IsAbove(Places lanes, uint16_t limit) {
        return _mm512_cmpgt_epu16_mask(Register(lanes),
                                       _mm512_set1_epi16(static_cast<int16_t>(limit)));
    }
    static Register Permute(Register kept, Mask mask, Places places, Register from) {
        return _mm512_mask_permutexvar_epi16(kept, mask, Register(places), from);
    }
    static Register FinishTable(Register part) {
        return _mm512_xor_si512(part, _mm512_set1_epi16(INT16_MIN));
    }
    static Register LookUp(const Register* table, Register places) {
        return _mm512_permutex2var_epi16(table[0], places, table[1]);
    }
    static Register JoinLow(Register a, Register b) { return _mm512_unpacklo_epi16(a, b); }
    static Register JoinHigh(Register a, Register b) { return _mm512_unpackhi_epi16(a, b); }
    static Register SumProducts(Register a, Register sharesA, Register b, Register sharesB) {
        return _mm512_srai_epi32(
            _mm512_add_epi32(_mm512_madd_epi16(a, sharesA), _mm512_madd_epi16(b, sharesB)),
            kWayBits + 1);
    }
    static Register Pack(Register low, Register high) {
        return _mm512_xor_si512(_mm512_packs_epi32(low, high), _mm512_set1_epi16(INT16_MIN));
    }
    static Register Merge(Register kept, Mask mask, Register other) {
        return _mm512_mask_mov_epi16(kept, mask, other);
    }
    static Register Load(const uint16_t* from, Mask mask) {
        return _mm512_maskz_loadu_epi16(mask, from);
    }
    static void Store(uint16_t* to, Mask mask, Register samples) {
        _mm512_mask_storeu_epi16(to, mask, samples);
    }
};

// The places in a box of a cell's nodes, seen from its first: the last node of the cell, then those
// next to the first along red, green and blue.
constexpr uint8_t kLastCorner = 21;
constexpr uint8_t kCorners[4] = {kLastCorner, 16, 4, 1};

template <class Sample>
class BoxedLookUp {
    using L = Lanes<Sample>;
    using Places = typename L::Places;
    using Shares = typename L::Shares;
    using Mask = typename L::Mask;
    static constexpr int kLanes = 64 / sizeof(Sample);
    static constexpr int kAhead = 8 * kLanes;

    // A part of the grid that registers hold: 4 x 4 x 4 nodes, a table for each channel.
    struct Box {
        std::array<Sample, 3> start;
        Register tables[3][L::kTableParts];
    };

    // As many pixels as a register has lanes: the cells of the grid that they lie in, and the
    // corners of these with their shares in the colour.
    struct Pixels {
        Places cells[3];
        Places corners[4];
        Shares shares[4];
    };

 public:
    BoxedLookUp(const ColorGrid<Sample>& grid, const std::array<const Sample*, 3>& source)
        : m_grid(grid), m_source(source) {}

    int32_t Run(const std::array<Sample*, 3>& result, int32_t count) const {
        if (count <= 0) return 0;
        Box box = LoadBox(0);
        for (int32_t first = 0; first < count; first += kLanes) {
            for (int i = 0; i < 3; ++i) {
                __builtin_prefetch(m_source[i] + first + kAhead);
                __builtin_prefetch(result[i] + first + kAhead, 1);
            }
            const Mask all = ~Mask{0} >> (kLanes - std::min(kLanes, count - first));
            const Pixels pixels = FindPlaces(first, all);
            Register colors[3] = {};
            Mask rest = all;
            for (int boxes = 1;; ++boxes) {
                const Mask inside = rest & FindInside(box, pixels);
                Mix(box, pixels, inside, colors);
                rest &= ~inside;
                if (rest == 0) break;
                if (std::popcount(rest) > kLanes - boxes * kLanes / kMostBoxes) return first;
                box = LoadBox(first + std::countr_zero(rest));
            }
            for (int i = 0; i < 3; ++i) L::Store(result[i] + first, all, colors[i]);
        }
        return count;
    }

 private:
    // The cell of the pixel is in the middle of the box, if the grid doesn't end there.
    Box LoadBox(int32_t pixel) const {
        Box box{};
        for (int i = 0; i < 3; ++i) {
            box.start[i] = static_cast<Sample>(
                std::clamp((m_source[i][pixel] >> L::kWayBits) - 1, 0, kGridNodes - kBoxNodes));
        }
        const Sample* nodes =
            m_grid.samples.data() +
            3 * ((box.start[0] * kGridNodes + box.start[1]) * kGridNodes + box.start[2]);
        // Nodes come in lines along blue, 12 samples long. A register takes a line in every 16.
        constexpr int kLines = kLanes / 16;
        constexpr int kQuarters = 4 / kLines;  // of a register, for one line
        Places places;
        for (int i = 0; i < kLanes; ++i) {
            places[i] = static_cast<Sample>(i / kBoxNodes % kLines * 16 + i % kBoxNodes * 3);
        }
        for (int line = 0; line < kBoxNodes * kBoxNodes; line += kLines) {
            Register lines{};
            for (int i = 0; i < 4; ++i) {
                const int index = line + i / kQuarters;
                const Sample* from =
                    nodes + 3 * kGridNodes * (index / kBoxNodes * kGridNodes + index % kBoxNodes) +
                    i % kQuarters * 8;
                const auto quarter = _mm_loadu_si128(reinterpret_cast<const __m128i*>(from));
                lines = _mm512_mask_broadcast_i32x4(lines, static_cast<__mmask16>(15 << 4 * i),
                                                    quarter);
            }
            const int place = line * kBoxNodes;
            const Mask mask = ((Mask{1} << kBoxNodes * kLines) - 1) << place % kLanes;
            for (int i = 0; i < 3; ++i) {
                Register& table = box.tables[i][place / kLanes];
                table = L::Permute(table, mask, places + static_cast<Sample>(i), lines);
            }
        }
        for (auto& table : box.tables) {
            for (Register& part : table) part = L::FinishTable(part);
        }
        return box;
    }

    // What `FindPlaces` of the portable form does, for all lanes.
    Pixels FindPlaces(int32_t first, Mask mask) const {
        constexpr auto kWay = static_cast<Sample>((1 << L::kWayBits) - 1);
        Pixels pixels;
        Shares(&shares)[4] = pixels.shares;
        shares[0] = Shares{} - (kWay + 1);
        for (int i = 0; i < 3; ++i) {
            const Register samples = L::Load(m_source[i] + first, mask);
            pixels.cells[i] = Places(_mm512_srli_epi16(samples, L::kWayBits)) & 31;
            const auto way = Shares(Places(samples) & kWay);
            shares[0] += way;
            shares[i + 1] = way + way;
        }
        for (int i = 1; i < 4; ++i) shares[i] -= shares[0];
        Shares outside{};
        for (int i = 0; i < 4; ++i) {
            const auto opposite = static_cast<Sample>(kLastCorner - kCorners[i]);
            const Places isNegative(shares[i] < 0);
            pixels.corners[i] = (isNegative & opposite) | (~isNegative & kCorners[i]);
            outside = shares[i] < outside ? shares[i] : outside;
        }
        for (Shares& share : shares) {
            share += outside;
            share = share < 0 ? -share : share;
        }
        return pixels;
    }

    static Mask FindInside(const Box& box, const Pixels& pixels) {
        Mask outside = 0;
        for (int i = 0; i < 3; ++i) {
            outside |= L::IsAbove(pixels.cells[i] - box.start[i], kBoxNodes - 2);
        }
        return ~outside;
    }

    // Gives the pixels of `mask` their colours; what the others would get is wrong.
    static void Mix(const Box& box, const Pixels& pixels, Mask mask, Register (&colors)[3]) {
        Places cell{};
        for (int i = 0; i < 3; ++i) cell = cell * kBoxNodes + (pixels.cells[i] - box.start[i]);
        Register places[4];
        Register shares[4];
        for (int i = 0; i < 4; ++i) {
            places[i] = Register(cell + pixels.corners[i]);
            shares[i] = Register(pixels.shares[i]);
        }
        // The multiplication takes two corners side by side.
        const Register lowPlaces[2] = {L::JoinLow(places[0], places[1]),
                                       L::JoinLow(places[2], places[3])};
        const Register highPlaces[2] = {L::JoinHigh(places[0], places[1]),
                                        L::JoinHigh(places[2], places[3])};
        const Register lowShares[2] = {L::JoinLow(shares[0], shares[1]),
                                       L::JoinLow(shares[2], shares[3])};
        const Register highShares[2] = {L::JoinHigh(shares[0], shares[1]),
                                        L::JoinHigh(shares[2], shares[3])};
        for (int i = 0; i < 3; ++i) {
            const auto mix = [&](const Register* where, const Register* parts) {
                return L::SumProducts(L::LookUp(box.tables[i], where[0]), parts[0],
                                      L::LookUp(box.tables[i], where[1]), parts[1]);
            };
            colors[i] = L::Merge(colors[i], mask,
                                 L::Pack(mix(lowPlaces, lowShares), mix(highPlaces, highShares)));
        }
    }

    const ColorGrid<Sample>& m_grid;
    const std::array<const Sample*, 3>& m_source;
};

}  // namespace
#pragma GCC pop_options

template <class Sample>
int32_t LookUpInRegisters(const ColorGrid<Sample>& grid, const std::array<const Sample*, 3>& source,
                          const std::array<Sample*, 3>& result, int32_t count) {
    return HasWideRegisters() ? BoxedLookUp<Sample>(grid, source).Run(result, count) : 0;
}

#else

namespace qm {

template <class Sample>
int32_t LookUpInRegisters(const ColorGrid<Sample>&, const std::array<const Sample*, 3>&,
                          const std::array<Sample*, 3>&, int32_t) {
    return 0;
}

#endif

template int32_t LookUpInRegisters(const ColorGrid8&, const std::array<const uint8_t*, 3>&,
                                   const std::array<uint8_t*, 3>&, int32_t);
template int32_t LookUpInRegisters(const ColorGrid16&, const std::array<const uint16_t*, 3>&,
                                   const std::array<uint16_t*, 3>&, int32_t);

}  // namespace qm
