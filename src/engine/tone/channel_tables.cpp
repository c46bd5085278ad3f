#include "engine/tone/channel_tables.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <limits>
#include <utility>

#include "engine/image/fetch_ahead.h"
#include "engine/tone/gamma_tables.h"
#include "engine/tone/tables_in_registers.h"

namespace qm {
namespace {

constexpr size_t kDeepLevels = 65536;

template <class In, class Out>
void LookUpRow(const Out* table, const In* from, Out* to, int64_t count) {
    constexpr int64_t kLine = 64 / sizeof(In);
    // Eight results are stored at once, which leaves the ways to memory to the look-ups.
    using Group [[gnu::vector_size(8 * sizeof(Out))]] = Out;
    int64_t i = 0;
    for (; i + kLine <= count; i += kLine) {
        // Parts of a big table come from outer caches. If the rows had to be waited for as well,
        // the processor would do one after the other.
        FetchAhead(from + i);
        FetchAhead(to + i);
#pragma GCC unroll 8
        for (int64_t k = i; k < i + kLine; k += 8) {
            const In* const levels = from + k;
            const Group group = {table[levels[0]], table[levels[1]], table[levels[2]],
                                 table[levels[3]], table[levels[4]], table[levels[5]],
                                 table[levels[6]], table[levels[7]]};
            std::memcpy(to + k, &group, sizeof(group));
        }
    }
    for (; i < count; ++i) to[i] = table[from[i]];
}

// What differs between the kinds of tables: where their entries are, and their quick form.
template <class Out>
const std::vector<Out>& GetEntries(const std::vector<Out>& table) {
    return table;
}
const std::vector<uint8_t>& GetEntries(const NarrowingTable& table) { return table.Entries(); }

template <class In, class Out>
bool LookUpQuickly(const std::vector<Out>& table, const In* from, Out* to, int32_t count) {
    if constexpr (sizeof(In) == sizeof(Out))
        return LookUpInRegisters(table.data(), from, to, count);
    return false;
}
bool LookUpQuickly(const NarrowingTable& table, const uint16_t* from, uint8_t* to, int32_t count) {
    return table.GetRuns() && LookUpInRegisters(*table.GetRuns(), from, to, count);
}

template <class Table, class In, class Out>
bool LookUpRows(std::span<const Table> tables, const Rows<const In>& in, const Rows<Out>& out) {
    const auto isShort = [](const Table& table) {
        return GetEntries(table).size() <= std::numeric_limits<In>::max();
    };
    if (tables.empty() || std::any_of(tables.begin(), tables.end(), isShort)) return false;
    const int32_t width = std::min(in.width, out.width);
    for (int32_t row = 0; row < std::min(in.count, out.count); ++row) {
        for (int32_t plane = 0; plane < std::min(in.planes, out.planes); ++plane) {
            const Table& table = tables[std::min<size_t>(plane, tables.size() - 1)];
            const Out* entries = GetEntries(table).data();
            const In* from = in.Row(row, plane);
            Out* to = out.Row(row, plane);
            if (in.pixelStep != 1 || out.pixelStep != 1) {
                for (int32_t x = 0; x < width; ++x) {
                    to[x * out.pixelStep] = entries[from[x * in.pixelStep]];
                }
            } else if (!LookUpQuickly(table, from, to, width)) {
                LookUpRow(entries, from, to, width);
            }
        }
    }
    return true;
}

std::optional<NarrowingTable::Runs> FindRuns(std::span<const uint8_t, kDeepLevels> entries) {
    // Runs that aren't needed repeat the last level.
    NarrowingTable::Runs runs;
    runs.starts.fill(kDeepLevels - 1);
    runs.values.fill(entries.back());
    runs.values[0] = entries[0];
    unsigned run = 0;
    for (size_t level = 1; level < kDeepLevels; ++level) {
        if (entries[level] == entries[level - 1]) continue;
        if (++run == runs.values.size()) return std::nullopt;
        // The ways to this run and to the one before part where its own last turns to the right.
        const unsigned node = (256 + run) >> (std::countr_zero(run) + 1);
        runs.starts[node] = static_cast<uint16_t>(level);
        runs.values[run] = entries[level];
    }
    return runs;
}

}  // namespace

NarrowingTable::NarrowingTable(std::vector<uint8_t> entries) : m_entries(std::move(entries)) {
    if (m_entries.size() >= kDeepLevels) {
        m_runs = FindRuns(std::span(m_entries).first<kDeepLevels>());
    }
}

bool ApplyChannelTables(std::span<const NarrowingTable> tables, const Rows<const uint16_t>& in,
                        const Rows<uint8_t>& out) {
    return LookUpRows(tables, in, out);
}

template <class In, class Out>
bool ApplyChannelTables(std::span<const std::vector<Out>> tables, const Rows<const In>& in,
                        const Rows<Out>& out) {
    return LookUpRows(tables, in, out);
}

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
    std::vector<uint16_t> table(kDeepLevels);
    for (size_t i = 0; i < table.size(); ++i) {
        table[i] = static_cast<uint16_t>(curve[i >> (16 - inputBits)] << (16 - outputBits));
    }
    return table;
}

}  // namespace qm
