/*
 * Reads JPEG pictures of 8 or 16-bit samples through a decoder that only runs forward, and finds
 * the metadata stored beside them. ReadImageInfo comes first: it parses the header, from which the
 * profile, the Exif tags and the image resources are taken. OpenRows then starts a decoder, and
 * DecodeRows pulls rows from it for the band of the base class. When a row before the decoder's
 * position is wanted, the whole picture is decoded once more into a spooled copy, which serves all
 * requests until CloseRows.
 */
#include "formats/jpeg_reader.h"

#include <algorithm>
#include <cmath>
#include <string_view>
#include <vector>

#include "base/temp_files.h"
#include "color/pixel_layout.h"
#include "formats/jpeg_preview.h"

namespace qm {

constexpr int kDefaultResolution = 72;

JpegReader::JpegReader(const std::string& path, int targetSize, int64_t start)
    : JpegReader(OpenFileSource(path), path, targetSize, start) {}

JpegReader::JpegReader(std::shared_ptr<const ByteSource> source, std::string path, int targetSize,
                       int64_t start)
    : ImageReader(std::move(source), std::move(path), false),
      m_targetSize(targetSize),
      m_start(start) {}

// Opens a decoder just to learn the size after scaling, and closes it again. Rows being read at
// the time are lost, so call this before StartRows, not between reads.
int JpegReader::ReadImageInfo(ImageFileInfo* info, bool) {
    if (info) *info = {};
    m_header = ReadJpegHeader(*m_source, m_start);
    m_embeddedProfile = m_header.profile;
    m_exif = m_header.exif ? TiffTags::Open(m_source, *m_header.exif) : std::nullopt;
    // Checked only after the profile and the Exif tags are stored, so these remain available for a
    // picture whose samples can't be read.
    if (m_header.bits == 0) return kReadBadData;
    if (HasDeepSamples() && !(m_allowDeepSamples && HasJpeg12())) return kReadBadDepth;

    RowFormat format;
    const int result = OpenRows(format);
    if (result == kReadDone && info) {
        // A picture decoded at a fraction of its size covers the same area with fewer pixels: 300
        // per inch at a quarter of the size is reported as 75.
        const int denominator =
            HasDeepSamples() ? m_decoder16->ScaleDenominator() : m_decoder8->ScaleDenominator();
        const auto resolution = static_cast<uint32_t>(Resolution(denominator));
        info->info = {format.width,
                      format.height,
                      resolution,
                      resolution,
                      static_cast<int16_t>(format.channels),
                      static_cast<int16_t>(format.bits)};
    }
    CloseRows();
    return result;
}

int JpegReader::Resolution(int scaleDenominator) const {
    constexpr int kInch = 1;
    constexpr int kCentimetre = 2;
    int resolution = 0;
    // Exif is asked only when the header has no density unit at all. A unit other than the two
    // known ones leaves 0 and so ends at the default.
    if (!m_header.densityUnit) {
        if (m_exif)
            resolution = static_cast<int>(ReadTiffResolution(*m_exif, kTagXResolution).value_or(0));
    } else if (*m_header.densityUnit == kInch) {
        resolution = m_header.xDensity;
    } else if (*m_header.densityUnit == kCentimetre) {
        // 118 per centimetre makes 299.72, rounded to 300 per inch.
        resolution = static_cast<int>(std::lround(m_header.xDensity * 2.54));
    }
    return (resolution > 0 ? resolution : kDefaultResolution) / scaleDenominator;
}

// These two specialisations let the templates below pick the decoder member by sample type.
template <>
std::unique_ptr<JpegDecoder<uint8_t>>& JpegReader::Decoder() {
    return m_decoder8;
}
template <>
std::unique_ptr<JpegDecoder<uint16_t>>& JpegReader::Decoder() {
    return m_decoder16;
}

template <class Sample>
int JpegReader::OpenDecoder() {
    int result = kReadDone;
    // Replaces a decoder that is already there, so reading begins again at the first row.
    // KeepAllRows relies on this.
    Decoder<Sample>() =
        OpenJpegDecoder<Sample>(m_source, m_start, {.targetSize = m_targetSize}, result);
    return result;
}

int JpegReader::OpenRows(RowFormat& format) {
    const auto describe = [&](const auto& decoder) {
        // Deep samples are announced as 16 bits, whatever the file's own depth, because they are
        // delivered in 16-bit units.
        format = {decoder.Width(), decoder.Height(), decoder.Components(),
                  HasDeepSamples() ? 16 : 8};
    };
    const int result = HasDeepSamples() ? OpenDecoder<uint16_t>() : OpenDecoder<uint8_t>();
    if (result != kReadDone) return result;
    HasDeepSamples() ? describe(*m_decoder16) : describe(*m_decoder8);
    return kReadDone;
}

void JpegReader::CloseRows() {
    m_decoder8.reset();
    m_decoder16.reset();
    // The copy belongs to the decoder that was open; after a new OpenRows, reading forward works
    // again without it.
    m_kept.reset();
}

int32_t JpegReader::DecodeRows(int32_t first, const Rows<uint8_t>& rows, int& result) {
    return Decode(first, rows, result);
}

int32_t JpegReader::DecodeRows(int32_t first, const Rows<uint16_t>& rows, int& result) {
    return Decode(first, rows, result);
}

// Needs an open decoder. Answers how many rows from `first` on are sound; with fewer than asked
// for, `result` holds the reason.
template <class Sample>
int32_t JpegReader::Decode(int32_t first, const Rows<Sample>& rows, int& result) {
    JpegDecoder<Sample>& decoder = *Decoder<Sample>();
    if (!m_kept && first < decoder.NextRow()) {
        // This replaces the decoder, so the reference `decoder` is dead afterwards. Both ways on
        // from here, the early return and the kept copy, leave it alone.
        result = KeepAllRows<Sample>();
        if (result != kReadDone) return 0;
    }
    if (m_kept) {
        CopyChannels(Rows<const Sample>(m_kept->Strip<Sample>(first, rows.count)), rows);
        result = m_keptResult;
        // With 500 sound rows in all, a request for 40 from row 480 answers 20, and one from row
        // 520 answers 0. The result may be an error even if all rows asked for are sound; the
        // caller applies it only to rows behind the sound ones.
        return std::clamp(m_keptSound - first, 0, rows.count);
    }
    const size_t rowSize = static_cast<size_t>(rows.width) * static_cast<size_t>(rows.planes);
    while (decoder.NextRow() < first) {
        // Skipped rows must still be decoded. They go into the first row of the target, which the
        // loop below overwrites.
        result = decoder.ReadRow({rows.data, rowSize});
        if (result != kReadDone) return 0;
    }
    for (int32_t row = 0; row < rows.count; ++row) {
        result = decoder.ReadRow({rows.Row(row), rowSize});
        if (result != kReadDone) return row;
    }
    return rows.count;
}

// Somebody went back, which JPEG can't: from now on all rows are at hand.
template <class Sample>
int JpegReader::KeepAllRows() {
    // The running decoder has passed the early rows already, so a fresh one starts from the top.
    const int result = OpenDecoder<Sample>();
    if (result != kReadDone) return result;
    JpegDecoder<Sample>& decoder = *Decoder<Sample>();
    m_kept = SpooledRows::Create(decoder.Width(), decoder.Height(), decoder.Components(),
                                 sizeof(Sample), SessionTempFolder().value_or(""));
    if (!m_kept) return kReadNoMemory;
    std::vector<Sample> line(static_cast<size_t>(decoder.Width()) *
                             static_cast<size_t>(decoder.Components()));
    m_keptResult = kReadDone;
    // The member itself counts, so after a fault it holds the number of rows that were decoded
    // before it.
    for (m_keptSound = 0; m_keptSound < decoder.Height(); ++m_keptSound) {
        m_keptResult = decoder.ReadRow(line);
        if (m_keptResult != kReadDone) break;
        CopyChannels(Rows<const Sample>(
                         InterleavedRows(line.data(), decoder.Width(), 1, decoder.Components())),
                     m_kept->Strip<Sample>(m_keptSound, 1));
    }
    // A damaged row isn't a failure here: the copy is kept up to that row, and Decode passes
    // m_keptResult on.
    return kReadDone;
}

bool JpegReader::DrawEmbeddedThumbnail(PackedDib& target) {
    // The thumbnail is described by the directory that follows the main one; 0 means that none
    // follows.
    if (!m_exif || m_exif->MainIfd().next == 0) return false;
    const TiffFile& file = m_exif->File();
    const std::optional<Ifd> thumbnail = file.ReadIfd(m_exif->MainIfd().next);
    if (!thumbnail || file.ReadNumber(*thumbnail, kTagCompression) != kTiffOldJpeg) return false;
    const auto offset = file.ReadNumber(*thumbnail, kTagJpegOffset);
    return offset &&
           DrawJpegPreview(m_source, file.Base() + *offset, target, {.onlyIfLargeEnough = true});
}

std::optional<TagValue> JpegReader::GetTag(uint16_t ifd, uint16_t tag) {
    return m_exif ? m_exif->GetTag(ifd, tag) : std::nullopt;
}

void JpegReader::GetTags(std::span<ImageTagRequest> requests) {
    // Both sources get the same list of requests, the print data before the Exif tags.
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
    // The records are taken from the first signature on, which skips whatever precedes it. Without
    // a signature the span is empty.
    const auto start = std::search(data.begin(), data.end(), kSignature.begin(), kSignature.end());
    return FindImageResource(std::span(start, data.end()), id);
}

bool JpegReader::ResetOrientationTag() { return m_exif && m_exif->ResetOrientationTag(m_path); }

}  // namespace qm
