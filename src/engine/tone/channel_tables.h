// Rows through look-up tables, one for each plane. Tone, gamma and transfer curves all reach the
// pixels this way: in readers, in the final image and in its delivery.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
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

// A table from 16 bits to 8 that is worth preparing, because many rows pass it. One that only rises
// or only falls consists of at most 256 runs of equal entries, and newer processors search these
// for many samples quicker than they read the entries one by one.
class NarrowingTable {
 public:
    struct Runs {
        // A search tree with its root at 1. A level goes from node n to 2 n, or to 2 n + 1 when it
        // is at least `starts[n]`; after eight steps it stands at 256 + the number of its run.
        std::array<uint16_t, 256> starts;
        std::array<uint8_t, 256> values;  // of each run
    };

    NarrowingTable() = default;
    explicit NarrowingTable(std::vector<uint8_t> entries);

    const std::vector<uint8_t>& Entries() const { return m_entries; }
    // None when there are more than 256.
    const std::optional<Runs>& GetRuns() const { return m_runs; }

 private:
    std::vector<uint8_t> m_entries;
    std::optional<Runs> m_runs;
};

// As above, with the same results as from the entries alone.
bool ApplyChannelTables(std::span<const NarrowingTable> tables, const Rows<const uint16_t>& in,
                        const Rows<uint8_t>& out);

// A gamma curve for samples that carry `inputBits` significant bits, in steps of `outputBits`: a
// table for `ApplyGammaTable16`.
std::vector<uint16_t> NewGammaTable(int inputBits, int outputBits, double gamma, bool limitSlope);
inline bool ApplyGammaTable16(const std::vector<uint16_t>& table, const Rows<const uint16_t>& in,
                              const Rows<uint16_t>& out) {
    return ApplyChannelTables<uint16_t, uint16_t>({&table, 1}, in, out);
}

}  // namespace qm
