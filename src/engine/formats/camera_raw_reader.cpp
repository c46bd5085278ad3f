/*
 * Lets a camera raw file be read like a PSD: the file is converted once into a PSD copy in the
 * cache, and the base class takes the rows from there. ReadImageInfo comes first, since it
 * identifies the file, opens its tags and turns m_source from the camera's file to the copy.
 * m_hasCopy tells the other methods which of the two m_source is. Previews fall back from the copy
 * to the small picture of the camera's file and at last to decoding.
 */
#include "engine/formats/camera_raw_reader.h"

#include <algorithm>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/error_log.h"
#include "engine/base/files/file_names.h"
#include "engine/base/files/write_problem.h"
#include "engine/color/profile_folders.h"
#include "engine/color/standard_profiles.h"
#include "engine/formats/file_cache.h"
#include "engine/formats/raw_companions.h"
#include "engine/formats/small_picture.h"
#include "engine/image/progress.h"
#include "engine/raw/conversion.h"
#include "engine/raw/conversion_claim.h"
#include "engine/raw/preview_development.h"

namespace qm {
namespace {

constexpr int kWaitingForConverter = 16042;  // text

// The installed profile that is named after the camera.
std::string FindNamedProfile(const RawInfo& camera) {
    // The parts are joined without blanks: make "Abc" and model "X1" look for "AbcX1.icc". The
    // strings come out of the picture, so a result that is no plain file name isn't looked up and
    // gives an empty path.
    const std::string make = camera.make;
    const std::string name =
        make + camera.model + (make == "Kodak" ? "" : camera.secondModel) + ".icc";
    return IsPlainFileName(name) ? FindProfilePath(name, {}) : std::string();
}

}  // namespace

// The base class has set m_source before m_rawFile is made from it. This second pointer keeps the
// camera's file open after m_source has changed to the copy.
CameraRawReader::CameraRawReader(const std::string& path) : PsdReader(path), m_rawFile(m_source) {}

ImageError CameraRawReader::ReadImageInfo(ImageFileInfo* info, ReadDepth depth) {
    if (info) *info = {};
    m_hasCopy = false;
    // An earlier call may have left the copy here. If none is found this time, m_source has to
    // agree with m_hasCopy again.
    m_source = m_rawFile;
    m_embeddedProfile.clear();
    if (IdentifyRawFile(m_path, &m_identity) != RawFileKind::kCameraRaw) return kReadBadData;
    m_cameraTags = OpenRawTags(m_path, m_rawFile);
    if (const ImageError result = OpenCopy(depth); result != kNoImageError) return result;
    if (info) info->info = m_identity.image;
    // Only kQuick gets here without a copy; for kWhole, OpenCopy has answered with an error by
    // then.
    if (!m_hasCopy) return kNoImageError;

    AllowDeepSamples();
    ImageFileInfo copy;
    if (const ImageError result = PsdReader::ReadImageInfo(&copy); result != kNoImageError) {
        DeleteCachedCopy(m_path);  // it is damaged; the next opening makes another one
        return result;
    }
    m_imageGamma = 1;
    // The reserved bytes in the copy's header carry values of the conversion. Byte 2 is the
    // exposure divisor in steps of 1/255, so 51 gives 0.2, and zero keeps the value found by
    // IdentifyRawFile.
    const std::array<uint8_t, 6>& reserved = ReservedBytes();
    m_identity.keepsCameraColors = reserved[3] != 0;
    RawInfo& raw = m_identity.raw;
    if (reserved[2] != 0) raw.exposureDivisor = reserved[2] / 255.0;
    // Offset 4 plus two bytes just fills the six, so the field is there without a test. Bytes 02
    // 00 give 512, and a level factor of 4 makes that a black level of 2048.
    const uint16_t black = *ReadField<uint16_t>(reserved, 4, std::endian::big);
    raw.blackLevel = static_cast<uint32_t>(black * m_identity.levelFactor);
    // The copy has no resolutions of its own.
    if (info) {
        info->info.width = copy.info.width;
        info->info.height = copy.info.height;
        info->info.channels = copy.info.channels;
        info->info.bitsPerSample = copy.info.bitsPerSample;
    }
    // Has to follow the reading of reserved[3], because copies in the colours of the camera get no
    // profile.
    LoadCameraProfile();
    return kNoImageError;
}

// For kQuick, a copy that is missing or can't be opened is no error: m_hasCopy stays false and the
// caller makes do with the description. For kWhole both end in an error.
ImageError CameraRawReader::OpenCopy(ReadDepth depth) {
    CacheAnswer copy = CacheSourceFile(m_path, CacheRequest::LookUp);
    if (copy.result != CacheResult::Found) {
        if (depth == ReadDepth::kQuick) return kNoImageError;
        if (const ImageError result = MakeCopy(); result != kNoImageError) return result;
        // MakeCopy also succeeds when somebody else has made the copy, and it hands over no path,
        // so the cache is asked again.
        copy = CacheSourceFile(m_path, CacheRequest::LookUp);
    }
    auto source = copy.result == CacheResult::Found ? OpenFileSource(copy.path) : nullptr;
    if (!source) return depth == ReadDepth::kQuick ? kNoImageError : kReadBadData;
    m_source = std::move(source);
    m_hasCopy = true;
    return kNoImageError;
}

// Success means that the cache should hold a copy, whoever made it. Only one converter works on a
// file at a time; the others wait for its claim and then look for its result.
ImageError CameraRawReader::MakeCopy() {
    ConversionClaim claim(m_path);
    if (!claim.IsMine()) {
        const ProgressScope progress(kWaitingForConverter);
        // Any change of the numbers lets the person's clicks through.
        int step = 0;
        // The step alternates between 1 and 0. StepProgress answers true when the person wants to
        // stop, which ends the waiting.
        if (!claim.Wait([&] { return StepProgress(++step % 2, 100, 0, 0, 100, true); }))
            return kReadFailed;
        if (IsFileInCache(m_path)) return kNoImageError;
    }
    // Reached with the claim, or after a wait that left no copy in the cache; then this reader
    // converts the file itself.
    const CacheAnswer place = CacheSourceFile(m_path, CacheRequest::MakeRoomByDeleting);
    if (place.result == CacheResult::Found) return kNoImageError;
    if (place.result != CacheResult::RoomMade) return kReadDiskFull;
    if (ConvertRawFileToPsd(
            m_path, place.path,
            {.keepsCameraColors = IsConvertedWithCameraProfile(m_path), .showsProgress = true})) {
        return kNoImageError;
    }
    // Who has stopped it needs no text.
    if (IsProgressAborted()) return kReadFailed;
    GetErrorLog().WriteErrorLog("CameraRawReader MakeCopy failed: " + m_path);
    // The conversion gives no reason for its failure, so the folder is tested afterwards: if a
    // megabyte can be written there, the raw file is to blame, otherwise the disk.
    constexpr int64_t kLeastSpace = 1 << 20;  // bytes
    const bool isWritable =
        DescribeWriteObstacle(RemovePathFileName(place.path), kLeastSpace).empty();
    return isWritable ? kReadUnknownRaw : kReadDiskFull;
}

// Of a camera whose colours the program doesn't develop itself.
void CameraRawReader::LoadCameraProfile() {
    if (m_identity.keepsCameraColors) return;
    if (const std::string path = FindNamedProfile(m_identity.raw); !path.empty())
        m_embeddedProfile = ColorProfile(path).GetProfileBytes();
    // Without any, the colours would be taken for those of the working space.
    if (m_embeddedProfile.empty() && m_identity.hasKnownColors)
        m_embeddedProfile = GetStandardProfile(StandardSpace::kSrgb).GetProfileBytes();
}

// Copies with the colours of the camera are developed for it.
bool CameraRawReader::DrawImagePreview(PackedDib& target) {
    if (!m_identity.keepsCameraColors) return PsdReader::DrawImagePreview(target);
    // Twice the size, so that the result isn't coarse.
    const SmallPicture small = ReadSmallPicture(
        *this, m_identity.image, {2 * GetDibWidth(target), 2 * GetDibHeight(target)});
    const PackedDib picture = CreateDib({small.width, small.height}, 24);
    if (small.samples.empty() || !picture) return false;
    DevelopRawForPreview(m_identity, small.AsRows(), GetDibRows(picture));
    StretchDibIntoDib(picture, GetDibRect(picture), target, GetDibRect(target));
    return true;
}

std::unique_ptr<RowDecoder> CameraRawReader::OpenRows(ImageError& result) {
    // Without a copy m_source is the camera's file, which the base class can't read as a PSD.
    if (m_hasCopy) return PsdReader::OpenRows(result);
    result = kReadBadData;
    return nullptr;
}

bool CameraRawReader::DrawPreview(PackedDib& target, PreviewMode mode) {
    // Small pictures of files that lie in a list aren't worth seconds.
    constexpr int32_t kListedHeight = 128;
    if (m_hasCopy && mode != PreviewMode::kEmbeddedOnly) {
        SetDisplayGamma(1);
        if (PsdReader::DrawPreview(target, mode)) return true;
    }
    // Also reached when the copy couldn't be drawn. kEmbeddedOnly ends here, and so does a target
    // of exactly 128 rows, which counts as a picture in a list.
    if (DrawRawThumbnail(m_path, m_rawFile, m_identity, target)) return true;
    if (mode == PreviewMode::kEmbeddedOnly || GetDibHeight(target) == kListedHeight) return false;
    return DrawDecoded(target);
}

// Seconds of work, for files without any small picture.
bool CameraRawReader::DrawDecoded(PackedDib& target) const {
    const ImageInfo& image = m_identity.image;
    SIZE size{image.width, image.height};
    // What is less than half as large is scaled while it is decoded.
    if (const int32_t width = GetDibWidth(target); width < image.width / 2) {
        // A picture of 6000 x 4000 for a target 256 wide is decoded to 256 x 170. The product
        // needs 64 bits, and a very flat picture still keeps one row.
        const int64_t height = int64_t{image.height} * width / std::max(image.width, 1);
        size = {width, std::max(static_cast<int32_t>(height), 1)};
    }
    const PackedDib picture = CreateDib(size, 24);
    if (!picture || !DecodeRawToRgb8(m_path, GetDibRows(picture))) return false;
    StretchDibIntoDib(picture, GetDibRect(picture), target, GetDibRect(target));
    return true;
}

std::optional<TagValue> CameraRawReader::GetTag(uint16_t ifd, uint16_t tag) {
    std::optional<TagValue> value = m_cameraTags ? m_cameraTags->GetTag(ifd, tag) : std::nullopt;
    // The orientation is asked for with its tag in the place of `ifd` and a zero `tag`. If the
    // file's tags have none, the one found by IdentifyRawFile stands in; zero there means unknown
    // and gives no value.
    if (!value && ifd == kTagOrientation && tag == 0 && m_identity.orientation != 0) {
        value = TagValue{kTiffShort, {}};
        AppendField(value->data, static_cast<uint16_t>(m_identity.orientation));
    }
    return value;
}

void CameraRawReader::GetTags(std::span<ImageTagRequest> requests) {
    if (m_cameraTags) m_cameraTags->GetTags(requests);
}

std::vector<TiffEntry> CameraRawReader::GetIfdBlock(uint16_t pointerTag) {
    return m_cameraTags ? m_cameraTags->GetIfdBlock(pointerTag) : std::vector<TiffEntry>{};
}

std::optional<ImageResource> CameraRawReader::GetImageResource(int id) {
    return m_cameraTags ? m_cameraTags->GetImageResource(id) : std::nullopt;
}

DescriptionBlocks CameraRawReader::GetDescriptionBlocks() {
    return m_cameraTags ? m_cameraTags->GetDescriptionBlocks() : DescriptionBlocks{};
}

}  // namespace qm
