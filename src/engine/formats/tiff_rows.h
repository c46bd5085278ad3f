// The rows of a TIFF picture: from strips, plain or with LZW compression, and from plain tiles.
#pragma once

#include <bit>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "engine/formats/row_decoder.h"
#include "engine/formats/tiff_lzw.h"

namespace qm {

// How a picture lies in its file.
struct TiffLayout {
    struct Piece {  // a strip or a tile
        int64_t position = 0;
        uint32_t size = 0;
    };

    int32_t width = 0;
    int32_t height = 0;
    int samples = 0;       // of a pixel in the file
    int firstChannel = 0;  // of those that are wanted
    int channels = 0;      // that are wanted; the others are skipped
    int bits = 0;          // 2, 4, 8 or 16
    uint32_t photometric = 0;
    uint32_t compression = 0;
    std::endian order = std::endian::little;
    bool hasPredictor = false;
    bool isTiled = false;  // each plane has tiles of its own
    int32_t pieceWidth = 0;
    int32_t pieceHeight = 0;
    std::vector<Piece> pieces;

    // A row of a strip, or of a tile.
    size_t PieceRowBytes() const;
};

class TiffRows : public RowDecoder {
 public:
    TiffRows(std::shared_ptr<const ByteSource> source, TiffLayout layout);

    int32_t DecodeRows(int32_t first, const Rows<uint8_t>& rows, ImageError& result) override;
    int32_t DecodeRows(int32_t first, const Rows<uint16_t>& rows, ImageError& result) override;

 private:
    template <class Sample>
    int32_t Decode(int32_t first, const Rows<Sample>& rows, ImageError& result);
    template <class Sample>
    int32_t DecodeStrips(int32_t first, const Rows<Sample>& rows);
    template <class Sample>
    int32_t DecodeTiles(int32_t first, const Rows<Sample>& rows);
    int32_t ReadStripRows(int32_t first, int32_t count, std::span<uint8_t> bytes);
    int32_t UnpackStripRows(int32_t first, int32_t count, std::span<uint8_t> bytes);
    int32_t UnpackWholeStrips(int32_t first, int32_t count, std::span<uint8_t> bytes);
    TiffLzwDecoder OpenStrip(int32_t index) const;
    template <class Sample>
    void TakeRow(std::span<uint8_t> bytes, const Rows<Sample>& row) const;

    std::shared_ptr<const ByteSource> m_source;
    TiffLayout m_layout;
    std::vector<uint8_t> m_buffer;  // rows on their way from the file
    std::optional<TiffLzwDecoder> m_lzw;
    int32_t m_lzwRow = -1;  // the row of the picture that `m_lzw` delivers next
};

}  // namespace qm
