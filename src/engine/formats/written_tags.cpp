#include "engine/formats/written_tags.h"

#include <algorithm>
#include <ctime>
#include <string_view>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/product_version.h"
#include "engine/color/color_profile.h"
#include "engine/formats/jpeg_markers.h"

namespace qm {
namespace {

// How the source stored its samples and what they meant there.
constexpr uint16_t kSourcePixelTags[] = {
    266,  // order of bits
    301,
    318,
    319,
    342,
    532,  // transfer function, white, primaries, ranges
    512,
    kTagJpegOffset,
    kTagJpegLength,
    529,
    530,
    531,  // YCbCr
    33421,
    33422,  // pattern of a sensor's colours
};

std::string LocalTimeText() {
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    char text[20];
    return {text, std::strftime(text, sizeof text, "%Y:%m:%d %H:%M:%S", &local)};
}

// The caption is a row of bytes, but by custom it stands in 32-bit numbers. Where the source had
// the other byte order, or was written by someone who had, its bytes are exchanged.
void RepairCaption(TiffDirectory& tags) {
    constexpr uint8_t kRecordMarker = 0x1C;
    const TiffEntry* caption = tags.FindTag(kTagIptc);
    if (!caption) return;
    std::vector<uint8_t> data = caption->data;
    data.resize((data.size() + 3) / 4 * 4);
    if (data[0] != kRecordMarker && data[3] == kRecordMarker) {
        for (auto group = data.begin(); group != data.end(); group += 4)
            std::reverse(group, group + 4);
    }
    tags.SetTag(kTagIptc, kTiffLong, static_cast<uint32_t>(data.size() / 4), data);
}

void SetLongTag(TiffDirectory& tags, uint16_t tag, int64_t value) {
    std::vector<uint8_t> data;
    AppendField(data, static_cast<uint32_t>(value));
    tags.SetTag(tag, kTiffLong, 1, data);
}

TiffPhotometric Photometric(PixelKind kind) {
    switch (kind) {
        case PixelKind::LineArt:
            return kTiffWhiteIsZero;
        case PixelKind::Grey:
            return kTiffBlackIsZero;
        case PixelKind::Rgb:
            return kTiffRgb;
        case PixelKind::Lab:
            return kTiffLab;
        case PixelKind::Cmyk:
            break;
    }
    return kTiffSeparated;
}

}  // namespace

void RenewSourceTags(TiffDirectory& tags) {
    tags.SortAndPrune();
    tags.MakeRoom();
    for (const uint16_t tag : kSourcePixelTags) tags.RemoveTag(tag);
    RepairCaption(tags);
    if (tags.HasTag(kTagOrientation)) tags.SetTagFromInt(kTagOrientation, 1);
    tags.SetTagText(kTagSoftware, "Quillomere " + GetFileVersionText());
    tags.SetTagText(kTagDateTime, LocalTimeText());
}

void SetTiffPixelTags(TiffDirectory& tags, const WrittenPixels& pixels) {
    tags.SetTagFromInt(kTagNewSubfileType, 0);
    SetExifSize(tags, pixels.width, pixels.height);
    tags.SetTagFromInt(kTagRowsPerStrip, pixels.height);
    const std::vector<uint16_t> bits(pixels.Planes(), static_cast<uint16_t>(pixels.bits));
    tags.SetTagShorts(kTagBitsPerSample, bits);
    tags.SetTagFromInt(kTagCompression, kTiffUncompressed);
    tags.SetTagFromInt(kTagPhotometric, Photometric(pixels.kind));
    tags.SetTagFromInt(kTagStripOffsets, 0);  // known when the structure is written
    tags.SetTagFromInt(kTagSamplesPerPixel, pixels.Planes());
    SetLongTag(tags, kTagStripByteCounts, pixels.Bytes());
    tags.SetTagFromInt(kTagPlanarConfiguration, 1);
    SetResolutionTags(tags, pixels.xResolution, pixels.yResolution);
}

void SetExifSize(TiffDirectory& tags, int32_t width, int32_t height) {
    // Some libraries accept these as LONG only.
    for (const uint16_t tag : {kTagImageWidth, kTagPixelXDimension}) SetLongTag(tags, tag, width);
    for (const uint16_t tag : {kTagImageLength, kTagPixelYDimension}) SetLongTag(tags, tag, height);
}

void SetResolutionTags(TiffDirectory& tags, int xResolution, int yResolution) {
    for (const auto& [tag, value] :
         {std::pair{kTagXResolution, xResolution}, std::pair{kTagYResolution, yResolution}}) {
        if (value > 0) {
            tags.SetTagFromInt(tag, value);
        } else {
            tags.RemoveTag(tag);
        }
    }
    tags.SetTagFromInt(kTagResolutionUnit, 2);  // inch
}

void SetProfileTag(TiffDirectory& tags, std::span<const uint8_t> profile) {
    tags.SetTag(kTagIccProfile, kTiffUndefined, static_cast<uint32_t>(profile.size()), profile);
}

void CompleteExifTags(TiffDirectory& tags, std::span<const uint8_t> profile) {
    constexpr uint16_t kExifVersion = 36864;
    constexpr uint16_t kFlashpixVersion = 40960;
    constexpr int32_t kSrgb = 1;
    constexpr int32_t kOtherColors = 65535;
    const auto setVersion = [&](uint16_t tag, std::string_view version) {
        if (!tags.HasTag(tag))
            tags.SetTag(tag, kTiffUndefined, 4,
                        std::vector<uint8_t>(version.begin(), version.end()));
    };
    setVersion(kExifVersion, "0230");
    setVersion(kFlashpixVersion, "0100");
    if (!profile.empty()) {
        const ColorProfile colors(
            std::make_shared<const std::vector<uint8_t>>(profile.begin(), profile.end()));
        const bool isSrgb = colors.GetDescription().find("sRGB") != std::string::npos;
        tags.SetTagFromInt(kTagColorSpace, isSrgb ? kSrgb : kOtherColors);
    } else if (!tags.HasTag(kTagColorSpace)) {
        tags.SetTagFromInt(kTagColorSpace, kOtherColors);
    }
}

void SetMakerNote(TiffDirectory& tags, const TiffNote& note) {
    constexpr int kOwnDeviceFamily = 63;
    const auto scaled = [](double value) { return static_cast<int32_t>(value * 10000 + 0.5); };
    tags.CreateMakerNote();  // in place of the camera's
    tags.SetMakerNoteValue(kNoteGamma, 1, scaled(note.gamma));
    tags.SetMakerNoteValue(kNoteDeviceFamily, 0, kOwnDeviceFamily);
    tags.SetMakerNoteValue(kNoteDeviceModel, 0, note.deviceModel);
    tags.SetMakerNoteValue(kNoteHdrOutput, 0, note.isUnprocessed);
    tags.SetMakerNoteValue(kNoteSourceResolution, 1, scaled(note.sourceResolution));
}

std::vector<uint8_t> BuildExifSegment(TiffDirectory tags) {
    constexpr std::string_view kHead("Exif\0\0", 6);
    constexpr size_t kLargeTag = 1000;
    tags.SelectJpegExifTags();
    const auto build = [&] {
        std::vector<uint8_t> segment(kHead.begin(), kHead.end());
        std::vector<uint8_t> tiff;
        // Readers take the order of a camera's note from the structure around it.
        const TiffEntry* const note = tags.FindTag(kTagMakerNote);
        const std::endian order = note ? note->order : std::endian::little;
        if (!tags.WriteTiff(tiff, 0, order)) return std::vector<uint8_t>();
        AppendBytes(segment, tiff);
        return segment;
    };
    std::vector<uint8_t> segment = build();
    // Ours is small, and readers need it.
    const TiffEntry* note = tags.FindTag(kTagMakerNote);
    const bool isCameras = note && (note->place != 0 || note->data.size() > kLargeTag);
    if (segment.size() > kMaxSegmentBytes && isCameras) {
        tags.RemoveTag(kTagMakerNote);
        segment = build();
    }
    if (segment.size() > kMaxSegmentBytes) {
        const std::vector<TiffEntry> entries = tags.Entries();
        for (const TiffEntry& entry : entries) {
            if (entry.data.size() > kLargeTag) tags.RemoveTag(entry.tag);
        }
        segment = build();
    }
    if (segment.size() > kMaxSegmentBytes) segment.clear();
    return segment;
}

}  // namespace qm
