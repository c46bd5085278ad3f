// Reads TIFF pictures: strips, plain or with LZW compression, and plain tiles of separate planes.
#pragma once

#include <optional>
#include <vector>

#include "engine/formats/image_reader.h"
#include "engine/formats/tiff_rows.h"
#include "engine/formats/tiff_tags.h"

namespace qm {

// Answers questions about a TIFF picture from two kinds of state: `m_layout` describes the samples
// and where they lie in the file, and `m_tiff` holds the directories behind the tag requests. Both
// start out empty, so what is derived from them means something only once the file has been looked
// into.
class TiffReader : public ImageReader {
 public:
    explicit TiffReader(const std::string& path, bool wantReduced = false);
    explicit TiffReader(std::shared_ptr<const ByteSource> source, std::string path = {},
                        bool wantReduced = false);

    ImageError ReadImageInfo(ImageFileInfo* info, ReadDepth depth = ReadDepth::kWhole) override;
    // Of the depths a layout can have, only 16 bits count as deep. The default of 0 bits gives
    // false.
    bool HasDeepSamples() const override { return m_layout.bits > 8; }
    int CountPages() const override;
    const StoredScanRecord& GetStoredScan() const override { return m_storedScan; }
    // A tiled layout reports false even while the reduced picture is in use.
    bool IsReducedImage() const override { return m_reducedInUse && !m_layout.isTiled; }

    // A tag of the main directory is passed as `ifd`, with `tag` left at 0.
    std::optional<TagValue> GetTag(uint16_t ifd, uint16_t tag = 0) override;
    void GetTags(std::span<ImageTagRequest> requests) override;
    std::vector<TiffEntry> GetIfdBlock(uint16_t pointerTag) override;
    std::optional<ImageResource> GetImageResource(int id) override;
    DescriptionBlocks GetDescriptionBlocks() override;
    bool ResetOrientationTag() override;

 protected:
    std::unique_ptr<RowDecoder> OpenRows(ImageError& result) override;
    // How the infrared channel lies in the file, where the picture has one.
    const std::optional<TiffLayout>& InfraredLayout() const { return m_infrared; }

 private:
    std::optional<Ifd> SelectIfd(const TiffFile& file, bool reduced);
    ImageError ReadLayout(const TiffFile& file, const Ifd& ifd);
    ImageError ReadColors(const TiffFile& file, const Ifd& ifd);
    ImageError ReadPieces(const TiffFile& file, const Ifd& ifd);
    ImageError ReadPieceTable(const TiffFile& file, const Ifd& ifd, uint16_t positions,
                              uint16_t sizes, int64_t count);
    void ReadMakerNote();
    std::optional<TiffLayout> FindInfrared(const TiffFile& file, const Ifd& ifd) const;

    // Its directory may differ from the one `m_layout` was read from, as the layout can be that of
    // the reduced picture.
    std::optional<TiffTags> m_tiff;  // with the tags of the full picture
    TiffLayout m_layout;
    std::optional<TiffLayout> m_infrared;
    double m_sourceResolution = 0;
    StoredScanRecord m_storedScan;
};

}  // namespace qm
