#include "tone/channel_tables.h"

#include <algorithm>
#include <limits>

#include "tone/gamma_tables.h"

namespace qm {

template <class In, class Out>
bool ApplyChannelTables(std::span<const std::vector<Out>> tables, const Rows<const In>& in,
                        const Rows<Out>& out) {
    const auto isShort = [](const auto& table) {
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
                for (int32_t x = 0; x < width; ++x) to[x] = table[from[x]];
            } else {
                for (int32_t x = 0; x < width; ++x) {
                    to[x * out.pixelStep] = table[from[x * in.pixelStep]];
                }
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
