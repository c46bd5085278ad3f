// Raw files that aren't TIFF files, and blocks that some makers add to those.
#include <algorithm>
#include <bit>
#include <cstdio>
#include <ctime>

#include "engine/raw/camera_models.h"
#include "engine/raw/camera_tables.h"
#include "engine/raw/parsers/raw_file_parser.h"

namespace qm {
namespace {

// Some Canon cameras hide their colours behind two words, which stand in for each other.
constexpr std::array<uint16_t, 2> kColorKeys{0x0410, 0x45F3};
// A Fuji header that claims more entries is refused; a Leaf block is read up to its limit of
// packets and then left.
constexpr size_t kMostFujiEntries = 200;
constexpr int kMostPackets = 256;

// Light codes come from the file, or are -1 when none was read, so they can't index a table
// unchecked.
template <size_t kSize>
int EntryOr(const std::array<uint8_t, kSize>& table, int index, int otherwise) {
    return index >= 0 && index < static_cast<int>(kSize) ? table[index] : otherwise;
}

}  // namespace

// The last four bytes of a block say where its directory is, counted from the start of the block.
// Each entry has ten bytes: type, size and position. Blocks can lie within blocks, and `descent`
// has to agree before one is read.
void RawFileParser::ParseCiff(int64_t offset, int64_t length) {
    const Descent descent(*this, offset);
    if (!descent || length < 4) return;
    SeekTo(offset + length - 4);
    SeekTo(offset + m_stream->ReadLong());
    const int count = m_stream->ReadWord();
    // Belongs to this directory alone. Records that depend on the light find -1 unless the record
    // 0x102A came before them.
    int whiteBalance = -1;
    for (int i = 0; i < count && m_stream->Tell() + 10 <= m_stream->GetSize(); ++i) {
        const uint16_t type = m_stream->ReadWord();
        const uint32_t size = m_stream->ReadLong();
        const int64_t position = offset + m_stream->ReadLong();
        const int64_t next = m_stream->Tell();
        ReadCiffRecord(type, size, position, whiteBalance);
        // Records are read elsewhere in the file, so the way back to the next entry must be
        // restored.
        SeekTo(next);
    }
}

// `offset` is already a position in the file. The stream may be left anywhere, as `ParseCiff`
// returns to its directory.
void RawFileParser::ReadCiffRecord(uint16_t type, uint32_t length, int64_t offset,
                                   int& whiteBalance) {
    std::array<double, 4>& multipliers = m_raw.cameraMultipliers;
    switch (type) {
        case 0x0032:
            ReadCiffColors(offset, whiteBalance);
            break;
        case 0x080A:
            SeekTo(offset);
            m_raw.make = ReadText(64);
            // The model follows the zero that ends the make.
            SeekTo(offset + static_cast<int64_t>(m_raw.make.size()) + 1);
            m_raw.model = ReadText(64);
            // Needs make and model both. The cases that compare `modelId` depend on this having
            // run, so their records must come later.
            ClassifyCamera(m_raw);
            break;
        case 0x102A:
            SeekTo(offset + 14);
            whiteBalance = m_stream->ReadWord();
            // The new code also keeps this camera out of case 0x1030, which takes 6 and 15.
            if (m_raw.modelId == camera::kEos300D && whiteBalance == 6) whiteBalance = 7;
            break;
        case 0x102C:
            if (m_raw.modelId == camera::kPowerShotG1 || m_raw.modelId == camera::kPowerShotPro90) {
                SeekTo(offset + 120);
                ReadMultipliers({2, 3, 0, 1});
            } else {
                SeekTo(offset + 100);
                ReadMultipliers({1, 0, 2, 3});
            }
            break;
        case 0x1030:
            if (whiteBalance == 6 || whiteBalance == 15) {
                SeekTo(offset);
                ReadCanonWhiteTable();
            }
            break;
        case 0x1031:
            SeekTo(offset + 2);
            m_raw.rawWidth = m_stream->ReadWord();
            m_raw.rawHeight = m_stream->ReadWord();
            // The sizes were read from the middle of the record; `ReadSensorRecord` gets it from
            // its first byte.
            SeekTo(offset);
            ReadSensorRecord(m_stream->GetByteOrder());
            break;
        case 0x10A9: {
            constexpr std::array<uint8_t, 11> kLightsOf10D{0, 1, 3, 4, 5, 6, 0, 0, 2, 8, 0};
            // Each light has four words behind the first two bytes. Code 3 of a 10D is light 4, at
            // 2 + 32 = 34; an unknown light falls back to the first group.
            int light = std::max(whiteBalance, 0);
            if (m_raw.modelId == camera::kEos10D) light = EntryOr(kLightsOf10D, light, 0);
            SeekTo(offset + 2 + 8 * light);
            std::array<double, 4> w;
            for (double& word : w) word = m_stream->ReadWord();
            // The two middle words serve as green, so red and blue become ratios to it.
            multipliers[0] = SafeRatio(w[0], w[1]);
            multipliers[2] = SafeRatio(w[3], w[2]);
            break;
        }
        case 0x180E:
            SeekTo(offset);
            m_raw.timestamp = m_stream->ReadLong();
            break;
        case 0x1810: {
            // Size, shape of the pixels, then by how many degrees to turn clockwise.
            SeekTo(offset + 12);
            const int32_t degrees = static_cast<int32_t>(m_stream->ReadLong()) % 360;
            constexpr std::array<int32_t, 4> kOrientations{1, 6, 3, 8};
            // A negative remainder is turned positive first: -90 becomes 270, index 3, orientation
            // 8.
            m_raw.orientation = kOrientations[(degrees + 360) % 360 / 90];
            break;
        }
        case 0x1835:
            SeekTo(offset);
            // Whatever the file says, the number of the table stays within 0 to 2.
            m_raw.crwTable = std::min(m_stream->ReadLong(), 2u);
            break;
        case 0x2007:
            m_raw.thumbnailOffset = offset;
            m_raw.thumbnailLength = length;
            break;
        // In this type and in 0x5834 the size field of the entry is the value itself; nothing is
        // read elsewhere.
        case 0x580E:
            m_raw.timestamp = length;
            break;
        case 0x5834:
            m_raw.uniqueCameraId = length;
            break;
        default:
            // Types 0x28xx and 0x30xx are directories of their own, read by the same method.
            if (type >> 8 == 0x28 || type >> 8 == 0x30) ParseCiff(offset, length);
    }
}

// Finds four words for the light in one of three layouts and turns them into red and blue
// multipliers, with the first and last word as the divisors. On some models the words must be
// combined with the keys first.
void RawFileParser::ReadCiffColors(int64_t offset, int whiteBalance) {
    constexpr std::array<uint8_t, 18> kLightsOfG6{0, 1,  2, 9, 4, 3, 6, 7, 8,
                                                  9, 10, 0, 0, 0, 7, 0, 0, 8};
    constexpr std::array<uint8_t, 6> kLights{1, 2, 3, 4, 5, 1};
    std::array<double, 4>& multipliers = m_raw.cameraMultipliers;
    bool isHidden = m_raw.modelId == camera::kPowerShotPro1;
    if (m_raw.modelId == camera::kEosD30) {
        SeekTo(offset + 72);
        // The words are divisors here, stored with the last two colours exchanged. After them the
        // stream stands at `offset` + 80, where the common part below reads on.
        for (const int color : {0, 1, 3, 2})
            multipliers[color] = SafeRatio(1024, m_stream->ReadWord());
        if (whiteBalance == 0) multipliers[0] = -1;
    } else if (m_raw.modelId == camera::kPowerShotG6 || m_raw.modelId == camera::kPowerShotS70) {
        // Light code 3 gives entry 9, so the words are at 96 + 72 = 168.
        SeekTo(offset + 96 + 8 * EntryOr(kLightsOfG6, whiteBalance, 0));
        isHidden = true;
    } else {
        SeekTo(offset + 80 + 8 * EntryOr(kLights, whiteBalance, 0));
        // A red multiplier that is no longer 1 came from elsewhere and is kept.
        if (multipliers[0] != 1.0) return;
    }
    std::array<double, 4> w;
    // Exclusive or with the same key undoes itself. The keys alternate from word to word, starting
    // with the first.
    for (size_t i = 0; i < 4; ++i) w[i] = m_stream->ReadWord() ^ (isHidden ? kColorKeys[i & 1] : 0);
    const double red = SafeRatio(w[1], w[0]), blue = SafeRatio(w[2], w[3]);
    // The D30 has something else here unless the light was measured.
    const auto isPlausible = [](double ratio) { return ratio > 0.2 && ratio < 5; };
    // The multipliers made from 1024 above then remain.
    if (m_raw.modelId == camera::kEosD30 && !(isPlausible(red) && isPlausible(blue))) return;
    multipliers[0] = red;
    multipliers[2] = blue;
}

// Expects the stream at the start of the record. The table stays as it was if the mark is wrong,
// the second number is zero or the samples have neither 10 nor 12 bits.
void RawFileParser::ReadCanonWhiteTable() {
    m_stream->ReadWord();
    if (m_stream->ReadLong() != 0x00080008 || m_stream->ReadLong() == 0) return;
    const int bits = m_stream->ReadWord();
    if (bits != 10 && bits != 12) return;
    uint32_t buffer = 0;
    int count = 0, word = 0;
    for (uint16_t& sample : m_raw.whiteTable) {
        // At most 11 bits are left when another 16 come in, so 32 bits are enough for the buffer.
        if (count < bits) {
            buffer = buffer << 16 | (m_stream->ReadWord() ^ kColorKeys[word++ & 1]);
            count += 16;
        }
        // The first shift drops the bits already used, the second leaves one sample, the last
        // brings it to 14 bits. A 10-bit sample of 1023 becomes 16368.
        sample = static_cast<uint16_t>(buffer << (32 - count) >> (32 - bits) << (14 - bits));
        count -= bits;
    }
}

// Offsets in this block count from `base`. An entry has 16 bytes, and its last four are a number,
// a float's or matrix's place, or the data themselves, depending on the tag.
void RawFileParser::ParsePhaseOne(int64_t base) {
    SeekTo(base + 8);
    SeekTo(base + m_stream->ReadLong());
    const uint32_t count = std::min(m_stream->ReadLong(), 1024u);
    m_stream->ReadLong();
    const auto readFloat = [this] { return std::bit_cast<float>(m_stream->ReadLong()); };
    for (uint32_t i = 0; i < count && m_stream->Tell() + 16 <= m_stream->GetSize(); ++i) {
        const uint32_t tag = m_stream->ReadLong();
        Skip(8);
        const int64_t field = m_stream->Tell();
        const uint32_t data = m_stream->ReadLong();
        // The limit keeps sizes and margins from turning negative as signed numbers.
        const int32_t number = static_cast<int32_t>(std::min(data, 1u << 24));
        switch (tag) {
            case 0x0106: {
                CameraMatrix matrix{};
                SeekTo(base + data);
                for (int row = 0; row < 3; ++row) {
                    for (int column = 0; column < 3; ++column) matrix[row][column] = readFloat();
                }
                m_raw.cameraMatrix = matrix;
                break;
            }
            case 0x0107:
                SeekTo(base + data);
                for (int c = 0; c < 3; ++c) {
                    m_raw.preMultipliers[c] = m_raw.cameraMultipliers[c] = readFloat();
                }
                break;
            case 0x0108:
                m_raw.rawWidth = number;
                break;
            case 0x0109:
                m_raw.rawHeight = number;
                break;
            case 0x010A:
                m_raw.leftMargin = number;
                break;
            case 0x010B:
                m_raw.topMargin = number;
                break;
            case 0x010C:
                m_raw.width = number;
                break;
            case 0x010D:
                m_raw.height = number;
                break;
            case 0x010F:
                m_raw.dataOffset = base + data;
                break;
            case 0x0112:
                // The keys are in the entry itself, so its own position is noted, not the number
                // in it. `LoadPhaseOneRaw` reads two words there.
                m_raw.keyOffset = field;
                break;
        }
        // The matrix and the multipliers are read elsewhere, so each entry ends by going to the
        // next.
        SeekTo(field + 4);
    }
    // Both margins are needed for this, and their entries may come in any order, so it waits for
    // the end of the loop.
    const uint32_t oddColumn = m_raw.topMargin % 2 != 0 ? kBggr : kGbrg;
    m_raw.filters = m_raw.leftMargin % 2 != 0 ? oddColumn : kRggb;
    // A make found before is kept, with its model. Otherwise the stored height tells the model,
    // and an unknown height leaves it as it is.
    if (!m_raw.make.empty()) return;
    m_raw.make = "Phase One A/S";
    switch (m_raw.rawHeight) {
        case 2060:
            m_raw.model = "LightPhase";
            break;
        case 2682:
            m_raw.model = "H 10";
            break;
        case 4128:
            m_raw.model = "H 20";
            break;
        case 5488:
            m_raw.model = "H 25";
            break;
    }
}

// Entries are a tag, a length and that many bytes. The next one is found by the length, so unknown
// tags and values read in part do no harm to the order.
bool RawFileParser::ParseFujiHeader(int64_t offset) {
    SeekTo(offset);
    const uint32_t count = m_stream->ReadLong();
    if (count > kMostFujiEntries) return false;
    for (uint32_t i = 0; i < count && m_stream->Tell() + 4 <= m_stream->GetSize(); ++i) {
        const uint16_t tag = m_stream->ReadWord(), length = m_stream->ReadWord();
        const int64_t value = m_stream->Tell();
        switch (tag) {
            case 0x0100:
                m_raw.rawHeight = m_stream->ReadWord();
                m_raw.rawWidth = m_stream->ReadWord();
                break;
            case 0x0121:
                m_raw.height = m_stream->ReadWord();
                m_raw.width = m_stream->ReadWord();
                if (m_raw.width == 4284) m_raw.width = 4287;
                break;
            case 0x0130:
                // Just the top bit of the byte counts: 0x80 sets the layout, 0x7F doesn't.
                m_raw.fujiLayout = m_stream->ReadByte() >> 7 != 0;
                break;
            case 0x2FF0:
                ReadMultipliers({1, 0, 3, 2});
                break;
        }
        SeekTo(value + length);
    }
    // Done after the loop because the layout may come before or after the size. A height of 1000
    // and a width of 2000 become 2000 and 1000.
    if (m_raw.fujiLayout) {
        m_raw.height *= 2;
        m_raw.width /= 2;
    }
    return true;
}

// Lines of text, each 128 bytes long, "NAME=VALUE".
void RawFileParser::ParseRollei() {
    constexpr int64_t kLine = 128;
    std::tm time{};
    int32_t thumbnailWidth = 0, thumbnailHeight = 0;
    m_stream->Rewind();
    // Ends at a line shorter than 128 bytes or, further down, at the one that begins with "EOHD".
    for (std::string line(kLine, '\0'); m_stream->Read(line.data(), kLine) == kLine;) {
        const std::string text = line.substr(0, line.find('\0'));
        const size_t equals = text.find('=');
        // Without an equals sign the whole text is the name and the value is empty, which makes
        // the number 0.
        const std::string name = text.substr(0, equals);
        const std::string value = equals == std::string::npos ? "" : text.substr(equals + 1);
        const int32_t number = std::clamp(std::atoi(value.c_str()), 0, 1 << 24);
        if (name == "DAT" && std::sscanf(value.c_str(), "%d.%d.%d", &time.tm_mday, &time.tm_mon,
                                         &time.tm_year) == 3) {
            // `std::tm` counts months from 0 and years from 1900, so 5.3.2001 is stored as month 2
            // and year 101. A date that can't be read in full isn't adjusted.
            time.tm_mon -= 1;
            time.tm_year -= 1900;
        }
        if (name == "TIM") {
            std::sscanf(value.c_str(), "%d:%d:%d", &time.tm_hour, &time.tm_min, &time.tm_sec);
        }
        if (name == "HDR") m_raw.dataOffset = number;
        if (name == "X  ") m_raw.rawWidth = number;
        if (name == "Y  ") m_raw.rawHeight = number;
        if (name == "TX ") thumbnailWidth = number;
        if (name == "TY ") thumbnailHeight = number;
        if (text.starts_with("EOHD")) break;
    }
    // The time is taken as UTC. Without a date the fields stay zero, which lies before 1970, so
    // the result is negative and the timestamp isn't touched.
    const std::time_t seconds = timegm(&time);
    if (seconds > 0) m_raw.timestamp = seconds;
    // The samples follow a thumbnail of two bytes a pixel: 100 by 50 moves them on by 10000 bytes.
    // Its sizes are complete only after the loop.
    m_raw.dataOffset += int64_t{thumbnailWidth} * thumbnailHeight * 2;
    m_raw.make = "Rollei";
    m_raw.model = "d530flex";
}

// The last four bytes of the file lead to the directory. Numbers are little-endian, while marks
// and types are read big-endian so that they compare as letters. Fails if the directory lacks its
// mark.
bool RawFileParser::ParseFoveon() {
    constexpr uint32_t kDirectoryMark = 0x53454364;  // "SECd"
    constexpr size_t kMostCharacters = 512;
    m_stream->SetByteOrder(std::endian::little);
    m_stream->Seek(-4, SeekFrom::End);
    const int64_t directory = m_stream->ReadLong();
    SeekTo(directory);
    if (m_stream->ReadLong(std::endian::big) != kDirectoryMark) return false;
    m_stream->ReadLong();
    const uint32_t count = std::min(m_stream->ReadLong(), 1024u);
    for (uint32_t i = 0; i < count && m_stream->Tell() + 12 <= m_stream->GetSize(); ++i) {
        const int64_t offset = m_stream->ReadLong();
        Skip(4);
        const uint32_t type = m_stream->ReadLong(std::endian::big);
        const int64_t next = m_stream->Tell();
        SeekTo(offset);
        // A section begins with "SEC" and the first letter of its type in lower case, "SECi" for
        // "IMAG". At the first that doesn't, reading stops but what was found so far counts.
        if (m_stream->ReadLong(std::endian::big) != (0x53454300 | type >> 24 | 0x20)) break;
        if (type == 0x494D4147 || type == 0x494D4132) {  // "IMAG", "IMA2"
            Skip(12);
            const int32_t width = static_cast<int32_t>(std::min(m_stream->ReadLong(), 1u << 24));
            const int32_t height = static_cast<int32_t>(std::min(m_stream->ReadLong(), 1u << 24));
            // Of several images the one that is larger in both directions is taken as the raw
            // image.
            if (width > m_raw.rawWidth && height > m_raw.rawHeight) {
                m_raw.rawWidth = width;
                m_raw.rawHeight = height;
                m_raw.dataOffset = offset + 24;
            }
            SeekTo(offset + 28);
            // 0xFFD8 starts a JPEG, so such an image serves as the thumbnail.
            if (m_stream->ReadWord(std::endian::big) == 0xFFD8) m_raw.thumbnailOffset = offset + 28;
        } else if (type == 0x50524F50) {  // "PROP": names and values, two bytes a character
            SeekTo(offset + 8);
            // The texts come after 24 bytes and a table of 8 bytes for each pair. Ten pairs put
            // them at `offset` + 104.
            const int64_t start = offset + 8 * int64_t{m_stream->ReadLong()} + 24;
            // Texts end before the directory at the latest. If `start` lies behind it the number
            // is negative and the loop doesn't run.
            const int64_t characters = std::min<int64_t>((directory - start) / 2, kMostCharacters);
            std::vector<std::string> texts(1);
            SeekTo(start);
            for (int64_t k = 0; k < characters; ++k) {
                const char c = static_cast<char>(m_stream->ReadWord());
                if (c == 0) {
                    texts.emplace_back();
                } else {
                    texts.back() += c;
                }
            }
            // A value is the text right after its name, so the last text can't be a name.
            for (size_t k = 0; k + 1 < texts.size(); ++k) {
                if (texts[k] == "CAMMANUF") m_raw.make = texts[k + 1];
                if (texts[k] == "CAMMODEL") m_raw.model = texts[k + 1];
                if (texts[k] == "TIME") m_raw.timestamp = std::atoll(texts[k + 1].c_str());
            }
        }
        SeekTo(next);
    }
    return true;
}

// A packet is a mark of 8 bytes, a name of 40, a length and the contents, which may be packets
// again. Without a mark at `offset` nothing happens, so it can be tried on any contents.
void RawFileParser::ParseMos(int64_t offset) {
    const auto isPacket = [this] {
        std::array<char, 8> mark{};
        m_stream->Read(mark.data(), mark.size());
        return std::string_view(mark.data(), 5) == std::string_view("PKTS\0", 5);
    };
    SeekTo(offset);
    if (m_stream->Tell() != offset || !isPacket()) return;
    const Descent descent(*this, offset);
    if (!descent) return;
    for (int i = 0; i < kMostPackets; ++i) {
        const int64_t start = m_stream->Tell();
        const std::string name = ReadText(40);
        const uint32_t length = m_stream->ReadLong();
        const int64_t from = m_stream->Tell();
        m_raw.make = "Leaf";
        ReadMosPacket(name, from, length);
        // Looks for packets inside this one. The seek below then goes behind the contents,
        // wherever the inner call stopped.
        ParseMos(from);
        SeekTo(from + length);
        // `isPacket` also reads over the mark, so the next round starts at a name. A position that
        // hasn't moved on ends the loop.
        if (m_stream->Tell() <= start || !isPacket()) break;
    }
}

// Takes what it knows from one packet and goes back to the start of the contents. A number that
// can't be read counts as 0.
void RawFileParser::ReadMosPacket(const std::string& name, int64_t from, uint32_t length) {
    const auto readNumber = [this] {
        return std::clamp(m_stream->ReadInt().value_or(0), 0, 1 << 24);
    };
    if (name == "NeutObj_neutrals") {
        std::array<float, 4> neutral;
        for (float& number : neutral) number = static_cast<float>(readNumber());
        for (size_t c = 0; c < 3; ++c) {
            // The first number is the reference: 1000, 500, 1000, 800 give 2, 1 and 1.25.
            m_raw.cameraMultipliers[c] = SafeRatio(neutral[0], neutral[c + 1]);
        }
    } else if (name == "CaptProf_mosaic_pattern") {
        std::array<int32_t, 4> pattern;
        for (int32_t& color : pattern) color = readNumber();
        if (pattern == std::array<int32_t, 4>{1, 3, 2, 0}) m_raw.filters = kGbrg;
    } else if (name == "CaptProf_image_bounds") {
        // The first two numbers are passed over; height comes before width. Stored and visible
        // size are set alike.
        readNumber();
        readNumber();
        m_raw.rawHeight = m_raw.height = readNumber();
        m_raw.rawWidth = m_raw.width = readNumber();
    } else if (name == "JPEG_preview_data") {
        m_raw.thumbnailOffset = from;
        m_raw.thumbnailLength = length;
    } else if (name == "CaptProf_number_of_planes") {
        // No pattern means full colour: `LoadUnpackedRaw` and `LoadEyelikeRaw` then read three
        // planes.
        if (readNumber() == 3) m_raw.filters = 0;
    } else if (name == "ToneObj_name") {
        m_raw.model = ReadText(std::min(length, 40u));
    }
    SeekTo(from);
}

}  // namespace qm
