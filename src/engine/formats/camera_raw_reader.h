// Reads camera raw files. The first opening for work decodes the file into a copy of 16-bit
// samples, which the cache keeps; rows come from that copy, tags and small pictures from the
// camera's file.
#pragma once

#include "engine/formats/psd_reader.h"
#include "engine/formats/tiff_tags.h"
#include "engine/raw/identify.h"

namespace qm {

class CameraRawReader : public PsdReader {
 public:
    explicit CameraRawReader(const std::string& path);

    // `kQuick` never decodes: without a copy there is a description, but there are no rows.
    ImageError ReadImageInfo(ImageFileInfo* info, ReadDepth depth = ReadDepth::kWhole) override;
    bool IsCameraRaw() const override { return true; }
    const RawFileIdentity* GetCameraRawInfo() const override { return &m_identity; }
    bool HasDeepSamples() const override { return true; }
    bool HasReadError() const override {
        return PsdReader::HasReadError() || (m_rawFile && m_rawFile->HasFailed());
    }

    bool DrawPreview(PackedDib& target, PreviewMode mode) override;

    std::optional<TagValue> GetTag(uint16_t ifd, uint16_t tag = 0) override;
    void GetTags(std::span<ImageTagRequest> requests) override;
    std::vector<TiffEntry> GetIfdBlock(uint16_t pointerTag) override;
    std::optional<ImageResource> GetImageResource(int id) override;
    DescriptionBlocks GetDescriptionBlocks() override;

 protected:
    bool DrawImagePreview(PackedDib& target) override;
    std::unique_ptr<RowDecoder> OpenRows(ImageError& result) override;

 private:
    ImageError OpenCopy(ReadDepth depth);
    ImageError MakeCopy();
    void LoadCameraProfile();
    bool DrawDecoded(PackedDib& target) const;

    const std::shared_ptr<const ByteSource> m_rawFile;
    RawFileIdentity m_identity;
    std::optional<TiffTags> m_cameraTags;
    bool m_hasCopy = false;  // `m_source` is the copy then
};

}  // namespace qm
