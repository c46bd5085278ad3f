#include "engine/tone/tables_in_registers.h"

#include <algorithm>

#include "engine/base/wide_registers.h"
#include "engine/image/fetch_ahead.h"

namespace qm {

#ifdef QM_WIDE_REGISTERS
namespace {

// A table of 256 bytes.
struct ByteTable {
    QM_WIDE_REGISTERS explicit ByteTable(const uint8_t* entries) {
        for (int i = 0; i < 4; ++i) quarters[i] = _mm512_loadu_si512(entries + 64 * i);
    }
    QM_WIDE_REGISTERS __m512i LookUp(__m512i levels) const {
        return _mm512_mask_blend_epi8(_mm512_movepi8_mask(levels),
                                      _mm512_permutex2var_epi8(quarters[0], levels, quarters[1]),
                                      _mm512_permutex2var_epi8(quarters[2], levels, quarters[3]));
    }

    __m512i quarters[4];
};

QM_WIDE_REGISTERS void LookUpBytes(const uint8_t* entries, const uint8_t* from, uint8_t* to,
                                   int32_t count) {
    const ByteTable table(entries);
    int32_t x = 0;
    for (; x + 64 <= count; x += 64) {
        FetchAhead(from + x);
        FetchAhead(to + x);
        _mm512_storeu_si512(to + x, table.LookUp(_mm512_loadu_si512(from + x)));
    }
    for (; x < count; ++x) to[x] = entries[from[x]];
}

// No register holds this table, and gathering is half as fast as reading entry by entry. But when
// each entry is spread into its place straight from memory, more of them can be on their way from
// the outer cache than when they are inserted.
QM_WIDE_REGISTERS void LookUpWords(const uint16_t* entries, const uint16_t* from, uint16_t* to,
                                   int32_t count) {
    int32_t x = 0;
    for (; x + 32 <= count; x += 32) {
        FetchAhead(from + x);
        FetchAhead(to + x);
#pragma GCC unroll 4
        for (int64_t first = 0; first < 32; first += 8) {
            const uint16_t* const levels = from + x + first;
            __m128i eight = _mm_set1_epi16(static_cast<int16_t>(entries[levels[0]]));
#pragma GCC unroll 8
            for (int i = 1; i < 8; ++i) {
                // `_mm_mask_set1_epi16`, of which GCC makes two instructions.
                asm("vpbroadcastw %1, %0%{%2%}"
                    : "+v"(eight)
                    : "m"(entries[levels[i]]), "Yk"(static_cast<__mmask8>(1 << i)));
            }
            _mm_storeu_si128(reinterpret_cast<__m128i*>(to + x + first), eight);
        }
    }
    for (; x < count; ++x) to[x] = entries[from[x]];
}

// The entries of 32 nodes that all lie `depth` steps below the root. A permutation looks only at as
// many bits of a node's number as it needs for its one or two registers.
QM_IN_REGISTERS __m512i ReadTree(const __m512i (&tree)[8], int depth, __m512i nodes) {
    if (depth < 5) return _mm512_permutexvar_epi16(nodes, tree[0]);
    if (depth == 5) return _mm512_permutexvar_epi16(nodes, tree[1]);
    if (depth == 6) return _mm512_permutex2var_epi16(tree[2], nodes, tree[3]);
    return _mm512_mask_blend_epi16(_mm512_test_epi16_mask(nodes, _mm512_set1_epi16(64)),
                                   _mm512_permutex2var_epi16(tree[4], nodes, tree[5]),
                                   _mm512_permutex2var_epi16(tree[6], nodes, tree[7]));
}

// Each step of a search waits for the one before, so several registers go down the tree together.
constexpr int kRegisters = 6;
constexpr int32_t kGroup = 32 * kRegisters;

QM_WIDE_REGISTERS void LookUpRuns(const NarrowingTable::Runs& runs, const uint16_t* from,
                                  uint8_t* to, int32_t count) {
    // The mean of a level and 65535 - start, rounded up, has its highest bit set just when the
    // level has reached the start. Shifting this bit into a node's number leads to the next node.
    __m512i tree[8];
    for (int i = 0; i < 8; ++i) tree[i] = ~_mm512_loadu_si512(&runs.starts[32 * i]);
    const ByteTable values(runs.values.data());
    for (int32_t next = 0; next < count; next += kGroup) {
        const int32_t x = std::min(next, count - kGroup);  // the last group overlaps
        __m512i levels[kRegisters];
        __m512i nodes[kRegisters];
#pragma GCC unroll 8
        for (int i = 0; i < kRegisters; ++i) {
            FetchAhead(from + x + 32 * i);
            if (i % 2 == 0) FetchAhead(to + x + 32 * i);
            levels[i] = _mm512_loadu_si512(from + x + 32 * i);
            nodes[i] = _mm512_set1_epi16(1);
        }
#pragma GCC unroll 8
        for (int depth = 0; depth < 8; ++depth) {
#pragma GCC unroll 8
            for (int i = 0; i < kRegisters; ++i) {
                const __m512i mean = _mm512_avg_epu16(levels[i], ReadTree(tree, depth, nodes[i]));
                nodes[i] = _mm512_shldi_epi16(nodes[i], mean, 1);
            }
        }
        // The lower byte of a leaf's number is that of its run.
#pragma GCC unroll 8
        for (int i = 0; i < kRegisters; ++i) {
            _mm256_storeu_si256(reinterpret_cast<__m256i*>(to + x + 32 * i),
                                _mm512_cvtepi16_epi8(values.LookUp(nodes[i])));
        }
    }
}

}  // namespace

bool LookUpInRegisters(const uint8_t* table, const uint8_t* from, uint8_t* to, int32_t count) {
    if (!HasWideRegisters()) return false;
    LookUpBytes(table, from, to, count);
    return true;
}

bool LookUpInRegisters(const uint16_t* table, const uint16_t* from, uint16_t* to, int32_t count) {
    if (!HasWideRegisters()) return false;
    LookUpWords(table, from, to, count);
    return true;
}

bool LookUpInRegisters(const NarrowingTable::Runs& runs, const uint16_t* from, uint8_t* to,
                       int32_t count) {
    if (!HasWideRegisters() || count < kGroup) return false;
    LookUpRuns(runs, from, to, count);
    return true;
}

#else

bool LookUpInRegisters(const uint8_t*, const uint8_t*, uint8_t*, int32_t) { return false; }
bool LookUpInRegisters(const uint16_t*, const uint16_t*, uint16_t*, int32_t) { return false; }
bool LookUpInRegisters(const NarrowingTable::Runs&, const uint16_t*, uint8_t*, int32_t) {
    return false;
}

#endif

}  // namespace qm
