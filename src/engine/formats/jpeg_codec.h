// Encodes and decodes JPEG streams, row by row. Two copies of the JPEG library stand behind this,
// one for samples of 8 bits and one for 12; the sample type chooses: uint8_t, or uint16_t, whose
// rows use the full 16 bits. Errors of the library come back as answers, never as exits.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>

#include "engine/formats/byte_source.h"
#include "engine/image/image_error.h"

namespace qm {

// False when this program was built without the 12-bit copy of the library.
bool HasJpeg12();

struct JpegDecodeOptions {
    // Decode at the smallest of the scales 1/1, 1/2, 1/4, 1/8 that covers so many pixels; 0: 1/1.
    int targetSize = 0;
    bool alwaysRgb = false;  // three components also for grey pictures
};

template <class Sample>
class JpegDecoder {
 public:
    virtual ~JpegDecoder() = default;

    int32_t Width() const { return m_width; }
    int32_t Height() const { return m_height; }
    int Components() const { return m_components; }  // 1 grey, 3 red, green, blue
    int ScaleDenominator() const { return m_denominator; }

    // The next row, interleaved. kReadDamagedPart from where the data is damaged or ends on, and
    // kReadBadData where nobody can tell which rows are sound: what is there is delivered then.
    virtual ImageError ReadRow(std::span<Sample> row) = 0;
    // Behind the last row: whether any data is damaged, also where no row tells.
    virtual bool HasDamage() = 0;
    int32_t NextRow() const { return m_nextRow; }

 protected:
    int32_t m_width = 0;
    int32_t m_height = 0;
    int m_components = 0;
    int m_denominator = 1;
    int32_t m_nextRow = 0;
};

// Reads the header of the stream that begins at `start`. Null when it can't be decoded; `result`
// then says why. Decoding begins with the first row.
template <class Sample>
std::unique_ptr<JpegDecoder<Sample>> OpenJpegDecoder(std::shared_ptr<const ByteSource> source,
                                                     int64_t start,
                                                     const JpegDecodeOptions& options,
                                                     ImageError& result);

struct JpegEncodeOptions {
    int32_t width = 0;
    int32_t height = 0;
    int components = 3;  // 1 grey, 3 RGB, 4 CMYK as it is to be stored
    int quality = 75;
    bool forceBaseline = true;
    bool optimize = false;
    bool progressive = false;
    int xDensity = 72;  // dots per inch
    int yDensity = 72;
    bool adobeMarker = false;  // CMYK gets one in any case
};

// Takes the bytes of the stream in order; false ends the encoding.
using JpegOutput = std::function<bool(std::span<const uint8_t>)>;

template <class Sample>
class JpegEncoder {
 public:
    virtual ~JpegEncoder() = default;

    // Before the first row. At most kMaxSegmentBytes.
    virtual bool WriteMarker(uint8_t marker, std::span<const uint8_t> data) = 0;
    virtual bool WriteRow(std::span<const Sample> row) = 0;  // interleaved
    // False unless all rows and bytes were written.
    virtual bool Finish() = 0;
};

// Null when the library refuses the options or lacks the 12-bit copy.
template <class Sample>
std::unique_ptr<JpegEncoder<Sample>> StartJpegEncoder(const JpegEncodeOptions& options,
                                                      JpegOutput output);

// Each copy of the library has its own definitions of these.
template <>
std::unique_ptr<JpegDecoder<uint8_t>> OpenJpegDecoder(std::shared_ptr<const ByteSource>, int64_t,
                                                      const JpegDecodeOptions&, ImageError&);
template <>
std::unique_ptr<JpegDecoder<uint16_t>> OpenJpegDecoder(std::shared_ptr<const ByteSource>, int64_t,
                                                       const JpegDecodeOptions&, ImageError&);
template <>
std::unique_ptr<JpegEncoder<uint8_t>> StartJpegEncoder(const JpegEncodeOptions&, JpegOutput);
template <>
std::unique_ptr<JpegEncoder<uint16_t>> StartJpegEncoder(const JpegEncodeOptions&, JpegOutput);

}  // namespace qm
