// Runs a filter over a picture block by block, as the road of an image does. Tests compare the
// results of different block sizes and numbers of threads, which must be the same.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "engine/image/rows.h"

namespace qm::test {

// Calls `apply(in, firstRow, out, row)` for each block of `block` rows, where `in` has up to
// `context` more rows on both sides and `row` is the block's place. The picture has three planes,
// row by row.
template <class Sample, class Apply>
std::vector<Sample> FilterInBlocks(const std::vector<Sample>& picture, int32_t width, int block,
                                   int context, const Apply& apply) {
    const int32_t count = int32_t(picture.size()) / width / 3;
    std::vector<Sample> result(picture.size());
    const auto in = PlanarRows(picture.data(), width, count, 3);
    const auto out = PlanarRows(result.data(), width, count, 3);
    for (int32_t row = 0; row < count; row += block) {
        const int32_t number = std::min(block, count - row);
        const int32_t above = std::min(row, context);
        const int32_t below = std::min(count - row - number, context);
        apply(in.Part(row - above, above + number + below), above, out.Part(row, number), row);
    }
    return result;
}

}  // namespace qm::test
