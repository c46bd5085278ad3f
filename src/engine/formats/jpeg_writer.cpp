#include "engine/formats/jpeg_writer.h"

#include <string_view>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/error_log.h"
#include "engine/base/threads/parallel.h"
#include "engine/formats/jpeg_markers.h"
#include "engine/formats/output_file.h"
#include "engine/formats/output_resources.h"
#include "engine/formats/written_tags.h"

namespace qm {
namespace {

constexpr int32_t kLargestJpegSide = 65500;  // of the library

constexpr std::string_view kProfileHead("ICC_PROFILE\0", 12);
constexpr size_t kMostProfileChunks = 255;

void AppendText(std::vector<uint8_t>& bytes, std::string_view text) {
    bytes.insert(bytes.end(), text.begin(), text.end());
}

// JPEG files have CMYK inverted: 0 is full ink.
void InvertSamples(std::span<uint8_t> bytes) {
    ParallelRows(
        static_cast<int64_t>(bytes.size()),
        [&](int64_t first, int64_t last) {
            for (int64_t i = first; i < last; ++i) {
                uint8_t& byte = bytes[i];
                byte = static_cast<uint8_t>(~byte);
            }
        },
        1 << 16);
}

}  // namespace

int JpegWriter::FindObstacle(const FinalImageFormat& format, const WriteRequest&) const {
    constexpr int kKindNotPossible = 1631;
    if (format.kind == PixelKind::LineArt || format.kind == PixelKind::Lab) return kKindNotPossible;
    if (std::max(format.width, format.height) > kLargestJpegSide) return kImageTooLargeProblem;
    return format.bits == 16 && !HasJpeg12() ? kNoDeepJpegProblem : kNoWriteProblem;
}

bool JpegWriter::Begin(const TurnedRows& image, const WriteRequest& request, OutputFile&) {
    m_format = image.Format();
    const JpegOptions& chosen = request.jpeg;
    const JpegEncodeOptions options{
        .width = m_format.width,
        .height = m_format.height,
        .components = m_format.Planes(),
        .quality = chosen.quality,
        .forceBaseline = chosen.isBaseline || chosen.isOptimized || chosen.isProgressive,
        .optimize = chosen.isOptimized != 0,
        .progressive = chosen.isProgressive != 0,
        .xDensity = request.xResolution,
        .yDensity = request.yResolution,
    };
    const JpegOutput output = [this](std::span<const uint8_t> bytes) {
        AppendBytes(m_stream, bytes);
        return true;
    };
    if (m_format.bits == 16) {
        m_deepEncoder = StartJpegEncoder<uint16_t>(options, output);
    } else {
        m_encoder = StartJpegEncoder<uint8_t>(options, output);
    }
    return m_encoder || m_deepEncoder;
}

template <class Sample>
bool JpegWriter::WriteSamples(JpegEncoder<Sample>& encoder, const PackedRows& rows) const {
    const auto rowSize = static_cast<size_t>(m_format.width * m_format.Planes());
    const auto* row = reinterpret_cast<const Sample*>(rows.bytes.data());
    for (int32_t i = 0; i < rows.count; ++i, row += rowSize) {
        if (!encoder.WriteRow({row, rowSize})) return false;
    }
    return true;
}

bool JpegWriter::WriteRows(const PackedRows& rows, OutputFile&) {
    if (m_format.kind == PixelKind::Cmyk) InvertSamples(rows.bytes);
    return m_encoder ? WriteSamples(*m_encoder, rows) : WriteSamples(*m_deepEncoder, rows);
}

bool JpegWriter::Finish(const TurnedRows& image, const WriteRequest& request, OutputFile& file) {
    if (!(m_encoder ? m_encoder->Finish() : m_deepEncoder->Finish())) return false;
    TiffDirectory tags = request.tags;
    RenewSourceTags(tags);
    AppendResources(image, request, tags);
    AppendProfile(request.profile);
    AppendExif(request, std::move(tags));
    // They stand behind the library's own first segment.
    const std::span<const uint8_t> stream = m_stream;
    const size_t head = 4 + ReadField<uint16_t>(stream, 4, std::endian::big).value_or(0);
    return head < stream.size() && file.Write(stream.first(head)) && file.Write(m_segments) &&
           file.Write(stream.subspan(head));
}

void JpegWriter::AppendSegment(uint8_t marker, std::span<const uint8_t> data) {
    m_segments.push_back(0xFF);
    m_segments.push_back(marker);
    AppendField(m_segments, static_cast<uint16_t>(data.size() + 2), std::endian::big);
    AppendBytes(m_segments, data);
}

void JpegWriter::AppendResources(const TurnedRows& image, const WriteRequest& request,
                                 const TiffDirectory& tags) {
    const std::vector<uint8_t> resources = CompleteImageResources(request.resources, tags);
    // What doesn't fit is left out, the thumbnail first.
    for (const bool withThumbnail : {true, false}) {
        std::vector<uint8_t> data;
        AppendText(data, kResourcesHead);
        if (withThumbnail) AppendBytes(data, BuildThumbnailResource(image.Shown()));
        AppendBytes(data, resources);
        if (data.size() > kMaxSegmentBytes) continue;
        if (data.size() > kResourcesHead.size()) AppendSegment(kJpegApp13, data);
        return;
    }
    // Paths may be too long for one segment; they go on in the next.
    constexpr size_t kPart = kMaxSegmentBytes - kResourcesHead.size();
    for (size_t done = 0; done < resources.size(); done += kPart) {
        std::vector<uint8_t> data;
        AppendText(data, kResourcesHead);
        AppendBytes(data,
                    std::span(resources).subspan(done, std::min(kPart, resources.size() - done)));
        AppendSegment(kJpegApp13, data);
    }
}

void JpegWriter::AppendProfile(std::span<const uint8_t> profile) {
    const size_t chunks = (profile.size() + kMaxProfileChunk - 1) / kMaxProfileChunk;
    if (chunks > kMostProfileChunks) {
        GetErrorLog().WriteErrorLog("JPEG writer: embedding the profile failed, too large");
        return;
    }
    for (size_t i = 0; i < chunks; ++i) {
        std::vector<uint8_t> data;
        AppendText(data, kProfileHead);
        data.push_back(static_cast<uint8_t>(i + 1));
        data.push_back(static_cast<uint8_t>(chunks));
        const size_t start = i * kMaxProfileChunk;
        AppendBytes(data,
                    profile.subspan(start, std::min(kMaxProfileChunk, profile.size() - start)));
        AppendSegment(kJpegApp2, data);
    }
}

void JpegWriter::AppendExif(const WriteRequest& request, TiffDirectory tags) {
    SetExifSize(tags, m_format.width, m_format.height);
    SetResolutionTags(tags, request.xResolution, request.yResolution);
    CompleteExifTags(tags, request.profile);
    // Deep samples may have any gamma, even none.
    if (m_format.bits == 16) {
        SetMakerNote(tags, request.note);
    } else if (tags.GetMakerNoteEntry(0)) {
        tags.RemoveTag(kTagMakerNote);  // ours, about the samples of the source
    }
    constexpr uint16_t kComponents = 37121;
    const uint8_t components[] = {1, 2, 3, 0};  // Y, Cb, Cr
    const uint8_t grey[] = {1, 0, 0, 0};
    tags.SetTag(kComponents, kTiffUndefined, 4, m_format.Planes() == 1 ? grey : components);
    const std::vector<uint8_t> segment = BuildExifSegment(std::move(tags));
    if (segment.empty()) {
        GetErrorLog().WriteErrorLog("JPEG writer: embedding the Exif block failed, too large");
    } else {
        AppendSegment(kJpegApp1, segment);
    }
}

}  // namespace qm
