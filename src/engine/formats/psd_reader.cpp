/*
 * Reads the header of a PSD file, finds its sections and decodes the merged picture behind them.
 * ReadImageInfo comes first: through ReadHeader it stores the dimensions, the depth and the
 * positions of the sections, and then takes resolution and colour profile from the image
 * resources. OpenRows relies on those fields and hands them to a PsdRows, which reads the
 * compression code and, for packed files, builds an index of the rows. After that, rows can be
 * decoded in any order, since the position of each is known or calculated.
 */
#include "engine/formats/psd_reader.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <optional>

#include "engine/base/bytes/byte_fields.h"

namespace qm {
namespace {

// Signature 4, version 2, free bytes 6, channels 2, height 4, width 4, depth 2 and mode 2 make 26.
constexpr size_t kHeaderSize = 26;
constexpr int kGreyMode = 1;
constexpr int kRgbMode = 3;
constexpr uint32_t kDefaultResolution = 72;
// Limits how much is loaded into memory at once; of a larger section only the beginning is read.
constexpr int64_t kMaxResources = 256 << 20;

// A section is its size in 4 bytes, then so many bytes. Answers where the next one begins.
std::optional<int64_t> SkipSection(const ByteSource& source, int64_t position, int64_t& size) {
    const std::vector<uint8_t> field = source.ReadBlock(position, 4);
    if (field.empty()) return std::nullopt;
    size = *ReadField<uint32_t>(field, 0, std::endian::big);
    // Added in 64 bits, so a size near 4 GB can't overflow. An empty section at 26 leads to 30;
    // one that ends exactly with the file is still accepted.
    const int64_t next = position + 4 + size;
    return next <= source.Size() ? std::optional(next) : std::nullopt;
}

// Fills `row` from packed bytes; false when they end too early.
bool UnpackBits(std::span<const uint8_t> packed, std::span<uint8_t> row) {
    size_t in = 0;
    size_t out = 0;
    while (out < row.size()) {
        if (in >= packed.size()) return false;
        // The signed code tells what follows: 0 to 127 announce code + 1 plain bytes, -1 to -127
        // one byte to be repeated 1 - code times, and -128 nothing. The bytes FE 07 01 05 06 fill
        // a row of five with 7 7 7 5 6, since FE is -2 and gives three times 7, and 01 announces
        // two plain bytes.
        const int code = static_cast<int8_t>(packed[in++]);
        if (code == -128) continue;
        // Cut to what is left of the row, so a run that is too long can't write behind it.
        const size_t count =
            std::min(static_cast<size_t>(code < 0 ? 1 - code : code + 1), row.size() - out);
        const size_t needed = code < 0 ? 1 : count;
        // `in` is never beyond the size here, so the difference can't wrap around.
        if (packed.size() - in < needed) return false;
        if (code < 0) {
            std::memset(&row[out], packed[in], count);
        } else {
            std::memcpy(&row[out], &packed[in], count);
        }
        in += needed;
        out += count;
    }
    return true;
}

// The planes stand one behind the other, plain or with packed rows.
class PsdRows : public RowDecoder {
 public:
    PsdRows(std::shared_ptr<const ByteSource> source, const RowFormat& format, int64_t position)
        : m_source(std::move(source)), m_position(position) {
        m_format = format;
    }

    // Has to succeed before rows are decoded: it moves m_position behind the compression code and
    // fills the table that packed rows are looked up in.
    ImageError Open(int fileChannels) {
        const std::vector<uint8_t> compression = m_source->ReadBlock(m_position, 2);
        if (compression.empty()) return kReadBadData;
        m_position += 2;
        const auto code = *ReadField<uint16_t>(compression, 0, std::endian::big);
        if (code > 1) return kReadBadCompression;
        m_isPacked = code == 1;
        return m_isPacked ? ReadTable(fileChannels) : kNoImageError;
    }

    int32_t DecodeRows(int32_t first, const Rows<uint8_t>& rows, ImageError& result) override {
        return Decode(first, rows, result);
    }
    int32_t DecodeRows(int32_t first, const Rows<uint16_t>& rows, ImageError& result) override {
        return Decode(first, rows, result);
    }

 private:
    struct PackedRow {
        int64_t position = 0;
        uint32_t size = 0;
    };

    // Packed rows follow a table of their sizes, which has all channels of the file.
    ImageError ReadTable(int fileChannels) {
        // The table has 2 bytes per row for the skipped channels too, and the pixels begin behind
        // all of it. With 100 rows and 4 channels it takes 800 bytes, of which an RGB picture uses
        // the first 300 entries.
        const int64_t rows = int64_t{m_format.height} * fileChannels;
        const std::vector<uint8_t> table = m_source->ReadBlock(m_position, rows * 2);
        if (table.empty()) return kReadBadData;
        m_packedRows.resize(static_cast<size_t>(m_format.height) *
                            static_cast<size_t>(m_format.channels));
        int64_t position = m_position + rows * 2;
        FieldReader reader(table, std::endian::big);
        // Stops after the colour channels, which come first. ReadHeader has made sure that the
        // file has at least that many, so the reader stays within the table.
        for (PackedRow& row : m_packedRows) {
            // Only sizes are stored, so each position is the sum of the sizes before it.
            row = {position, reader.Read<uint16_t>()};
            position += row.size;
        }
        return kNoImageError;
    }

    template <class Sample>
    int32_t Decode(int32_t first, const Rows<Sample>& rows, ImageError& result) const {
        for (int32_t row = 0; row < rows.count; ++row) {
            for (int plane = 0; plane < rows.planes; ++plane) {
                const std::span samples(rows.Row(row, plane), static_cast<size_t>(rows.width));
                if (!DecodeRow(first + row, plane, samples)) {
                    result = kReadBadData;
                    // The number of rows finished before the failure; `result` is left alone when
                    // all succeed.
                    return row;
                }
            }
        }
        return rows.count;
    }

    template <class Sample>
    bool DecodeRow(int32_t row, int plane, std::span<Sample> samples) const {
        // Both forms of compression deal in bytes, so the samples are filled through this view,
        // whatever their size.
        const std::span<uint8_t> bytes(reinterpret_cast<uint8_t*>(samples.data()),
                                       samples.size_bytes());
        // Row 5 of plane 2 in a picture of 100 rows has the index 205.
        const int64_t index = int64_t{plane} * m_format.height + row;
        if (m_isPacked) {
            const PackedRow& packed = m_packedRows[index];
            if (!UnpackBits(m_source->ReadBlock(packed.position, packed.size), bytes)) return false;
        } else if (!m_source->ReadExactly(m_position + index * static_cast<int64_t>(bytes.size()),
                                          bytes)) {
            return false;
        }
        // Samples of 16 bits are stored with the high byte first. They can be swapped only after
        // unpacking, because the runs are made of single bytes.
        if constexpr (sizeof(Sample) > 1)
            std::transform(samples.begin(), samples.end(), samples.begin(), SwapBytes<Sample>);
        return true;
    }

    std::shared_ptr<const ByteSource> m_source;
    int64_t m_position;  // first of the compression, then of what follows
    bool m_isPacked = false;
    std::vector<PackedRow> m_packedRows;  // of the colour channels, one channel behind the other
};

}  // namespace

PsdReader::PsdReader(const std::string& path) : PsdReader(OpenFileSource(path), path) {}

PsdReader::PsdReader(std::shared_ptr<const ByteSource> source, std::string path)
    : ImageReader(std::move(source), std::move(path), false) {}

ImageError PsdReader::ReadImageInfo(ImageFileInfo* info, ReadDepth) {
    if (info) *info = {};
    m_embeddedProfile.clear();
    const ImageError result = ReadHeader();
    if (result != kNoImageError) return result;

    // A resolution from the resources replaces this one below, if it rounds to more than 0.
    uint32_t resolution = m_companionResolution > 0 ? static_cast<uint32_t>(m_companionResolution)
                                                    : kDefaultResolution;
    const std::vector<uint8_t> resources = ReadResources();
    // Without it a white sheet stands in its place, and the picture only in the layers.
    const auto version = FindImageResource(resources, kResourceVersion);
    // Data too short to have the byte gives no value, which isn't equal to 0, so such files are
    // still read.
    if (version && ReadField<uint8_t>(version->data, 4) == 0) return kReadNoMergedPicture;
    if (const auto found = FindImageResource(resources, kResourceResolution)) {
        // 16.16 fixed point
        const auto stored = ReadField<uint32_t>(found->data, 0, std::endian::big).value_or(0);
        // 300 pixels per inch are stored as 0x012C0000, or 19660800, and divided by 65536 give
        // 300.
        if (const long whole = std::lround(stored / 65536.0); whole > 0)
            resolution = static_cast<uint32_t>(whole);
    }
    if (auto profile = FindImageResource(resources, kResourceProfile))
        m_embeddedProfile = std::move(profile->data);
    if (info) {
        info->info = {m_width,
                      m_height,
                      resolution,
                      resolution,
                      static_cast<int16_t>(m_channels),
                      static_cast<int16_t>(m_bits)};
    }
    return kNoImageError;
}

ImageError PsdReader::ReadHeader() {
    const std::vector<uint8_t> header = m_source->ReadBlock(0, kHeaderSize);
    if (header.empty()) return kReadBadData;
    FieldReader reader(header, std::endian::big);
    reader.Skip(4);  // signature
    // Large documents have other sizes in many places.
    if (reader.Read<uint16_t>() != 1) return kReadBadData;
    std::ranges::copy(reader.ReadBytes(m_reserved.size()), m_reserved.begin());
    m_fileChannels = reader.Read<uint16_t>();
    const auto height = reader.Read<uint32_t>();
    const auto width = reader.Read<uint32_t>();
    m_bits = reader.Read<uint16_t>();
    const int mode = reader.Read<uint16_t>();

    if (width == 0) return kReadNoColumns;
    if (height == 0) return kReadNoRows;
    // Tested while still unsigned, since a huge value could turn negative in the conversion below.
    if (width > kLargestOutputSide || height > kLargestOutputSide) return kReadTooLarge;
    m_width = static_cast<int32_t>(width);
    m_height = static_cast<int32_t>(height);
    if (mode != kGreyMode && mode != kRgbMode) return kReadBadColorModel;
    m_channels = mode == kRgbMode ? 3 : 1;
    if (m_bits != 8 && !(m_bits == 16 && m_allowDeepSamples)) return kReadBadDepth;
    // More channels than colours are allowed, such as a fourth one in an RGB file.
    if (m_fileChannels < m_channels) return kReadBadData;

    int64_t size = 0;
    // Three sections follow the header. Only the second, with the resources, is used later; the
    // others are passed over to reach the picture.
    const auto resources = SkipSection(*m_source, kHeaderSize, size);
    if (!resources) return kReadBadData;
    const auto layers = SkipSection(*m_source, *resources, m_resourceSize);
    if (!layers) return kReadBadData;
    // The records begin behind the size field: if the first section is empty, the second starts at
    // 30 and its records at 34.
    m_resources = *resources + 4;
    const auto imageData = SkipSection(*m_source, *layers, size);
    if (!imageData) return kReadBadData;
    // Set last, so it stays 0 until a header has been read completely; OpenRows tests for that.
    m_imageData = *imageData;
    return kNoImageError;
}

std::vector<uint8_t> PsdReader::ReadResources() const {
    // Read from the source at each call instead of being kept, so large resources don't stay in
    // memory.
    return m_source->ReadBlock(m_resources, std::min(m_resourceSize, kMaxResources));
}

std::optional<ImageResource> PsdReader::GetImageResource(int id) {
    return FindImageResource(ReadResources(), id);
}

std::unique_ptr<RowDecoder> PsdReader::OpenRows(ImageError& result) {
    if (m_imageData == 0) {
        result = kReadBadData;
        return nullptr;
    }
    auto rows = std::make_unique<PsdRows>(
        m_source, RowFormat{m_width, m_height, m_channels, m_bits, false}, m_imageData);
    result = rows->Open(m_fileChannels);
    if (result != kNoImageError) return nullptr;
    return rows;
}

}  // namespace qm
