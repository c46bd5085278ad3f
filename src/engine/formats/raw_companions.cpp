#include "engine/formats/raw_companions.h"

#include <algorithm>
#include <string_view>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/formats/jpeg_markers.h"
#include "engine/formats/jpeg_preview.h"
#include "engine/formats/kodak_preview.h"
#include "engine/formats/reader_colors.h"
#include "engine/formats/tiff_reader.h"
#include "engine/formats/x3f_preview.h"

namespace qm {
namespace {

constexpr int64_t kFujiJpegField = 84;  // of the header: where its JPEG picture begins

// The file of the same name with another extension; null when there is none.
std::shared_ptr<const ByteSource> OpenSibling(const std::string& path, const char* extension) {
    const PathPieces pieces = SplitPath(path);
    const auto found = FindFileInTree(pieces.folder, pieces.name + extension, 1);
    return found ? OpenFileSource(*found) : nullptr;
}

std::optional<TiffTags> OpenExif(const std::shared_ptr<const ByteSource>& jpeg, int64_t start) {
    if (!jpeg) return std::nullopt;
    const std::optional<int64_t> exif = ReadJpegHeader(*jpeg, start).exif;
    return exif ? TiffTags::Open(jpeg, *exif) : std::nullopt;
}

int64_t ReadOffset(const ByteSource& file, int64_t position) {
    return ReadField<uint32_t>(file.ReadBlock(position, 4), 0, std::endian::big).value_or(0);
}

// Where the TIFF structure of a Minolta file begins, one of the blocks behind its header.
std::optional<int64_t> FindMinoltaTags(const ByteSource& file) {
    constexpr uint32_t kTagsBlock = 0x00545457;  // "TTW"
    const int64_t end = 8 + ReadOffset(file, 4);
    for (int64_t position = 8; position + 8 <= std::min(end, file.Size());) {
        if (ReadOffset(file, position) == kTagsBlock) return position + 8;
        position += 8 + ReadOffset(file, position + 4);
    }
    return std::nullopt;
}

// Pictures in the directories of TIFF files; the small one is shown where there are several.
bool DrawTiffThumbnail(const std::string& path, const std::shared_ptr<const ByteSource>& file,
                       PackedDib& target) {
    for (const bool reduced : {true, false}) {
        TiffReader reader(file, path, reduced);
        reader.SetColors(PlainReaderColors());
        if (reader.ReadImageInfo(nullptr, ReadDepth::kQuick) != kNoImageError) continue;
        if (reduced && !reader.IsReducedImage()) continue;
        reader.SetDisplayGamma(1);
        if (reader.DrawPreview(target, PreviewMode::kForCache)) return true;
    }
    return false;
}

}  // namespace

std::optional<TiffTags> OpenRawTags(const std::string& path,
                                    const std::shared_ptr<const ByteSource>& file) {
    if (!file) return std::nullopt;
    const std::vector<uint8_t> bytes = file->ReadBlock(0, 16);
    const std::string_view head(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    if (head.substr(std::min<size_t>(6, head.size())).starts_with("HEAPCCDR"))
        return OpenExif(OpenSibling(path, ".THM"), 0);
    if (head.starts_with("FUJIFILM")) return OpenExif(file, ReadOffset(*file, kFujiJpegField));
    if (head.starts_with(std::string_view("\0MRM", 4))) {
        const std::optional<int64_t> tags = FindMinoltaTags(*file);
        return tags ? TiffTags::Open(file, *tags) : std::nullopt;
    }
    return TiffTags::Open(file, 0);
}

bool DrawRawThumbnail(const std::string& path, const std::shared_ptr<const ByteSource>& file,
                      const RawFileIdentity& camera, PackedDib& target) {
    if (!file) return false;
    const int64_t offset = camera.raw.thumbnailOffset;
    if (offset > 0 && DrawJpegPreview(file, offset, target, {})) return true;
    // Only few cameras leave the small picture in a JPEG file. Beside other raw files, one of the
    // same name may be a photograph from another memory card.
    const bool isJpeg = HasFileExtension(path, "srf") || HasFileExtension(path, "raw");
    const auto sibling = OpenSibling(path, isJpeg ? ".JPG" : ".THM");
    if (sibling && DrawJpegPreview(sibling, 0, target, {})) return true;
    return DrawKodakPreview(file, camera, target) || DrawTiffThumbnail(path, file, target) ||
           DrawX3fPreview(*file, target);
}

}  // namespace qm
