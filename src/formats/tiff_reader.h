// Reads TIFF pictures: strips, plain or with LZW compression, and plain tiles of separate planes.
#pragma once

#include <optional>
#include <vector>

#include "formats/image_reader.h"
#include "formats/tiff_lzw.h"
#include "formats/tiff_tags.h"

namespace qm {

class TiffReader : public ImageReader {
 public:
    explicit TiffReader(const std::string& path, bool wantReduced = false);
    explicit TiffReader(std::shared_ptr<const ByteSource> source, std::string path = {},
                        bool wantReduced = false);

    int ReadImageInfo(ImageFileInfo* info, bool quick = false) override;
    bool HasDeepSamples() const override { return m_layout.bits > 8; }
    const StoredScan& GetStoredScan() const override { return m_storedScan; }
    bool IsReducedImage() const override { return m_reducedInUse && !m_layout.isTiled; }

    std::optional<TagValue> GetTag(uint16_t ifd, uint16_t tag = 0) override;
    void GetTags(std::span<ImageTagRequest> requests) override;
    std::vector<TiffEntry> GetIfdBlock(uint16_t pointerTag) override;
    std::optional<ImageResource> GetImageResource(int id) override;
    DescriptionBlocks GetDescriptionBlocks() override;
    bool ResetOrientationTag() override;

 protected:
    int OpenRows(RowFormat& format) override;
    int32_t DecodeRows(int32_t first, const Rows<uint8_t>& rows, int& result) override;
    int32_t DecodeRows(int32_t first, const Rows<uint16_t>& rows, int& result) override;
    void CloseRows() override;

 private:
    struct Piece {  // a strip or a tile
        uint32_t position = 0;
        uint32_t size = 0;
    };
    struct Layout {
        int32_t width = 0;
        int32_t height = 0;
        int samples = 0;   // of a pixel in the file
        int channels = 0;  // of them are colours, the rest is skipped
        int bits = 0;
        uint32_t photometric = 0;
        uint32_t compression = 0;
        bool hasPredictor = false;
        bool isTiled = false;
        int32_t pieceWidth = 0;
        int32_t pieceHeight = 0;
        std::vector<Piece> pieces;
        // A row of a strip, or of one plane of a tile.
        size_t PieceRowBytes() const;
    };

    std::optional<Ifd> SelectIfd(const TiffFile& file, bool reduced);
    int ReadLayout(const TiffFile& file, const Ifd& ifd);
    int ReadColors(const TiffFile& file, const Ifd& ifd);
    int ReadPieces(const TiffFile& file, const Ifd& ifd);
    int ReadPieceTable(const TiffFile& file, const Ifd& ifd, uint16_t positions, uint16_t sizes,
                       int64_t count);
    void ReadMakerNote();
    void ReadTexts(ImageFileInfo& info) const;

    template <class Sample>
    int32_t Decode(int32_t first, const Rows<Sample>& rows, int& result);
    template <class Sample>
    int32_t DecodeStrips(int32_t first, const Rows<Sample>& rows);
    template <class Sample>
    int32_t DecodeTiles(int32_t first, const Rows<Sample>& rows);
    int32_t ReadStripRows(int32_t first, int32_t count, std::span<uint8_t> bytes);
    int32_t UnpackStripRows(int32_t first, int32_t count, std::span<uint8_t> bytes);
    template <class Sample>
    void TakeRow(std::span<uint8_t> bytes, const Rows<Sample>& row) const;

    std::optional<TiffTags> m_tiff;  // with the tags of the full picture
    Layout m_layout;
    double m_sourceResolution = 0;
    StoredScan m_storedScan;

    std::vector<uint8_t> m_buffer;  // rows on their way from the file
    std::optional<TiffLzwDecoder> m_lzw;
    int32_t m_lzwRow = -1;  // the row of the picture that `m_lzw` delivers next
};

}  // namespace qm
