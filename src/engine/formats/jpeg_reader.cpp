#include "engine/formats/jpeg_reader.h"

#include <algorithm>
#include <cmath>
#include <string_view>
#include <vector>

#include "engine/formats/jpeg_codec.h"
#include "engine/formats/jpeg_preview.h"
#include "engine/formats/jpeg_rows.h"

namespace qm {

namespace {

constexpr int kDefaultResolution = 72;

// To a twentieth, since thumbnails are rounded to whole blocks.
bool HasProportionsOf(const JpegHeader& thumbnail, const JpegHeader& picture) {
    const double own = static_cast<double>(thumbnail.width) * picture.height;
    const double wanted = static_cast<double>(thumbnail.height) * picture.width;
    return std::abs(own - wanted) <= 0.05 * wanted;
}

}  // namespace

JpegReader::JpegReader(const std::string& path, int targetSize, int64_t start)
    : JpegReader(OpenFileSource(path), path, targetSize, start) {}

JpegReader::JpegReader(std::shared_ptr<const ByteSource> source, std::string path, int targetSize,
                       int64_t start)
    : ImageReader(std::move(source), std::move(path), false),
      m_targetSize(targetSize),
      m_start(start) {}

ImageError JpegReader::ReadImageInfo(ImageFileInfo* info, ReadDepth) {
    if (info) *info = {};
    m_header = ReadJpegHeader(*m_source, m_start);
    m_embeddedProfile = m_header.profile;
    m_exif = m_header.exif ? TiffTags::Open(m_source, *m_header.exif) : std::nullopt;
    const TiffDirectory note = m_exif && HasDeepSamples() ? ReadOwnNote(*m_exif) : TiffDirectory();
    m_imageGamma = GetNotedGamma(note);
    m_isFinished = note.GetMakerNoteValue(kNoteHdrOutput) == 0;
    if (m_header.bits == 0) return kReadBadData;
    if (HasDeepSamples() && !(m_allowDeepSamples && HasJpeg12())) return kReadBadDepth;

    ImageError result = kNoImageError;
    const auto rows = OpenJpegRows(m_source, m_start, m_targetSize, HasDeepSamples(), result);
    if (!rows) return result;
    if (info) {
        const RowFormat& format = rows->Format();
        const auto resolution = static_cast<uint32_t>(Resolution(rows->ScaleDenominator()));
        info->info = {format.width,
                      format.height,
                      resolution,
                      resolution,
                      static_cast<int16_t>(format.channels),
                      static_cast<int16_t>(format.bits)};
        info->gamma = m_imageGamma;
    }
    return kNoImageError;
}

std::unique_ptr<RowDecoder> JpegReader::OpenRows(ImageError& result) {
    return OpenJpegRows(m_source, m_start, m_targetSize, HasDeepSamples(), result);
}

int JpegReader::Resolution(int scaleDenominator) const {
    constexpr int kInch = 1;
    constexpr int kCentimetre = 2;
    int resolution = 0;
    if (m_header.densityUnit == kInch) resolution = m_header.xDensity;
    if (m_header.densityUnit == kCentimetre)
        resolution = static_cast<int>(std::lround(m_header.xDensity * 2.54));
    // Programs that turn a camera's picture without loss add a head that doesn't know it.
    if (resolution == 0 && m_exif)
        resolution = static_cast<int>(ReadTiffResolution(*m_exif, kTagXResolution).value_or(0));
    return (resolution > 0 ? resolution : kDefaultResolution) / scaleDenominator;
}

bool JpegReader::DrawEmbeddedThumbnail(PackedDib& target) {
    if (!m_exif || m_exif->MainIfd().next == 0) return false;
    const TiffFile& file = m_exif->File();
    const std::optional<Ifd> thumbnail = file.ReadIfd(m_exif->MainIfd().next);
    if (!thumbnail || file.ReadNumber(*thumbnail, kTagCompression) != kTiffOldJpeg) return false;
    const auto offset = file.ReadNumber(*thumbnail, kTagJpegOffset);
    // Some cameras fill up thumbnails of other proportions with black bars.
    return offset && HasProportionsOf(ReadJpegHeader(*m_source, file.Base() + *offset), m_header) &&
           DrawJpegPreview(m_source, file.Base() + *offset, target, {.onlyIfLargeEnough = true});
}

std::optional<TagValue> JpegReader::GetTag(uint16_t ifd, uint16_t tag) {
    return m_exif ? m_exif->GetTag(ifd, tag) : std::nullopt;
}

void JpegReader::GetTags(std::span<ImageTagRequest> requests) {
    if (m_header.printIm) {
        if (const auto printIm = TiffTags::Open(m_source, *m_header.printIm))
            printIm->GetTags(requests);
    }
    if (m_exif) m_exif->GetTags(requests);
}

std::vector<TiffEntry> JpegReader::GetIfdBlock(uint16_t pointerTag) {
    return m_exif ? m_exif->GetIfdBlock(pointerTag) : std::vector<TiffEntry>{};
}

std::optional<ImageResource> JpegReader::GetImageResource(int id) {
    constexpr std::string_view kSignature = "8BIM";
    const std::vector<uint8_t>& data = m_header.resources;
    const auto start = std::search(data.begin(), data.end(), kSignature.begin(), kSignature.end());
    return FindImageResource(std::span(start, data.end()), id);
}

bool JpegReader::ResetOrientationTag() { return m_exif && m_exif->ResetOrientationTag(m_path); }

}  // namespace qm
