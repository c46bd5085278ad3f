/*
 * Reads the same small picture through a planar and an interleaved view and expects equal values
 * at equal coordinates, whatever the order in memory.
 */
#include "engine/image/rows.h"

#include <gtest/gtest.h>

#include <vector>

namespace qm {
namespace {

TEST(Rows, PlanarAndInterleavedViewsReachTheSamePixels) {
    // 3 pixels, 2 rows, 2 planes; the value is 100 * row + 10 * plane + x.
    std::vector<uint8_t> planar{0, 1, 2, 10, 11, 12, 100, 101, 102, 110, 111, 112};
    std::vector<uint8_t> interleaved{0, 10, 1, 11, 2, 12, 100, 110, 101, 111, 102, 112};
    const Rows<uint8_t> a = PlanarRows(planar.data(), 3, 2, 2);
    const Rows<uint8_t> b = InterleavedRows(interleaved.data(), 3, 2, 2);
    for (int row = 0; row < 2; ++row) {
        for (int plane = 0; plane < 2; ++plane) {
            for (int x = 0; x < 3; ++x) {
                const int expected = 100 * row + 10 * plane + x;
                EXPECT_EQ(a.At(x, row, plane), expected);
                EXPECT_EQ(b.At(x, row, plane), expected);
            }
        }
    }
    // The part starts at row 1, so its row 0 is row 1 of the whole; columns and planes keep their
    // numbers.
    EXPECT_EQ(a.Part(1, 1).At(2, 0, 1), 112);
}

}  // namespace
}  // namespace qm
