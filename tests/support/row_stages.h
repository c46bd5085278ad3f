// Checks of stages whose rows are independent: they must give the same samples with any number of
// threads and in blocks of any height, for rows of any layout and length.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <vector>

#include "engine/base/threads/parallel.h"
#include "engine/image/rows.h"

namespace qm::test {

// `apply(in, out, firstRow)` runs rows of three planes through the stage, into `outPlanes` planes.
template <class Sample, class OutSample = Sample, class Stage>
void ExpectIndependentRows(const Stage& apply, int32_t outPlanes = 3) {
    struct Picture {
        int32_t width;
        int32_t count;
    };
    for (const Picture picture : {Picture{301, 850}, Picture{70000, 3}}) {
        const int32_t width = picture.width, count = picture.count;  // clang can't capture bindings
        std::vector<Sample> pixels(size_t{3} * width * count);
        std::mt19937 random(width);
        for (Sample& sample : pixels) sample = static_cast<Sample>(random());
        const Rows<const Sample> in = PlanarRows<const Sample>(pixels.data(), width, count, 3);

        std::vector<OutSample> expected(size_t{1} * width * count * outPlanes);
        const Rows<OutSample> whole = PlanarRows(expected.data(), width, count, outPlanes);
        apply(in, whole, 0);

        for (const int32_t block : {1, 16, 400}) {
            std::vector<OutSample> result(expected.size());
            const Rows<OutSample> out = InterleavedRows(result.data(), width, count, outPlanes);
            const ThreadLimit threads(block == 16 ? 8 : 1);
            ParallelRows((count + block - 1) / block, [&](int64_t first, int64_t last) {
                for (int64_t i = first; i < last; ++i) {
                    const int32_t row = static_cast<int32_t>(i) * block;
                    const int32_t number = std::min(block, count - row);
                    apply(in.Part(row, number), out.Part(row, number), row);
                }
            });
            for (int32_t row = 0; row < count; ++row) {
                for (int32_t x = 0; x < width; ++x) {
                    for (int32_t plane = 0; plane < outPlanes; ++plane) {
                        ASSERT_EQ(out.At(x, row, plane), whole.At(x, row, plane))
                            << "blocks of " << block << ", x " << x << ", row " << row;
                    }
                }
            }
        }
    }
}

}  // namespace qm::test
