// Unpacks the LZW compression of TIFF strips. Works in pieces of any size, so that a picture that
// is one single strip doesn't have to fit into memory.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "engine/formats/byte_source.h"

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

    // Each code stands for a string: that of an earlier code and one more byte.
    struct String {
        uint16_t prefix;
        uint16_t length;
        uint8_t first;
        uint8_t last;
    };

    int ReadCode();
    bool FillInput();
    int NextString();
    void Spell(int code, uint8_t* end) const;

    std::shared_ptr<const ByteSource> m_source;
    int64_t m_position;
    int64_t m_end;
    std::vector<uint8_t> m_input;
    size_t m_inputAt = 0;
    uint64_t m_bits = 0;  // the lowest `m_bitCount` bits wait to be read
    int m_bitCount = 0;

    std::array<String, kMaxCodes> m_strings;
    int m_nextCode = 0;
    int m_codeWidth = 0;
    int m_previous = -1;

    std::vector<uint8_t> m_rest;  // of a string that didn't fit into the last piece
    size_t m_restAt = 0;
};

}  // namespace qm
