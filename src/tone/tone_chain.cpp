/*
 * Takes rows of 16-bit samples through up to three steps: input tables, a colour conversion by
 * grid or transform, and output tables for 8 or 16 bits. When neither of the first two is needed,
 * the output tables read the source directly. Otherwise one row at a time passes through a planar
 * work buffer, which the conversion changes in place.
 */
#include "tone/tone_chain.h"

#include <algorithm>

#include "base/vector_code.h"
#include "color/pixel_layout.h"
#include "tone/channel_tables.h"

namespace qm {
namespace {

QM_WIDE_VECTORS void DivideByFull(const uint16_t* __restrict levels, int32_t count,
                                  double* __restrict values) {
    for (int32_t x = 0; x < count; ++x) values[x] = levels[x] / 65535.0;
}

// Between the entries of a table that is reached by values 0 .. 1.
QM_WIDE_VECTORS void LookUp(const std::vector<uint16_t>& table, const double* __restrict values,
                            int32_t count, uint16_t* __restrict levels) {
    const uint16_t* entries = table.data();
    const auto last = static_cast<int32_t>(table.size() - 1);
    for (int32_t x = 0; x < count; ++x) {
        // With 5 entries and the value 0.3 the position is 1.2, so the result is 0.8 of entry 1
        // plus 0.2 of entry 2, rounded.
        const double position = last * values[x];
        const auto index = static_cast<int32_t>(position);
        const double fraction = position - index;
        // The value 1 lands on the last entry with a fraction of 0; the limit on the index keeps
        // the second read inside the table.
        levels[x] = static_cast<uint16_t>(static_cast<int32_t>(
            entries[index] * (1 - fraction) + entries[std::min(index + 1, last)] * fraction + 0.5));
    }
}

}  // namespace

void ToneChain::ApplyGrid(const Rows<uint16_t>& rows) const {
    std::vector<double> colors(size_t{3} * rows.width);
    const Rows<double> row = PlanarRows(colors.data(), rows.width, 1, 3);
    for (int32_t y = 0; y < rows.count; ++y) {
        for (int plane = 0; plane < 3; ++plane) {
            DivideByFull(rows.Row(y, plane), rows.width, row.Row(0, plane));
        }
        // The grid works on doubles in place, and its results must stay within 0 .. 1 because they
        // index `afterGrid` next.
        ApplyColorGrid<double>(*grid, row, row);
        for (int plane = 0; plane < 3; ++plane) {
            LookUp(afterGrid, row.Row(0, plane), rows.width, rows.Row(y, plane));
        }
    }
}

bool ToneChain::Convert(const Rows<uint16_t>& rows) const {
    // The grid wins when both are set. Without it `transform` is dereferenced, so callers make
    // sure that one of them exists, as `Apply` does with `converts`.
    if (grid) {
        ApplyGrid(rows);
        return true;
    }
    return ConvertColors(*transform, rows);
}

template <class Out>
bool ToneChain::Apply(const Rows<const uint16_t>& in, const Rows<Out>& out) const {
    const auto finish = [&](const Rows<const uint16_t>& from, const Rows<Out>& to) {
        if constexpr (sizeof(Out) == 1) {
            return ApplyChannelTables(tones8, from, to);
        } else {
            if (!tones16.empty()) return ApplyChannelTables<uint16_t, uint16_t>(tones16, from, to);
            // Source and target may be the same memory, which needs no copy.
            if (from.data != to.data) CopyChannels<uint16_t>(from, to);
            return true;
        }
    };
    const bool converts = in.planes == 3 && (transform || grid);
    if (input.empty() && !converts) return finish(in, out);

    // There is room for three planes, so `in` may not have more when it comes this way.
    std::vector<uint16_t> samples(size_t{3} * in.width);
    const Rows<uint16_t> work = PlanarRows(samples.data(), in.width, 1, in.planes);
    for (int32_t row = 0; row < std::min(in.count, out.count); ++row) {
        if (input.empty()) {
            CopyChannels<uint16_t>(in.Part(row, 1), work);
        } else if (!ApplyChannelTables<uint16_t, uint16_t>(input, in.Part(row, 1), work)) {
            return false;
        }
        if (converts && !Convert(work)) return false;
        // Rows before a failure have been written to `out` already.
        if (!finish(work, out.Part(row, 1))) return false;
    }
    return true;
}

template bool ToneChain::Apply(const Rows<const uint16_t>&, const Rows<uint8_t>&) const;
template bool ToneChain::Apply(const Rows<const uint16_t>&, const Rows<uint16_t>&) const;

}  // namespace qm
