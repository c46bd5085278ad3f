// Loaders of pictures that aren't plain mosaics, and the codes that loaders have in common.
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <numeric>

#include "engine/raw/camera_models.h"
#include "engine/raw/loaders/huffman_code.h"
#include "stored_samples.h"

namespace qm {
namespace {

using test::BitWriter;
using test::kHeight;
using test::kWidth;
using test::Load;
using test::Stored;

using Colors = std::array<uint16_t, 3>;

// Loads a picture that has all colours in each pixel, and compares it.
void ExpectColors(Stored& s, RawLoader loader,
                  const std::function<Colors(int32_t, int32_t)>& expected) {
    // A filter value of zero tells the loader that there is no mosaic, so it has to fill three
    // channels at each pixel.
    s.raw.filters = 0;
    s.raw.loader = loader;
    RawImageBuffer image;
    ASSERT_TRUE(Load(s, image));
    // Wrong pixels are counted and checked once, so a broken loader gives one failure and not one
    // for each pixel.
    int wrong = 0;
    for (int32_t r = 0; r < s.raw.height; ++r) {
        for (int32_t c = 0; c < s.raw.width; ++c) {
            const Colors found{image.Pixel(r, c)[0], image.Pixel(r, c)[1], image.Pixel(r, c)[2]};
            wrong += found != expected(r, c);
        }
    }
    EXPECT_EQ(wrong, 0);
    // With half of its bytes gone the file has to be refused, not filled up with something. The
    // cut stays in s, so nothing can be loaded from it after this call.
    s.file.resize(s.file.size() / 2);
    EXPECT_FALSE(Load(s, image));
}

// Red, green and blue of a picture with soft changes.
int SoftLevel(int32_t r, int32_t c, int k) {
    // The remainder stays below 200, so the channels keep to ranges of their own: 1000 to 1199,
    // 1300 to 1499 and 1600 to 1799. Planes in the wrong order therefore can't pass. At row 2,
    // column 3, channel 1 it gives 1300 + (14 + 30) % 200 = 1344.
    return 1000 + 300 * k + (r * 7 + c * 5 * (k + 1)) % 200;
}
Colors SoftColors(int32_t r, int32_t c) {
    return {static_cast<uint16_t>(SoftLevel(r, c, 0)), static_cast<uint16_t>(SoftLevel(r, c, 1)),
            static_cast<uint16_t>(SoftLevel(r, c, 2))};
}

TEST(RawLoaders, ReadPlanesOfWords) {
    Stored s;
    // The channel is the outermost loop: the whole red plane comes first, then green, then blue.
    for (int k = 0; k < 3; ++k) {
        for (int32_t r = 0; r < kHeight; ++r) {
            for (int32_t c = 0; c < kWidth; ++c) s.PutWord(SoftLevel(r, c, k));
        }
    }
    ExpectColors(s, RawLoader::kWords, SoftColors);
}

TEST(RawLoaders, ReadBrightnessAndColorsOfKodakFiles) {
    // Each two by two pixels have four brightnesses and share two colours.
    Stored s;
    // Halving the row and the column as whole numbers gives the four pixels of a block the same
    // value, from 20 to 69. Row 2, column 4 and k = 1 give (1 * 3 + 2 * 5) % 50 + 20 = 33, and so
    // does row 3, column 5.
    const auto colorOf = [](int32_t r, int32_t c, int k) {
        return (r / 2 * 3 + c / 2 * (k + 4)) % 50 + 20;
    };
    const auto brightness = [](int32_t r, int32_t c) { return 1000 + (r * 31 + c * 17) % 300; };
    // One round writes a band of two rows: first the lengths of its differences, then their bits.
    for (int32_t r = 0; r < kHeight; r += 2) {
        std::vector<int> differences;
        for (int32_t c = 0; c < kWidth; c += 2) {
            for (int32_t y = r; y < r + 2; ++y) {
                // Brightness is foretold from the pixel to the left in the same row, and from zero
                // at the row's start. The order is upper pair, lower pair, then the two colours,
                // which makes six differences for two columns.
                differences.push_back(brightness(y, c) - (c > 0 ? brightness(y, c - 1) : 0));
                differences.push_back(brightness(y, c + 1) - brightness(y, c));
            }
            for (int k = 0; k < 2; ++k) {
                differences.push_back(colorOf(r, c, k) - (c > 0 ? colorOf(r, c - 2, k) : 0));
            }
        }
        // The list of lengths has a few more than are used.
        std::vector<int> lengths((kWidth + 1) * 3 & ~3);
        // The size is rounded up to a multiple of four: a width of 6 has 18 differences and gets
        // 20 lengths. Those past the last difference stay zero, so they stand for no bits.
        std::ranges::transform(differences, lengths.begin(), test::DifferenceLength);
        for (size_t i = 0; i < lengths.size(); i += 2) {
            // Two lengths share a byte, the earlier one in the low half, so a length has to stay
            // below 16.
            s.file.push_back(static_cast<uint8_t>(lengths[i] | lengths[i + 1] << 4));
        }
        // The flag is set when the lengths fill an odd number of two-byte halves: 20 of them take
        // 10 bytes, which end in the middle of a four-byte word.
        s.PutKodakBits(differences, lengths.size() % 8 == 4);
    }
    ExpectColors(s, RawLoader::kKodakYcbcr, [&](int32_t r, int32_t c) {
        // Green is the brightness itself. The second colour is added for red and the first for
        // blue; the sums stay far below the 16-bit limit, so no clamping is involved.
        const int y = brightness(r, c);
        return Colors{static_cast<uint16_t>(y + colorOf(r, c, 1)), static_cast<uint16_t>(y),
                      static_cast<uint16_t>(y + colorOf(r, c, 0))};
    });
}

TEST(RawLoaders, ReadLayersOfFoveonFiles) {
    // A list of 1024 differences, and for each colour of a pixel the number of one: as it is, or in
    // a code of its own.
    constexpr int kCodeLength = 13;
    for (const bool isPacked : {true, false}) {
        SCOPED_TRACE(isPacked);
        Stored s;
        // The widths choose how a row ends. A packed pixel takes 32 bits, so its rows end with a
        // word. A coded pixel takes 3 * 13 = 39 bits: 63 of them are 2457, which leaves 25 bits in
        // the last word, while 64 would fill it exactly.
        s.raw.width = isPacked ? 64 : 63;
        s.PutLong(isPacked ? 1 : 0);
        // The differences run from -2048 to 2044 in steps of four, and number 512 stands for zero.
        for (int i = 0; i < 1024; ++i) s.PutWord(i * 4 - 2048);
        // An entry has the code's length in its top five bits and the code below. The largest
        // code, 1023 * 5 = 5115, fits into 13 bits, and as the codes are of one length and differ,
        // none is the beginning of another. The steps of five leave codes that belong to no
        // number.
        for (uint32_t i = 0; !isPacked && i < 1024; ++i) s.PutLong(kCodeLength << 27 | i * 5);
        const auto numberAt = [](int32_t r, int32_t c, int k) {
            // Red of row 0 begins at 700 * 4 - 2048 = 752; after that odd columns take 12 away and
            // even ones add 20, so it goes 752, 740, 760, 748. The sums need differences of both
            // signs and stay above zero.
            return static_cast<uint32_t>(c == 0 ? 700 + k * 9 + r % 7 : c % 2 == 0 ? 517 + k : 509);
        };
        for (int32_t r = 0; r < kHeight; ++r) {
            std::vector<uint8_t> row;
            BitWriter writer(row);
            int bits = 0;
            for (int32_t c = 0; c < s.raw.width; ++c) {
                // Two idle bits in front of three numbers of ten bits make a pixel one whole word.
                if (isPacked) writer.Write(0, 2);
                for (int k = 0; k < 3; ++k) {
                    const uint32_t number = numberAt(r, c, k);
                    writer.Write(isPacked ? number : number * 5, isPacked ? 10 : kCodeLength);
                    // The count is for the coded form; packed rows get their empty word without
                    // looking at it.
                    bits += kCodeLength;
                }
            }
            writer.Finish();
            // Rows begin with a new word; behind one that fills its last word stands an empty one.
            row.resize((row.size() + 3) / 4 * 4);
            if (isPacked || bits % 32 == 0) row.resize(row.size() + 4);
            s.Append(row);
        }
        ExpectColors(s, RawLoader::kFoveon, [&](int32_t r, int32_t c) {
            // The differences add up along a row and begin at zero again in the next one,
            // separately for each channel.
            Colors sums{};
            for (int32_t x = 0; x <= c; ++x) {
                for (size_t k = 0; k < 3; ++k) {
                    sums[k] = static_cast<uint16_t>(
                        sums[k] + static_cast<int>(numberAt(r, x, static_cast<int>(k))) * 4 - 2048);
                }
            }
            return sums;
        });
    }
}

TEST(RawLoaders, ReadSmallerCanonPicturesWithAllColors) {
    // Cells of two pixels with a brightness each and two colours in common.
    constexpr int kMiddle = 16384, kBlue = 100, kRed = -200;
    Stored s;
    // With this factor the expected colours differ from the brightness by fixed amounts, so no
    // scaling shows in them.
    s.raw.srawMultipliers.fill(1024);
    const auto brightness = [](int32_t r, int32_t c) { return 5000 + r * 20 + c * 13 % 97; };
    // The sampling bytes say two brightness samples across for one of either colour, which gives
    // the cells of two pixels.
    s.file = test::BeginLosslessJpeg(kWidth, kHeight, 15, {0x21, 0x11, 0x11});
    BitWriter writer(s.file, true);
    // These are the samples that the first ones of the next row are foretold from. Later samples
    // are foretold from their left neighbour.
    std::array<int, 3> first{kMiddle, kMiddle, kMiddle};
    for (int32_t r = 0; r < kHeight; ++r) {
        // The old value has to be taken before first[0] is replaced: the difference at a row's
        // start is against the start of the row above.
        int last = first[0];
        first[0] = brightness(r, 0);
        std::array<int, 2> colors{first[1], first[2]};
        for (int32_t c = 0; c < kWidth; c += 2) {
            test::WriteJpegDifference(writer, brightness(r, c) - last);
            test::WriteJpegDifference(writer, brightness(r, c + 1) - brightness(r, c));
            last = brightness(r, c + 1);
            for (size_t k = 0; k < 2; ++k) {
                const int color = kMiddle + (k == 0 ? kBlue : kRed);
                // The exchange hands out the colour of the cell before and keeps the new one for
                // the next. The first cell writes 100 and -200, and the rest write zeros.
                test::WriteJpegDifference(writer, color - std::exchange(colors[k], color));
                // The colours are the same in each cell, so the one written last serves as well as
                // the first of the row.
                first[k + 1] = color;
            }
        }
    }
    writer.Finish();
    ExpectColors(s, RawLoader::kCanonSraw, [&](int32_t r, int32_t c) {
        const int y = brightness(r, c);
        // Red and blue are the brightness less 512 plus their own colour: 712 = 512 + 200 and 412
        // = 512 - 100. Green ends 81 above that common base.
        return Colors{static_cast<uint16_t>(y - 712), static_cast<uint16_t>(y - 431),
                      static_cast<uint16_t>(y - 412)};
    });
}

TEST(RawLoaders, ReadTheFirstKodakCode) {
    // Green stays at its start and is only repeated; red and blue have values of their own.
    Stored s;
    s.raw.filters = kGrbg;
    s.raw.loader = RawLoader::kKodakRadc;
    // Levels from 16 to 29, which fit into the five bits they are written with.
    const auto levelAt = [](int32_t r, int32_t c) {
        return static_cast<uint32_t>(r * 3 + c) % 14 + 16;
    };
    BitWriter writer(s.file);
    for (int32_t top = 0; top < kHeight; top += 4) {
        for (int i = 0; i < 3; ++i) writer.Write(16, 6);  // scales, as before the first band
        for (int pass = 0; pass < 2; ++pass) {
            writer.Write(0, 1);
            for (int i = 0; i < 2; ++i)
                writer.Write(0b11110000, 8);  // eight pairs as foretold, twice
        }
        for (int32_t color = 1; color < 3; ++color) {
            // The blocks of two by two go from right to left, and within a row of a block the
            // right sample comes first. The first block of a line has a longer code in front than
            // those that follow it.
            for (int32_t x = kWidth / 2 - 2; x >= 0; x -= 2) {
                if (x == kWidth / 2 - 2) {
                    writer.Write(0xFF, 8);
                } else {
                    writer.Write(0b110, 3);
                }
                for (int32_t y = 0; y < 2; ++y) {
                    for (const int32_t i : {x + 1, x}) {
                        // Colour 1 takes even rows and odd columns, which are red in this pattern;
                        // colour 2 takes odd rows and even columns, which are blue. For top = 0, y
                        // = 1 and i = 3 these are (2, 7) and (3, 6).
                        writer.Write(levelAt(top + 2 * y + color - 1, 2 * i + 2 - color), 5);
                    }
                }
            }
        }
    }
    writer.Finish();
    RawImageBuffer image;
    ASSERT_TRUE(Load(s, image));
    for (int32_t r = 0; r < kHeight; ++r) {
        for (int32_t c = 1; c < kWidth - 1; ++c) {
            // A level stands for the middle of a step of eight: 16 gives 16 * 8 + 4 = 132, then
            // 132 * 32 - 2048 = 2176. Green, where row and column add up to an even number, is
            // 2048.
            const uint32_t own = (levelAt(r, c) * 8 + 4) * 32 - 2048;
            ASSERT_EQ(image.Pixel(r, c)[image.ColorAt(r, c)], (r + c) % 2 == 0 ? 2048 : own)
                << r << ", " << c;
        }
    }
}

// Where some of the stored words of Fujifilm's sensors end.
TEST(RawLoaders, SpreadFujifilmRowsOverTheLattice) {
    // The first two numbers say where a word stands in the file, the other three where the loader
    // has to put it.
    struct Place {
        int32_t storedRow, word;
        int32_t row, column;
        int channel;
    };
    struct Case {
        const char* name;
        RawLoader loader;
        int32_t model;
        bool layout;
        std::endian order;
        std::vector<Place> places;
    };
    constexpr int32_t kSize = 20;
    const std::endian little = std::endian::little;
    const Case cases[] = {
        {"rows",
         RawLoader::kFuji,
         camera::kFinePixS5500,
         false,
         little,
         {{1, 0, 1, 19, 1}, {1, 1, 1, 0, 0}, {1, 2, 2, 1, 2}, {1, 3, 1, 2, 1}}},
        {"rows with red and blue aside",
         RawLoader::kFuji,
         camera::kFinePixS5500,
         true,
         little,
         {{0, 2, 0, 5, 1}, {0, 3, 0, 5, 0}, {1, 2, 1, 4, 1}, {1, 3, 1, 4, 2}}},
        {"columns from the right",
         RawLoader::kFujiColumns,
         camera::kFinePixS2Pro,
         false,
         std::endian::big,
         {{0, 0, 0, 19, 0}, {0, 1, 1, 18, 1}, {1, 0, 0, 17, 2}}},
        {"columns as rows",
         RawLoader::kFujiColumns,
         camera::kFinePixS3Pro,
         false,
         little,
         {{0, 1, 1, 0, 0}, {0, 2, 0, 1, 1}, {1, 1, 3, 0, 2}}},
        {"red and blue in rows of their own",
         RawLoader::kFujiSplit,
         0,
         false,
         little,
         {{0, 3, 0, 5, 2}, {0, 2, 0, 3, 0}, {1, 2, 1, 4, 1}, {2, 3, 2, 5, 0}}},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.name);
        Stored s;
        s.raw.width = s.raw.height = s.raw.rawWidth = s.raw.rawHeight = kSize;
        s.raw.modelId = test.model;
        s.raw.loader = test.loader;
        s.raw.fujiLayout = test.layout;
        // With the layout flag the width given is that of the whole row, without it half of that.
        s.raw.fujiWidth = test.layout ? kSize : kSize / 2;
        for (int i = 0; i < kSize * kSize; ++i) {
            // Each word tells where it comes from: row 1, word 2 holds 103. The one added keeps
            // the very first word from being zero.
            const int value = i / kSize * 100 + i % kSize + 1;
            s.PutWord(test.order == little ? (value & 255) << 8 | value >> 8 : value);
        }
        RawImageBuffer image;
        ASSERT_TRUE(Load(s, image));
        for (const Place& place : test.places) {
            EXPECT_EQ(image.Pixel(place.row, place.column)[place.channel],
                      place.storedRow * 100 + place.word + 1)
                << place.storedRow << ", " << place.word;
        }
    }
}

// The code's tree, walked bit by bit, is the reference for the quick look-up.
TEST(HuffmanCode, GivesWhatItsTreeGives) {
    // One code for each length from 1 to 15 and two of 16 bits: 1/2 + 1/4 + ... + 1/32768 +
    // 2/65536 is exactly 1. The tree has no gaps, so the walk below comes to a leaf after 16 bits
    // at the latest.
    constexpr std::array<uint8_t, 16> kCounts{1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 2};
    std::vector<uint8_t> symbols(17);
    std::iota(symbols.begin(), symbols.end(), uint8_t{3});
    // The length belongs to the key, as 0 and 00 are the same number but different nodes.
    std::map<std::pair<uint32_t, int>, int> leaves;
    for (const auto& [symbol, word] : test::BuildCodes(kCounts, symbols)) {
        leaves[{word.bits, word.length}] = symbol;
    }
    std::vector<uint8_t> bytes(20000);
    // The seed is fixed, so a failure comes again with the same bytes. Joining three numbers by
    // "or" makes ones far more common than zeros, which brings long runs of ones and codes of many
    // lengths.
    std::minstd_rand random(3);
    for (uint8_t& byte : bytes)
        byte = static_cast<uint8_t>(random() >> 8 | random() >> 9 | random() >> 10);
    const HuffmanCode code = HuffmanCode::FromCounts(kCounts, symbols);
    // Both readers go over the same bytes, each at its own pace. A look-up that took the wrong
    // number of bits would go astray in the symbols after it, so lengths are tested too.
    BitReader<false> quick(bytes), slow(bytes);
    for (int i = 0; i < 15000; ++i) {
        std::pair<uint32_t, int> node{0, 0};
        while (!leaves.contains(node)) node = {node.first << 1 | slow.Read(1), node.second + 1};
        ASSERT_EQ(code.Decode(quick), leaves[node]) << i;
    }
}

}  // namespace
}  // namespace qm
