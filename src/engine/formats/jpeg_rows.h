// The rows of a JPEG stream. Rows that are asked for in order are decoded on the way; only who goes
// back makes it keep the whole picture.
#pragma once

#include <memory>
#include <string>

#include "engine/formats/byte_source.h"
#include "engine/formats/row_decoder.h"

namespace qm {

class JpegRowDecoder : public RowDecoder {
 public:
    // Of the scale 1/1, 1/2, 1/4 or 1/8 at which the picture is decoded.
    int ScaleDenominator() const { return m_denominator; }

 protected:
    int m_denominator = 1;
};

// `targetSize` as in `JpegDecodeOptions`; `isDeep` for streams of 12 bits. Null with a `result`
// when the stream can't be decoded.
std::unique_ptr<JpegRowDecoder> OpenJpegRows(std::shared_ptr<const ByteSource> source,
                                             int64_t start, int targetSize, bool isDeep,
                                             ImageError& result);

// Whether this is a JPEG file with damaged data, from which more could be rescued than its rows
// show.
bool IsDamagedJpeg(const std::string& path);

}  // namespace qm
