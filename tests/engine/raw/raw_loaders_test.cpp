// Every way of storing samples: a small encoder for each writes samples that the loader must find
// again.
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>

#include "engine/raw/camera_models.h"
#include "engine/raw/loaders/crw_codes.h"
#include "engine/raw/loaders/raw_loader.h"
#include "engine/raw/sony_cipher.h"
#include "stored_samples.h"

namespace qm {
namespace {

using test::BitWriter;
using test::CodeWord;
using test::kHeight;
using test::kWidth;
using test::Load;
using test::Stored;

// Checks the raw loaders by writing files in memory and loading them again. An encoder sets the
// geometry in s.raw, lets MakeSamples fill the sensor raster, and then writes those samples to
// s.file in one form of storing. The table of cases pairs encoders with loaders, and the mosaic
// test compares the loaded pixels with the raster, then loads damaged and shortened files.
// Geometry that shapes the raster has to be set before MakeSamples; a field changed later only
// tells the loader how to read the file. Two further tests build their input themselves and look
// only at whether it is accepted.
std::vector<int32_t> Rows(int32_t first, int32_t last, int32_t step = 1) {
    std::vector<int32_t> rows;
    for (int32_t r = first; r < last; r += step) rows.push_back(r);
    return rows;
}

// Reverses the bytes of each group.
void SwapGroups(std::vector<uint8_t>& bytes, size_t size) {
    // Bytes at the end that do not fill a whole group stay as they are.
    for (size_t i = 0; i + size <= bytes.size(); i += size) {
        std::reverse(bytes.begin() + i, bytes.begin() + i + size);
    }
}

// Writes the code for the length of the difference, then as many bits of the difference itself. A
// length without a code makes at() throw, so a table has to cover all lengths that the samples can
// give.
void WriteDifference(BitWriter& writer, std::map<int, CodeWord>& codes, int difference) {
    const int length = test::DifferenceLength(difference);
    writer.Write(codes.at(length).bits, codes.at(length).length);
    writer.Write(test::DifferenceBits(difference, length), length);
}

// Differences to the sample two columns before, at the beginning of a row to the one two rows
// above.
void EncodeTwoByTwo(Stored& s, std::map<int, CodeWord> codes) {
    BitWriter writer(s.file);
    for (int32_t r = 0; r < s.sensor.height; ++r) {
        for (int32_t c = 0; c < s.sensor.width; ++c) {
            // The first two samples of the first two rows have neither neighbour and count from 0.
            const int before = c >= 2 ? s.sensor.At(r, c - 2) : r >= 2 ? s.sensor.At(r - 2, c) : 0;
            WriteDifference(writer, codes, s.sensor.At(r, c) - before);
        }
    }
    writer.Finish();
}

void EncodeSlicedJpeg(Stored& s) {
    s.raw.rawWidth = 72;
    s.raw.leftMargin = 6;
    s.raw.bits = 14;
    s.raw.maximum = 16383;
    // Two slices of 20 columns and a last one of 32 make up the 72 columns.
    s.raw.sliceWidths = {2, 20, 32};
    s.MakeSamples(14);
    std::vector<uint16_t> stream;
    // The stream holds one whole slice after another. Its sample 20 is therefore row 1, column 0
    // of the raster, not row 0, column 20.
    for (const auto& [left, right] : {std::pair{0, 20}, {20, 40}, {40, 72}}) {
        for (int32_t r = 0; r < kHeight; ++r) {
            for (int32_t c = left; c < right; ++c) stream.push_back(s.sensor.At(r, c));
        }
    }
    // The stream calls itself 36 wide with two components, which gives 72 samples a line, as many
    // as a raster row, though its lines do not match the rows.
    s.file = test::EncodeLosslessJpeg(stream, 36, kHeight, 2, 14);
}

void EncodeCrw(Stored& s) {
    s.raw.crwTable = 1;
    s.raw.rawWidth = 80;
    s.raw.leftMargin = 10;
    s.MakeSamples(12, 900);
    std::map<int, CodeWord> first =
        test::BuildCodes(kCrwFirstCodes[1].counts, kCrwFirstCodes[1].symbols);
    std::map<int, CodeWord> others =
        test::BuildCodes(kCrwDifferenceCodes[1].counts, kCrwDifferenceCodes[1].symbols);
    // A difference of 0 can only be skipped together with the next one; leave none.
    for (size_t i = 2; i < s.sensor.samples.size(); ++i) {
        uint16_t& sample = s.sensor.samples[i];
        // Only the upper ten bits are coded as differences, so they have to differ from those two
        // samples before. Going upwards through the raster, the earlier sample already has its
        // final value.
        if (i % 80 >= 2 && sample >> 2 == s.sensor.samples[i - 2] >> 2) sample ^= 4;
        // 512 is the level each row starts from, so a sample at the beginning of a row must avoid
        // it as well.
        if (sample >> 2 == 512) sample += 4;
        // The step before can bring back equality. With 513 two samples before and 513 here, the
        // levels go from 512 to 513 and finally to 514.
        if (i % 80 >= 2 && sample >> 2 == s.sensor.samples[i - 2] >> 2) sample += 4;
    }
    s.file.assign(26, 0);
    // The lowest two bits of four samples share a byte, the first sample in the lowest place: low
    // bits 1, 2, 3, 0 give 1 + 8 + 48 = 57.
    for (size_t i = 0; i < s.sensor.samples.size(); i += 4) {
        int low = 0;
        for (size_t k = 0; k < 4; ++k) low |= (s.sensor.samples[i + k] & 3) << 2 * k;
        s.file.push_back(static_cast<uint8_t>(low));
    }
    // This puts the beginning of the codes 540 bytes plus the block of low bits into the file.
    s.file.resize(540 + s.sensor.samples.size() / 4);
    s.file.back() = 1;  // the loader tells files with low bits by a pair like this
    s.file[s.file.size() - 2] = 0xFF;
    BitWriter writer(s.file, true);
    // One level for even and one for odd columns. The carry belongs to the blocks of 64 samples
    // and runs on through the whole image.
    std::array<int, 2> base{};
    int carry = 0;
    for (size_t i = 0; i < s.sensor.samples.size(); ++i) {
        // Rows have 80 samples and blocks 64, so this reset can fall in the middle of a block.
        if (i % 80 == 0) base = {512, 512};
        const int level = s.sensor.samples[i] >> 2;
        int difference = level - std::exchange(base[i & 1], level);
        // The first difference of a block is written relative to the first one of the block
        // before, while carry keeps the full value. First differences of 5 and then 8 are written
        // as 5 and 3.
        if (i % 64 == 0) difference -= std::exchange(carry, difference);
        WriteDifference(writer, i % 64 == 0 ? first : others, difference);
    }
    writer.Finish();
}

void EncodeNikon(Stored& s) {
    constexpr std::array<uint8_t, 16> kCounts{0, 1, 4, 2, 3, 1, 2};
    // The symbols are the lengths 0 to 12, enough for any difference between two samples of 12
    // bits. The counts say how many codes there are of 1 bit, 2 bits and so on: one of 2 bits for
    // length 5, then four of 3 bits.
    constexpr std::array<uint8_t, 13> kSymbols{5, 4, 6, 3, 7, 2, 8, 1, 9, 0, 10, 11, 12};
    s.MakeSamples(12);
    s.file = {0x46, 0x30, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0};  // without loss, all starting levels 0
    // Must equal the size of the header above, since the codes are appended right behind it.
    s.raw.dataOffset = 12;
    EncodeTwoByTwo(s, test::BuildCodes(kCounts, kSymbols));
}

// The same differences as for Nikon, but with another code table and no header, so the codes begin
// at the first byte.
void EncodePentax(Stored& s) {
    constexpr std::array<uint8_t, 16> kCounts{0, 2, 3, 1, 1, 1, 1, 1, 1, 2};
    constexpr std::array<uint8_t, 13> kSymbols{3, 4, 2, 5, 1, 6, 0, 7, 8, 9, 10, 11, 12};
    s.MakeSamples(12);
    EncodeTwoByTwo(s, test::BuildCodes(kCounts, kSymbols));
}

void EncodeCanon600(Stored& s, int32_t model) {
    s.raw.modelId = model;
    s.raw.height = s.raw.rawHeight = 49;
    s.MakeSamples(10);
    // All even rows come first, then the odd ones. With 49 rows the first field has 25 and the
    // second 24.
    std::vector<int32_t> rows = Rows(0, 49, 2);
    for (const int32_t r : Rows(1, 49, 2)) rows.push_back(r);
    s.file = s.PackRows(10, rows);
    // The packed bits are stored in words of two bytes with the bytes exchanged.
    SwapGroups(s.file, 2);
    if (model != camera::kPowerShot600) return;
    // This one keeps the lowest bits of four samples in a byte of their own.
    s.file.clear();
    for (const int32_t r : rows) {
        for (int32_t c = 0; c < kWidth; c += 8) {
            std::array<int, 8> p;
            for (int32_t k = 0; k < 8; ++k) p[k] = s.sensor.At(r, c + k);
            // Eight samples take ten bytes. The second half keeps its low bits in mirrored order,
            // with sample 7 on top. A first sample of 679 gives the byte 169 and puts its low
            // bits, 3, at the top of lowA.
            const int lowA = (p[0] & 3) << 6 | (p[1] & 3) << 4 | (p[2] & 3) << 2 | (p[3] & 3);
            const int lowB = (p[7] & 3) << 6 | (p[6] & 3) << 4 | (p[5] & 3) << 2 | (p[4] & 3);
            for (const int byte : {p[0] >> 2, lowA, p[1] >> 2, p[2] >> 2, p[3] >> 2, p[4] >> 2,
                                   p[5] >> 2, p[6] >> 2, p[7] >> 2, lowB}) {
                s.file.push_back(static_cast<uint8_t>(byte));
            }
        }
    }
}

void EncodeOlympusPacked(Stored& s) {
    s.MakeSamples(12);
    // The samples have 12 bits, but the maximum is given on a scale 16 times as large.
    s.raw.maximum = 4095 << 4;
    for (int32_t r = 0; r < kHeight; ++r) {
        const size_t start = s.file.size();
        for (int32_t c = 0; c < kWidth; c += 2) {
            const int a = s.sensor.At(r, c), b = s.sensor.At(r, c + 1);
            // Every 16th byte of a row is a filler. Five pairs take 15 bytes, so the filler always
            // falls between two pairs and never inside one.
            if ((s.file.size() - start) % 16 == 15) s.file.push_back(0xAA);
            // Two samples in three bytes, the low bits first: 0x123 and 0x456 become 0x23, 0x61,
            // 0x45. The cast drops the upper bits of b from the middle byte.
            for (const int byte : {a, a >> 8 | b << 4, b >> 4})
                s.file.push_back(static_cast<uint8_t>(byte));
        }
        // Ten samples take 16 bytes with their filler, so 64 columns take 102.
        s.file.resize(start + kWidth * 16 / 10);
    }
}

// Writes each sample as its distance from an expected value, with a code whose length follows the
// sizes of earlier distances. The loader has to rebuild the same state from what it has read, so
// each step here may use only samples and sizes that come earlier in the stream.
void EncodeOlympus(Stored& s) {
    s.MakeSamples(12);
    s.file.assign(7, 0);
    BitWriter writer(s.file);
    for (int32_t r = 0; r < kHeight; ++r) {
        // The state is kept apart for even and odd columns and starts anew in each row.
        int64_t last[2]{}, mean[2]{}, quiet[2]{};
        for (int32_t c = 0; c < kWidth; ++c) {
            const int k = c & 1;
            const auto at = [&](int32_t y, int32_t x) { return int{s.sensor.At(y, x)}; };
            int expected = 0;
            // At the edges only one neighbour exists, at most: the one to the left in the first
            // two rows, the one above in the first two columns.
            if (r < 2 || c < 2) {
                if (c >= 2) expected = at(r, c - 2);
                if (r >= 2) expected = at(r - 2, c);
            } else {
                const int w = at(r, c - 2), n = at(r - 2, c), nw = at(r - 2, c - 2);
                const bool isBetween = (w < nw && nw < n) || (n < nw && nw < w);
                const int dw = std::abs(w - nw), dn = std::abs(n - nw);
                // If nw lies strictly between w and n, the slope is continued when steep and
                // averaged when flat. With nw = 100 and w = 90, n = 150 gives 140 and n = 120
                // gives 105. Otherwise the neighbour that is further from nw is taken.
                expected = !isBetween              ? (dw > dn ? w : n)
                           : std::max(dw, dn) > 32 ? w + n - nw
                                                   : (w + n) >> 1;
            }
            int length = quiet[k] < 3 ? 4 : 2;
            // Finds the number of low bits from the last size. With quiet below 3 and a last size
            // of 100, the shift goes from 6 to 7 and the length from 4 to 5.
            for (int shift = quiet[k] < 3 ? 6 : 2; last[k] >> shift != 0; ++shift) ++length;
            const int64_t rest = s.sensor.At(r, c) - expected;
            // The lowest two bits of the rest travel uncoded, and the shift rounds down, so that
            // the parts fit together again: -5 splits into -2 and 3, as -2 * 4 + 3 = -5.
            const int64_t difference = (rest >> 2) - mean[k];
            // Negative differences are counted from -1, so that 0 and -1 both have size 0 and no
            // size is wasted on a second zero.
            const int64_t size = difference < 0 ? -difference - 1 : difference;
            writer.Write(difference < 0, 1);
            writer.Write(static_cast<uint32_t>(rest & 3), 2);
            const int high = static_cast<int>(size >> length);
            // The upper part is written as that many zeros and a one. From 12 on, twelve zeros
            // announce that it follows as a plain number instead.
            if (high < 12) {
                writer.Write(1, high + 1);
            } else {
                writer.Write(0, 12);
                writer.Write(static_cast<uint32_t>(high) << 1, 16 - length);
            }
            writer.Write(static_cast<uint32_t>(size), length);
            mean[k] = ((rest >> 2) * 3 + mean[k]) >> 5;
            last[k] = size;
            // Three sizes of 16 or less in a row allow the shorter codes; a single larger one ends
            // that.
            quiet[k] = size > 16 ? 0 : quiet[k] + 1;
        }
    }
    writer.Finish();
}

void EncodeSrf(Stored& s) {
    s.MakeSamples(14);
    s.file.assign(201000, 0);
    s.file[200896] = 3;  // the first key stands three numbers further
    const uint32_t keyA = 0x12345678, keyB = 0x9ABCDEF1;
    // The position follows from the byte set above: 200896 + 3 * 4 = 200908. This key is stored
    // with its highest byte first, the second one with its lowest byte first.
    for (int i = 0; i < 4; ++i) s.file[200908 + i] = static_cast<uint8_t>(keyA >> (24 - 8 * i));
    std::vector<uint8_t> header(40);
    for (int i = 0; i < 4; ++i)
        header[22 + static_cast<size_t>(i)] = static_cast<uint8_t>(keyB >> 8 * i);
    // Deciphering also serves to encipher here, which relies on a second run with the same key
    // undoing the first. The first key covers the header, and the header holds the second key,
    // which covers the samples.
    SonyCipher(keyA).Decipher(header);
    std::ranges::copy(header, s.file.begin() + 164600);
    s.raw.dataOffset = static_cast<int64_t>(s.file.size());
    for (const uint16_t sample : s.sensor.samples) s.PutWord(sample);
    SonyCipher(keyB).Decipher(std::span(s.file).subspan(201000));
}

void EncodeArw(Stored& s) {
    s.MakeSamples(12);
    BitWriter writer(s.file);
    // One running value for the whole image. It is not reset between columns, so the first sample
    // of a column is coded against the last one of the column to its right.
    int before = 0;
    std::vector<int32_t> rows = Rows(0, kHeight, 2);
    for (const int32_t r : Rows(1, kHeight, 2)) rows.push_back(r);
    for (int32_t c = kWidth - 1; c >= 0; --c) {
        for (const int32_t r : rows) {
            const int difference = s.sensor.At(r, c) - std::exchange(before, s.sensor.At(r, c));
            const int length = test::DifferenceLength(difference);
            constexpr std::array<CodeWord, 4> kShort{
                {{0b011, 3}, {0b11, 2}, {0b10, 2}, {0b010, 3}}};
            // From length 4 on the code is a row of zeros closed by a one: length 4 is 001 and
            // length 6 is 00001. None of these begins with one of the four short codes.
            const CodeWord code = length < 4 ? kShort[length] : CodeWord{1, length - 1};
            writer.Write(code.bits, code.length);
            writer.Write(test::DifferenceBits(difference, length), length);
        }
    }
    writer.Finish();
}

void EncodeArw2(Stored& s) {
    s.MakeSamples(11, 120);
    for (int32_t r = 0; r < kHeight; ++r) {
        // Each block takes 16 samples of the same column parity: columns 0 to 30, 1 to 31, 32 to
        // 62 and 33 to 63.
        for (const int32_t start : {0, 1, 32, 33}) {
            std::array<uint32_t, 16> pixels;
            for (int32_t k = 0; k < 16; ++k) pixels[k] = s.sensor.At(r, start + 2 * k);
            // The block stores both extremes in full and the others as distances from the
            // smallest. The samples of a block must not all be equal: most and least would then be
            // the same place, and 15 distances would be left where 14 have room.
            const size_t most =
                static_cast<size_t>(std::ranges::max_element(pixels) - pixels.begin());
            const size_t least =
                static_cast<size_t>(std::ranges::min_element(pixels) - pixels.begin());
            std::array<uint8_t, 16> block{};
            size_t position = 0;
            const auto put = [&](uint32_t value, int count) {  // the lowest bit first
                for (int i = 0; i < count; ++i, ++position) {
                    block[position / 8] |= static_cast<uint8_t>((value >> i & 1) << position % 8);
                }
            };
            put(pixels[most], 11);
            put(pixels[least], 11);
            put(static_cast<uint32_t>(most), 4);
            put(static_cast<uint32_t>(least), 4);
            for (size_t k = 0; k < 16; ++k) {
                // Two values of 11 bits, two places of 4 and 14 distances of 7 fill the 128 bits
                // exactly. The spread within a block has to stay below 128.
                if (k != most && k != least) put(pixels[k] - pixels[least], 7);
            }
            s.file.insert(s.file.end(), block.begin(), block.end());
        }
    }
    // A file in this byte order begins so; the loader's data begin behind it.
    s.file.insert(s.file.begin(), {'I', 'I', 0, 0});
    s.raw.dataOffset = 4;
}

void EncodePanasonic(Stored& s) {
    s.raw.rawWidth = 70;  // whole groups of 14
    s.MakeSamples(12, 100);
    BitWriter writer(s.file);
    for (int32_t r = 0; r < kHeight; ++r) {
        // A group of 14 samples takes 16 bytes: two samples of 12 bits, twelve differences of 8
        // bits and four shifts of 2 bits.
        for (int32_t c = 0; c < 70; ++c) {
            const int place = c % 14, sample = s.sensor.At(r, c);
            if (place % 3 == 2) writer.Write(0, 2);  // differences as they are
            if (place < 2) {
                writer.Write(static_cast<uint32_t>(sample), 12);
            } else {
                const int difference = sample - s.sensor.At(r, c - 2);
                // A byte of 0 stands for no change. A difference of -128 would give the same byte,
                // so neighbours of one parity may differ by 127 at most; -3 becomes 125.
                writer.Write(difference == 0 ? 0 : static_cast<uint32_t>(difference + 128), 8);
            }
        }
    }
    // Has to come before the padding and the rotation, while the groups still begin at multiples
    // of 16.
    SwapGroups(s.file, 16);
    s.file.resize((s.file.size() + 0x3FFF) / 0x4000 * 0x4000);
    // The blocks are cut at another place than they begin.
    s.raw.loadFlags = 0x2008;
    for (size_t i = 0; i < s.file.size(); i += 0x4000) {
        // The bytes from 0x2008 on move to the front, and the old beginning of the block ends up
        // at 0x1FF8.
        std::rotate(s.file.begin() + i, s.file.begin() + i + 0x2008, s.file.begin() + i + 0x4000);
    }
}

void EncodeKodak(Stored& s) {
    s.raw.width = s.raw.rawWidth = 300;  // a whole block and a part
    s.MakeSamples(12);
    for (int32_t r = 0; r < kHeight; ++r) {
        // Each block stands alone: its first two samples are coded against 0, even where the row
        // has samples before them.
        for (const auto& [start, end] : {std::pair{0, 256}, {256, 300}}) {
            std::vector<int> differences;
            for (int32_t c = start; c < end; ++c) {
                differences.push_back(s.sensor.At(r, c) -
                                      (c - 2 < start ? 0 : s.sensor.At(r, c - 2)));
            }
            for (size_t i = 0; i < differences.size(); i += 2) {
                // The lengths of a block come before its bits, two in a byte with the earlier one
                // in the low half: 5 and 9 give 0x95.
                s.file.push_back(
                    static_cast<uint8_t>(test::DifferenceLength(differences[i]) |
                                         test::DifferenceLength(differences[i + 1]) << 4));
            }
            // The flag is set for the block of 44 samples only. Its lengths take 22 bytes, which
            // is not a multiple of four, unlike the 128 bytes of a full block.
            s.PutKodakBits(differences, differences.size() % 8 == 4);
        }
    }
}

void EncodeDc120(Stored& s) {
    s.raw.width = s.raw.rawWidth = 848;
    s.MakeSamples(8);
    constexpr std::array<int, 4> kStart{0, 636, 424, 212}, kStep{162, 192, 187, 92};
    for (int r = 0; r < kHeight; ++r) {
        std::array<uint8_t, 848> row;
        for (int c = 0; c < 848; ++c) {
            // Each row is stored turned by an amount that depends on its number. Row 1 starts at
            // 636 + 192 = 828, so its column 20 wraps round to place 0. The 848 columns reach
            // every place once, which fills the array completely.
            row[(kStart[r % 4] + r * kStep[r % 4] + c) % 848] =
                static_cast<uint8_t>(s.sensor.At(r, c));
        }
        s.file.insert(s.file.end(), row.begin(), row.end());
    }
}

void EncodePhaseOne(Stored& s) {
    s.raw.rawWidth = 70;
    s.raw.leftMargin = 3;
    s.MakeSamples(16);
    constexpr int kMask = 0x5555, kKeyA = 0x1234, kKeyB = 0x8765;
    s.PutWord(kKeyA);
    s.PutWord(kKeyB);
    s.raw.dataOffset = 4;
    for (size_t i = 0; i < s.sensor.samples.size(); i += 2) {
        const int a = s.sensor.samples[i], b = s.sensor.samples[i + 1];
        // Two neighbours exchange every other bit before each word is combined with its key. For a
        // = 0xFFFF and b = 0 the words are 0x5555 and 0xAAAA before that step.
        s.PutWord(((a & kMask) | (b & ~kMask)) ^ kKeyA);
        s.PutWord(((a & ~kMask) | (b & kMask)) ^ kKeyB);
    }
}

// One form of storing. The encoder receives a fresh Stored and need not set the loader, because
// the test does so afterwards.
struct LoaderCase {
    const char* name;
    RawLoader loader;
    std::function<void(Stored&)> encode;
};

// An encoder for this table also has to leave data that the loader needs in the second half of its
// file, or the check with the shortened file fails.
const LoaderCase kMosaicCases[] = {
    {"lossless JPEG in slices", RawLoader::kLosslessJpeg, EncodeSlicedJpeg},
    {"words with margins", RawLoader::kWords,
     [](Stored& s) {
         s.raw.rawWidth = 70;
         s.raw.leftMargin = 4;
         s.raw.rawHeight = 51;
         s.raw.topMargin = 3;
         s.MakeSamples(16);
         for (const uint16_t sample : s.sensor.samples) s.PutWord(sample);
     }},
    {"12 bits with spare bytes after rows", RawLoader::kPacked12,
     [](Stored& s) {
         s.MakeSamples(12);
         for (int32_t r = 0; r < kHeight; ++r) {
             s.Append(s.PackRows(12, {r}));
             s.Append({1, 2, 3});
         }
         // Here rawWidth is the length of a row in bytes, 99 for 64 columns. It must be set after
         // MakeSamples, which would otherwise see it as a number of samples.
         s.raw.rawWidth = kWidth * 3 / 2 + 3;
     }},
    {"12 bits in long words, even rows first", RawLoader::kPacked12Words,
     [](Stored& s) {
         s.raw.loadFlags = 2;
         s.MakeSamples(12);
         s.file = s.PackRows(12, Rows(0, kHeight, 2));
         s.Append(s.PackRows(12, Rows(1, kHeight, 2)));
     }},
    {"12 bits in groups of three bytes", RawLoader::kPacked,
     [](Stored& s) {
         s.raw.loadFlags = 0x10;
         s.MakeSamples(12);
         for (size_t i = 0; i < s.sensor.samples.size(); i += 2) {
             // The earlier sample takes the low 12 bits, and the lowest byte goes out first.
             const int pair = s.sensor.samples[i + 1] << 12 | s.sensor.samples[i];
             for (const int shift : {0, 8, 16})
                 s.file.push_back(static_cast<uint8_t>(pair >> shift));
         }
     }},
    {"Pentax", RawLoader::kPentax, EncodePentax},
    {"Pentax with rows above the image", RawLoader::kPentaxTopMargin,
     [](Stored& s) {
         constexpr int32_t kRowsAbove = 2;
         s.MakeSamples(12);
         const std::vector<uint8_t> zeros(kWidth * kRowsAbove * 4 / 8, 0xCC);  // difference 0: 1100
         s.file = zeros;
         // The image is encoded separately, so that its first rows count from 0 as without rows
         // above. The test compares with the samples of s, so both calls of MakeSamples must give
         // the same ones.
         Stored image;
         EncodePentax(image);
         s.Append(image.file);
         s.raw.topMargin = kRowsAbove;
     }},
    {"bytes", RawLoader::kBytes,
     [](Stored& s) {
         s.MakeSamples(8);
         for (const uint16_t sample : s.sensor.samples)
             s.file.push_back(static_cast<uint8_t>(sample));
     }},
    {"Canon CRW", RawLoader::kCanonCrw, EncodeCrw},
    {"PowerShot 600", RawLoader::kCanon600,
     [](Stored& s) { EncodeCanon600(s, camera::kPowerShot600); }},
    {"PowerShot A5", RawLoader::kCanon600, [](Stored& s) { EncodeCanon600(s, 51); }},
    {"Nikon packed, two fields", RawLoader::kNikonPacked,
     [](Stored& s) {
         s.raw.model = "E5000";
         s.MakeSamples(12);
         s.file = s.PackRows(12, Rows(0, kHeight, 2));
         s.Append(s.PackRows(12, Rows(1, kHeight, 2)));
     }},
    {"Nikon compressed", RawLoader::kNikonCompressed, EncodeNikon},
    {"10 bits, two fields of an odd height", RawLoader::kPacked10,
     [](Stored& s) {
         s.raw.height = s.raw.rawHeight = 49;
         s.MakeSamples(10);
         for (int32_t i = 0; i < 49; ++i) {
             // Gives the even rows and then the odd ones, because 49 is odd: i = 24 is row 48, and
             // i = 25 is 50 % 49 = row 1.
             s.Append(s.PackRows(10, {2 * i % 49}));
             s.Append(std::vector<uint8_t>(28));
         }
     }},
    {"12 bits, the odd rows in a block of their own", RawLoader::kPacked12Interlaced,
     [](Stored& s) {
         s.MakeSamples(12);
         s.file = s.PackRows(12, Rows(0, kHeight, 2));
         // The first field has to fit into 4096 bytes, as resize would cut off anything beyond.
         // The same holds for the two fields at fixed places below.
         s.file.resize(4096);
         s.Append(s.PackRows(12, Rows(1, kHeight, 2)));
         SwapGroups(s.file, 4);
     }},
    {"12 bits, two fields at fixed places", RawLoader::kTwoField12,
     [](Stored& s) {
         s.MakeSamples(12);
         s.file = s.PackRows(12, Rows(0, kHeight, 2));
         s.file.resize(4096);
         s.Append(s.PackRows(12, Rows(1, kHeight, 2)));
     }},
    {"Olympus packed", RawLoader::kOlympusPacked12, EncodeOlympusPacked},
    {"Olympus", RawLoader::kOlympus, EncodeOlympus},
    {"Sony SRF", RawLoader::kSonySrf, EncodeSrf},
    {"Sony ARW", RawLoader::kSonyArw, EncodeArw},
    {"Sony ARW 2", RawLoader::kSonyArw2, EncodeArw2},
    {"Panasonic", RawLoader::kPanasonic, EncodePanasonic},
    {"DC20", RawLoader::kDc20,
     [](Stored& s) {
         s.raw.model = "DC20";
         s.MakeSamples(8);
         for (const uint16_t sample : s.sensor.samples)
             s.file.push_back(static_cast<uint8_t>(sample));
     }},
    {"Kodak", RawLoader::kKodak65000, EncodeKodak},
    {"DC120", RawLoader::kDc120, EncodeDc120},
    {"Eyelike", RawLoader::kEyelike,
     [](Stored& s) {
         s.MakeSamples(16);
         s.file.assign(92, 0);
         // The two numbers describe the layout that follows: 200 bytes of samples, then 6 bytes to
         // skip. They end at 92 + 8 = 100, where the data begin.
         s.PutLong(200);
         s.PutLong(6);
         s.raw.dataOffset = 100;
         for (size_t i = 0; i < s.sensor.samples.size(); ++i) {
             if (i > 0 && i % 100 == 0) s.Append({9, 9, 9, 9, 9, 9});
             s.PutWord(s.sensor.samples[i]);
         }
     }},
    {"Phase One", RawLoader::kPhaseOne, EncodePhaseOne},
};

TEST(RawLoaders, FindTheSamplesOfAMosaicInAllFormsOfStoring) {
    for (const LoaderCase& test : kMosaicCases) {
        SCOPED_TRACE(test.name);
        Stored s;
        test.encode(s);
        s.raw.loader = test.loader;
        RawImageBuffer image;
        ASSERT_TRUE(Load(s, image));
        // Loader "Pentax with rows above" skips them; all others count margins in the raster.
        const int32_t top = test.loader == RawLoader::kPentaxTopMargin ? 0 : s.raw.topMargin;
        int wrong = 0;
        for (int32_t r = 0; r < s.raw.height; ++r) {
            for (int32_t c = 0; c < s.raw.width; ++c) {
                const uint16_t stored = s.sensor.At(r + top, c + s.raw.leftMargin);
                // Only the colour that the mosaic has at this place is compared. Counting the
                // errors gives one message for a form of storing instead of one for each pixel.
                wrong += image.Pixel(r, c)[image.ColorAt(r, c)] != stored;
            }
        }
        EXPECT_EQ(wrong, 0);

        // Damaged data may give any picture, or none.
        Stored damaged = s;
        // A fixed seed makes the damage the same in each run, so a failure can be repeated.
        std::minstd_rand random(11);
        for (int i = 0; i < 40; ++i) {
            for (int k = 0; k < 4; ++k) {
                damaged.file[(random() >> 4) % damaged.file.size()] =
                    static_cast<uint8_t>(random() >> 8);
            }
            // The damage to the file adds up over the rounds, but the description starts afresh,
            // whatever the round before left in it.
            damaged.raw = s.raw;
            // The result is ignored on purpose; what counts is that the loader comes back at all.
            Load(damaged, image);
        }

        // A file that was cut off is no picture.
        s.file.resize(
            std::max<size_t>(s.file.size() / 2, static_cast<size_t>(s.raw.dataOffset) + 1));
        // The cut leaves at least one byte of data. For Sony SRF half the file would end before
        // the samples begin, so it is cut at 201001 instead.
        EXPECT_FALSE(Load(s, image));
    }
}

// Scanner programs write such files, without a mosaic.
TEST(RawLoaders, KeepTheBlackEdgeOfAScan) {
    constexpr int32_t kSide = 200;
    Stored s;
    s.raw.loader = RawLoader::kDng;
    // The whole image is a single tile, which starts at the first byte of the file.
    s.raw.width = s.raw.rawWidth = s.raw.tileWidth = kSide;
    s.raw.height = s.raw.rawHeight = s.raw.tileLength = kSide;
    s.raw.filters = 0;
    s.raw.samplesPerPixel = 3;
    s.raw.bits = 16;
    s.raw.segments = {{.offset = 0}};
    s.file.resize(size_t{kSide} * kSide * 6);
    // Three samples of two bytes make 240000 bytes. The first 60000, which are 50 rows, get a
    // value and the other 150 rows stay black; they must not be taken for missing data.
    std::fill_n(s.file.begin(), s.file.size() / 4, uint8_t{9});
    RawImageBuffer image;
    EXPECT_TRUE(Load(s, image));
}

// Every sample has a place, but not in a raster of another size.
TEST(RawLoaders, RefuseAStreamThatFillsTheRasterOtherwise) {
    for (const int components : {1, 2, 4}) {
        Stored s;
        s.raw.loader = RawLoader::kLosslessJpeg;
        s.MakeSamples(12);
        // One and two components give kWidth samples a line. Four give 4 * kWidth, four times what
        // the raster holds, and only that stream must be refused.
        const int32_t width = components == 4 ? kWidth : kWidth / components;
        s.file = test::EncodeLosslessJpeg(
            std::vector<uint16_t>(size_t{1} * width * components * kHeight, 7), width, kHeight,
            components, 12);
        s.raw.dngVersion = components == 1 ? 1 : 0;
        RawImageBuffer image;
        EXPECT_EQ(Load(s, image), components != 4) << components;
    }
}

}  // namespace
}  // namespace qm
