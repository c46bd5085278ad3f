// Reads Photoshop files and the infrared companions of scans (".iri"), which have the same form.
// The camera raw reader builds on it, since converted raw files are kept as 16-bit PSD files.
#pragma once

#include <array>
#include <vector>

#include "engine/formats/image_reader.h"

namespace qm {

class PsdReader : public ImageReader {
 public:
    explicit PsdReader(const std::string& path);
    explicit PsdReader(std::shared_ptr<const ByteSource> source, std::string path = {});

    ImageError ReadImageInfo(ImageFileInfo* info, ReadDepth depth = ReadDepth::kWhole) override;
    bool HasDeepSamples() const override { return m_bits > 8; }
    std::optional<ImageResource> GetImageResource(int id) override;

 protected:
    std::unique_ptr<RowDecoder> OpenRows(ImageError& result) override;

    // Bytes 6 to 11 of the header, which the format leaves free.
    const std::array<uint8_t, 6>& ReservedBytes() const { return m_reserved; }

 private:
    ImageError ReadHeader();
    std::vector<uint8_t> ReadResources() const;

    std::array<uint8_t, 6> m_reserved{};
    int32_t m_width = 0;
    int32_t m_height = 0;
    int m_bits = 0;
    int m_channels = 0;       // of the colours
    int m_fileChannels = 0;   // with others behind them, which are skipped
    int64_t m_resources = 0;  // where their records begin, behind their size
    int64_t m_resourceSize = 0;
    int64_t m_imageData = 0;
};

}  // namespace qm
