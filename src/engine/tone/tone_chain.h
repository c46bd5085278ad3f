// `ToneChain` holds the steps that 16-bit rows pass on their way to finished tones: a table for
// each channel, a colour conversion, a table for each channel again. The final image and the lines
// of a multiple exposure are made with it.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/color/icm_transform.h"
#include "engine/image/rows.h"
#include "engine/tone/baked_grid.h"

namespace qm {

struct ToneChain {
    // Into the space of the conversion; empty: the samples are in it.
    std::vector<std::vector<uint16_t>> input;
    // At most one of the two, and only for three planes. A transform from grey reads the first
    // plane; one to grey fills all three.
    std::shared_ptr<const IcmTransform> transform;
    std::shared_ptr<const BakedGrid> grid;
    // From the grid's space back to that of the tone tables.
    std::vector<uint16_t> afterGrid;
    // Finished tones; those for 16 bits may be empty, which leaves the samples as they are.
    std::vector<std::vector<uint8_t>> tones8;
    std::vector<std::vector<uint16_t>> tones16;

    // Rows are independent of each other. `Out` is uint8_t or uint16_t. Both may be the same rows.
    // False when a table is missing or the conversion fails.
    template <class Out>
    bool Apply(const Rows<const uint16_t>& in, const Rows<Out>& out) const;

 private:
    bool Convert(const Rows<uint16_t>& rows) const;
};

}  // namespace qm
