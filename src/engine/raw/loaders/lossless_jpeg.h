// Lossless JPEG (ITU-T T.81, process 14), in which many cameras and DNG files keep their samples:
// each is coded as the difference to what its neighbours foretell.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "engine/base/bytes/byte_stream.h"
#include "engine/raw/loaders/huffman_code.h"

namespace qm {

struct LosslessJpegHeader {
    int bits = 0;
    int high = 0;
    int wide = 0;
    int components = 0;  // with those of `srawExtra`
    int srawExtra = 0;   // of reduced files: further brightness samples of each cell
    int predictor = 0;
    int restartInterval = 0;  // in pixels; 0: none
    int64_t dataStart = 0;    // of the coded samples
    std::array<HuffmanCode, 4> tables;
    std::array<uint8_t, 6> tableOf{};  // each component
};

// Only sizes and bits, of any JPEG stream that begins at `position`. The stream's position moves.
std::optional<LosslessJpegHeader> ReadJpegHeader(ByteStream& stream, int64_t position,
                                                 uint32_t dngVersion);

class LosslessJpegDecoder {
 public:
    // `dngVersion` is 0 outside of DNG files, which differ in details.
    LosslessJpegDecoder(std::span<const uint8_t> bytes, int64_t position, uint32_t dngVersion);
    bool IsValid() const { return m_header.has_value(); }
    const LosslessJpegHeader& Header() const { return *m_header; }
    size_t RowSamples() const { return m_rows[0].size(); }

    // The next row: all components of a pixel, then those of the next. Empty when the data are
    // damaged or end.
    std::span<const uint16_t> DecodeRow();

 private:
    int32_t DecodeDifference(const HuffmanCode& table);
    int32_t Foretell(int32_t left, std::span<const uint16_t> above, size_t s) const;

    std::optional<LosslessJpegHeader> m_header;
    BitReader<true> m_bits;
    bool m_hasLongDifferences;  // of 16 bits
    std::array<std::vector<uint16_t>, 2> m_rows;
    std::array<const HuffmanCode*, 6> m_tables{};
    std::array<int32_t, 6> m_firstColumn{};
    int m_row = 0;
};

}  // namespace qm
