// The tags of TIFF directories: those of all files, those of some makers, and those that say how
// the samples of a DNG are to be understood.
#include <algorithm>
#include <bit>
#include <cmath>
#include <string_view>

#include "engine/raw/camera_models.h"
#include "engine/raw/camera_tables.h"
#include "engine/raw/parsers/ifd_state.h"
#include "engine/raw/parsers/raw_tags.h"

namespace qm {
namespace {

constexpr int64_t kLongestCurve = 65536;

// Programs whose TIFF files are finished pictures and not camera raw files.
constexpr std::string_view kConverters[] = {"Quillomere", "Adobe",  "UFRaw",
                                            "DxO ",       "Bibble", "Digital Photo Professional"};

}  // namespace

void RawFileParser::ReadTag(const Entry& entry, int64_t base, int depth, IfdState& ifd,
                            Records& records) {
    TiffIfdRecord& record = ifd.record;
    switch (entry.tag) {
        case tag::kPanasonicWidth:
        case tag::kWidth:
            record.width = static_cast<int32_t>(std::min(ReadNumber(entry.type), 1u << 24));
            break;
        case tag::kPanasonicHeight:
        case tag::kHeight:
            record.height = static_cast<int32_t>(std::min(ReadNumber(entry.type), 1u << 24));
            break;
        case tag::kAreaTop:
        case tag::kAreaLeft:
        case tag::kAreaBottom:
        case tag::kAreaRight:
            // Where the picture lies on the sensor, as Panasonic writes it.
            if (m_raw.makerId == 0 || m_raw.makerId == maker::kPanasonic) {
                if (!m_raw.imageArea) m_raw.imageArea.emplace();
                const int32_t edge = static_cast<int32_t>(ReadNumber(entry.type) & 0xFFFF);
                if (entry.tag == tag::kAreaTop) m_raw.imageArea->top = edge;
                if (entry.tag == tag::kAreaLeft) m_raw.imageArea->left = edge;
                if (entry.tag == tag::kAreaBottom) m_raw.imageArea->bottom = edge;
                if (entry.tag == tag::kAreaRight) m_raw.imageArea->right = edge;
            }
            break;
        case tag::kPanasonicPattern: {
            constexpr std::array<uint32_t, 4> kPatterns{kBggr, kRggb, kGrbg, kGbrg};
            const uint32_t pattern = ReadNumber(entry.type);
            m_raw.filters = kPatterns[pattern < 4 ? pattern : 0];
            break;
        }
        case tag::kProcessingSoftware:
        case tag::kSoftware: {
            const std::string software = ReadText(kLongestText);
            for (const std::string_view name : kConverters) {
                if (software.starts_with(name)) ifd.isConverted = true;
            }
            break;
        }
        case tag::kLinearityLimitRed:
        case tag::kLinearityLimitGreen:
        case tag::kLinearityLimitBlue:
            ifd.linearityLimits[entry.tag - tag::kLinearityLimitRed] = ReadNumber(entry.type);
            break;
        case tag::kRedBalance:
        case tag::kBlueBalance:
            if (entry.type == kShort && entry.count == 1) {
                m_raw.cameraMultipliers[entry.tag == tag::kRedBalance ? 0 : 2] =
                    m_stream->ReadWord() / 256.0;
            }
            break;
        case tag::kBlackRed:
        case tag::kBlackGreen:
        case tag::kBlackBlue:
            m_raw.blackLevels[entry.tag - tag::kBlackRed] =
                static_cast<uint16_t>(ReadNumber(entry.type));
            break;
        case tag::kBalanceRed:
        case tag::kBalanceGreen:
        case tag::kBalanceBlue:
            m_raw.cameraMultipliers[entry.tag - tag::kBalanceRed] = m_stream->ReadWord();
            break;
        case tag::kBalanceTable:
            if (entry.count >= 50 && m_raw.cameraMultipliers[0] == 0) {
                Skip(12);
                ReadMultipliers({0, 1, 2});
            }
            break;
        case tag::kJpegFromRaw:
            if (entry.type == kUndefined) {
                const int64_t position = m_stream->Tell();
                if (m_stream->ReadWord(std::endian::big) == 0xFFD8) {
                    m_raw.thumbnailOffset = position;
                }
            }
            break;
        case tag::kBitsPerSample:
            record.samplesPerPixel = static_cast<int32_t>(std::min(entry.count, 64u));
            record.bits = m_stream->ReadWord();
            break;
        case tag::kCompression:
            record.compression = m_stream->ReadWord();
            break;
        case tag::kPhotometric:
            record.photometric = m_stream->ReadWord();
            break;
        case tag::kMake:
            m_raw.make = ReadText(entry.count);
            ClassifyCamera(m_raw);
            break;
        case tag::kModel:
            m_raw.model = ReadText(entry.count);
            ClassifyCamera(m_raw);
            break;
        case tag::kStripOffsets:
        case tag::kJpegOffset:
            if (m_raw.isDng && entry.tag == tag::kStripOffsets)
                ReadSegments(entry, base, Segments::kOffsets, record);
            ReadStripOffset(base, depth, record);
            break;
        case tag::kSamplesPerPixel:
            record.samplesPerPixel = static_cast<int32_t>(std::min(ReadNumber(entry.type), 64u));
            break;
        case tag::kRowsPerStrip:
            record.rowsPerStrip =
                static_cast<int32_t>(std::min<uint32_t>(ReadNumber(entry.type), INT32_MAX));
            break;
        case tag::kStripByteCounts:
        case tag::kJpegLength:
        case tag::kTileByteCounts:
            ReadSegments(entry, base, Segments::kSizes, record);
            break;
        case tag::kPanasonicData:
            if (entry.type == kLong) {
                m_raw.loader = RawLoader::kPanasonic;
                m_raw.loadFlags = 0x2008;
                ReadStripOffset(base, depth, record);
            }
            break;
        case tag::kTileOffsets:
            if (m_raw.isDng) {
                ReadSegments(entry, base, Segments::kOffsets, record);
            } else if (depth == 0) {
                m_raw.make = "Leaf";
                m_raw.height = m_raw.rawHeight;
                m_raw.width = m_raw.rawWidth;
                m_raw.dataOffset = m_stream->ReadLong();
                if (m_raw.filters == 0) m_raw.filters = kBggr;
            } else {
                record.dataOffset = m_stream->Tell();
            }
            break;
        case tag::kSubIfds:
            ClassifyCamera(m_raw);
            if (!m_raw.isDng && m_raw.modelId == camera::kDslrA100 && record.width == 3872) {
                m_raw.dataOffset = m_stream->ReadLong();
            } else {
                ParseSubIfds(entry, base, depth, records);
            }
            break;
        case tag::kKodakIfd:
            ParseSubIfds(entry, base, depth, records);
            break;
        case tag::kPrivateData:
            // Sony's own files have the place of a directory here, a DNG whatever its maker likes.
            if (!m_raw.isDng) ParseSubIfds(entry, base, depth, records);
            break;
        case tag::kSonyCurve: {
            // Four break points of a curve that gets twice as steep at each.
            std::array<uint32_t, 6> breaks{0, 0, 0, 0, 0, 4095};
            for (int i = 1; i <= 4; ++i) breaks[i] = (m_stream->ReadWord() / 4) & 4095;
            m_raw.curve.assign(4096, 0);
            for (int i = 0; i < 5; ++i) {
                for (uint32_t j = breaks[i] + 1; j <= breaks[i + 1]; ++j) {
                    m_raw.curve[j] = static_cast<uint16_t>(m_raw.curve[j - 1] + (1 << i));
                }
            }
            break;
        }
        case tag::kSonyBlockOffset:
            ifd.sonyOffset = m_stream->ReadLong();
            break;
        case tag::kSonyBlockLength:
            ifd.sonyLength = m_stream->ReadLong();
            break;
        case tag::kSonyBlockKey:
            ifd.sonyKey = m_stream->ReadLong();
            break;
        case tag::kMinoltaBlock:
            ParseMinolta(m_stream->Tell());
            m_raw.rawWidth = 0;
            break;
        case tag::kSonyBalance:
            ReadMultipliers({1, 0, 2, 3});
            break;
        case tag::kSonyBalanceRggb:
            ReadMultipliers({0, 1, 3, 2});
            break;
        case tag::kSecondModel:
            m_raw.secondModel = ReadText(entry.count);
            break;
        case tag::kLeafPackets:
            ParseMos(m_stream->Tell());
            break;
        case tag::kExifIfd:
            SeekTo(base + m_stream->ReadLong());
            ParseExifIfd(base, records);
            break;
        case tag::kCanonPattern:
            // The mosaic of a Canon file: one row and the next, as 0 red, 1 green, 2 blue.
            if (entry.count == 4) {
                uint32_t filters = 0;
                for (int i = 0; i < 4; ++i)
                    filters |= (m_stream->ReadByte() & 3) * 0x01010101u << 2 * i;
                m_raw.canonFilters = filters;
            }
            break;
        case tag::kDngVersion:
            m_raw.dngVersion = m_stream->ReadLong(std::endian::big);
            break;
        case tag::kCanonSlices:
            for (uint16_t& width : m_raw.sliceWidths) width = m_stream->ReadWord();
            break;
        case tag::kKodakPrivateIfd:
            SeekTo(base + m_stream->ReadLong());
            ParseKodakIfd(base);
            break;
        default:
            ReadDngColorTag(entry, ifd);
    }
}

// Tags that say how the samples of this directory's own picture are to be understood.
void RawFileParser::ReadRasterTag(const Entry& entry, IfdState& ifd) {
    const auto buildFilters = [&] {
        if (ifd.pattern.empty()) return;
        std::array<uint8_t, 256> colorOf{};
        for (int c = 0; c < m_raw.colors; ++c)
            colorOf[ifd.planeColors[c]] = static_cast<uint8_t>(c);
        uint32_t filters = 0;
        for (int i = 15; i >= 0; --i) {
            filters = filters << 2 | colorOf[ifd.pattern[i % ifd.pattern.size()]];
        }
        m_raw.filters = filters;
    };
    switch (entry.tag) {
        case tag::kTileWidth:
            ifd.record.tileWidth = static_cast<int32_t>(std::min(ReadNumber(entry.type), 1u << 24));
            break;
        case tag::kTileLength:
            ifd.record.tileLength =
                static_cast<int32_t>(std::min(ReadNumber(entry.type), 1u << 24));
            break;
        case tag::kGreyCurve:
        case tag::kKodakCurve:
        case tag::kLinearization: {
            const int64_t count =
                std::min<int64_t>({entry.count, kLongestCurve, m_stream->GetSize() / 2});
            if (count == 0) break;
            m_raw.curve.resize(count);
            for (uint16_t& level : m_raw.curve) level = m_stream->ReadWord();
            if (count < 4096) m_raw.maximum = m_raw.curve.back();
            break;
        }
        case tag::kPlanarConfiguration:  // colours in planes of their own
        case tag::kSampleFormat:         // samples that aren't whole numbers
            if (m_raw.isDng && m_stream->ReadWord() != 1) m_raw.isRefused = true;
            break;
        case tag::kPatternSize: {
            const uint32_t rows = m_stream->ReadWord();
            const uint32_t columns = m_stream->ReadWord();
            if (m_raw.isDng && (columns != 2 || (rows != 2 && rows != 4 && rows != 8))) {
                m_raw.isRefused = true;
            }
            break;
        }
        case tag::kPattern: {
            ifd.pattern.resize(std::min(entry.count, 16u));
            uint32_t found = 0;
            for (uint8_t& color : ifd.pattern) {
                color = m_stream->ReadByte();
                found |= 1u << (color & 31);
            }
            if (ifd.pattern.empty()) break;
            m_raw.colors = std::clamp(std::popcount(found), 1, 4);
            if (found == 0b111000) ifd.planeColors = {3, 4, 5, 3};
            if (found == 0b111010) ifd.planeColors = {5, 3, 4, 1};
            buildFilters();
            break;
        }
        case tag::kPlaneColors:
            m_raw.colors = static_cast<int32_t>(std::clamp(entry.count, 1u, 4u));
            for (int c = 0; c < m_raw.colors; ++c) ifd.planeColors[c] = m_stream->ReadByte();
            buildFilters();
            break;
        case tag::kLayout:  // rows or columns that are shifted against each other
            if (m_raw.isDng && m_stream->ReadWord() != 1) m_raw.isRefused = true;
            break;
        case tag::kBlackLevel:
        case tag::kBlackLevelColumns:
        case tag::kBlackLevelRows: {
            const int64_t count =
                std::min<int64_t>({entry.count, kLongestCurve, m_stream->GetSize() / 2});
            if (count == 0) break;
            double sum = 0;
            for (int64_t i = 0; i < count; ++i) {
                if (entry.type == kShort || entry.type == kLong) {
                    sum += ReadNumber(entry.type);
                } else {
                    sum += ReadRational(entry.type == kSignedRational);
                }
            }
            const double level = std::floor(sum / static_cast<double>(count) + 0.5);
            m_raw.black = static_cast<int32_t>(std::clamp(m_raw.black + level, 0.0, 65535.0));
            break;
        }
        case tag::kWhiteLevel:
            m_raw.maximum = static_cast<int32_t>(std::min(ReadNumber(entry.type), 65535u));
            break;
        case tag::kDefaultScale: {
            const uint64_t a = m_stream->ReadLong(), b = m_stream->ReadLong();
            const uint64_t c = m_stream->ReadLong(), d = m_stream->ReadLong();
            if (a != 0 && c * b == 2 * d * a) m_raw.rowAspect = 2;
            break;
        }
        case tag::kActiveArea: {
            std::array<int32_t, 4> edges;  // top, left, bottom, right
            for (int32_t& edge : edges) {
                edge = static_cast<int32_t>(std::min(ReadNumber(entry.type), 1u << 24));
            }
            m_raw.topMargin = edges[0];
            m_raw.leftMargin = edges[1];
            m_raw.height = edges[2] - edges[0];
            m_raw.width = edges[3] - edges[1];
            break;
        }
    }
}

}  // namespace qm
