/*
 * Sends 16-bit rows through the input tables, the colour conversion and the finishing tables. When
 * the first two have nothing to do, all rows are finished in one call; otherwise each row passes
 * through a one-row buffer, where it is converted in place.
 */
#include "engine/tone/tone_chain.h"

#include <algorithm>

#include "engine/color/pixel_layout.h"
#include "engine/tone/channel_tables.h"

namespace qm {

// The grid wins if both are set. Callers make sure that one of them is, since the transform is
// dereferenced unchecked.
bool ToneChain::Convert(const Rows<uint16_t>& rows) const {
    if (grid) {
        grid->Apply(rows, afterGrid);
        return true;
    }
    return ConvertColors(*transform, rows);
}

template <class Out>
bool ToneChain::Apply(const Rows<const uint16_t>& in, const Rows<Out>& out) const {
    const auto finish = [&](const Rows<const uint16_t>& from, const Rows<Out>& to) {
        if constexpr (sizeof(Out) == 1) {
            return ApplyChannelTables<uint16_t, uint8_t>(tones8, from, to);
        } else {
            if (!tones16.empty()) return ApplyChannelTables<uint16_t, uint16_t>(tones16, from, to);
            // Without tables the samples still have to reach the output, unless they are there
            // already.
            if (from.data != to.data) CopyChannels<uint16_t>(from, to);
            return true;
        }
    };
    const bool converts = in.planes == 3 && (transform || grid);
    if (input.empty() && !converts) return finish(in, out);

    std::vector<uint16_t> samples(size_t{3} * in.width);
    const Rows<uint16_t> work = PlanarRows(samples.data(), in.width, 1, in.planes);
    for (int32_t row = 0; row < std::min(in.count, out.count); ++row) {
        if (input.empty()) {
            CopyChannels<uint16_t>(in.Part(row, 1), work);
        } else if (!ApplyChannelTables<uint16_t, uint16_t>(input, in.Part(row, 1), work)) {
            return false;
        }
        // A failure here leaves the rows before this one already written.
        if (converts && !Convert(work)) return false;
        if (!finish(work, out.Part(row, 1))) return false;
    }
    return true;
}

template bool ToneChain::Apply(const Rows<const uint16_t>&, const Rows<uint8_t>&) const;
template bool ToneChain::Apply(const Rows<const uint16_t>&, const Rows<uint16_t>&) const;

}  // namespace qm
