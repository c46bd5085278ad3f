/*
 * Compares pixels and bits moved by an orientation with the places that `MirrorPointInBounds`
 * computes, so the point arithmetic serves as the reference for the copy. The typed suite runs
 * with 8 and 16 bit samples, and the last test repeats the idea for packed bits. In both, the
 * source is walked pixel by pixel and each sample is looked up at its computed place in the
 * result. A separate test mirrors rows inside their own buffer.
 */
#include "engine/image/oriented_rows.h"

#include <gtest/gtest.h>

#include <vector>

namespace qm {
namespace {

template <class Sample>
class OrientedRows : public ::testing::Test {};
using SampleTypes = ::testing::Types<uint8_t, uint16_t>;
TYPED_TEST_SUITE(OrientedRows, SampleTypes);

// Each pixel of the result must be where `MirrorPointInBounds` puts it, for planar and interleaved
// rows on either side, and for pictures larger than a tile of the copy.
TYPED_TEST(OrientedRows, MovePixelsAsRectanglesMove) {
    for (const SIZE size : {SIZE{3, 2}, SIZE{150, 67}, SIZE{1, 5}}) {
        std::vector<TypeParam> source(size.cx * size.cy * 3);
        // The cast keeps the low bits of the shifted product, so neighbours differ without a plain
        // ramp; as bytes the first three samples are 0, 243 and 230.
        for (size_t i = 0; i < source.size(); ++i) source[i] = TypeParam(i * 2654435761U >> 7);
        const RECT bounds{0, 0, size.cx, size.cy};
        // The low three bits choose the orientation, 8 the layout of the source and 16 that of the
        // result. Code 24, for example, moves planar to planar without any change of place.
        for (int code = 0; code < 32; ++code) {
            const Orientation orientation{(code & 1) != 0, (code & 2) != 0, (code & 4) != 0};
            const auto in = code & 8 ? PlanarRows(source.data(), size.cx, size.cy, 3)
                                     : InterleavedRows(source.data(), size.cx, size.cy, 3);
            // Swapped axes turn source rows into columns: 150 x 67 becomes 67 wide and 150 high.
            const int32_t width = orientation.swapAxes ? size.cy : size.cx;
            const int32_t count = orientation.swapAxes ? size.cx : size.cy;
            std::vector<TypeParam> result(source.size());
            const auto out = code & 16 ? PlanarRows(result.data(), width, count, 3)
                                       : InterleavedRows(result.data(), width, count, 3);
            TransformImageRows<TypeParam>(in, out, orientation);
            for (int32_t y = 0; y < size.cy; ++y) {
                for (int32_t x = 0; x < size.cx; ++x) {
                    POINT place{x, y};
                    MirrorPointInBounds(place, bounds, orientation);
                    for (int plane = 0; plane < 3; ++plane) {
                        ASSERT_EQ(out.At(place.x, place.y, plane), in.At(x, y, plane))
                            << "case " << code << " at " << x << ", " << y;
                    }
                }
            }
        }
    }
}

TYPED_TEST(OrientedRows, MirrorInTheirOwnMemory) {
    std::vector<TypeParam> pixels{1, 2, 3, 4, 5, 6, 7, 8, 9};
    // Source and result share the buffer here, so both ends of a row must be read before either is
    // overwritten.
    MirrorImageRows(PlanarRows(pixels.data(), 3, 3, 1));
    EXPECT_EQ(pixels, (std::vector<TypeParam>{3, 2, 1, 6, 5, 4, 9, 8, 7}));
    // Interleaved pixels keep the order of their samples.
    pixels = {1, 2, 3, 4, 5, 6};
    MirrorImageRows(InterleavedRows(pixels.data(), 2, 1, 3));
    EXPECT_EQ(pixels, (std::vector<TypeParam>{4, 5, 6, 1, 2, 3}));
}

// 11 pixels fill no whole number of bytes.
TEST(OrientedBitRows, MovePixelsAsRectanglesMove) {
    // The five unused low bits of every second byte are set on purpose, as they must not turn up
    // in the result.
    const std::vector<uint8_t> source{0b11000000, 0b00111111, 0b01010101,
                                      0b01011111, 0b10011101, 0b00011111};
    const auto bit = [](const std::vector<uint8_t>& bytes, int rowBytes, int x, int y) {
        // The highest bit is the leftmost pixel: x = 10 lies in byte 1 and is shifted down by 5.
        return bytes[y * rowBytes + x / 8] >> (7 - x % 8) & 1;
    };
    for (int code = 0; code < 8; ++code) {
        const Orientation orientation{(code & 1) != 0, (code & 2) != 0, (code & 4) != 0};
        const int width = orientation.swapAxes ? 3 : 11;
        const int count = orientation.swapAxes ? 11 : 3;
        const int rowBytes = (width + 7) / 8;
        // Starting with ones makes padding that was never cleared visible to the check below.
        std::vector<uint8_t> result(rowBytes * count, 0xFF);
        TransformBitRows({source.data(), 11, 3, 2}, {result.data(), width, count, rowBytes},
                         orientation);
        for (int y = 0; y < 3; ++y) {
            for (int x = 0; x < 11; ++x) {
                POINT place{x, y};
                MirrorPointInBounds(place, {0, 0, 11, 3}, orientation);
                EXPECT_EQ(bit(result, rowBytes, place.x, place.y), bit(source, 2, x, y))
                    << "case " << code << " at " << x << ", " << y;
            }
        }
        for (int y = 0; y < count; ++y) {
            // Widths 11 and 3 both leave 3 used bits, so the mask is 0x1F. It suits only widths
            // that are no multiple of eight.
            EXPECT_EQ(result[y * rowBytes + rowBytes - 1] & (0xFF >> (width % 8)), 0);
        }
    }
}

}  // namespace
}  // namespace qm
