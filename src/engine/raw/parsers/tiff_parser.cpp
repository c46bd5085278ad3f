// TIFF directories, in which most cameras write, and the blocks of Minolta files around them.
#include <algorithm>
#include <utility>

#include "engine/raw/camera_models.h"
#include "engine/raw/camera_tables.h"
#include "engine/raw/loaders/lossless_jpeg.h"
#include "engine/raw/parsers/ifd_state.h"
#include "engine/raw/parsers/raw_tags.h"
#include "engine/raw/sony_cipher.h"

namespace qm {
namespace {

constexpr size_t kMostEntries = 512;
constexpr int kDeepest = 8;
constexpr size_t kMostDirectories = 64;
constexpr size_t kMostSegments = 1 << 20;
constexpr int32_t kMosaic = 32803;  // photometric values of sensor data
constexpr int32_t kLinear = 34892;
// Of a block of Minolta's in another file, in either byte order: "MRI" and "MRM" behind a 0.
constexpr uint32_t kMinoltaMarks[] = {0x004D5249, 0x004D524D};

bool IsRasterTag(uint16_t tag) {
    switch (tag) {
        case tag::kPlanarConfiguration:
        case tag::kGreyCurve:
        case tag::kTileWidth:
        case tag::kTileLength:
        case tag::kSampleFormat:
        case tag::kKodakCurve:
        case tag::kPatternSize:
        case tag::kPattern:
        case tag::kPlaneColors:
        case tag::kLayout:
        case tag::kLinearization:
        case tag::kBlackLevel:
        case tag::kBlackLevelColumns:
        case tag::kBlackLevelRows:
        case tag::kWhiteLevel:
        case tag::kDefaultScale:
        case tag::kActiveArea:
            return true;
    }
    return false;
}

// Tags that only files with the samples of a sensor have. Programs that copy the tags of a camera
// into a finished picture leave these out.
bool IsSensorTag(uint16_t tag) {
    switch (tag) {
        case tag::kGreyCurve:
        case tag::kKodakCurve:
        case tag::kPatternSize:
        case tag::kPattern:
        case tag::kKodakIfd:
        case tag::kKodakPrivateIfd:
            return true;
    }
    return false;
}

}  // namespace

int RawTagTypeSize(uint16_t type) {
    constexpr std::array<uint8_t, 14> kSizes{1, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8, 8};
    return type < kSizes.size() ? kSizes[type] : 1;
}

RawFileParser::Descent::Descent(RawFileParser& parser, int64_t position) : m_parser(parser) {
    ++parser.m_depth;
    m_allowed = parser.m_depth <= kDeepest && parser.m_visited.size() < kMostDirectories &&
                std::ranges::find(parser.m_visited, position) == parser.m_visited.end();
    if (m_allowed) parser.m_visited.push_back(position);
}

uint32_t RawFileParser::ReadNumber(uint16_t type) {
    return type == kShort ? m_stream->ReadWord() : m_stream->ReadLong();
}

double RawFileParser::ReadRational(bool isSigned) {
    const uint32_t numerator = m_stream->ReadLong(), denominator = m_stream->ReadLong();
    if (!isSigned) return SafeRatio(numerator, denominator);
    return SafeRatio(static_cast<int32_t>(numerator), static_cast<int32_t>(denominator));
}

std::string RawFileParser::ReadText(int64_t length) {
    std::string text(std::clamp<int64_t>(length, 0, kLongestText), '\0');
    m_stream->Read(text.data(), static_cast<int64_t>(text.size()));
    return text.substr(0, text.find('\0'));
}

void RawFileParser::ReadMultipliers(std::initializer_list<int> colors,
                                    std::optional<std::endian> order) {
    for (const int color : colors) m_raw.cameraMultipliers[color] = m_stream->ReadWord(order);
}

// The list of a directory at the current position; nothing when it is longer than `most`.
std::optional<std::vector<RawFileParser::Entry>> RawFileParser::ReadEntries(size_t most) {
    const size_t count = m_stream->ReadWord();
    if (count > most) return std::nullopt;
    std::vector<Entry> entries;
    for (size_t i = 0; i < count && m_stream->Tell() + 12 <= m_stream->GetSize(); ++i) {
        Entry entry;
        entry.tag = m_stream->ReadWord();
        entry.type = m_stream->ReadWord();
        entry.count = m_stream->ReadLong();
        entry.valueField = m_stream->Tell();
        m_stream->ReadLong();
        entries.push_back(entry);
    }
    return entries;
}

bool RawFileParser::ParseTiff(int64_t base) {
    const Descent descent(*this, base);
    if (!descent) return false;
    SeekTo(base);
    const uint16_t mark = m_stream->ReadWord(std::endian::little);
    if (mark == 0x4949 || mark == 0x4D4D) {
        m_stream->SetByteOrder(mark == 0x4949 ? std::endian::little : std::endian::big);
    } else if (!m_stream->DetectByteOrder()) {
        return false;
    }
    Skip(2);
    const int64_t limit = m_stream->GetSize() - 16;
    Records records;
    while (const uint32_t offset = m_stream->ReadLong()) {
        const int64_t position = base + offset;
        if (position >= limit) return false;
        SeekTo(position);
        if (!ParseTiffIfd(base, 0, records)) break;
    }
    ChooseRawDirectory(records);
    return true;
}

void RawFileParser::ChooseRawDirectory(const Records& records) {
    int32_t mostSamples = 0;
    for (const TiffIfdRecord& record : records) {
        mostSamples = std::max(mostSamples, record.samplesPerPixel);
    }
    const TiffIfdRecord* chosen = nullptr;
    for (const TiffIfdRecord& record : records) {
        if (record.isPreview || (record.compression == 6 && record.samplesPerPixel == 3)) continue;
        if (int64_t{record.width} * record.height <= int64_t{m_raw.rawWidth} * m_raw.rawHeight) {
            continue;
        }
        chosen = &record;
        m_raw.rawWidth = record.width;
        m_raw.rawHeight = record.height;
    }
    if (chosen) {
        if (chosen->bits > 0) m_raw.bits = chosen->bits;
        m_raw.compression = static_cast<uint32_t>(chosen->compression);
        m_raw.dataOffset = chosen->dataOffset;
        m_raw.dataLength = chosen->byteCount;
        m_raw.samplesPerPixel = chosen->samplesPerPixel;
        m_raw.segments = chosen->segments;
        const bool isTiled = chosen->tileWidth > 0 && chosen->tileLength > 0;
        m_raw.tileWidth = isTiled ? chosen->tileWidth : chosen->width;
        m_raw.tileLength = isTiled ? chosen->tileLength
                           : chosen->rowsPerStrip > 0
                               ? std::min(chosen->rowsPerStrip, chosen->height)
                               : chosen->height;
        if (m_raw.compression == 65000) m_raw.photometric = chosen->photometric;
        // Beside a finished grey picture lies a grey one, or a JPEG.
        if (chosen->samplesPerPixel <= 1) {
            m_raw.isFromSensor |= std::ranges::any_of(records, [](const TiffIfdRecord& record) {
                return record.samplesPerPixel >= 3 && record.compression <= 1;
            });
        }
    }

    int64_t score = 0;
    if (m_raw.thumbnailOffset > 0) {
        if (const auto jpeg = ReadJpegHeader(*m_stream, m_raw.thumbnailOffset, m_raw.dngVersion)) {
            score = int64_t{jpeg->wide} * jpeg->high / ((jpeg->bits + 1) * (jpeg->bits + 1));
        }
    }
    for (const TiffIfdRecord& record : records) {
        if (&record == chosen || record.samplesPerPixel != mostSamples) continue;
        const int64_t bits = std::clamp(record.bits, 0, 64) + 1;
        const int64_t own = int64_t{record.width} * record.height / (bits * bits);
        if (own <= score) continue;
        score = own;
        m_raw.thumbnailOffset = record.dataOffset;
        m_raw.thumbnailLength = record.byteCount;
    }

    if (!chosen || m_raw.loader != RawLoader::kNone) return;
    const int64_t pixels = int64_t{m_raw.rawWidth} * m_raw.rawHeight;
    if (m_raw.compression <= 1 && m_raw.bits == 12 && chosen->photometric == 2) {
        m_raw.loadFlags = 6;
    } else if (m_raw.compression == 32767) {
        if (chosen->byteCount == pixels) {
            m_raw.bits = 12;
        } else if (chosen->byteCount * 8 != m_raw.bits * pixels) {
            m_raw.rawHeight += 8;
        } else {
            m_raw.loadFlags = 80;
        }
    } else if (m_raw.compression == 32769) {
        ++m_raw.loadFlags;
    }
}

bool RawFileParser::ParseTiffIfd(int64_t base, int depth, Records& records) {
    const Descent descent(*this, m_streamStart + m_stream->Tell());
    if (!descent) return false;
    const std::optional<std::vector<Entry>> entries = ReadEntries(kMostEntries);
    if (!entries) return false;
    const int64_t next = m_stream->Tell();

    IfdState ifd;
    for (const Entry& entry : *entries) {
        // Both decide how other tags are to be read, also those before them.
        SeekTo(entry.valueField);
        if (entry.tag == tag::kDngVersion) m_raw.isDng = true;
        if (entry.tag == tag::kNewSubfileType) ifd.record.isPreview = ReadNumber(entry.type) != 0;
        if (IsSensorTag(entry.tag)) m_raw.isFromSensor = true;
    }
    ifd.record.isPreview = m_raw.isDng && (ifd.record.isPreview || m_hasMainPicture);

    for (const Entry& entry : *entries) {
        SeekTo(entry.valueField);
        if (int64_t{entry.count} * RawTagTypeSize(entry.type) > 4 && entry.tag != tag::kExifIfd) {
            SeekTo(base + m_stream->ReadLong());
        }
        if (!IsRasterTag(entry.tag)) {
            ReadTag(entry, base, depth, ifd, records);
        } else if (!ifd.record.isPreview) {
            ReadRasterTag(entry, ifd);
        }
    }

    ClassifyCamera(m_raw);
    ParseSonyBlock(ifd, depth, records);
    const uint64_t limits =
        uint64_t{ifd.linearityLimits[0]} + ifd.linearityLimits[1] + ifd.linearityLimits[2];
    if (limits > 0) m_raw.maximum = static_cast<int32_t>(std::min<uint64_t>(limits / 3, 65535));
    FinishColors(ifd);

    const bool isSensorData =
        ifd.record.photometric == kMosaic || ifd.record.photometric == kLinear;
    if (isSensorData) m_raw.isFromSensor = true;
    if (isSensorData && !ifd.record.isPreview) m_hasMainPicture = true;
    records.push_back(std::move(ifd.record));
    SeekTo(next);
    if (m_raw.isDng || depth > 0 || !ifd.isConverted) return true;
    m_raw = RawDescription{};
    return false;
}

// `record` gets the first strip or tile as its place, and for a DNG all of them.
void RawFileParser::ReadSegments(const Entry& entry, int64_t base, Segments what,
                                 TiffIfdRecord& record) {
    const int64_t position = m_stream->Tell();
    const int64_t size = entry.type == kShort ? 2 : 4;
    const size_t count = static_cast<size_t>(
        std::min<int64_t>({entry.count, kMostSegments, (m_stream->GetSize() - position) / size}));
    std::vector<uint32_t> values(count);
    for (uint32_t& value : values) value = ReadNumber(entry.type);
    if (what == Segments::kOffsets) {
        if (!values.empty()) record.dataOffset = values[0] + base;
    } else {
        record.byteCount = 0;
        for (const uint32_t value : values) record.byteCount += value;
    }
    if (m_raw.isDng) {
        record.segments.resize(std::max(record.segments.size(), count));
        for (size_t i = 0; i < count; ++i) {
            if (what == Segments::kOffsets) {
                record.segments[i].offset = static_cast<uint32_t>(values[i] + base);
            } else {
                record.segments[i].byteCount = values[i];
            }
        }
    }
    SeekTo(position);
}

void RawFileParser::ReadStripOffset(int64_t base, int depth, TiffIfdRecord& record) {
    record.dataOffset = m_stream->ReadLong() + base;
    if (depth == 0 && m_raw.makerId == maker::kCanon && m_raw.thumbnailOffset == 0 &&
        m_raw.modelId != camera::kEos1D && m_raw.modelId != camera::kEos1Ds) {
        m_raw.thumbnailOffset = record.dataOffset;
    }
    if (record.bits != 0) return;
    if (const auto jpeg = ReadJpegHeader(*m_stream, record.dataOffset, m_raw.dngVersion)) {
        record.compression = 6;
        record.bits = jpeg->bits;
        record.width = jpeg->components == 2 ? jpeg->wide * 2 : jpeg->wide;
        record.height = jpeg->high;
        record.samplesPerPixel = jpeg->components;
    }
}

void RawFileParser::ParseSubIfds(const Entry& entry, int64_t base, int depth, Records& records) {
    ClassifyCamera(m_raw);
    if (!m_raw.isDng && m_raw.modelId == camera::kDslrA100) {
        ParseMinolta(m_stream->ReadLong());
        return;
    }
    const bool takesTwo = m_raw.makerId == maker::kKodak && !m_raw.isDng;
    const uint32_t count = std::min<uint32_t>(entry.count, takesTwo ? 2 : kMostDirectories);
    for (uint32_t i = 0; i < count; ++i) {
        const int64_t position = m_stream->Tell();
        SeekTo(base + m_stream->ReadLong());
        if (!ParseTiffIfd(base, depth + 1, records)) break;
        SeekTo(position + 4);
    }
}

// Sony hides a directory with levels and multipliers.
void RawFileParser::ParseSonyBlock(const IfdState& ifd, int depth, Records& records) {
    if (ifd.sonyLength == 0 || int64_t{ifd.sonyOffset} + ifd.sonyLength > m_stream->GetSize()) {
        return;
    }
    std::vector<uint8_t> block(ifd.sonyLength);
    SeekTo(ifd.sonyOffset);
    m_stream->Read(block.data(), ifd.sonyLength);
    SonyCipher(ifd.sonyKey).Decipher(block);
    MemoryStream hidden(std::move(block));
    hidden.SetByteOrder(m_stream->GetByteOrder());
    ByteStream* const outer = std::exchange(m_stream, &hidden);
    m_streamStart = ifd.sonyOffset;
    ParseTiffIfd(-int64_t{ifd.sonyOffset}, depth, records);
    m_streamStart = 0;
    m_stream = outer;
}

bool RawFileParser::ParseMinolta(int64_t base) {
    const Descent descent(*this, base);
    if (!descent) return false;
    SeekTo(base);
    int64_t end;
    if (base == 4) {
        end = int64_t{m_stream->ReadLong()} + 8;
    } else {
        const uint32_t mark = m_stream->ReadLong(std::endian::big);
        end = base + m_stream->ReadLong();
        if (std::ranges::find(kMinoltaMarks, mark) == std::end(kMinoltaMarks)) return false;
    }
    end = std::min(end, m_stream->GetSize());
    int32_t high = 0, wide = 0;
    while (m_stream->Tell() + 8 <= end) {
        const int64_t start = m_stream->Tell();
        const uint32_t block = m_stream->ReadLong(std::endian::big);
        const uint32_t length = m_stream->ReadLong();
        switch (block) {
            case 0x00505244:  // "PRD": the sensor
                Skip(8);
                high = m_stream->ReadWord();
                wide = m_stream->ReadWord();
                break;
            case 0x00545457:  // "TTW": a TIFF file
                ParseTiff(m_stream->Tell());
                m_raw.dataOffset = end;
                break;
            case 0x00574247:  // "WBG": the white balance
                Skip(4);
                for (int i = 0; i < 4; ++i) {
                    const int swap = m_raw.modelId == camera::kDimageA200 ? 3 : 0;
                    m_raw.cameraMultipliers[i ^ (i / 2) ^ swap] = m_stream->ReadWord();
                }
                break;
        }
        SeekTo(start + length + 8);
        if (m_stream->Tell() <= start) break;
    }
    m_raw.rawHeight = high;
    m_raw.rawWidth = wide;
    return true;
}

}  // namespace qm
