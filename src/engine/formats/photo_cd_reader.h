// Reads Photo CD pictures (".pcd"): a base picture of 768 x 512 pixels, refined by up to two levels
// of differences to 1536 x 1024 and 3072 x 2048. The small packs serve files that were cut to them.
#pragma once

#include <memory>

#include "engine/formats/image_reader.h"

namespace qm {

class PhotoCdReader : public ImageReader {
 public:
    explicit PhotoCdReader(const std::string& path);
    explicit PhotoCdReader(std::shared_ptr<const ByteSource> source, std::string path = {});

    ImageError ReadImageInfo(ImageFileInfo* info, ReadDepth depth = ReadDepth::kWhole) override;
    // From the base picture alone, which is quick.
    bool DrawResourceThumbnail(PackedDib& target) override;

 protected:
    std::unique_ptr<RowDecoder> OpenRows(ImageError& result) override;

 private:
    bool m_usesBaseOnly = false;
};

}  // namespace qm
