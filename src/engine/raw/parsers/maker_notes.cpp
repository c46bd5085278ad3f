// What makers of cameras write in forms of their own: the notes in the Exif directory, and Kodak's
// directory.
#include <algorithm>
#include <cstring>
#include <string_view>

#include "engine/raw/camera_models.h"
#include "engine/raw/parsers/ifd_state.h"

namespace qm {
namespace {

constexpr size_t kMostNotes = 512;
constexpr size_t kMostKodakEntries = 1024;

// Some makers give one number different meanings.
enum NoteTag : uint32_t {
    kCanonShot = 0x0004,
    kPentaxThumbnail = 0x0004,
    kNikonBalance = 0x000C,
    kCanonCameraId = 0x0010,
    kNikonPreviewIfd = 0x0011,
    kPentaxBlueBalance = 0x001B,
    kPentaxRedBalance = 0x001C,
    kCanonBalanceTable = 0x0029,
    kDataOrThumbnail = 0x0081,
    kThumbnailOffset = 0x0088,
    kNikonContrastCurve = 0x008C,
    kNikonLinearization = 0x0096,
    kNikonVersionedBalance = 0x0097,
    kCanonSensor = 0x00E0,
    kThumbnail = 0x0100,
    kPentaxBlack = 0x0200,
    kPentaxBalance = 0x0201,
    kThumbnailBytes = 0x0280,
    kLongBlack = 0x0401,
    kShortDataDump = 0x0E80,
    kLongDataDump = 0x0F00,
    kOlympusMatrix = 0x1011,
    kOlympusBlack = 0x1012,
    kRedBalance = 0x1017,
    kBlueBalance = 0x1018,
    kBalancePair = 0x2011,
    kOlympusSettings = 0x2020,
    // Olympus keeps its image processing in a directory within the notes.
    kOlympusProcessing = 0x2040,
    kProcessingBalance = kOlympusProcessing << 16 | 0x0100,
    kProcessingMatrix = kOlympusProcessing << 16 | 0x0200,
    kProcessingBlack = kOlympusProcessing << 16 | 0x0600,
    kCanonColors = 0x4001,
};
constexpr uint16_t kSettingsThumbnail = 0x0101;  // within kOlympusSettings

struct NoteHeader {
    std::endian order;
    int64_t directory;
    int64_t base;
};

}  // namespace

bool RawFileParser::ParseExifIfd(int64_t base, Records& records) {
    const Descent descent(*this, m_streamStart + m_stream->Tell());
    if (!descent) return false;
    const std::optional<std::vector<Entry>> entries = ReadEntries(kMostNotes);
    if (!entries) return false;
    for (const Entry& entry : *entries) {
        SeekTo(entry.valueField);
        const int64_t value = static_cast<int32_t>(m_stream->ReadLong());
        SeekTo(base + value);
        switch (entry.tag) {
            case 0x927C:
                if (!ParseMakerNote(0, base, &records)) return false;
                break;
            case 0x0131:
                // A file that went through the maker's own developing program.
                SeekTo(value);
                if (ReadText(64).starts_with("Capture")) {
                    m_raw = RawDescription{};
                    return false;
                }
                break;
            case 0xA302:
                if (m_stream->ReadLong() == 0x00020002) {
                    m_raw.exifFilters = 0;
                    for (int i = 0; i < 4; ++i) {
                        m_raw.exifFilters |= (m_stream->ReadByte() & 3) * 0x01010101u << 2 * i;
                    }
                }
                break;
        }
    }
    return true;
}

bool RawFileParser::ParseMakerNote(uint32_t prefix, int64_t base, Records* records) {
    const int64_t start = m_stream->Tell();
    const Descent descent(*this, m_streamStart + start);
    if (!descent) return true;
    std::array<char, 10> header{};
    m_stream->Read(header.data(), header.size());
    const auto isText = [&](std::string_view text) {  // with the 0 behind it
        return std::memcmp(header.data(), text.data(), text.size()) == 0 &&
               header[text.size()] == 0;
    };
    const auto begins = [&](std::string_view text) {
        return std::memcmp(header.data(), text.data(), text.size()) == 0;
    };

    const std::endian streamOrder = m_stream->GetByteOrder();
    const auto readMark = [&] {
        const uint16_t mark = m_stream->ReadWord(std::endian::little);
        return mark == 0x4949   ? std::endian::little
               : mark == 0x4D4D ? std::endian::big
                                : streamOrder;
    };
    NoteHeader note{streamOrder, start, base};
    if (isText("Nikon")) {
        note.base = start + 10;
        SeekTo(note.base);
        note.order = readMark();
        Skip(2);
        note.directory = note.base + m_stream->ReadLong(note.order);
    } else if (begins("FUJIFILM") || isText("Panasonic") || isText("SONY")) {
        note = {std::endian::little, start + 12, base};
    } else if (isText("OLYMP") || isText("TOVEK") || isText("EPSON")) {
        note.directory = start + 8;
    } else if (isText("OLYMPUS")) {
        SeekTo(start + 8);
        note = {readMark(), start + 12, start};
    } else if (isText("AOC") || isText("QVC")) {
        note.directory = start + 6;
    } else if (begins("ZRB")) {  // our own, in finished pictures
        return false;
    }

    SeekTo(note.directory);
    // The notes may have another byte order than the file.
    m_stream->SetByteOrder(note.order);
    const std::optional<std::vector<Entry>> entries = ReadEntries(kMostNotes);
    int whiteBalance = 0;
    if (entries) {
        for (const Entry& entry : *entries) {
            ReadNote(entry.tag | prefix << 16, entry, note.base, whiteBalance, records);
            m_stream->SetByteOrder(note.order);
        }
    }
    m_stream->SetByteOrder(streamOrder);
    return true;
}

void RawFileParser::ReadNote(uint32_t tag, const Entry& entry, int64_t base, int& whiteBalance,
                             Records* records) {
    SeekTo(entry.valueField);
    const uint32_t value =
        entry.type == kShort && entry.count < 3 ? m_stream->ReadWord() : m_stream->ReadLong();
    const int64_t size = int64_t{entry.count} * RawTagTypeSize(entry.type);
    const auto seekToValue = [&] { SeekTo(base + value); };
    SeekTo(size > 4 ? base + value : entry.valueField);
    std::array<double, 4>& multipliers = m_raw.cameraMultipliers;

    if (m_raw.makerId == maker::kPentax || m_raw.makerId == maker::kPelland) {
        if (tag == kPentaxBlueBalance) tag = kBlueBalance;
        if (tag == kPentaxRedBalance) tag = kRedBalance;
        if (tag == kPentaxThumbnail) m_raw.thumbnailOffset = value;
    }
    switch (tag) {
        case kCanonShot:
            if (entry.count > 26 && entry.count < 35) {
                Skip(14);
                whiteBalance = m_stream->ReadWord();
            }
            break;
        case kNikonBalance:
            if (entry.count == 4) {
                std::array<uint32_t, 4> r;
                for (uint32_t& number : r) number = m_stream->ReadLong();
                multipliers[0] = SafeRatio(r[0], r[1]);
                multipliers[2] = SafeRatio(r[2], r[3]);
            }
            break;
        case kCanonCameraId:
            if (entry.type == kLong) m_raw.uniqueCameraId = m_stream->ReadLong();
            break;
        case kNikonPreviewIfd:
            if (m_raw.makerId == maker::kNikon && records) {
                seekToValue();
                ParseTiffIfd(base, 1, *records);
            }
            break;
        case kCanonBalanceTable:
            if (entry.type == kByte) {
                constexpr std::string_view kBlocks = "012347800000005896";
                const int block = whiteBalance < static_cast<int>(kBlocks.size())
                                      ? kBlocks[whiteBalance] - '0'
                                      : 0;
                Skip(8 + 32 * block);
                for (const int color : {1, 0, 2, 3}) multipliers[color] = m_stream->ReadLong();
            }
            break;
        case kDataOrThumbnail:
            if (entry.type == kLong) {
                m_raw.dataOffset = m_stream->ReadLong();
                SeekTo(m_raw.dataOffset + 41);
                m_raw.rawHeight = m_stream->ReadWord();
                m_raw.rawWidth = m_stream->ReadWord();
                m_raw.filters = kGrbg;
            } else if (entry.type == kUndefined) {
                m_raw.thumbnailOffset = m_stream->Tell();
            }
            break;
        case kThumbnailOffset:
            if (entry.type == kLong) {
                const uint32_t offset = m_stream->ReadLong();
                m_raw.thumbnailOffset = offset != 0 ? offset + base : 0;
            }
            break;
        case kNikonContrastCurve:
        case kNikonLinearization:
            m_raw.curveOffset = base + value;
            m_raw.keyOffset = m_raw.curveOffset + (tag == kNikonContrastCurve ? 2112 : 2);
            break;
        case kNikonVersionedBalance: {
            // Newer cameras hide these numbers; their pictures are balanced by kNikonBalance.
            seekToValue();
            const std::string version = ReadText(4);
            if (version == "0100") {
                Skip(68);
                ReadMultipliers({0, 2, 1, 3});
            } else if (version == "0102") {
                Skip(6);
                ReadMultipliers({0, 1, 3, 2});
            } else if (version == "0103") {
                Skip(16);
                ReadMultipliers({0, 1, 2, 3});
            }
            break;
        }
        case kCanonSensor:
            if (m_raw.makerId == maker::kCanon && entry.count >= 13) {
                ReadSensorRecord(m_stream->GetByteOrder());
            }
            break;
        case kThumbnail:
            if (entry.count > 4 || entry.type == kUndefined)
                m_raw.thumbnailOffset = m_stream->Tell();
            break;
        case kThumbnailBytes:
            if (entry.type == kByte) m_raw.thumbnailOffset = m_stream->Tell();
            break;
        case kPentaxBlack:
            if (entry.count == 4) {
                uint32_t sum = 0;
                for (int i = 0; i < 4; ++i) sum += m_stream->ReadWord();
                m_raw.black = static_cast<int32_t>(sum / 4);
            }
            break;
        case kPentaxBalance:
            if (entry.count == 4) {
                seekToValue();
                ReadMultipliers({0, 1, 3, 2});
            }
            break;
        case kLongBlack:
            if (entry.type == kLong && entry.count == 4) {
                seekToValue();
                uint64_t sum = 0;
                for (int i = 0; i < 4; ++i) sum += m_stream->ReadLong();
                m_raw.black = static_cast<int32_t>(std::min<uint64_t>(sum >> 2, 65535));
            }
            break;
        case kShortDataDump:
            if (entry.count == 256 && entry.type == kUndefined) {
                seekToValue();
                Skip(48);
                multipliers[0] = m_stream->ReadWord() * 508 * 1.078 / 65536;
                multipliers[2] = m_stream->ReadWord() * 382 * 1.173 / 65536;
            }
            break;
        case kLongDataDump:
            if (entry.count == 614 && entry.type == kUndefined) {
                seekToValue();
                Skip(188);
                multipliers[0] = m_stream->ReadWord(std::endian::big) / 256.0;
                multipliers[2] = m_stream->ReadWord(std::endian::big) / 256.0;
            }
            break;
        case kOlympusMatrix:
        case kProcessingMatrix:
            if (entry.count == 9 || tag != kOlympusMatrix) {
                for (int i = 0; i < 3; ++i) {
                    for (int j = 0; j < 3; ++j) {
                        m_raw.fileMatrix[i][j] =
                            static_cast<int16_t>(m_stream->ReadWord()) / 256.0f;
                    }
                }
            }
            break;
        case kOlympusBlack:
        case kProcessingBlack:
            if (entry.count == 4) {
                uint32_t sum = 0;
                for (int i = 0; i < 4; ++i) sum += m_stream->ReadWord();
                m_raw.black = static_cast<int32_t>(std::min(sum * 4, 65535u));
            }
            break;
        case kProcessingBalance:
            multipliers[0] = m_stream->ReadWord() / 256.0;
            multipliers[2] = m_stream->ReadWord() / 256.0;
            break;
        case kRedBalance:
            multipliers[0] = value / 256.0;
            break;
        case kBlueBalance:
            multipliers[2] = value / 256.0;
            break;
        case kBalancePair:
            if (entry.count == 2) {
                seekToValue();
                multipliers[0] = m_stream->ReadWord(std::endian::big) / 256.0;
                multipliers[2] = m_stream->ReadWord(std::endian::big) / 256.0;
            }
            break;
        case kOlympusSettings:
            ParseThumbnailNote(base, kSettingsThumbnail);
            break;
        case kOlympusProcessing: {
            const std::endian order = m_stream->GetByteOrder();
            ParseMakerNote(kOlympusProcessing, base, nullptr);
            m_stream->SetByteOrder(order);
            break;
        }
        case kCanonColors:
            if (entry.count > 500) {
                seekToValue();
                Skip(entry.count == 582    ? 50
                     : entry.count == 653  ? 68
                     : entry.count == 5120 ? 142
                                           : 126);
                ReadMultipliers({0, 1, 3, 2});
                Skip(22);
                for (const int color : {0, 1, 3, 2}) {
                    m_raw.srawMultipliers[color] = m_stream->ReadWord();
                }
            }
            break;
    }
}

// Canon's statement of the sensor: its size, the image on it, and columns that are kept dark.
void RawFileParser::ReadSensorRecord(std::endian order) {
    std::array<int32_t, 13> words;
    for (int32_t& word : words) word = m_stream->ReadWord(order);
    const auto area = [&](size_t first) {
        return PixelArea{words[first], words[first + 1], words[first + 2] + 1,
                         words[first + 3] + 1};
    };
    // The image begins on a whole cell of the mosaic.
    PixelArea image = area(5);
    image.left += image.left % 2;
    image.top += image.top % 2;
    if (!image.IsEmpty()) m_raw.imageArea = image;
    if (words[11] > 0 && !area(9).IsEmpty()) m_raw.shaded = area(9);
}

void RawFileParser::ParseThumbnailNote(int64_t base, uint16_t thumbnailTag) {
    const std::optional<std::vector<Entry>> entries = ReadEntries(kMostNotes);
    if (!entries) return;
    for (const Entry& entry : *entries) {
        if (entry.tag != thumbnailTag) continue;
        SeekTo(entry.valueField);
        if (int64_t{entry.count} * RawTagTypeSize(entry.type) > 4)
            SeekTo(base + m_stream->ReadLong());
        m_raw.thumbnailOffset = base + m_stream->ReadLong();
    }
}

void RawFileParser::ParseKodakIfd(int64_t base) {
    constexpr uint16_t kNoTag = 0xFFFF;
    constexpr std::array<uint16_t, 7> kWhiteBalanceTags{64037,  64040,  64039, 64041,
                                                        kNoTag, kNoTag, 64042};
    const std::optional<std::vector<Entry>> entries = ReadEntries(kMostKodakEntries);
    if (!entries) return;
    size_t light = kWhiteBalanceTags.size();  // none
    for (const Entry& entry : *entries) {
        SeekTo(entry.valueField);
        if (int64_t{entry.count} * RawTagTypeSize(entry.type) > 4)
            SeekTo(base + m_stream->ReadLong());
        if (entry.tag == 0xFA0D) light = m_stream->ReadByte();
        if (light < kWhiteBalanceTags.size() && entry.tag == kWhiteBalanceTags[light]) {
            for (int i = 0; i < 3; ++i) m_raw.cameraMultipliers[i] = m_stream->ReadLong();
        }
    }
}

}  // namespace qm
