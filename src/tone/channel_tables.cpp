/*
 * Maps the levels of rows through one table per plane, and builds gamma tables that 16-bit levels
 * can index directly. `ApplyChannelTables` checks the table sizes once, so the row loops look up
 * without any test. Packed rows take a fast path, which for bytes may use wide registers; other
 * pixel steps go one by one.
 */
#include "tone/channel_tables.h"

#include <algorithm>
#include <cstring>
#include <limits>

#include "base/wide_registers.h"
#include "tone/gamma_tables.h"

namespace qm {
namespace {

template <class In, class Out>
void LookUpRow(const Out* table, const In* from, Out* to, int64_t count) {
    // Parts of a big table come from outer caches. If the levels had to be waited for as well, the
    // processor would do one after the other.
    constexpr int64_t kLine = 64 / sizeof(In);
    constexpr int64_t kAhead = 32 * kLine;
    // Eight results are stored at once, which leaves the ways to memory to the look-ups.
    using Group [[gnu::vector_size(8 * sizeof(Out))]] = Out;
    int64_t i = 0;
    for (; i + kLine <= count; i += kLine) {
        // The limit keeps the address from going past the end of the row.
        __builtin_prefetch(from + std::min(i + kAhead, count));
#pragma GCC unroll 8
        for (int64_t k = i; k < i + kLine; k += 8) {
            const In* const levels = from + k;
            const Group group = {table[levels[0]], table[levels[1]], table[levels[2]],
                                 table[levels[3]], table[levels[4]], table[levels[5]],
                                 table[levels[6]], table[levels[7]]};
            // `to` needn't be aligned for a whole group, which a direct store would demand.
            std::memcpy(to + k, &group, sizeof(group));
        }
    }
    for (; i < count; ++i) to[i] = table[from[i]];
}

#ifdef QM_WIDE_REGISTERS
// Newer processors hold a table of 256 bytes in four registers, which is six times as fast.
QM_WIDE_REGISTERS void LookUpBytesInRegisters(const uint8_t* table, const uint8_t* from,
                                              uint8_t* to, int64_t count) {
    const __m512i first = _mm512_loadu_si512(table);
    const __m512i second = _mm512_loadu_si512(table + 64);
    const __m512i third = _mm512_loadu_si512(table + 128);
    const __m512i fourth = _mm512_loadu_si512(table + 192);
    int64_t i = 0;
    for (; i + 64 <= count; i += 64) {
        const __m512i levels = _mm512_loadu_si512(from + i);
        // The permutation uses only the lower seven bits of a level, so both halves of the table
        // are looked up and the top bit chooses. Level 200 becomes 72: entry 8 of the fourth
        // register, which is 192 + 8 in the table.
        const __m512i dark = _mm512_permutex2var_epi8(first, levels, second);
        const __m512i bright = _mm512_permutex2var_epi8(third, levels, fourth);
        const __mmask64 isBright = _mm512_movepi8_mask(levels);
        _mm512_storeu_si512(to + i, _mm512_mask_blend_epi8(isBright, dark, bright));
    }
    for (; i < count; ++i) to[i] = table[from[i]];
}

// For bytes this overload is preferred to the template. The explicit arguments below name the
// template, as a plain call would come back here forever.
void LookUpRow(const uint8_t* table, const uint8_t* from, uint8_t* to, int64_t count) {
    if (HasWideRegisters()) {
        LookUpBytesInRegisters(table, from, to, count);
    } else {
        LookUpRow<uint8_t, uint8_t>(table, from, to, count);
    }
}
#endif

}  // namespace

template <class In, class Out>
bool ApplyChannelTables(std::span<const std::vector<Out>> tables, const Rows<const In>& in,
                        const Rows<Out>& out) {
    const auto isShort = [](const auto& table) {
        // Bytes need at least 256 entries and 16-bit levels 65536, so that every possible level
        // has one. Otherwise nothing is written and the result is false.
        return table.size() <= std::numeric_limits<In>::max();
    };
    if (tables.empty() || std::any_of(tables.begin(), tables.end(), isShort)) return false;
    const int32_t width = std::min(in.width, out.width);
    for (int32_t row = 0; row < std::min(in.count, out.count); ++row) {
        for (int32_t plane = 0; plane < std::min(in.planes, out.planes); ++plane) {
            // The last table serves all further planes: a single one is used for every plane, and
            // of three the third also for a fourth plane.
            const Out* table = tables[std::min<size_t>(plane, tables.size() - 1)].data();
            const In* from = in.Row(row, plane);
            Out* to = out.Row(row, plane);
            if (in.pixelStep == 1 && out.pixelStep == 1) {
                LookUpRow(table, from, to, width);
            } else {
                for (int32_t x = 0; x < width; ++x) {
                    to[x * out.pixelStep] = table[from[x * in.pixelStep]];
                }
            }
        }
    }
    return true;
}

// The template is defined here, so other files can link only these three pairs of types.
template bool ApplyChannelTables(std::span<const std::vector<uint8_t>>, const Rows<const uint8_t>&,
                                 const Rows<uint8_t>&);
template bool ApplyChannelTables(std::span<const std::vector<uint8_t>>, const Rows<const uint16_t>&,
                                 const Rows<uint8_t>&);
template bool ApplyChannelTables(std::span<const std::vector<uint16_t>>,
                                 const Rows<const uint16_t>&, const Rows<uint16_t>&);

std::vector<uint16_t> NewGammaTable(int inputBits, int outputBits, double gamma, bool limitSlope) {
    inputBits = std::clamp(inputBits, 1, 16);
    outputBits = std::clamp(outputBits, 1, 16);
    std::vector<uint16_t> curve(size_t{1} << inputBits);
    BuildGammaTable(curve, 1 << outputBits, gamma, limitSlope);
    std::vector<uint16_t> table(65536);
    for (size_t i = 0; i < table.size(); ++i) {
        // The upper bits of the level choose the entry, and the result is moved up to 16 bits.
        // With 12 bits in and 8 out, level 40000 reads entry 2500, and a 200 there becomes 51200.
        // The lower bits stay 0, so 255 gives 65280, not 65535.
        table[i] = static_cast<uint16_t>(curve[i >> (16 - inputBits)] << (16 - outputBits));
    }
    return table;
}

}  // namespace qm
