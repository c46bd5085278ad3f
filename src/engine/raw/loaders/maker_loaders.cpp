// Codes that Sony, Panasonic and Olympus have made up for themselves.
#include <vector>

#include "engine/raw/loaders/huffman_code.h"
#include "engine/raw/loaders/raw_loader.h"
#include "engine/raw/sony_cipher.h"

namespace qm {

bool LoadSonySrfRaw(RawLoad& load) {
    auto& [raw, image, data, progress] = load;
    // One key, in a place that a byte names, hides another one, which hides the samples.
    constexpr int64_t kKeyPlace = 200896, kHeader = 164600;
    data.SetOrder(std::endian::big);
    data.Seek(kKeyPlace);
    const int64_t words = data.ReadByte();
    data.Skip(words * 4 - 1);
    SonyCipher headerCipher(data.ReadLong());
    std::array<uint8_t, 40> header;
    data.Seek(kHeader);
    data.Read(header);
    headerCipher.Decipher(header);
    SonyCipher cipher(*ReadField<uint32_t>(header, 22));

    data.Seek(raw.dataOffset);
    std::vector<uint8_t> row(static_cast<size_t>(raw.rawWidth) * 2);
    progress.BeginStep(raw.height);
    for (int32_t r = 0; r < raw.height; ++r) {
        if (!progress.CheckRow(r)) return false;
        data.Read(row);
        cipher.Decipher(row);
        for (int32_t c = 0; c < raw.rawWidth; ++c) {
            image.Put(r, c - raw.leftMargin,
                      *ReadField<uint16_t>(row, static_cast<size_t>(c) * 2, std::endian::big));
        }
    }
    raw.maximum = 0x3FF0;
    return true;
}

bool LoadSonyArwRaw(RawLoad& load) {
    constexpr int kLongest = 17;
    auto& [raw, image, data, progress] = load;
    BitReader<false> bits(data.Bytes(), data.Position());
    uint16_t sum = 0;
    progress.BeginStep(raw.rawWidth);
    for (int32_t c = raw.rawWidth - 1; c >= 0; --c) {
        if (!progress.CheckRow(raw.rawWidth - 1 - c) || bits.Missing() > 0) return false;
        for (int32_t r = 0; r <= raw.rawHeight; r += 2) {
            if (r == raw.rawHeight) r = 1;  // then the odd rows
            const int start = static_cast<int>(bits.Read(2));
            int length = 4 - start;
            if (start == 1 && bits.Read(1) != 0) length = 0;
            if (start == 0) {
                while (length < kLongest && bits.Read(1) == 0) ++length;
            }
            sum = static_cast<uint16_t>(sum + ReadDifference(bits, length));
            image.Put(r, c, sum);
        }
    }
    data.NoteMissing(bits.Missing());
    return true;
}

bool LoadSonyArw2Raw(RawLoad& load) {
    // 16 bytes hold 16 pixels of one colour: the brightest, the darkest, and how far the others are
    // from that.
    constexpr size_t kBlock = 16;
    auto& [raw, image, data, progress] = load;
    const size_t width = static_cast<size_t>(raw.rawWidth);
    std::vector<uint8_t> row(width + kBlock);  // a damaged block reads into the next one
    progress.BeginStep(raw.height);
    for (int32_t r = 0; r < raw.height; ++r) {
        if (!progress.CheckRow(r)) return false;
        data.Read(std::span(row).first(width));
        int32_t column = 0;
        for (size_t block = 0; column < raw.width - 30 && block + kBlock <= width;
             block += kBlock) {
            const uint32_t head = *ReadField<uint32_t>(row, block, data.Order());
            const int most = head & 0x7FF, least = head >> 11 & 0x7FF;
            const int mostAt = head >> 22 & 15, leastAt = head >> 26 & 15;
            int shift = 0;
            while (shift < 4 && 128 << shift <= most - least) ++shift;
            size_t bit = 30;
            for (int k = 0; k < 16; ++k) {
                int pixel = k == mostAt ? most : least;
                if (k != mostAt && k != leastAt) {
                    const int pair = *ReadField<uint16_t>(row, block + bit / 8, data.Order());
                    pixel = std::min(least + ((pair >> bit % 8 & 0x7F) << shift), 0x7FF);
                    bit += 7;
                }
                image.Put(r, column + 2 * k, raw.Curve(static_cast<uint32_t>(pixel) * 2) >> 1);
            }
            column += column % 2 == 0 ? 1 : 31;
        }
    }
    return true;
}

namespace {

// Bits out of blocks that are read from their end.
class PanasonicBits {
 public:
    static constexpr size_t kBlock = 0x4000;
    // `turned`: this many bytes at the end of each block in the file belong to its start.
    PanasonicBits(const RawData& data, size_t turned)
        : m_file(data.Bytes()), m_next(static_cast<size_t>(data.Position())), m_turned(turned) {}

    int Read(int count) {
        if (m_position == 0) LoadBlock();
        m_position = (m_position - static_cast<uint32_t>(count)) & 0x1FFFF;
        const size_t byte = m_position >> 3 ^ 0x3FF0;
        if (((byte - m_turned) & (kBlock - 1)) >= m_present) ++m_missing;
        const int pair = m_block[byte] | m_block[byte + 1] << 8;
        return pair >> (m_position & 7) & ((1 << count) - 1);
    }
    // How often something was read that isn't there.
    int64_t Missing() const { return m_missing; }

 private:
    void LoadBlock() {
        m_present = std::min(m_file.size() - std::min(m_next, m_file.size()), kBlock);
        m_block.fill(0);
        for (size_t i = 0; i < m_present; ++i) {
            m_block[(i + m_turned) & (kBlock - 1)] = m_file[m_next + i];
        }
        m_next += kBlock;
    }

    std::span<const uint8_t> m_file;
    size_t m_next;
    size_t m_turned;
    size_t m_present = 0;
    std::array<uint8_t, kBlock + 1> m_block{};
    uint32_t m_position = 0;
    int64_t m_missing = 0;
};

}  // namespace

bool LoadPanasonicRaw(RawLoad& load) {
    constexpr int kGroup = 14;
    auto& [raw, image, data, progress] = load;
    if (raw.loadFlags > PanasonicBits::kBlock) return false;
    PanasonicBits bits(data, raw.loadFlags);
    std::array<int, 2> level{}, first{};
    int shift = 0;
    progress.BeginStep(raw.height);
    for (int32_t r = 0; r < raw.height; ++r) {
        if (!progress.CheckRow(r)) return false;
        for (int32_t c = 0; c < raw.rawWidth; ++c) {
            const int place = c % kGroup;
            if (place == 0) level = first = {};
            if (place % 3 == 2) shift = 4 >> (3 - bits.Read(2));
            int& own = level[place & 1];
            if (first[place & 1] != 0) {
                if (const int change = bits.Read(8)) {
                    own -= 0x80 << shift;
                    if (own < 0 || shift == 4) own &= (1 << shift) - 1;
                    own += change << shift;
                }
            } else {
                first[place & 1] = bits.Read(8);
                if (first[place & 1] != 0 || place > 11) own = first[place & 1] << 4 | bits.Read(4);
            }
            image.Put(r, c - raw.leftMargin, own);
        }
    }
    data.NoteMissing(bits.Missing());
    return true;
}

namespace {

// From the pixels to the left, above and above left, of the same colour.
int ForetellOlympus(const RawImageBuffer& image, int32_t row, int32_t column) {
    const int color = image.ColorAt(row, column);
    const auto at = [&](int32_t r, int32_t c) -> int { return image.Pixel(r, c)[color]; };
    if (row < 2 && column < 2) return 0;
    if (row < 2) return at(row, column - 2);
    if (column < 2) return at(row - 2, column);
    const int west = at(row, column - 2), north = at(row - 2, column);
    const int corner = at(row - 2, column - 2);
    const int toWest = std::abs(west - corner), toNorth = std::abs(north - corner);
    if ((west < corner && corner < north) || (north < corner && corner < west)) {
        return toWest > 32 || toNorth > 32 ? west + north - corner : (west + north) >> 1;
    }
    return toWest > toNorth ? west : north;
}

}  // namespace

bool LoadOlympusRaw(RawLoad& load) {
    constexpr int kHeader = 7;
    constexpr int kMostZeros = 12;
    struct Carry {
        int64_t last = 0, mean = 0, quiet = 0;
    };
    auto& [raw, image, data, progress] = load;
    BitReader<false> bits(data.Bytes(), data.Position() + kHeader);
    progress.BeginStep(raw.height);
    for (int32_t r = 0; r < raw.height; ++r) {
        if (!progress.CheckRow(r) || bits.Missing() > 0) return false;
        std::array<Carry, 2> carries;
        for (int32_t c = 0; c < raw.rawWidth; ++c) {
            Carry& carry = carries[c & 1];
            int length = carry.quiet < 3 ? 4 : 2;
            int shift = carry.quiet < 3 ? 6 : 2;
            for (; (carry.last & 0xFFFF) >> shift != 0; ++shift) ++length;
            const int64_t sign = -static_cast<int64_t>(bits.Read(1));
            const int64_t low = bits.Read(2);
            int64_t high = 0;
            while (high < kMostZeros && bits.Read(1) == 0) ++high;
            if (high == kMostZeros) high = bits.Read(16 - length) >> 1;
            carry.last = bits.Read(length) | high << length;
            const int64_t difference = (carry.last ^ sign) + carry.mean;
            carry.mean = (difference * 3 + carry.mean) >> 5;
            carry.quiet = carry.last > 16 ? 0 : carry.quiet + 1;
            if (c < raw.width) {
                image.Put(r, c, ForetellOlympus(image, r, c) + (difference * 4 | low));
            }
        }
    }
    data.NoteMissing(bits.Missing());
    return true;
}

}  // namespace qm
