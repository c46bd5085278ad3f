/*
 * Builds small TIFF, JPEG, PSD and Photo CD files in memory for the tests of readers. TIFF, JPEG
 * and PSD take their pixels from `MadeSample`, so an expected sample can be worked out from its
 * position; Photo CD has a flat pattern of its own. Each file grows from front to back in one byte
 * vector, whose size at a given moment serves as the offset of what comes next. Parts whose length
 * or position has to stand ahead of them are gathered in separate vectors or written over at the
 * end.
 */
#include "made_files.h"

#include <algorithm>

#include "engine/base/bytes/byte_fields.h"
#include "engine/formats/image_resources.h"
#include "engine/formats/jpeg_codec.h"
#include "engine/formats/jpeg_markers.h"
#include "engine/formats/tiff_directory.h"

namespace qm::test {
namespace {

constexpr int32_t kTileSize = 16;
constexpr int32_t kStripRows = 7;

TiffDirectory MakeTags() {
    TiffDirectory tags;
    tags.SetTagFromInt(kTagXResolution, 200);
    tags.SetTagText(kTagMake, "Maker");
    tags.SetTagText(36867, "2020:01:02 03:04:05");
    tags.SetTag(1, kTiffAscii, 2, std::vector<uint8_t>{'N', 0});
    tags.SetMakerNoteValue(kNoteGamma, 1, 18000);
    tags.SetTag(kTagIccProfile, kTiffUndefined, 300, std::vector<uint8_t>(300, 7));
    std::vector<uint8_t> resources;
    AppendImageResource(resources, kResourceIptc, {"name", std::vector<uint8_t>(11, 3)});
    tags.SetTag(kTagImageResources, kTiffByte, static_cast<uint32_t>(resources.size()), resources);
    return tags;
}

// Single bytes as codes of 9 bits, with a new table before it grows too large for them.
std::vector<uint8_t> PackLzw(const std::vector<uint8_t>& bytes) {
    // No strings are matched, but a decoder still adds an entry for each code after the first
    // since the last clear. 200 bytes fill its table from 258 to 456 at most, short of the point
    // near 511 where codes would widen to 10 bits.
    std::vector<uint8_t> packed;
    uint32_t bits = 0;
    int count = 0;
    // Between calls up to 7 bits wait at the low end of `bits`. The first code, 256, gives the
    // byte 0x80 and leaves one zero bit. Older bits may run off the top, as they have been
    // written.
    const auto put = [&](uint32_t code) {
        bits = bits << 9 | code;
        for (count += 9; count >= 8; count -= 8)
            packed.push_back(static_cast<uint8_t>(bits >> (count - 8)));
    };
    for (size_t i = 0; i < bytes.size(); ++i) {
        if (i % 200 == 0) put(256);
        put(bytes[i]);
    }
    put(257);
    packed.push_back(static_cast<uint8_t>(bits << (8 - count)));
    return packed;
}

// For 16 bits, times 257 repeats the byte in both halves: 100 becomes 0x6464. This works for the
// differences of `MakeStrip` too: the casts wrap a negative one, and the decoder's sums wrap back.
void PutSample(std::vector<uint8_t>& bytes, int value, int bits, std::endian order) {
    if (bits == 8) {
        bytes.push_back(static_cast<uint8_t>(value));
    } else {
        AppendField(bytes, static_cast<uint16_t>(value * 257), order);
    }
}

std::vector<uint8_t> MakeStrip(const TiffForm& form, std::endian order, int32_t first) {
    std::vector<uint8_t> strip;
    for (int32_t y = first; y < std::min(first + kStripRows, kMadeHeight); ++y) {
        for (int32_t x = 0; x < kMadeWidth; ++x) {
            for (int channel = 0; channel < form.samples; ++channel) {
                int value = MadeSample(x, y, channel);
                // Predictor 2 stores the step from the same channel of the pixel to the left, 3 as
                // long as the sample hasn't wrapped. The first pixel of a row stays whole.
                if (form.isLzw && x > 0) value -= MadeSample(x - 1, y, channel);
                PutSample(strip, value, form.bits, order);
            }
        }
    }
    return form.isLzw ? PackLzw(strip) : strip;
}

// One channel only. Tiles at the right and lower edges keep their full size, as TIFF demands, so
// samples are made up to x = 47 and y = 31, outside the picture.
std::vector<uint8_t> MakeTile(const TiffForm& form, std::endian order, int plane, int32_t top,
                              int32_t left) {
    std::vector<uint8_t> tile;
    for (int32_t y = top; y < top + kTileSize; ++y) {
        for (int32_t x = left; x < left + kTileSize; ++x)
            PutSample(tile, MadeSample(x, y, plane), form.bits, order);
    }
    return tile;
}

}  // namespace

// The sum wraps at 256: the last pixel is 235 in channel 2, but 265 - 256 = 9 in channel 3, which
// `MakePsd` asks for.
uint8_t MadeSample(int32_t x, int32_t y, int channel) {
    return static_cast<uint8_t>(x * 3 + y * 2 + channel * 30);
}

std::vector<uint8_t> MakeTiff(const TiffForm& form) {
    const std::endian order = form.isBigEndian ? std::endian::big : std::endian::little;
    std::vector<std::vector<uint8_t>> pieces;
    // The order of the pieces has to match the planar configuration below: all 3 x 2 tiles of one
    // plane, row by row, before those of the next.
    if (form.isTiled) {
        for (int plane = 0; plane < form.samples; ++plane) {
            for (int32_t top = 0; top < kMadeHeight; top += kTileSize) {
                for (int32_t left = 0; left < kMadeWidth; left += kTileSize)
                    pieces.push_back(MakeTile(form, order, plane, top, left));
            }
        }
    } else {
        for (int32_t first = 0; first < kMadeHeight; first += kStripRows)
            pieces.push_back(MakeStrip(form, order, first));
    }

    // `TiffDirectory` knows no tags of tiles, so the picture's own directory is put together by
    // hand: header, pieces, values, directory.
    std::vector<uint8_t> file(2, form.isBigEndian ? 'M' : 'I');
    AppendField(file, uint16_t{42}, order);
    AppendField(file, uint32_t{0}, order);
    struct Entry {
        uint16_t tag;
        uint16_t type;
        std::vector<uint32_t> values;
    };
    std::vector<uint32_t> positions;
    std::vector<uint32_t> sizes;
    for (const auto& piece : pieces) {
        positions.push_back(static_cast<uint32_t>(file.size()));
        sizes.push_back(static_cast<uint32_t>(piece.size()));
        AppendBytes(file, piece);
    }
    // The directories of Exif and GPS tags, with offsets counted from the header of the file.
    TiffDirectory tags = MakeTags();
    tags.SetTag(kTagGpsIfd, kTiffLong, 1, std::vector<uint8_t>{0});
    tags.SelectAllTags();
    if (file.size() % 2 != 0) file.push_back(0);
    const auto exif = static_cast<uint32_t>(file.size());
    tags.WriteIfd(file, IfdKind::kExif, exif, order);

    const auto samples = static_cast<uint32_t>(form.samples);
    std::vector<Entry> entries = {
        {kTagNewSubfileType, kTiffLong, {0}},
        {kTagImageWidth, kTiffLong, {kMadeWidth}},
        {kTagImageLength, kTiffLong, {kMadeHeight}},
        {kTagBitsPerSample, kTiffShort,
         std::vector<uint32_t>(samples, static_cast<uint32_t>(form.bits))},
        {kTagCompression, kTiffShort, {form.isLzw ? kTiffLzw : kTiffUncompressed}},
        {kTagPhotometric, kTiffShort, {samples == 1 ? kTiffBlackIsZero : kTiffRgb}},
        {kTagSamplesPerPixel, kTiffShort, {samples}},
        {kTagPlanarConfiguration, kTiffShort, {form.isTiled ? 2u : 1u}},
        {kTagPredictor, kTiffShort, {form.isLzw ? 2u : 1u}},
        {kTagExifIfd, kTiffLong, {exif}},
    };
    if (form.isTiled) {
        entries.push_back({kTagTileWidth, kTiffShort, {kTileSize}});
        entries.push_back({kTagTileLength, kTiffShort, {kTileSize}});
        entries.push_back({kTagTileOffsets, kTiffLong, positions});
        entries.push_back({kTagTileByteCounts, kTiffLong, sizes});
    } else {
        entries.push_back({kTagStripOffsets, kTiffLong, positions});
        entries.push_back({kTagRowsPerStrip, kTiffShort, {kStripRows}});
        entries.push_back({kTagStripByteCounts, kTiffLong, sizes});
    }
    // TIFF requires ascending tags, and those of tiles or strips were added after the Exif
    // pointer.
    std::ranges::sort(entries, {}, &Entry::tag);

    // Kept apart from `file`, since the loop appends long values there while entries are still
    // being written. After the loop, the end of `file` is where the directory starts.
    std::vector<uint8_t> ifd;
    AppendField(ifd, static_cast<uint16_t>(entries.size()), order);
    for (const Entry& entry : entries) {
        std::vector<uint8_t> value;
        for (const uint32_t number : entry.values) {
            entry.type == kTiffShort ? AppendField(value, static_cast<uint16_t>(number), order)
                                     : AppendField(value, number, order);
        }
        AppendField(ifd, entry.tag, order);
        AppendField(ifd, entry.type, order);
        AppendField(ifd, static_cast<uint32_t>(entry.values.size()), order);
        // An entry has room for 4 bytes. Three shorts of bits per sample take 6, so they go into
        // the file and the entry holds their offset. A single short stays in the entry, followed
        // by two zero bytes in either byte order.
        if (value.size() > 4) {
            AppendField(ifd, static_cast<uint32_t>(file.size()), order);
            AppendBytes(file, value);
        } else {
            value.resize(4);
            AppendBytes(ifd, value);
        }
    }
    AppendField(ifd, uint32_t{0}, order);
    WriteField(std::span(file), 4, static_cast<uint32_t>(file.size()), order);
    AppendBytes(file, ifd);
    return file;
}

// An empty vector means that the encoder couldn't start or finish. The encoder hands its bytes to
// the lambda, which appends them to `file`.
template <class Sample>
std::vector<uint8_t> MakeJpegOf(bool isProgressive, TiffDirectory* tags) {
    std::vector<uint8_t> file;
    const auto encoder = StartJpegEncoder<Sample>(
        {.width = kMadeWidth, .height = kMadeHeight, .quality = 95, .progressive = isProgressive},
        [&](std::span<const uint8_t> bytes) {
            AppendBytes(file, bytes);
            return true;
        });
    if (!encoder) return {};
    TiffDirectory usual = MakeTags();
    // Only the usual tags are narrowed down for JPEG; those of the caller are written with the
    // selection they come with.
    usual.SelectJpegExifTags();
    std::vector<uint8_t> exif{'E', 'x', 'i', 'f', 0, 0};
    (tags ? *tags : usual).WriteTiff(exif);
    encoder->WriteMarker(kJpegApp1, exif);
    if (!tags) {
        std::vector<uint8_t> profile(300, 7);
        // Twelve bytes of name with its zero, then piece 1 of 1. They replace the first 14 of the
        // 300 bytes, so 286 are left as the profile.
        std::copy_n("ICC_PROFILE\0\1\1", 14, profile.begin());
        encoder->WriteMarker(kJpegApp2, profile);
        std::vector<uint8_t> resources;
        AppendImageResource(resources, kResourceIptc, {"name", std::vector<uint8_t>(11, 3)});
        encoder->WriteMarker(kJpegApp13, resources);
    }
    std::vector<Sample> row(kMadeWidth * 3);
    for (int32_t y = 0; y < kMadeHeight; ++y) {
        for (int32_t x = 0; x < kMadeWidth; ++x) {
            for (int channel = 0; channel < 3; ++channel) {
                row[x * 3 + channel] = static_cast<Sample>(MadeSample(x, y, channel) *
                                                           (sizeof(Sample) == 2 ? 257 : 1));
            }
        }
        encoder->WriteRow(row);
    }
    return encoder->Finish() ? file : std::vector<uint8_t>{};
}

std::vector<uint8_t> MakeJpeg(bool isProgressive, int bits, TiffDirectory* tags) {
    return bits == 8 ? MakeJpegOf<uint8_t>(isProgressive, tags)
                     : MakeJpegOf<uint16_t>(isProgressive, tags);
}

std::vector<uint8_t> MakePsd(bool isPacked, int bits, std::vector<uint8_t> profile) {
    if (profile.empty()) profile.assign(31, 7);
    constexpr int kChannels = 3;
    std::vector<uint8_t> file{'8', 'B', 'P', 'S', 0, 1, 0, 0, 0, 0, 0, 0};
    const auto put = [&]<class T>(T value) { AppendField(file, value, std::endian::big); };
    put(uint16_t{kChannels + 1});  // one more than the colours
    put(uint32_t{kMadeHeight});
    put(uint32_t{kMadeWidth});
    put(static_cast<uint16_t>(bits));
    put(uint16_t{3});
    put(uint32_t{0});
    std::vector<uint8_t> resources;
    // A little less than 150, as after a conversion from centimetres.
    AppendImageResource(resources, kResourceResolution, {"", {0, 149, 255, 224, 0, 1}});
    AppendImageResource(resources, kResourceProfile, {"x", std::move(profile)});
    put(static_cast<uint32_t>(resources.size()));
    AppendBytes(file, resources);
    put(uint32_t{2});
    put(uint16_t{0xFFFF});  // layers, of no interest
    put(uint16_t{isPacked});

    std::vector<uint8_t> data;
    // `<=` takes in the extra channel. Packed files need the lengths of all 4 x 30 rows ahead of
    // the first row, so lengths go to `file` at once and rows wait in `data`.
    for (int channel = 0; channel <= kChannels; ++channel) {
        for (int32_t y = 0; y < kMadeHeight; ++y) {
            std::vector<uint8_t> row;
            for (int32_t x = 0; x < kMadeWidth; ++x)
                PutSample(row, MadeSample(x, y, channel), bits, std::endian::big);
            if (isPacked) {
                // One run of plain bytes, then a code that means nothing.
                row.insert(row.begin(), static_cast<uint8_t>(row.size() - 1));
                // Inserted last, so it comes first: 40 samples of 8 bits give 0x80, 39 and the
                // bytes, 42 in all. A plain run holds up to 128 bytes, so the 80 of a 16-bit row
                // still fit.
                row.insert(row.begin(), 0x80);
                put(static_cast<uint16_t>(row.size()));
            }
            AppendBytes(data, row);
        }
    }
    AppendBytes(file, data);
    return file;
}

namespace {

// Writes bits from the highest down onto the end of a vector. While a byte is partly filled,
// nothing else may append to that vector, as `Add` goes on in its last byte.
class BitWriter {
 public:
    explicit BitWriter(std::vector<uint8_t>& bytes) : m_bytes(bytes) {}
    void Add(uint32_t value, int count) {
        while (count-- > 0) {
            if (m_free == 0) {
                m_bytes.push_back(0);
                m_free = 8;
            }
            m_bytes.back() |= static_cast<uint8_t>((value >> count & 1) << --m_free);
        }
    }
    void Align() { m_free = 0; }

 private:
    std::vector<uint8_t>& m_bytes;
    int m_free = 0;  // bits of the last byte
};

// With `isAll` there is light alone, and every pixel is raised. Otherwise one pixel in four is,
// and two planes of chroma follow at half size, without differences.
void AppendPhotoCdLevel(std::vector<uint8_t>& file, int32_t width, int32_t height, bool isAll) {
    // "0" for no difference and "10" for 10. Only the last level has tables for chroma.
    const int planes = isAll ? 1 : 3;
    for (int plane = 0; plane < planes; ++plane) {
        for (const uint8_t byte : {1, 0, 0, 0, 0, 1, 0x80, 0, 10}) file.push_back(byte);
    }
    if (planes == 1) file.push_back(0);
    BitWriter bits(file);
    const auto beginRow = [&](int plane, int32_t y) {
        bits.Align();
        bits.Add(0xFFFFFE, 24);
        // The plane is in the top two bits, the row from bit 1 up: row 4 of plane 2 gives 0x8008.
        // Rows up to 2047 stay clear of the plane.
        bits.Add(static_cast<uint32_t>(plane) << 14 | static_cast<uint32_t>(y) << 1, 16);
    };
    for (int32_t y = 0; y < height; ++y) {
        beginRow(0, y);
        for (int32_t x = 0; x < width; ++x) {
            const bool isLighter = isAll || x % 4 == y % 4;
            bits.Add(isLighter ? 2 : 0, isLighter ? 2 : 1);
        }
    }
    for (int plane = 1; plane < planes; ++plane) {
        for (int32_t y = 0; y < height; y += 2) {
            beginRow(plane + 1, y);
            for (int32_t x = 0; x < width / 2; ++x) bits.Add(0, 1);
        }
    }
    bits.Align();
    bits.Add(0xFFFFFFFF, 32);
}

}  // namespace

std::vector<uint8_t> MakePhotoCd(int levels) {
    constexpr size_t kBase = 0x30000;
    constexpr size_t kFirstLevel = 0xC2000;
    std::vector<uint8_t> file(kFirstLevel);
    std::fill_n(file.begin(), 0x800, uint8_t{0xFF});
    // Each group is two rows of light, then half a row of each chroma at values that show no
    // colour. The 256 groups end at 0xC0000.
    for (size_t group = kBase; group < kBase + 768 * 512 * 3 / 2; group += 768 * 3) {
        std::fill_n(file.begin() + group, 768 * 2, uint8_t{100});
        std::fill_n(file.begin() + group + 768 * 2, 384, uint8_t{156});
        std::fill_n(file.begin() + group + 768 * 2 + 384, 384, uint8_t{137});
    }
    if (levels > 0) AppendPhotoCdLevel(file, 1536, 1024, true);
    if (levels > 1) {
        // Rounds up to a multiple of 0x800 and adds 0x6000 zero bytes: the first level ends at
        // 1192974, so the second starts at 1193984 + 24576 = 1218560.
        file.resize((file.size() + 0x7FF) / 0x800 * 0x800 + 0x6000);
        AppendPhotoCdLevel(file, 3072, 2048, false);
    }
    return file;
}

}  // namespace qm::test
