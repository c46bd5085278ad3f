#include "engine/tone/channel_tables.h"

#include <algorithm>
#include <cstring>
#include <limits>

#include "engine/image/fetch_ahead.h"
#include "engine/tone/gamma_tables.h"

namespace qm {
namespace {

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

}  // namespace

template <class In, class Out>
bool ApplyChannelTables(std::span<const std::vector<Out>> tables, const Rows<const In>& in,
                        const Rows<Out>& out) {
    const auto isShort = [](const std::vector<Out>& table) {
        return table.size() <= std::numeric_limits<In>::max();
    };
    if (tables.empty() || std::any_of(tables.begin(), tables.end(), isShort)) return false;
    const int32_t width = std::min(in.width, out.width);
    for (int32_t row = 0; row < std::min(in.count, out.count); ++row) {
        for (int32_t plane = 0; plane < std::min(in.planes, out.planes); ++plane) {
            const Out* table = tables[std::min<size_t>(plane, tables.size() - 1)].data();
            const In* from = in.Row(row, plane);
            Out* to = out.Row(row, plane);
            if (in.pixelStep == 1 && out.pixelStep == 1) {
                LookUpRow(table, from, to, width);
                continue;
            }
            for (int32_t x = 0; x < width; ++x) {
                to[x * out.pixelStep] = table[from[x * in.pixelStep]];
            }
        }
    }
    return true;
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
    std::vector<uint16_t> table(65536);
    for (size_t i = 0; i < table.size(); ++i) {
        table[i] = static_cast<uint16_t>(curve[i >> (16 - inputBits)] << (16 - outputBits));
    }
    return table;
}

}  // namespace qm
