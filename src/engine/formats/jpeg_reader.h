// Reads JPEG pictures, whole files as well as streams inside other files. Rows that are asked for
// in order are decoded on the way; only who goes back makes the reader keep the whole picture.
#pragma once

#include <optional>

#include "engine/formats/image_reader.h"
#include "engine/formats/jpeg_markers.h"
#include "engine/formats/tiff_tags.h"

namespace qm {

class JpegReader : public ImageReader {
 public:
    // With a target size the picture is decoded at the smallest scale that covers so many pixels.
    explicit JpegReader(const std::string& path, int targetSize = 0, int64_t start = 0);
    JpegReader(std::shared_ptr<const ByteSource> source, std::string path, int targetSize,
               int64_t start);

    ImageError ReadImageInfo(ImageFileInfo* info, ReadDepth depth = ReadDepth::kWhole) override;
    bool HasDeepSamples() const override { return m_header.bits > 8; }

    bool DrawEmbeddedThumbnail(PackedDib& target) override;

    std::optional<TagValue> GetTag(uint16_t ifd, uint16_t tag = 0) override;
    void GetTags(std::span<ImageTagRequest> requests) override;
    std::vector<TiffEntry> GetIfdBlock(uint16_t pointerTag) override;
    std::optional<ImageResource> GetImageResource(int id) override;
    bool ResetOrientationTag() override;

 protected:
    bool WantsDefaultProfile() const override { return true; }
    std::unique_ptr<RowDecoder> OpenRows(ImageError& result) override;

 private:
    int Resolution(int scaleDenominator) const;

    int m_targetSize = 0;
    int64_t m_start = 0;  // of the stream in the source
    JpegHeader m_header;
    std::optional<TiffTags> m_exif;
};

}  // namespace qm
