// `RowDecoder` gives the rows of an open picture as its file has them. Every format has its own;
// `RowBands` works with them.
#pragma once

#include <cstdint>

#include "engine/image/image_error.h"
#include "engine/image/rows.h"

namespace qm {

struct RowFormat {
    int32_t width = 0;
    int32_t height = 0;
    int channels = 0;
    int bits = 8;  // 8 or 16
    bool interleaved = true;
    int32_t unitRows = 1;  // rows that are best read together, from a multiple of it on
};

class RowDecoder {
 public:
    virtual ~RowDecoder() = default;

    const RowFormat& Format() const { return m_format; }

    // Fills rows from row `first` (0 is the top) on; they are all inside the picture and follow
    // each other without gaps. Answers how many of them are whole; `result` says why others aren't.
    // Only the form for the sample size of the picture is called.
    virtual int32_t DecodeRows(int32_t first, const Rows<uint8_t>& rows, ImageError& result) = 0;
    virtual int32_t DecodeRows(int32_t first, const Rows<uint16_t>& rows, ImageError& result) = 0;

 protected:
    RowFormat m_format;
};

}  // namespace qm
