// Reads Photoshop files and the infrared companions of scans (".iri"), which have the same form.
// The camera raw reader will build on it, since developed raw files are kept as 16-bit PSD files.
#pragma once

#include <array>
#include <vector>

#include "formats/image_reader.h"

namespace qm {

class PsdReader : public ImageReader {
 public:
    explicit PsdReader(const std::string& path);
    explicit PsdReader(std::shared_ptr<const ByteSource> source, std::string path = {});

    int ReadImageInfo(ImageFileInfo* info, bool quick = false) override;
    bool HasDeepSamples() const override { return m_bits > 8; }
    std::optional<ImageResource> GetImageResource(int id) override;

 protected:
    int OpenRows(RowFormat& format) override;
    int32_t DecodeRows(int32_t first, const Rows<uint8_t>& rows, int& result) override;
    int32_t DecodeRows(int32_t first, const Rows<uint16_t>& rows, int& result) override;
    void CloseRows() override;

    // Bytes 6 to 11 of the header, which the format leaves free.
    const std::array<uint8_t, 6>& ReservedBytes() const { return m_reserved; }

 private:
    struct PackedRow {
        int64_t position = 0;
        uint32_t size = 0;
    };

    int ReadHeader();
    int ReadRowTable();
    std::vector<uint8_t> ReadResources() const;
    template <class Sample>
    int32_t Decode(int32_t first, const Rows<Sample>& rows, int& result);
    template <class Sample>
    bool DecodeRow(int32_t row, const Rows<Sample>& rows, int32_t target, int plane);

    std::array<uint8_t, 6> m_reserved{};
    int32_t m_width = 0;
    int32_t m_height = 0;
    int m_bits = 0;
    int m_channels = 0;       // of the colours
    int m_fileChannels = 0;   // with others behind them, which are skipped
    int64_t m_resources = 0;  // where their records begin, behind their size
    int64_t m_resourceSize = 0;
    int64_t m_imageData = 0;
    bool m_isPacked = false;
    std::vector<PackedRow> m_packedRows;  // of the colour channels, one channel behind the other
};

}  // namespace qm
