// Where the library needs a copy of its own for 12 bits, that has the same names with another
// ending (cmake/Jpeg12.cmake).
#include "engine/formats/jpeg_codec.h"

#ifdef QM_HAS_JPEG12

#ifndef QM_JPEG12_IN_LIBRARY
#include <jpeg12_names.h>
#endif

#include "engine/formats/jpeg_codec_impl.h"

namespace qm {
bool HasJpeg12() { return true; }
}  // namespace qm

#else

namespace qm {

bool HasJpeg12() { return false; }

template <>
std::unique_ptr<JpegDecoder<uint16_t> > OpenJpegDecoder(std::shared_ptr<const ByteSource>, int64_t,
                                                        const JpegDecodeOptions&,
                                                        ImageError& result) {
    result = kReadBadDepth;
    return nullptr;
}

template <>
std::unique_ptr<JpegEncoder<uint16_t> > StartJpegEncoder(const JpegEncodeOptions&, JpegOutput) {
    return nullptr;
}

}  // namespace qm

#endif
