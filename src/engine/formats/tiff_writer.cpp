#include "engine/formats/tiff_writer.h"

#include <cmath>
#include <filesystem>
#include <limits>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/threads/parallel.h"
#include "engine/color/lab_converter.h"
#include "engine/formats/output_file.h"
#include "engine/formats/output_resources.h"
#include "platform/base/files.h"

namespace qm {
namespace {

// Room for tags and small pictures; a profile and resources come on top.
constexpr int64_t kExtraBytes = 2'162'687;
constexpr uint32_t kPlaceBytes = 8;  // of the number that says where infrared data lies

WrittenPixels DescribePixels(const FinalImageFormat& format, const WriteRequest& request) {
    return {format.width, format.height,       format.kind,
            format.bits,  request.xResolution, request.yResolution};
}

// Finished rows have a and b from 0 up; TIFF files have them with a sign, in 16 bits as 256 times
// their value.
void SignLabSamples(const PackedRows& rows, int bits) {
    const auto pixels = static_cast<int64_t>(rows.bytes.size()) / (bits == 16 ? 6 : 3);
    ParallelRows(
        pixels,
        [&](int64_t first, int64_t last) {
            if (bits == 8) {
                for (int64_t i = first * 3; i < last * 3; i += 3) {
                    rows.bytes[i + 1] ^= 0x80;
                    rows.bytes[i + 2] ^= 0x80;
                }
                return;
            }
            auto* samples = reinterpret_cast<uint16_t*>(rows.bytes.data());
            const auto sign = [](uint16_t sample) {
                return static_cast<uint16_t>(std::lround((sample / kDeepLabStep - 127) * 256));
            };
            for (int64_t i = first * 3; i < last * 3; i += 3) {
                samples[i + 1] = sign(samples[i + 1]);
                samples[i + 2] = sign(samples[i + 2]);
            }
        },
        1 << 14);
}

}  // namespace

int TiffWriter::FindObstacle(const FinalImageFormat& format, const WriteRequest& request) const {
    const int64_t infrared = request.infrared ? int64_t{2} * format.width * format.height : 0;
    const int64_t size = DescribePixels(format, request).Bytes() + kExtraBytes + infrared +
                         static_cast<int64_t>(request.profile.size() + request.resources.size());
    // Places in the file are 32-bit numbers; the reduced picture comes last.
    constexpr int64_t kLargestFile = std::numeric_limits<uint32_t>::max() - (16 << 20);
    if (size > kLargestFile) return kImageTooLargeProblem;
    const std::filesystem::path folder = std::filesystem::path(request.path).parent_path();
    const auto free = GetFreeDiskSpace(folder.empty() ? "." : folder.string());
    return free && *free < size ? kDiskFullProblem : kNoWriteProblem;
}

bool TiffWriter::Begin(const TurnedRows& image, const WriteRequest& request, OutputFile& file) {
    m_pixels = DescribePixels(image.Format(), request);
    m_directory = request.tags;
    RenewSourceTags(m_directory);
    SetTiffPixelTags(m_directory, m_pixels);
    SetProfileTag(m_directory, request.profile);
    CompleteExifTags(m_directory, request.profile);
    SetMakerNote(m_directory, request.note);
    // The resources come last, when the thumbnail is known; until then one byte keeps their tag.
    const bool hasResources = !request.resources.empty() || image.Shown().planes != 0;
    m_directory.SetTag(kTagImageResources, kTiffByte, 1,
                       std::vector<uint8_t>(hasResources ? 1 : 0));
    if (request.infrared) {
        m_directory.SetTag(kTagInfraredData, kTiffUndefined, kPlaceBytes,
                           std::vector<uint8_t>(kPlaceBytes));
    }
    m_directory.SelectAllTags();
    m_directory.SelectTag(kTagColorSpace);
    std::vector<uint8_t> header;
    return m_directory.WriteTiff(header) && file.Write(header);
}

bool TiffWriter::WriteRows(const PackedRows& rows, OutputFile& file) {
    if (m_pixels.kind == PixelKind::Lab) SignLabSamples(rows, m_pixels.bits);
    return file.Write(rows.bytes);
}

bool TiffWriter::Finish(const TurnedRows& image, const WriteRequest& request, OutputFile& file) {
    return AppendReducedImage(image, request, file) && AppendResources(image, request, file) &&
           AppendInfrared(request, file);
}

// A second directory with a small picture, for programs that show many files at once.
bool TiffWriter::AppendReducedImage(const TurnedRows& image, const WriteRequest& request,
                                    OutputFile& file) {
    const ProgressImage::Picture picture = image.Thumbnail();
    const auto link = m_directory.GetTagPosition(TiffDirectory::kNextIfdField);
    const bool isWorthIt =
        picture.planes != 0 && picture.samples.size() > image.Shown().samples.size();
    if (!request.writesReducedImage || !isWorthIt || !link) return true;

    const WrittenPixels pixels{picture.size.cx, picture.size.cy,
                               picture.planes == 1 ? PixelKind::Grey : PixelKind::Rgb};
    TiffDirectory directory;
    SetTiffPixelTags(directory, pixels);
    directory.SetTagFromInt(kTagNewSubfileType, 1);
    // The profile of a Lab or CMYK image doesn't fit this picture.
    if (pixels.kind == m_pixels.kind) SetProfileTag(directory, request.profile);
    directory.SelectAllTags();

    if (file.Size() % 2 != 0 && !file.Write(std::vector<uint8_t>(1))) return false;
    constexpr int64_t kHeaderSize = 8;  // left out: this file has its header
    std::vector<uint8_t> structure;
    if (!directory.WriteTiff(structure, file.Size() - kHeaderSize)) return true;
    std::vector<uint8_t> position;
    AppendField(position, static_cast<uint32_t>(file.Size()));
    return file.WriteAt(*link, position) && file.Write(std::span(structure).subspan(kHeaderSize)) &&
           file.Write(picture.samples);
}

bool TiffWriter::AppendResources(const TurnedRows& image, const WriteRequest& request,
                                 OutputFile& file) {
    const auto tag = m_directory.GetTagPosition(kTagImageResources);
    if (!tag) return true;
    std::vector<uint8_t> records = BuildThumbnailResource(image.Shown());
    AppendBytes(records, request.resources);
    if (records.empty()) return true;
    if (file.Size() % 2 != 0 && !file.Write(std::vector<uint8_t>(1))) return false;
    std::vector<uint8_t> countAndPosition;
    AppendField(countAndPosition, static_cast<uint32_t>(records.size()));
    AppendField(countAndPosition, static_cast<uint32_t>(file.Size()));
    return file.WriteAt(*tag + 4, countAndPosition) && file.Write(records);
}

// The samples stand at the end of the file, behind the number that says so.
bool TiffWriter::AppendInfrared(const WriteRequest& request, OutputFile& file) {
    constexpr int32_t kRowsTogether = 64;
    if (!request.infrared) return true;
    const auto tag = m_directory.GetTagPosition(kTagInfraredData);
    if (!tag || (file.Size() % 2 != 0 && !file.Write(std::vector<uint8_t>(1)))) return false;
    std::vector<uint8_t> position;
    AppendField(position, static_cast<uint32_t>(file.Size()));
    std::vector<uint8_t> place;
    AppendField(place, file.Size() + int64_t{kPlaceBytes});
    if (!file.WriteAt(*tag + 8, position) || !file.Write(place)) return false;

    TurnedRows plane(*request.infrared, request.turn);
    const FinalImageFormat& format = plane.Format();
    if (format.width != m_pixels.width || format.height != m_pixels.height) return false;
    int32_t written = 0;
    for (RowBlock rows; written < format.height; written += rows.Count()) {
        if (!plane.Read(kRowsTogether, rows).empty() || rows.Count() == 0) return false;
        if (!file.Write({rows.Data(), rows.RowBytes() * static_cast<size_t>(rows.Count())}))
            return false;
    }
    return true;
}

}  // namespace qm
