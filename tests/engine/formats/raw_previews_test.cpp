// Small pictures that cameras store in forms of their own.
#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <random>
#include <string_view>

#include "engine/base/bytes/byte_fields.h"
#include "engine/formats/kodak_preview.h"
#include "engine/formats/tiff_types.h"
#include "engine/formats/x3f_preview.h"

namespace qm {
namespace {

using Bytes = std::vector<uint8_t>;

// A string_view made from a literal leaves out the closing NUL, so exactly the visible letters are
// stored.
void AppendText(Bytes& file, std::string_view text) {
    file.insert(file.end(), text.begin(), text.end());
}

// Two pictures; the second is the small one, of 4 x 2 pixels.
constexpr std::array<uint8_t, 24> kPixels{250, 10, 20, 200, 30, 40, 5,  60, 70, 90, 80, 99,
                                          1,   2,  3,  60,  70, 80, 90, 9,  8,  7,  6,  255};
// Builds a head of 40 bytes, one image section and a directory behind it. The section holds the
// pixels either as they are or as coded differences, in which case it also carries its code table
// and the places of its rows.
Bytes MakeX3f(bool isCoded) {
    Bytes file;
    AppendText(file, "FOVb");
    file.resize(40);
    const auto start = static_cast<uint32_t>(file.size());
    AppendText(file, "SECi");
    // The third field tells coded from plain pixels; then come 4 columns, 2 rows and the bytes in
    // a row, 4 * 3 = 12, which is 0 for coded rows as their length varies.
    for (const uint32_t field : {0x20000u, 2u, isCoded ? 11u : 3u, 4u, 2u, isCoded ? 0u : 12u})
        AppendField(file, field);
    if (isCoded) {
        // Every difference has the code of its own value, 9 bits long.
        for (uint32_t i = 0; i < 256; ++i) AppendField(file, 9u << 27 | i);
        // The table above keeps the code length in the top 5 bits and the code below. Codes are
        // collected here with the first bit highest.
        uint32_t buffer = 0;
        int bits = 0;
        std::array<uint32_t, 2> offsets{};
        const size_t data = file.size();
        for (size_t i = 0; i < kPixels.size(); ++i) {
            const size_t x = i % 12;
            if (x == 0) {
                // Each row starts on a whole byte, so the rest of the row before is filled with
                // zero bits. Twelve codes of 9 bits are 108 bits or 14 bytes, which puts the
                // second row at 14.
                if (bits > 0) file.push_back(static_cast<uint8_t>(buffer << (8 - bits)));
                bits = 0;
                offsets[i / 12] = static_cast<uint32_t>(file.size() - data);
            }
            // The difference is taken to the same channel of the pixel before, three samples back,
            // and wraps at 256: 200 after 250 is stored as 206. The first pixel of a row stands as
            // it is.
            const auto difference =
                static_cast<uint8_t>(kPixels[i] - (x >= 3 ? kPixels[i - 3] : 0));
            buffer = buffer << 9 | difference;
            for (bits += 9; bits >= 8; bits -= 8)
                file.push_back(static_cast<uint8_t>(buffer >> (bits - 8)));
        }
        // The loop fills up a row only when the next one starts, so the last row needs this.
        if (bits > 0) file.push_back(static_cast<uint8_t>(buffer << (8 - bits)));
        // The places count from the first coded byte and follow behind the rows.
        for (const uint32_t offset : offsets) AppendField(file, offset);
    } else {
        AppendBytes(file, kPixels);
    }
    const auto size = static_cast<uint32_t>(file.size()) - start;
    const auto directory = static_cast<uint32_t>(file.size());
    AppendText(file, "SECd");
    AppendField(file, 0x20000u);
    AppendField(file, 3u);
    // All three entries lead to the same section; the one in the middle names no picture.
    for (const char* type : {"IMA2", "PROP", "IMAG"}) {
        AppendField(file, start);
        AppendField(file, size);
        AppendText(file, type);
    }
    // The last 4 bytes of the file say where the directory starts, so this has to be appended
    // last.
    AppendField(file, directory);
    return file;
}

TEST(X3fPreview, DrawsPlainAndCodedPictures) {
    for (const bool isCoded : {false, true}) {
        SCOPED_TRACE(isCoded);
        PackedDib dib = CreateDib({4, 2});
        const Bytes file = MakeX3f(isCoded);
        ASSERT_TRUE(DrawX3fPreview(*MakeMemorySource(file), dib));
        const Rows<uint8_t> rows = GetDibRows(dib);
        for (int32_t i = 0; i < 24; ++i)
            EXPECT_EQ(rows.At(i % 12 / 3, i / 12, i % 3), kPixels[i]) << i;

        // Damaged files may draw anything or nothing, so the result is ignored; the reader only
        // has to survive. Three bytes are overwritten in each round, and every third file is also
        // cut, possibly down to nothing. The fixed seed makes a failure repeatable.
        std::minstd_rand random(7);
        for (int round = 0; round < 300; ++round) {
            Bytes damaged = file;
            for (int k = 0; k < 3; ++k)
                damaged[(random() >> 4) % damaged.size()] = static_cast<uint8_t>(random() >> 8);
            if (round % 3 == 0) damaged.resize((random() >> 4) % damaged.size());
            DrawX3fPreview(*MakeMemorySource(damaged), dib);
        }
    }
}

// One colour all over: its brightness, and the two differences to it, in Kodak's code.
Bytes MakeKodakFile(int brightness, int blue, int red) {
    // A small TIFF head whose directory ends at byte 70; the pixels start at 200, where the strip
    // offset points. The zeros between also serve as the empty field for a next directory.
    constexpr uint32_t kWidth = 4, kHeight = 2;
    Bytes file{'I', 'I', 42, 0};
    AppendField(file, uint32_t{8});
    const std::pair<uint16_t, uint32_t> entries[] = {{kTagImageWidth, kWidth},
                                                     {kTagImageLength, kHeight},
                                                     {kTagCompression, kTiffKodak},
                                                     {kTagPhotometric, kTiffYCbCr},
                                                     {kTagStripOffsets, 200}};
    AppendField(file, uint16_t{5});
    for (const auto& [tag, value] : entries) {
        AppendField(file, tag);
        AppendField(file, uint16_t{kTiffLong});
        AppendField(file, uint32_t{1});
        AppendField(file, value);
    }
    file.resize(200);
    // Lengths of the differences of two groups of pixels; those of the second are 0.
    const std::array<int, 6> differences{brightness, 0, brightness, 0, blue, red};
    // Number of bits a value needs without its sign: 10 for 1000, 7 for -100, 8 for 200 and none
    // for 0.
    const auto lengthOf = [](int value) {
        int length = 0;
        for (int rest = std::abs(value); rest > 0; rest >>= 1) ++length;
        return length;
    };
    // Two lengths share a byte, the first in the lower half: 1000, -100 and 200 give 0x0A, 0x0A
    // and 0x87. The three zero bytes appended below belong to the second group.
    for (size_t i = 0; i < 6; i += 2) {
        file.push_back(
            static_cast<uint8_t>(lengthOf(differences[i]) | lengthOf(differences[i + 1]) << 4));
    }
    file.resize(file.size() + 3);
    uint64_t bits = 0;
    int count = 0;
    for (const int difference : differences) {
        const int length = lengthOf(difference);
        // A negative value is raised by 2^length - 1, which leaves its top bit clear: -100 in 7
        // bits becomes 27. The reader tells the sign by that bit.
        const int code = difference < 0 ? difference + (1 << length) - 1 : difference;
        bits |= static_cast<uint64_t>(code) << count;
        count += length;
    }
    // The first 16 bits, then pairs of words whose halves are exchanged.
    for (const int shift : {8, 0, 24, 16, 40, 32})
        file.push_back(static_cast<uint8_t>(bits >> shift));
    file.resize(file.size() + 16);
    return file;
}

TEST(KodakPreview, ShowsBrightnessAndColors) {
    PackedDib dib = CreateDib({4, 2});
    ASSERT_TRUE(DrawKodakPreview(MakeMemorySource(MakeKodakFile(1000, -100, 200)), {}, dib));
    // The brightest colour fills the range; the display has a gamma of 2.2.
    const double red = 1000 + 0.701 * 200, green = 1000 + 17.207 - 71.414, blue = 1000 - 88.6;
    // Levels are measured against red, the brightest at 1140.2. Green at about 945.8 comes to 234
    // and blue at 911.4 to 230, with one step allowed for rounding.
    const auto tone = [&](double level) { return 255 * std::pow(level / red, 1 / 2.2); };
    const Rows<uint8_t> rows = GetDibRows(dib);
    EXPECT_EQ(rows.At(1, 1, 0), 255);
    EXPECT_NEAR(rows.At(1, 1, 1), tone(green), 1);
    EXPECT_NEAR(rows.At(1, 1, 2), tone(blue), 1);
    // A black one has no brightest colour.
    EXPECT_TRUE(DrawKodakPreview(MakeMemorySource(MakeKodakFile(0, 0, 0)), {}, dib));
    // `rows` still looks at the same bitmap, so it shows the second drawing. Scaling to a
    // brightest level of 0 must not spoil the result.
    EXPECT_EQ(rows.At(1, 1, 0), 0);
}

}  // namespace
}  // namespace qm
