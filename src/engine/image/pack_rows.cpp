/*
 * Interleaves three separate planes into packed pixels and splits packed pixels into planes again,
 * for 8-bit, 16-bit and float samples. The exported overloads only fix the sample type and hand
 * their pointers to one of two templated loops.
 */
#include "engine/image/pack_rows.h"

#include "engine/base/threads/vector_code.h"

namespace qm {
namespace {

// Forced inline, so that the loop becomes part of each exported overload and is compiled with that
// function's attributes. `__restrict` promises the compiler that the ranges don't overlap, so
// planes can't be packed in place.
template <class Sample>
[[gnu::always_inline]] inline void Pack(const Sample* __restrict a, const Sample* __restrict b,
                                        const Sample* __restrict c, Sample* __restrict pixels,
                                        int32_t count) {
    // `count` is in pixels, so `pixels` needs room for 3 * count samples; x = 2 fills samples 6, 7
    // and 8. A count of 0 or less writes nothing.
    for (int32_t x = 0; x < count; ++x) {
        pixels[3 * x] = a[x];
        pixels[3 * x + 1] = b[x];
        pixels[3 * x + 2] = c[x];
    }
}

template <class Sample>
[[gnu::always_inline]] inline void Unpack(const Sample* __restrict pixels, Sample* __restrict a,
                                          Sample* __restrict b, Sample* __restrict c,
                                          int32_t count) {
    // The same index rule as in `Pack`, so unpacking what was packed gives back equal planes.
    for (int32_t x = 0; x < count; ++x) {
        a[x] = pixels[3 * x];
        b[x] = pixels[3 * x + 1];
        c[x] = pixels[3 * x + 2];
    }
}

}  // namespace

QM_WIDE_VECTORS void PackThreePlanes(const uint8_t* const (&planes)[3], uint8_t* pixels,
                                     int32_t count) {
    Pack(planes[0], planes[1], planes[2], pixels, count);
}
QM_WIDE_VECTORS void PackThreePlanes(const uint16_t* const (&planes)[3], uint16_t* pixels,
                                     int32_t count) {
    Pack(planes[0], planes[1], planes[2], pixels, count);
}
QM_WIDE_VECTORS void PackThreePlanes(const float* const (&planes)[3], float* pixels,
                                     int32_t count) {
    Pack(planes[0], planes[1], planes[2], pixels, count);
}

QM_WIDE_VECTORS void UnpackThreePlanes(const uint8_t* pixels, uint8_t* const (&planes)[3],
                                       int32_t count) {
    Unpack(pixels, planes[0], planes[1], planes[2], count);
}
QM_WIDE_VECTORS void UnpackThreePlanes(const uint16_t* pixels, uint16_t* const (&planes)[3],
                                       int32_t count) {
    Unpack(pixels, planes[0], planes[1], planes[2], count);
}
QM_WIDE_VECTORS void UnpackThreePlanes(const float* pixels, float* const (&planes)[3],
                                       int32_t count) {
    Unpack(pixels, planes[0], planes[1], planes[2], count);
}

}  // namespace qm
