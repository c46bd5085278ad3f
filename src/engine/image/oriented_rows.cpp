#include "engine/image/oriented_rows.h"

#include <algorithm>
#include <cstring>

#include "engine/base/threads/parallel.h"
#include "engine/image/pack_rows.h"

namespace qm {
namespace {

constexpr int32_t kTile = 64;  // pixels a side; two tiles of 8-byte pixels fit into the first cache

// Copies one plane of a rectangle.
template <class Sample>
void CopyTile(const Sample* in, ptrdiff_t inRow, ptrdiff_t inPixel, Sample* out, ptrdiff_t outRow,
              ptrdiff_t outPixel, int32_t width, int32_t count) {
    for (int32_t y = 0; y < count; ++y) {
        const Sample* from = in + y * inRow;
        Sample* to = out + y * outRow;
        for (int32_t x = 0; x < width; ++x) to[x * outPixel] = from[x * inPixel];
    }
}

template <class Sample>
bool HasWholePixels(const Rows<Sample>& rows) {
    return rows.planeStep == 1 && rows.pixelStep == rows.planes;
}

uint8_t ReadBit(const uint8_t* row, int32_t x) { return row[x >> 3] >> (7 - (x & 7)) & 1; }

}  // namespace

template <class Sample>
void CopyRows(const Rows<const Sample>& in, const Rows<Sample>& out) {
    const bool planesInOne = HasWholePixels(in) && HasWholePixels(out);
    const bool rowsInOne = in.pixelStep == 1 && out.pixelStep == 1;
    const bool packs = out.planes == 3 && in.pixelStep == 1 && HasWholePixels(out);
    const bool unpacks = out.planes == 3 && HasWholePixels(in) && out.pixelStep == 1;
    ParallelRows(
        out.count,
        [&](int64_t first, int64_t last) {
            if (planesInOne || rowsInOne) {
                const size_t bytes =
                    sizeof(Sample) * out.width * (planesInOne ? size_t(out.planes) : 1);
                for (int32_t y = int32_t(first); y < last; ++y) {
                    for (int32_t plane = 0; plane < (planesInOne ? 1 : out.planes); ++plane) {
                        std::memcpy(out.Row(y, plane), in.Row(y, plane), bytes);
                    }
                }
                return;
            }
            if (packs || unpacks) {
                for (int32_t y = int32_t(first); y < last; ++y) {
                    if (packs) {
                        PackThreePlanes({in.Row(y, 0), in.Row(y, 1), in.Row(y, 2)}, out.Row(y),
                                        out.width);
                    } else {
                        UnpackThreePlanes(in.Row(y), {out.Row(y, 0), out.Row(y, 1), out.Row(y, 2)},
                                          out.width);
                    }
                }
                return;
            }
            for (int32_t y = int32_t(first); y < last; y += kTile) {
                const int32_t count = std::min(kTile, int32_t(last) - y);
                for (int32_t x = 0; x < out.width; x += kTile) {
                    const int32_t width = std::min(kTile, out.width - x);
                    for (int32_t plane = 0; plane < out.planes; ++plane) {
                        CopyTile(&in.At(x, y, plane), in.rowStep, in.pixelStep,
                                 &out.At(x, y, plane), out.rowStep, out.pixelStep, width, count);
                    }
                }
            }
        },
        kTile / 2);
}

template <class Sample>
void MirrorImageRows(const Rows<Sample>& rows) {
    ParallelRows(
        rows.count,
        [&](int64_t first, int64_t last) {
            for (int32_t y = int32_t(first); y < last; ++y) {
                for (int32_t plane = 0; plane < rows.planes; ++plane) {
                    for (int32_t x = 0; x < rows.width / 2; ++x)
                        std::swap(rows.At(x, y, plane), rows.At(rows.width - 1 - x, y, plane));
                }
            }
        },
        16);
}

void TransformBitRows(const BitRows<const uint8_t>& in, const BitRows<uint8_t>& out,
                      Orientation orientation) {
    const int32_t bytes = (out.width + 7) / 8;
    const uint8_t lastMask = uint8_t(0xFF00 >> ((out.width - 1) % 8 + 1));
    ParallelRows(
        out.count,
        [&](int64_t first, int64_t last) {
            for (int32_t y = int32_t(first); y < last; ++y) {
                uint8_t* to = out.data + y * out.rowBytes;
                if (!orientation.mirrorX && !orientation.swapAxes) {
                    const int32_t row = orientation.mirrorY ? in.count - 1 - y : y;
                    std::memcpy(to, in.data + row * in.rowBytes, bytes);
                    to[bytes - 1] &= lastMask;
                    continue;
                }
                std::fill_n(to, bytes, uint8_t{0});
                for (int32_t x = 0; x < out.width; ++x) {
                    int32_t column = orientation.swapAxes ? y : x;
                    int32_t row = orientation.swapAxes ? in.count - 1 - x : y;
                    if (orientation.mirrorX) column = in.width - 1 - column;
                    if (orientation.mirrorY) row = in.count - 1 - row;
                    const uint8_t bit = ReadBit(in.data + row * in.rowBytes, column);
                    to[x >> 3] |= uint8_t(bit << (7 - (x & 7)));
                }
            }
        },
        16);
}

template void CopyRows(const Rows<const uint8_t>&, const Rows<uint8_t>&);
template void CopyRows(const Rows<const uint16_t>&, const Rows<uint16_t>&);
template void CopyRows(const Rows<const float>&, const Rows<float>&);
template void MirrorImageRows(const Rows<uint8_t>&);
template void MirrorImageRows(const Rows<uint16_t>&);

}  // namespace qm
