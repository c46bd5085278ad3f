/*
 * Chooses the reader for a picture file and gives the base class its answers for whatever a reader
 * doesn't offer. A reader overrides what its format has; the rest fails or comes back empty, so
 * callers can ask without knowing the format. Tags are loaded from the source at the first request
 * and kept with the reader.
 */
#include "engine/formats/image_reader.h"

#include "engine/base/files/file_names.h"
#include "engine/formats/camera_raw_reader.h"
#include "engine/formats/file_kinds.h"
#include "engine/formats/file_tags.h"
#include "engine/formats/jpeg_reader.h"
#include "engine/formats/photo_cd_reader.h"
#include "engine/formats/psd_reader.h"
#include "engine/formats/tiff_reader.h"
#include "engine/raw/identify.h"
#include "platform/base/files.h"

namespace qm {

ImageReader::ImageReader(std::shared_ptr<const ByteSource> source, std::string path,
                         bool wantReduced)
    : m_source(std::move(source)), m_path(std::move(path)), m_wantReduced(wantReduced) {}

ImageReader::~ImageReader() = default;

ImageError ImageReader::ReadImageInfo(ImageFileInfo* info, ReadDepth) {
    if (info) info->gamma = info->sourceResolution = 0;
    return kReadFailed;
}

const StoredScanRecord& ImageReader::GetStoredScan() const {
    static const StoredScanRecord kNone;
    return kNone;
}

std::optional<TagValue> ImageReader::GetTag(uint16_t, uint16_t) { return std::nullopt; }
void ImageReader::GetTags(std::span<ImageTagRequest>) {}
std::vector<TiffEntry> ImageReader::GetIfdBlock(uint16_t) { return {}; }
std::optional<ImageResource> ImageReader::GetImageResource(int) { return std::nullopt; }
DescriptionBlocks ImageReader::GetDescriptionBlocks() { return {}; }
bool ImageReader::ResetOrientationTag() { return false; }

const TiffDirectory& ImageReader::LoadTags() {
    if (!m_tags) {
        // Made before loading, so a file without tags is also searched just once; the empty
        // directory is then the answer.
        m_tags.emplace();
        LoadFileTags(*m_tags, m_source);
    }
    return *m_tags;
}

std::unique_ptr<ImageReader> OpenImageFile(const std::string& path, int jpegTargetSize,
                                           bool reduced) {
    if (!GetFileStatus(path)) return nullptr;
    // Contents go before extension: a raw file named like another kind would otherwise get that
    // kind's reader.
    if (IsCameraRawFile(path)) return std::make_unique<CameraRawReader>(path);
    if (HasFileExtension(path, "iri")) return std::make_unique<PsdReader>(path);
    switch (ImageFileKindByName(path)) {
        case FileKind::kTiff:
            // Only this reader takes `reduced`, as only the JPEG reader takes the target size.
            return std::make_unique<TiffReader>(path, reduced);
        case FileKind::kJpeg:
            return std::make_unique<JpegReader>(path, jpegTargetSize);
        case FileKind::kPhotoshop:
            return std::make_unique<PsdReader>(path);
        case FileKind::kPhotoCd:
            return std::make_unique<PhotoCdReader>(path);
        default:
            return nullptr;
    }
}

std::unique_ptr<ImageReader> OpenImageForTags(const std::string& path) {
    auto reader = OpenImageFile(path);
    if (!reader || !reader->IsOpen()) return nullptr;
    // Without this, 16-bit TIFF and PSD pictures would be refused, though their tags can be read.
    reader->AllowDeepSamples();
    return reader->ReadImageInfo(nullptr, ReadDepth::kQuick) == kNoImageError ? std::move(reader)
                                                                              : nullptr;
}

}  // namespace qm
