/*
 * Reads Photo CD pictures by decoding the whole picture into memory and then handing out its rows.
 * ReadPack fetches the largest uncompressed picture, and up to two levels each double it with
 * DoublePicture and add coded differences through Level. ConvertToRgb comes last, since the
 * differences belong to luma and chroma. FindContents decides from the file's size what there is,
 * for ReadImageInfo and OpenRows alike, so that the stated size and the rows agree. For thumbnails
 * m_usesBaseOnly leaves the levels out.
 */
#include "engine/formats/photo_cd_reader.h"

#include <algorithm>
#include <array>
#include <functional>
#include <iterator>
#include <optional>

#include "engine/base/threads/parallel.h"
#include "engine/image/packed_bitmap.h"
#include "engine/raw/loaders/raw_data.h"

namespace qm {
namespace {

constexpr size_t kSignatureSize = 31;  // bytes 255
constexpr uint32_t kResolution = 72;
constexpr int kPlanes = 3;

// The packs that files have from a certain size on, the largest first. The smaller ones end a short
// way before the next.
struct Pack {
    int64_t leastFileSize;
    int64_t position;
    int32_t width;
    int32_t height;
};
// Each least size is the position plus the pack's bytes, 3 for every 2 pixels: 768 * 512 * 3 / 2
// is 0x90000, and with 0x30000 that makes 0xC0000. FindContents takes the first that fits, so the
// order matters.
constexpr std::array kPacks = {
    Pack{0xC0000, 0x30000, 768, 512},
    Pack{0x2F800, 0xB800, 384, 256},
    Pack{0xB000, 0x2000, 192, 128},
};
constexpr int64_t kFirstLevel = 0xC2000;
constexpr int64_t kSectorSize = 0x800;
constexpr int64_t kGapBeforeSecondLevel = 0x6000;

// Luma and two chroma planes, later red, green and blue, one behind the other.
class Picture {
 public:
    Picture(int32_t width, int32_t height)
        : m_width(width), m_height(height), m_samples(PlaneSize() * kPlanes) {}

    int32_t Width() const { return m_width; }
    int32_t Height() const { return m_height; }
    size_t PlaneSize() const {
        return static_cast<size_t>(m_width) * static_cast<size_t>(m_height);
    }
    // A view into this picture's own samples; it must not be used after the picture is replaced or
    // gone.
    Rows<uint8_t> All() {
        return {m_samples.data(),
                m_width,
                m_height,
                kPlanes,
                m_width,
                1,
                static_cast<ptrdiff_t>(PlaneSize())};
    }

 private:
    // Width and height must stay in front of m_samples, whose size is computed from them in the
    // constructor.
    int32_t m_width;
    int32_t m_height;
    std::vector<uint8_t> m_samples;
};

// Two rows of luma share one row of chroma, and two pixels in it one value of each kind.
std::optional<Picture> ReadPack(const ByteSource& source, const Pack& pack) {
    const auto width = static_cast<size_t>(pack.width);
    const std::vector<uint8_t> bytes =
        source.ReadBlock(pack.position, int64_t{pack.width} * pack.height * 3 / 2);
    if (bytes.empty()) return std::nullopt;
    Picture picture(pack.width, pack.height);
    const Rows<uint8_t> rows = picture.All();
    for (int32_t y = 0; y < pack.height; ++y) {
        // A group is two rows of luma and then half a row of each chroma. With a width of 192 a
        // group has 576 bytes, so row 5 has its luma at 1152 + 192 = 1344 and its chroma at 1536
        // and 1632.
        const uint8_t* group = &bytes[static_cast<size_t>(y / 2) * 3 * width];
        std::copy_n(group + static_cast<size_t>(y % 2) * width, width, rows.Row(y));
        const uint8_t* chroma = group + 2 * width;
        for (int32_t x = 0; x < pack.width; ++x) {
            rows.At(x, y, 1) = chroma[x / 2];
            rows.At(x, y, 2) = chroma[pack.width / 2 + x / 2];
        }
    }
    return picture;
}

// New pixels are the mean of their neighbours; at the right and lower edge, of those that are
// there.
Picture DoublePicture(Picture& picture) {
    Picture doubled(picture.Width() * 2, picture.Height() * 2);
    const Rows<const uint8_t> in = picture.All();
    const Rows<uint8_t> out = doubled.All();
    // Each row read fills two rows of the result that no other row touches, so the ranges can run
    // side by side.
    ParallelRows(in.count, [&](int64_t firstRow, int64_t lastRow) {
        for (auto y = static_cast<int32_t>(firstRow); y < lastRow; ++y) {
            // At the edge the neighbour is the pixel itself, so the mean of both is its own value.
            const int32_t below = std::min(y + 1, in.count - 1);
            for (int32_t plane = 0; plane < kPlanes; ++plane) {
                for (int32_t x = 0; x < in.width; ++x) {
                    const int32_t right = std::min(x + 1, in.width - 1);
                    const int a = in.At(x, y, plane);
                    const int b = in.At(right, y, plane);
                    const int c = in.At(x, below, plane);
                    const int d = in.At(right, below, plane);
                    out.At(2 * x, 2 * y, plane) = static_cast<uint8_t>(a);
                    // The 1 added here, and the 2 below, round to the nearest: 10 and 13 give 24
                    // >> 1 = 12, and 10, 13, 20 and 22 give 67 >> 2 = 16.
                    out.At(2 * x + 1, 2 * y, plane) = static_cast<uint8_t>((a + b + 1) >> 1);
                    out.At(2 * x, 2 * y + 1, plane) = static_cast<uint8_t>((a + c + 1) >> 1);
                    out.At(2 * x + 1, 2 * y + 1, plane) =
                        static_cast<uint8_t>((a + b + c + d + 2) >> 2);
                }
            }
        }
    });
    return doubled;
}

// The differences of one level, coded row by row and plane by plane.
class Level {
 public:
    Level(std::span<const uint8_t> file, int64_t position, int32_t width, int32_t height)
        : m_file(file), m_width(width), m_height(height), m_bits(file, ReadTables(position)) {}

    // Adds the differences to the pixels; without pixels it only looks for the end. False when the
    // file ends before the last row.
    bool Apply(const Rows<uint8_t>* pixels);
    // Behind the level.
    int64_t End() const { return m_bits.BitPosition() / 8 + 4; }

 private:
    struct Code {
        uint8_t length = 0;  // 0: there is no such code
        int8_t value = 0;
    };
    using Table = std::vector<Code>;  // by the next 16 bits

    int64_t ReadTables(int64_t position);
    void Add(const Rows<uint8_t>& pixels, int difference) const;

    std::span<const uint8_t> m_file;
    int32_t m_width;
    int32_t m_height;
    std::array<Table, kPlanes> m_tables;
    size_t m_planes = 1;  // the level may have luma alone
    // Must stay behind m_file, m_tables and m_planes: its start comes from ReadTables, which reads
    // the first and fills the other two. Declared earlier, it would have them used before they
    // exist.
    BitReader<false> m_bits;
    int32_t m_row = -1;  // none was begun
    int32_t m_column = 0;
    int32_t m_plane = 0;
};

// Answers where the coded rows begin.
int64_t Level::ReadTables(int64_t position) {
    const auto byte = [&]() -> int {
        // Behind the file's end this gives 0, which ends the list of tables instead of reading on.
        return position < std::ssize(m_file) ? m_file[position++] : 0;
    };
    for (Table& table : m_tables) table.resize(1 << 16);  // damaged rows may name any of them
    for (Table& table : m_tables) {
        const int last = byte();
        if (last == 0) break;
        // Counts the tables that are present; Apply asks for the last row of these planes only.
        m_planes = static_cast<size_t>(&table - m_tables.data()) + 1;
        for (int i = 0; i <= last; ++i) {
            const int length = byte() + 1;
            int code = byte() << 8;
            code |= byte();
            const auto value = static_cast<int8_t>(byte());
            // A longer code can't be looked up by 16 bits, and the shifts below would get a
            // negative count. Its four bytes have been read by now, so the next entry is still in
            // step.
            if (length > 16) continue;
            // Every 16 bits that begin with the code get its entry. Length 3 with 0xA000 fills the
            // 8192 places from 0xA000 to 0xBFFF. Clearing the lower bits first keeps the range
            // inside the table.
            const int first = code >> (16 - length) << (16 - length);
            std::fill_n(table.begin() + first, 1 << (16 - length),
                        Code{static_cast<uint8_t>(length), value});
        }
    }
    return position;
}

void Level::Add(const Rows<uint8_t>& pixels, int difference) const {
    const auto add = [&](int32_t x, int32_t y) {
        // A chroma value is spread over two columns and rows, which may reach past the edge.
        if (x >= m_width || y >= m_height) return;
        uint8_t& sample = pixels.At(x, y, m_plane);
        sample = static_cast<uint8_t>(std::clamp(sample + difference, 0, 255));
    };
    if (m_plane == 0) return add(m_column, m_row);
    // Chroma rows are numbered in rows of luma, but columns are not: row 10, column 5 changes the
    // pixels 10 and 11 in the rows 10 and 11.
    for (const int32_t y : {m_row, m_row + 1}) {
        add(2 * m_column, y);
        add(2 * m_column + 1, y);
    }
}

// Every turn looks for a mark first and takes the next bits as a code only if there is none. Where
// a row is full or damaged, it steps on byte by byte to the next mark, so one bad row doesn't
// spoil those after it.
bool Level::Apply(const Rows<uint8_t>* pixels) {
    constexpr uint32_t kRowMark = 0xFFFFFE;  // 24 bits
    constexpr uint32_t kEndMark = 0xFFFFFFFF;
    std::array<bool, kPlanes> hasLastRow{};
    while (m_bits.Missing() == 0) {
        const uint32_t next = m_bits.Peek(32);
        if (next == kEndMark) return true;
        if (next >> 8 == kRowMark) {
            m_bits.Skip(24);
            const uint32_t head = m_bits.Read(16);  // the plane, the row, and one bit more
            // The top two bits give the plane: 0 and 1 mean luma, 2 and 3 the two chromas. 0x8009
            // is the first chroma in row 4. The result stays within 0 to 2, as the index of the
            // tables requires.
            m_plane = std::max(static_cast<int32_t>(head >> 14) - 1, 0);
            m_row = static_cast<int32_t>(head >> 1 & 0x1FFF);
            m_column = 0;
            // A mark for the row just below the picture also counts as a proper end.
            if (m_row == m_height) return true;
            // An impossible row isn't an error; without a row, everything up to the next mark is
            // skipped.
            if (m_row > m_height) m_row = -1;
            continue;
        }
        const int32_t width = m_plane == 0 ? m_width : m_width / 2;
        if (m_row < 0 || m_column >= width) {
            // Marks begin with whole bytes.
            m_bits.Skip(8 - static_cast<int>(m_bits.BitPosition() % 8));
            continue;
        }
        const Code code = m_tables[m_plane][next >> 16];
        if (code.length == 0) {
            m_column = width;  // damaged: go on with the next row
            continue;
        }
        // Codes are decoded without pixels too, as their lengths alone lead to the level's end.
        if (pixels && code.value != 0) Add(*pixels, code.value);
        m_bits.Skip(code.length);
        ++m_column;
        // The last chroma row has the number m_height - 2, so either of the last two rows counts.
        // A row given up as damaged doesn't get here.
        if (m_row >= m_height - 2 && m_column == width) hasLastRow[m_plane] = true;
    }
    // The end mark may be missing.
    return std::ranges::all_of(std::span(hasLastRow).first(m_planes), std::identity());
}

// What the file holds, found in one way for its description and its rows.
struct Contents {
    Pack pack{};  // width 0: not even the smallest
    int levels = 0;
    int64_t secondLevel = 0;
    bool isCut = false;
};

Contents FindContents(std::span<const uint8_t> file) {
    const auto size = std::ssize(file);
    const auto pack =
        std::ranges::find_if(kPacks, [&](const Pack& it) { return size >= it.leastFileSize; });
    // The next larger one was begun.
    const bool isCut = pack != kPacks.begin() && size > std::prev(pack)->position;
    if (pack == kPacks.end() || isCut) return {.isCut = true};
    Contents contents{.pack = *pack};
    // Levels build on the largest pack only, and only if the file goes on behind their start.
    if (pack != kPacks.begin() || size <= kFirstLevel) return contents;
    Level first(file, kFirstLevel, pack->width * 2, pack->height * 2);
    contents.levels = 1;
    // The second level has no fixed place, so the first is decoded once without pixels to find its
    // end.
    contents.isCut = !first.Apply(nullptr);
    // Rounds up to a whole sector and adds the gap: an end at 0x123456 becomes 0x123800, then
    // 0x129800.
    contents.secondLevel =
        (first.End() + kSectorSize - 1) / kSectorSize * kSectorSize + kGapBeforeSecondLevel;
    if (!contents.isCut && size > contents.secondLevel) contents.levels = 2;
    return contents;
}

void ConvertToRgb(const Rows<uint8_t>& rows) {
    ParallelRows(rows.count, [&](int64_t firstRow, int64_t lastRow) {
        for (auto y = static_cast<int32_t>(firstRow); y < lastRow; ++y) {
            for (int32_t x = 0; x < rows.width; ++x) {
                // With chroma at 156 and 137 both differences are 0 and the pixel is grey: luma
                // 100 gives 140 in all three. From luma 182 on, such a pixel is limited to 255.
                const auto light = static_cast<int>(1.407488 * rows.At(x, y, 0));
                // Both chromas are read before anything is stored, because red, green and blue
                // overwrite the same three samples.
                const int first = rows.At(x, y, 1) - 156;
                const int second = rows.At(x, y, 2) - 137;
                const auto limit = [](int level) {
                    return static_cast<uint8_t>(std::clamp(level, 0, 255));
                };
                rows.At(x, y, 0) = limit(light + static_cast<int>(1.3230336 * second));
                rows.At(x, y, 1) = limit(light + static_cast<int>(-0.3954176 * first) +
                                         static_cast<int>(-0.67392 * second));
                rows.At(x, y, 2) = limit(light + static_cast<int>(2.0360448 * first));
            }
        }
    });
}

class PhotoCdRows : public RowDecoder {
 public:
    explicit PhotoCdRows(Picture picture) : m_picture(std::move(picture)) {
        m_format = {m_picture.Width(), m_picture.Height(), kPlanes, 8, false};
    }

    int32_t DecodeRows(int32_t first, const Rows<uint8_t>& rows, ImageError&) override {
        const Rows<const uint8_t> all = m_picture.All();
        for (int32_t y = 0; y < rows.count; ++y) {
            for (int plane = 0; plane < kPlanes; ++plane) {
                for (int32_t x = 0; x < rows.width; ++x)
                    rows.At(x, y, plane) = all.At(x, first + y, plane);
            }
        }
        return rows.count;
    }
    // The samples have 8 bits, so rows of 16 are refused.
    int32_t DecodeRows(int32_t, const Rows<uint16_t>&, ImageError& result) override {
        result = kReadBadDepth;
        return 0;
    }

 private:
    Picture m_picture;
};

}  // namespace

PhotoCdReader::PhotoCdReader(const std::string& path) : PhotoCdReader(OpenFileSource(path), path) {}

PhotoCdReader::PhotoCdReader(std::shared_ptr<const ByteSource> source, std::string path)
    : ImageReader(std::move(source), std::move(path), false) {}

ImageError PhotoCdReader::ReadImageInfo(ImageFileInfo* info, ReadDepth) {
    if (info) *info = {};
    const std::vector<uint8_t> signature = m_source->ReadBlock(0, kSignatureSize);
    if (signature.empty() || std::ranges::any_of(signature, [](uint8_t b) { return b != 0xFF; }))
        return kReadFailed;
    const Contents contents = FindContents(m_source->ReadBlock(0, m_source->Size()));
    if (contents.isCut) return kReadBadData;
    if (info) {
        // Each level doubles both sides: 768 by 512 becomes 3072 by 2048 with two. The second
        // level's rows aren't decoded here, so damage in them shows only in OpenRows.
        info->info = {contents.pack.width << contents.levels,
                      contents.pack.height << contents.levels,
                      kResolution,
                      kResolution,
                      kPlanes,
                      8};
    }
    return kNoImageError;
}

std::unique_ptr<RowDecoder> PhotoCdReader::OpenRows(ImageError& result) {
    const std::vector<uint8_t> file = m_source->ReadBlock(0, m_source->Size());
    const Contents contents = FindContents(file);
    std::optional<Picture> picture;
    // The pack is valid only if nothing was cut; otherwise its width may be 0.
    if (!contents.isCut) picture = ReadPack(*m_source, contents.pack);
    // Set in advance for every early return below.
    result = kReadBadData;
    if (!picture) return nullptr;
    for (int level = 0; level < contents.levels && !m_usesBaseOnly; ++level) {
        picture = DoublePicture(*picture);
        // Must be taken after the doubling, which replaces the picture and its samples.
        const Rows<uint8_t> rows = picture->All();
        const int64_t position = level == 0 ? kFirstLevel : contents.secondLevel;
        if (!Level(file, position, rows.width, rows.count).Apply(&rows)) return nullptr;
    }
    ConvertToRgb(picture->All());
    result = kNoImageError;
    return std::make_unique<PhotoCdRows>(std::move(*picture));
}

// Refuses targets larger than the largest pack, such as 800 by 500, since the picture without
// levels would have to be enlarged for them.
bool PhotoCdReader::DrawResourceThumbnail(PackedDib& target) {
    if (GetDibWidth(target) > kPacks[0].width || GetDibHeight(target) > kPacks[0].height)
        return false;
    // Has to be set before the rows are started and cleared afterwards, or later reads would yield
    // the small picture while ReadImageInfo states the full size.
    m_usesBaseOnly = true;
    const bool isDrawn = StartRows(0) == kNoImageError && DrawImagePreview(target);
    EndRows();
    m_usesBaseOnly = false;
    return isDrawn;
}

}  // namespace qm
