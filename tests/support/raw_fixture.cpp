/*
 * Builds raw picture files in memory, byte by byte, from given sensor samples. MakeDng cuts the
 * sensor into strips or tiles, has each coded as plain words, packed bits or lossless JPEG, and
 * then adds two TIFF directories that tell where everything lies. Offsets in a directory count
 * from the start of the file, so the parts are made in the order in which they stand there. The
 * JPEG functions share one table of codes, which the header announces and the differences are
 * written with.
 */
#include "support/raw_fixture.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace qm::test {

// New bits enter from below, and whole bytes leave from the top. Fewer than 8 bits wait between
// calls: 101 and then 00011 give the byte 0xA3. Bits of the value above `count` are ignored.
void BitWriter::Write(uint32_t value, int count) {
    m_buffer = m_buffer << count | (value & ((uint64_t{1} << count) - 1));
    for (m_count += count; m_count >= 8; m_count -= 8) {
        m_bytes.push_back(static_cast<uint8_t>(m_buffer >> (m_count - 8)));
        // In JPEG data a 0xFF would begin a marker, and the zero behind it says that it doesn't.
        if (m_isStuffed && m_bytes.back() == 0xFF) m_bytes.push_back(0);
    }
}

void BitWriter::Finish() {
    // Fills the last byte with ones, as JPEG has it. Nothing is added when no bits wait.
    if (m_count > 0) Write(0xFF, 8 - m_count);
}

// The number of bits that the size of a difference takes, whatever its sign: 0 for 0, 3 for 5 and
// for -5, 16 for -32768.
int DifferenceLength(int difference) {
    int length = 0;
    for (int size = std::abs(difference); size > 0; size >>= 1) ++length;
    return length;
}

uint32_t DifferenceBits(int difference, int length) {
    // Negative ones are moved up so that their first bit is 0, while that of positive ones is 1.
    // In three bits, 5 is 101 and -5 becomes 2, which is 010.
    return static_cast<uint32_t>(difference < 0 ? difference + (1 << length) - 1 : difference);
}

// `counts` tells how many codes there are of 1 bit, 2 bits and so on, and `symbols` whom they
// belong to, shortest first. Codes count upwards and gain a zero with each further bit: for the
// JPEG table below 00, then 010 to 110, then 1110. There must be a symbol for each code counted.
std::map<int, CodeWord> BuildCodes(std::span<const uint8_t> counts,
                                   std::span<const uint8_t> symbols) {
    std::map<int, CodeWord> codes;
    uint32_t code = 0;
    size_t next = 0;
    for (int length = 1; length <= static_cast<int>(counts.size()); ++length, code <<= 1) {
        for (int i = 0; i < counts[length - 1]; ++i) {
            codes[symbols[next++]] = {code++, length};
        }
    }
    return codes;
}

namespace {

// Codes of 2, 3 and then one more bit each stand for differences of 0 to 16 bits.
constexpr std::array<uint8_t, 16> kJpegCounts{0, 1, 5, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 0, 0};
constexpr std::array<uint8_t, 17> kJpegLengths{0, 1,  2,  3,  4,  5,  6,  7, 8,
                                               9, 10, 11, 12, 13, 14, 15, 16};

}  // namespace

// Everything up to the coded samples. The caller adds these and the end marker. A sampling has the
// horizontal factor in its upper four bits and the vertical one in the lower.
std::vector<uint8_t> BeginLosslessJpeg(int32_t width, int32_t height, int bits,
                                       const std::vector<uint8_t>& samplings) {
    std::vector<uint8_t> bytes;
    const auto put = [&bytes](std::initializer_list<int> values) {
        for (const int value : values) bytes.push_back(static_cast<uint8_t>(value));
    };
    const int components = static_cast<int>(samplings.size());
    put({0xFF, 0xD8});
    // Both tables have the same codes. The first component uses table 0 and the others table 1, so
    // a reader has to know several tables.
    for (const int table : {0, 1}) {
        put({0xFF, 0xC4, 0, 2 + 17 + 17, table});
        bytes.insert(bytes.end(), kJpegCounts.begin(), kJpegCounts.end());
        bytes.insert(bytes.end(), kJpegLengths.begin(), kJpegLengths.end());
    }
    // Marker C3 stands for lossless JPEG with Huffman codes. The height comes before the width,
    // both with the high byte first.
    put({0xFF, 0xC3, 0, 8 + 3 * components, bits, height >> 8, height & 255, width >> 8,
         width & 255, components});
    for (int i = 0; i < components; ++i) put({i, samplings[i], 0});
    put({0xFF, 0xDA, 0, 6 + 2 * components, components});
    for (int i = 0; i < components; ++i) put({i, i == 0 ? 0 : 0x10});
    // The 1 chooses the left neighbour as prediction, which EncodeLosslessJpeg must keep to.
    put({1, 0, 0});
    return bytes;
}

void WriteJpegDifference(BitWriter& writer, int difference) {
    static const std::map<int, CodeWord> codes = BuildCodes(kJpegCounts, kJpegLengths);
    const int length = DifferenceLength(difference);
    writer.Write(codes.at(length).bits, codes.at(length).length);
    // Length 16 stands for the one difference 32768, so no bits follow it.
    if (length < 16) writer.Write(DifferenceBits(difference, length), length);
}

std::vector<uint8_t> EncodeLosslessJpeg(std::span<const uint16_t> samples, int32_t width,
                                        int32_t height, int components, int bits) {
    const size_t step = static_cast<size_t>(components);
    std::vector<uint8_t> bytes =
        BeginLosslessJpeg(width, height, bits, std::vector<uint8_t>(step, 0x11));
    BitWriter writer(bytes, true);
    const size_t row = static_cast<size_t>(width) * step;
    for (size_t i = 0; i < row * static_cast<size_t>(height); ++i) {
        // Predicts from the same component of the pixel to the left, at the start of a row from
        // the one above, and for the very first pixel from the middle of the range, 2048 with 12
        // bits.
        const int before = i % row >= step ? samples[i - step]
                           : i >= row      ? samples[i - row]
                                           : 1 << (bits - 1);
        // Differences count modulo 65536, so that they fit into 16 bits: 50000 is written as
        // -15536, and a reader gets back to the same sample.
        WriteJpegDifference(writer, static_cast<int16_t>(samples[i] - before));
    }
    writer.Finish();
    // Added past the writer, which would put a zero behind the 0xFF. The last byte must be
    // finished before.
    bytes.insert(bytes.end(), {0xFF, 0xD9});
    return bytes;
}

namespace {

enum Type : uint16_t {
    kByte = 1,
    kText = 2,
    kShort = 3,
    kLong = 4,
    kRational = 5,
    kSignedRational = 10
};

class Writer {
 public:
    explicit Writer(bool isBigEndian) : m_isBigEndian(isBigEndian) {}
    void Put(uint32_t value, int size) {
        for (int i = 0; i < size; ++i) {
            const int shift = 8 * (m_isBigEndian ? size - 1 - i : i);
            bytes.push_back(static_cast<uint8_t>(value >> shift));
        }
    }
    std::vector<uint8_t> bytes;

 private:
    bool m_isBigEndian;
};

// Collects the entries of a TIFF directory. The map sorts them by tag, as TIFF demands, so they
// may be added in any order. Adding a tag again replaces it.
class Directory {
 public:
    explicit Directory(bool isBigEndian) : m_isBigEndian(isBigEndian) {}

    void Add(uint16_t tag, Type type, const std::vector<double>& values) {
        Writer writer(m_isBigEndian);
        for (const double value : values) {
            if (type == kRational || type == kSignedRational) {
                // Fractions are written in ten thousandths, so 0.4124 becomes 4124 / 10000 and
                // further decimals are lost.
                writer.Put(static_cast<uint32_t>(static_cast<int32_t>(std::lround(value * 10000))),
                           4);
                writer.Put(10000, 4);
            } else {
                writer.Put(static_cast<uint32_t>(value), type == kShort  ? 2
                                                         : type == kLong ? 4
                                                                         : 1);
            }
        }
        m_entries[tag] = {type, static_cast<uint32_t>(values.size()), std::move(writer.bytes)};
    }
    void Add(uint16_t tag, const std::string& text) {
        // The closing zero belongs to the text and is counted.
        Add(tag, kText, std::vector<double>(text.c_str(), text.c_str() + text.size() + 1));
    }

    // The directory and what doesn't fit into it, to stand at `start`.
    std::vector<uint8_t> Write(uint32_t start) const {
        Writer writer(m_isBigEndian);
        std::vector<uint8_t> rest;
        // The number of entries takes 2 bytes, each entry 12, and the offset of the next directory
        // 4.
        const uint32_t restStart = start + 2 + 12 * static_cast<uint32_t>(m_entries.size()) + 4;
        writer.Put(static_cast<uint32_t>(m_entries.size()), 2);
        for (const auto& [tag, entry] : m_entries) {
            writer.Put(tag, 2);
            writer.Put(entry.type, 2);
            writer.Put(entry.count, 4);
            // Up to four bytes stand in the entry itself, from its left, whatever the byte order:
            // a big-endian short of 8 is 00 08 00 00. Longer values go behind the directory, and
            // the entry has their offset.
            if (entry.bytes.size() <= 4) {
                std::vector<uint8_t> value = entry.bytes;
                value.resize(4);
                writer.bytes.insert(writer.bytes.end(), value.begin(), value.end());
            } else {
                writer.Put(restStart + static_cast<uint32_t>(rest.size()), 4);
                rest.insert(rest.end(), entry.bytes.begin(), entry.bytes.end());
            }
        }
        // No directory follows, so the raw one is found through tag 330 of the first.
        writer.Put(0, 4);
        writer.bytes.insert(writer.bytes.end(), rest.begin(), rest.end());
        return writer.bytes;
    }

 private:
    struct Entry {
        Type type;
        uint32_t count;
        std::vector<uint8_t> bytes;
    };
    bool m_isBigEndian;
    std::map<uint16_t, Entry> m_entries;
};

// A part of the sensor, the pixels behind its edges repeated.
std::vector<uint16_t> CutOut(const SensorSamples& sensor, int32_t top, int32_t left, int32_t height,
                             int32_t width) {
    std::vector<uint16_t> part;
    for (int32_t r = top; r < top + height; ++r) {
        for (int32_t c = left; c < left + width; ++c) {
            part.push_back(
                sensor.At(std::min(r, sensor.height - 1), std::min(c, sensor.width - 1)));
        }
    }
    return part;
}

std::vector<uint8_t> EncodePart(const DngFile& dng, int32_t top, int32_t left, int32_t height,
                                int32_t width) {
    const std::vector<uint16_t> samples = CutOut(dng.sensor, top, left, height, width);
    Writer writer(dng.isBigEndian);
    switch (dng.coding) {
        case DngCoding::kWords:
            for (const uint16_t sample : samples) writer.Put(sample, 2);
            break;
        case DngCoding::kPacked12:
            for (int32_t r = 0; r < height; ++r) {
                // A new writer for each row, because each row begins with a whole byte. Three
                // samples have 36 bits and take 5 bytes.
                BitWriter bits(writer.bytes);
                for (int32_t c = 0; c < width; ++c)
                    bits.Write(samples[static_cast<size_t>(r) * width + c], 12);
                bits.Finish();
            }
            break;
        case DngCoding::kJpegStrips:
            return EncodeLosslessJpeg(samples, width, height, 1, 12);
        case DngCoding::kJpegTiles:
            // Neighbouring columns become two components of a picture half as wide. With a pattern
            // of 2 by 2, each sample is then predicted from one of its own colour.
            return EncodeLosslessJpeg(samples, width / 2, height, 2, 12);
        case DngCoding::kJpegTilesInPairs:
            // Here a JPEG row holds two rows of the sensor, one after the other. The order of the
            // samples stays as it is.
            return EncodeLosslessJpeg(samples, width, height / 2, 2, 12);
    }
    return writer.bytes;
}

}  // namespace

std::vector<uint8_t> MakeDng(const DngFile& dng) {
    constexpr int32_t kRowsPerStrip = 100, kTile = 256;
    const bool isTiled =
        dng.coding == DngCoding::kJpegTiles || dng.coding == DngCoding::kJpegTilesInPairs;
    const bool isJpeg = isTiled || dng.coding == DngCoding::kJpegStrips;
    const int32_t width = isTiled ? kTile : dng.sensor.width;
    const int32_t height = isTiled ? kTile : kRowsPerStrip;

    std::vector<uint8_t> data;
    std::vector<double> offsets, lengths;
    for (int32_t top = 0; top < dng.sensor.height; top += height) {
        // The last strip is shorter: 250 rows make 100, 100 and 50. Tiles keep their full size,
        // and CutOut fills them up.
        const int32_t rows = isTiled ? height : std::min(height, dng.sensor.height - top);
        for (int32_t left = 0; left < dng.sensor.width; left += width) {
            const std::vector<uint8_t> part = EncodePart(dng, top, left, rows, width);
            // The data begins behind the 8 bytes of the file header.
            offsets.push_back(static_cast<double>(data.size()) + 8);
            lengths.push_back(static_cast<double>(part.size()));
            data.insert(data.end(), part.begin(), part.end());
        }
    }

    Directory raw(dng.isBigEndian);
    raw.Add(254, kLong, {0});
    raw.Add(256, kLong, {static_cast<double>(dng.sensor.width)});
    raw.Add(257, kLong, {static_cast<double>(dng.sensor.height)});
    raw.Add(258, kShort, {dng.coding == DngCoding::kPacked12 ? 12.0 : 16.0});
    raw.Add(259, kShort, {isJpeg ? 7.0 : 1.0});
    raw.Add(262, kShort, {32803});
    raw.Add(277, kShort, {1});
    raw.Add(isTiled ? 324 : 273, kLong, offsets);
    raw.Add(isTiled ? 325 : 279, kLong, lengths);
    if (isTiled) {
        raw.Add(322, kLong, {kTile});
        raw.Add(323, kLong, {kTile});
    } else {
        raw.Add(278, kLong, {kRowsPerStrip});
    }
    raw.Add(33421, kShort, {2, 2});
    raw.Add(33422, kByte, {dng.pattern.begin(), dng.pattern.end()});
    raw.Add(50711, kShort, {1});  // no row is shifted
    raw.Add(50714, kRational, {static_cast<double>(dng.black)});
    raw.Add(50717, kLong, {static_cast<double>(dng.white)});
    if (dng.area[2] > 0) raw.Add(50829, kLong, {dng.area.begin(), dng.area.end()});
    const uint32_t rawStart = 8 + static_cast<uint32_t>(data.size());
    const std::vector<uint8_t> rawDirectory = raw.Write(rawStart);

    // The first directory is a preview, as in most files, and larger than the picture.
    Directory first(dng.isBigEndian);
    first.Add(254, kLong, {1});
    first.Add(256, kLong, {30000});
    first.Add(257, kLong, {30000});
    first.Add(258, kShort, {8, 8, 8});
    first.Add(259, kShort, {1});
    first.Add(262, kShort, {2});
    first.Add(271, dng.make);
    first.Add(272, dng.model);
    // The preview has no pixels of its own. Its strip points to the beginning of the raw data.
    first.Add(273, kLong, {8});
    first.Add(277, kShort, {3});
    first.Add(279, kLong, {16});
    first.Add(305, "Adobe Test");
    first.Add(330, kLong, {static_cast<double>(rawStart)});
    first.Add(50706, kByte, {1, 1, 0, 0});
    if (!dng.privateData.empty()) first.Add(50740, dng.privateData);
    // A first value of 0 means that there is no matrix. The one for tungsten light is only written
    // along with the other, and takes the second place.
    if (dng.matrix[0] != 0) {
        const bool hasTwo = dng.tungstenMatrix[0] != 0;
        if (hasTwo) {
            first.Add(50722, kSignedRational,
                      {dng.tungstenMatrix.begin(), dng.tungstenMatrix.end()});
            first.Add(50779, kShort, {17});
        }
        first.Add(50721, kSignedRational, {dng.matrix.begin(), dng.matrix.end()});
        first.Add(50778, kShort, {21});
    }
    // The white of the light is given either as its chromaticity or as the camera's neutral, never
    // both. The chromaticity goes first.
    if (dng.lightColor[0] != 0) {
        first.Add(50729, kRational, {dng.lightColor.begin(), dng.lightColor.end()});
    } else {
        first.Add(50728, kRational, {dng.neutral.begin(), dng.neutral.end()});
    }
    const uint32_t firstStart = rawStart + static_cast<uint32_t>(rawDirectory.size());

    Writer file(dng.isBigEndian);
    // Both bytes of the mark are equal, so it reads the same in either order.
    file.Put(dng.isBigEndian ? 0x4D4D : 0x4949, 2);
    file.Put(42, 2);
    file.Put(firstStart, 4);
    // This order must match the offsets calculated above: data at 8, then the raw directory, then
    // the first one, which the header points to.
    for (const std::vector<uint8_t>& part : {data, rawDirectory, first.Write(firstStart)}) {
        file.bytes.insert(file.bytes.end(), part.begin(), part.end());
    }
    return file.bytes;
}

}  // namespace qm::test
