// Rows through look-up tables, one for each plane. Tone, gamma and transfer curves all reach the
// pixels this way: in readers, in the final image and in its delivery.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/image/rows.h"

namespace qm {

// A table has an entry for each level of `In` (uint8_t 256, uint16_t 65536). The last one serves
// all further planes. Both may be the same rows when the types are equal. False, and nothing
// written, when there is no table or one is too short.
template <class In, class Out>
bool ApplyChannelTables(std::span<const std::vector<Out>> tables, const Rows<const In>& in,
                        const Rows<Out>& out);

// A gamma curve for samples that carry `inputBits` significant bits, in steps of `outputBits`: a
// table for `ApplyGammaTable16`.
std::vector<uint16_t> NewGammaTable(int inputBits, int outputBits, double gamma, bool limitSlope);
inline bool ApplyGammaTable16(const std::vector<uint16_t>& table, const Rows<const uint16_t>& in,
                              const Rows<uint16_t>& out) {
    return ApplyChannelTables<uint16_t, uint16_t>({&table, 1}, in, out);
}

}  // namespace qm
