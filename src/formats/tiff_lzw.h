// Unpacks the LZW compression of TIFF strips. Works in pieces of any size, so that the strips of a
// picture that is one single strip don't have to fit into memory.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "formats/byte_source.h"

namespace qm {

class TiffLzwDecoder {
 public:
    // `size` packed bytes stand at `position`.
    TiffLzwDecoder(std::shared_ptr<const ByteSource> source, int64_t position, int64_t size);

    // Fills `bytes` with what comes next. Answers how many there were; fewer at the end of the
    // strip and where it is damaged.
    size_t Read(std::span<uint8_t> bytes);

 private:
    static constexpr int kMaxCodes = 4096;

    int NextCode();
    bool FillInput();
    bool NextString();
    void Reset();

    std::shared_ptr<const ByteSource> m_source;
    int64_t m_position;
    int64_t m_end;
    std::vector<uint8_t> m_input;
    size_t m_inputAt = 0;
    uint32_t m_bits = 0;  // the lowest `m_bitCount` bits wait to be read
    int m_bitCount = 0;

    // Each string is an earlier one and one more byte.
    std::array<uint16_t, kMaxCodes> m_prefix;
    std::array<uint16_t, kMaxCodes> m_length;
    std::array<uint8_t, kMaxCodes> m_last;
    std::array<uint8_t, kMaxCodes> m_first;
    int m_nextCode = 0;
    int m_codeWidth = 9;
    int m_previous = -1;

    std::array<uint8_t, kMaxCodes>
        m_string;  // the last one, from `m_stringAt` on not yet delivered
    size_t m_stringAt = 0;
    size_t m_stringSize = 0;
};

}  // namespace qm
