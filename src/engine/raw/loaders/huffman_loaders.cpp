// Differences between neighbours in codes of different lengths, outside of JPEG streams.
#include <algorithm>
#include <vector>

#include "engine/raw/loaders/crw_codes.h"
#include "engine/raw/loaders/dark_pixels.h"
#include "engine/raw/loaders/huffman_code.h"
#include "engine/raw/loaders/raw_loader.h"

namespace qm {
namespace {

// The packed low bits begin at the first offset. The codes begin at the second, moved back by the
// length of the low bits where there are any.
constexpr int64_t kCrwHeader = 26;
constexpr int64_t kCrwData = 540;

// CRW files with 12 bits have the lowest two in front of the codes. Without them the codes begin at
// once, and these have a 0 behind each 255.
bool HasCanonLowBits(std::span<const uint8_t> file) {
    constexpr size_t kLooked = 16384;
    bool hasStuffing = false;
    for (size_t i = kCrwData; i + 1 < std::min(file.size(), kLooked); ++i) {
        if (file[i] != 0xFF) continue;
        if (file[i + 1] != 0) return true;
        hasStuffing = true;
    }
    // A file without a single 255 in the part looked at counts as having low bits.
    return !hasStuffing;
}

// The differences of the next block of 64 samples.
void DecodeCrwBlock(BitReader<true>& bits, const HuffmanCode& first, const HuffmanCode& others,
                    std::array<int32_t, 64>& differences) {
    differences.fill(0);
    const HuffmanCode* code = &first;
    for (int i = 0; i < 64; ++i) {
        const int32_t leaf = code->Decode(bits);
        code = &others;
        // A leaf of 0 ends the block and leaves the remaining differences at 0. In first place it
        // only means that the first difference is 0.
        if (leaf == 0 && i > 0) break;
        if (leaf == 0xFF) continue;
        // The upper half of a leaf says how many samples to pass over, the lower half how many
        // bits follow: 0x23 at place 1 moves to place 3 and reads 3 bits.
        i += leaf >> 4;
        const int32_t difference = ReadDifference(bits, leaf & 15);
        // Damaged data can run past the block. The bits are used up all the same, but nothing is
        // stored.
        if (i < 64) differences[i] = difference;
    }
}

// Samples that are foretold by the one two columns before, and at the beginning of a row by the one
// two rows above.
class MosaicPredictor {
 public:
    explicit MosaicPredictor(std::array<std::array<uint16_t, 2>, 2> above = {}) : m_above(above) {}
    // Must be called for each row and column in order, since every result is the basis of a later
    // one. Sums wrap around at 16 bits, so a value below 0 comes out very large.
    uint16_t Next(int32_t row, int32_t column, int32_t difference) {
        uint16_t& left = m_left[column & 1];
        // The first two columns also renew `m_above`, for the row two further down. If row 0 has
        // 100 above its column 1 and a difference of -3, then 97 is the start for both column 3
        // and row 2.
        if (column < 2) {
            left = m_above[row & 1][column] =
                static_cast<uint16_t>(m_above[row & 1][column] + difference);
        } else {
            left = static_cast<uint16_t>(left + difference);
        }
        return left;
    }

 private:
    std::array<std::array<uint16_t, 2>, 2> m_above;
    std::array<uint16_t, 2> m_left{};
};

// `number` is 0 to 5, in the order of the table below. A symbol of 57, or 0x39, stands for a
// difference of 9 bits whose lowest 3 are left out.
HuffmanCode NikonCode(int number) {
    struct Code {
        std::array<uint8_t, 16> counts;
        std::array<uint8_t, 15> symbols;
    };
    // With 12 bits, 12 bits after the split row, 12 bits without loss; the same with 14 bits. The
    // upper half of a symbol says how many of the lowest bits are left out.
    static constexpr std::array<Code, 6> kCodes{{
        {{0, 1, 5, 1, 1, 1, 1, 1, 1, 2}, {5, 4, 3, 6, 2, 7, 1, 0, 8, 9, 11, 10, 12}},
        {{0, 1, 5, 1, 1, 1, 1, 1, 1, 2}, {57, 90, 56, 39, 22, 5, 4, 3, 2, 1, 0, 11, 12, 12}},
        {{0, 1, 4, 2, 3, 1, 2}, {5, 4, 6, 3, 7, 2, 8, 1, 9, 0, 10, 11, 12}},
        {{0, 1, 4, 3, 1, 1, 1, 1, 1, 2}, {5, 6, 4, 7, 8, 3, 9, 2, 1, 0, 10, 11, 12, 13, 14}},
        {{0, 1, 5, 1, 1, 1, 1, 1, 1, 1, 2}, {8, 92, 75, 58, 41, 7, 6, 5, 4, 3, 2, 1, 0, 13, 14}},
        {{0, 1, 4, 2, 2, 3, 1, 2}, {7, 6, 8, 5, 9, 4, 10, 3, 11, 12, 2, 0, 1, 13, 14}},
    }};
    const Code& code = kCodes[number];
    return HuffmanCode::FromCounts(code.counts, code.symbols);
}

bool LoadPentax(RawLoad& load, int32_t skippedRows) {
    constexpr std::array<uint8_t, 16> kCounts{0, 2, 3, 1, 1, 1, 1, 1, 1, 2};
    constexpr std::array<uint8_t, 13> kSymbols{3, 4, 2, 5, 1, 6, 0, 7, 8, 9, 10, 11, 12};
    constexpr std::array<uint8_t, 13> kSymbolsOfK2000{1, 2, 0, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12};
    auto& [raw, image, data, progress] = load;
    const bool isK2000 = raw.model == "PENTAX K2000" || raw.model == "PENTAX K-m";
    const HuffmanCode code = HuffmanCode::FromCounts(kCounts, isK2000 ? kSymbolsOfK2000 : kSymbols);
    BitReader<false> bits(data.Bytes(), data.Position());
    // Codes differ in length, so the place where the image begins can only be found by decoding
    // all that comes before it. The predictor is made afterwards and knows nothing of these rows.
    for (int64_t i = 0; i < int64_t{raw.rawWidth} * skippedRows && bits.Missing() == 0; ++i) {
        ReadDifference(bits, code.Decode(bits));
    }
    MosaicPredictor predictor;
    progress.BeginStep(raw.height);
    for (int32_t r = 0; r < raw.height; ++r) {
        if (!progress.CheckRow(r) || bits.Missing() > 0) return false;
        for (int32_t c = 0; c < raw.rawWidth; ++c) {
            const uint16_t value = predictor.Next(r, c, ReadDifference(bits, code.Decode(bits)));
            image.Put(r, c, value);
            // Samples have 12 bits. A sum below 0 is caught here too, as 3 - 5 wraps around to
            // 65534.
            if (value > 4095) return false;  // other data than these
        }
    }
    // Bits missing before the last row have already ended the loop with false, so this notes a
    // shortage in the last row.
    data.NoteMissing(bits.Missing());
    return true;
}

}  // namespace

bool LoadCanonCrwRaw(RawLoad& load) {
    constexpr int kStrip = 8;  // rows that are coded together
    constexpr uint16_t kStart = 512;
    auto& [raw, image, data, progress] = load;
    // A strip of 8 rows must be made up of whole blocks of 64 samples, which takes a width
    // divisible by 8.
    if (raw.rawWidth % 8 != 0) return false;
    const bool hasLowBits = HasCanonLowBits(data.Bytes());
    if (!hasLowBits) raw.maximum = 1023;
    const CrwCode& first = kCrwFirstCodes[raw.crwTable];
    const CrwCode& others = kCrwDifferenceCodes[raw.crwTable];
    const HuffmanCode firstCode = HuffmanCode::FromCounts(first.counts, first.symbols);
    const HuffmanCode otherCode = HuffmanCode::FromCounts(others.counts, others.symbols);
    // Two bits for each sample, so four samples share a byte.
    const int64_t lowBytes = hasLowBits ? int64_t{raw.rawHeight} * raw.rawWidth / 4 : 0;
    BitReader<true> bits(data.Bytes(), kCrwData + lowBytes);

    const size_t width = static_cast<size_t>(raw.rawWidth);
    std::vector<uint16_t> strip(kStrip * width);
    std::vector<uint8_t> low(kStrip * width / 4);
    std::array<int32_t, 64> differences;
    std::array<uint16_t, 2> base{};
    int32_t carry = 0;
    DarkPixels dark(raw);
    progress.BeginStep(raw.rawHeight);
    for (int32_t top = 0; top < raw.rawHeight; top += kStrip) {
        if (!progress.CheckRow(top) || bits.Missing() > 0) return false;
        for (size_t block = 0; block < width / 8; ++block) {
            DecodeCrwBlock(bits, firstCode, otherCode, differences);
            // The first difference of a block is itself coded as the change from that of the block
            // before, across strips as well: 5 and then -2 give 5 and 3.
            carry = differences[0] += carry;
            for (size_t i = 0; i < 64; ++i) {
                // Blocks are runs along the rows, not squares. With a width of 2672, block 41
                // holds the last 48 samples of the first row and the first 16 of the second. The
                // prediction therefore starts anew wherever a row begins, even inside a block.
                const size_t position = block * 64 + i;
                if (position % width == 0) base.fill(kStart);
                strip[position] = base[i & 1] = static_cast<uint16_t>(base[i & 1] + differences[i]);
            }
        }
        if (hasLowBits) {
            // The codes have a reader of their own, so moving `data` to the low bits of this strip
            // doesn't disturb them.
            data.Seek(kCrwHeader + int64_t{raw.rawWidth} * top / 4);
            data.Read(low);
            for (size_t i = 0; i < strip.size(); ++i) {
                // The first sample has the lowest two bits of its byte: 517 with low bits of 2
                // becomes 2070.
                const int value = strip[i] << 2 | (low[i / 4] >> i % 4 * 2 & 3);
                strip[i] =
                    static_cast<uint16_t>(raw.rawWidth == 2672 && value < 512 ? value + 2 : value);
            }
        }
        for (int32_t i = 0; i < kStrip; ++i) {
            const int32_t r = top + i;
            for (int32_t c = 0; c < raw.rawWidth; ++c) {
                const uint16_t value =
                    strip[static_cast<size_t>(i) * width + static_cast<size_t>(c)];
                // Samples outside the image serve to measure the black level. A last strip that
                // reaches below the raster is sorted out here as well.
                if (image.Has(r - raw.topMargin, c - raw.leftMargin)) {
                    image.Put(r - raw.topMargin, c - raw.leftMargin, value);
                } else {
                    dark.Add(r, c, value);
                }
            }
        }
    }
    // Without margins or dark samples, the black level stays as it was described.
    if (raw.width < raw.rawWidth) raw.black = dark.Level().value_or(raw.black);
    data.NoteMissing(bits.Missing());
    return true;
}

bool LoadNikonCompressedRaw(RawLoad& load) {
    constexpr uint8_t kWithoutLoss = 0x46;
    auto& [raw, image, data, progress] = load;
    data.Seek(raw.curveOffset);
    const uint8_t versionA = data.ReadByte(), versionB = data.ReadByte();
    if (versionA == 0x49 || versionB == 0x58) data.Skip(2110);
    // A split row is read only for a version that leaves `number` at 0 or 3, so the `number + 1`
    // used further down stays within the tables.
    const int number = (versionA == kWithoutLoss ? 2 : 0) + (raw.bits == 14 ? 3 : 0);
    std::array<std::array<uint16_t, 2>, 2> above;
    for (auto& row : above) data.ReadWords(row);

    // One entry more than 14 bits can count, so that the last point of a curve, at 16384, has a
    // place. Entries that the file doesn't give keep their own number.
    constexpr size_t kCurve = 16385;
    std::vector<uint16_t> curve(kCurve);
    for (size_t i = 0; i < kCurve; ++i) curve[i] = static_cast<uint16_t>(i);
    const size_t top = (size_t{1} << std::clamp(raw.bits, 1, 14)) & 0x7FFF;
    const size_t points = data.ReadWord();
    const size_t step = points >= 2 ? top / (points - 1) : 0;
    int32_t splitRow = 0;
    if (versionA == 0x44 && versionB == 0x20 && step > 0) {
        // The points are set first, `step` apart, and the gaps then filled in place by straight
        // lines. With 12 bits and 257 points the step is 16; between 100 and 132, the fourth entry
        // after the first is (100 * 12 + 132 * 4) / 16 = 108.
        for (size_t i = 0; i < points; ++i) curve[i * step] = data.ReadWord();
        for (size_t i = 0; i < top; ++i) {
            const size_t u = i % step;
            const size_t next = std::min(i - u + step, kCurve - 1);
            curve[i] = static_cast<uint16_t>((curve[i - u] * (step - u) + curve[next] * u) / step);
        }
        data.Seek(raw.curveOffset + 562);
        splitRow = data.ReadWord();
    } else if (versionA != kWithoutLoss && points <= kCurve) {
        for (size_t i = 0; i < points; ++i) curve[i] = data.ReadWord();
    }

    HuffmanCode code = NikonCode(number);
    BitReader<false> bits(data.Bytes(), raw.dataOffset);
    MosaicPredictor predictor(above);
    progress.BeginStep(raw.height);
    for (int32_t r = 0; r < raw.height; ++r) {
        if (!progress.CheckRow(r) || bits.Missing() > 0) return false;
        // From this row on the codes come from another table, while the predictor goes on with
        // what it has.
        if (splitRow != 0 && r == splitRow) code = NikonCode(number + 1);
        for (int32_t c = 0; c < raw.rawWidth; ++c) {
            const int leaf = code.Decode(bits);
            const int length = leaf & 15, shift = std::min(leaf >> 4, length);
            int32_t difference = 0;
            if (length > 0) {
                const int32_t coded = static_cast<int32_t>(bits.Read(length - shift));
                // Bits that were left out are replaced by the middle of their range. For a leaf of
                // 57, six bits are read: 40 gives 324, while 5 gives 44, whose highest bit of nine
                // is clear, and so becomes 44 - 512 = -468.
                difference = ((coded * 2 + 1) << shift) >> 1;
                if ((difference >> (length - 1) & 1) == 0) {
                    difference += -(1 << length) + (shift == 0 ? 1 : 0);
                }
            }
            const uint16_t value = predictor.Next(r, c, difference);
            // The mask keeps the index inside the curve, even when damaged differences have made
            // the value wrap around.
            image.Put(r, c - raw.leftMargin, curve[value & 0x3FFF]);
        }
    }
    data.NoteMissing(bits.Missing());
    return true;
}

bool LoadPentaxRaw(RawLoad& load) { return LoadPentax(load, 0); }
// Here the rows of the top margin are coded in front of the image and have to be decoded to get
// past them.
bool LoadPentaxTopMarginRaw(RawLoad& load) { return LoadPentax(load, load.raw.topMargin); }

}  // namespace qm
