/*
 * Checks small value conversions with results that can be worked out by hand: four-character
 * codes, 16.16 fixed point, HLS colours, sample formats and searches in name lists.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <vector>

#include "engine/base/bytes/four_char_code.h"
#include "engine/base/math/fixed_point.h"
#include "engine/base/math/hls_color.h"
#include "engine/base/math/samples.h"
#include "engine/base/text/name_lists.h"

namespace qm {
namespace {

TEST(FourCharCode, ReadsAsTextInMemory) {
    // Short codes are filled up with spaces. The first character is the lowest byte, so adding 1
    // turns F into G.
    const FourCharCode codes[] = {MakeFourCharCode("MASK"), MakeFourCharCode("ab"),
                                  MakeFourCharCode("FRsO") + 1};
    EXPECT_EQ(std::memcmp(codes, "MASKab  GRsO", 12), 0);
}

TEST(FixedPoint, RoundsAndStaysInRange) {
    EXPECT_EQ(FixedToDouble(-98304), -1.5);
    EXPECT_EQ(DoubleToFixed(1.5), 98304);
    // 65536 / 3 = 21845.33, and 65536 stands for 1.
    EXPECT_EQ(MakeFixedRatio(1, 3), 21845);
    EXPECT_EQ(MultiplyFixed(65536, 131072), 131072);
    EXPECT_EQ(DoubleToFixed(1e9), INT32_MAX);
}

TEST(HlsColor, HuesOfColoursAndGreys) {
    const HlsColor red = RgbToHls({1, 0, 0});
    EXPECT_EQ(red.hue, 0);
    EXPECT_EQ(red.saturation, 1);
    EXPECT_EQ(red.lightness, 0.5);
    // Hues run from 0 to 1 in a circle, so red is both 0 and 1, and the second argument decides
    // which of them comes out here. Greys have no hue and get that argument back.
    EXPECT_EQ(RgbToHls({1, 0, 0}, 1234).hue, 1);
    EXPECT_EQ(RgbToHls({0.5, 0.5, 0.5}, 1234).hue, 1234);

    const RgbColor cyan = HlsToRgb({0.5, 0.5, 1});
    EXPECT_EQ(cyan.red, 0);
    EXPECT_EQ(cyan.green, 1);
    EXPECT_EQ(cyan.blue, 1);
    // Without saturation the hue has no effect, however far out of range, and the channels equal
    // the lightness.
    EXPECT_EQ(HlsToRgb({1234, 0.25, 0}).green, 0.25);
}

TEST(HlsColor, ComesBackUnchanged) {
    for (int i = 0; i < 1000; ++i) {
        // The three digits of i give the channels ten levels each, so greys, black and white are
        // among the colours.
        const RgbColor color{i % 10 / 9.0, i / 10 % 10 / 9.0, i / 100 / 9.0};
        const RgbColor back = HlsToRgb(RgbToHls(color));
        EXPECT_NEAR(back.red, color.red, 1e-12) << i;
        EXPECT_NEAR(back.green, color.green, 1e-12) << i;
        EXPECT_NEAR(back.blue, color.blue, 1e-12) << i;
    }
}

TEST(Samples, Conversions) {
    std::vector<uint8_t> pixels(9);
    // A set bit is black. Nine pixels take one bit of the second byte and leave its rest unread.
    ExpandBitRow(std::vector<uint8_t>{0b10000001, 0b10000000}, pixels);
    EXPECT_EQ(pixels, (std::vector<uint8_t>{0, 255, 255, 255, 255, 255, 255, 0, 0}));

    std::vector<uint16_t> words(4);
    // Values are limited to 0 to 1, and NaN becomes 0; 0.5 gives 32767.5, which is rounded up.
    ConvertFloatsToWords(std::vector<float>{-0.2f, 1.5f, 0.5f, NAN}, words);
    EXPECT_EQ(words, (std::vector<uint16_t>{0, 65535, 32768, 0}));
    std::vector<float> floats(4);
    ConvertWordsToFloats(words, floats);
    EXPECT_EQ(floats, (std::vector<float>{0, 1, 32768 / 65535.0f, 0}));
}

TEST(NameLists, MergesAndFinds) {
    EXPECT_EQ(MergeNameLists({"a", "b"}, {"b", "c"}), (std::vector<std::string>{"c", "b", "a"}));
    // Places count from 1, and 0 means not found. The entry has to be the beginning of the name,
    // not the other way round.
    EXPECT_EQ(FindNamePrefixInList({"x", "abc"}, "abcdef"), 2);
    EXPECT_EQ(FindNamePrefixInList({"x", "abc"}, "ab"), 0);
    // File names are compared without regard to case.
    EXPECT_EQ(FindPathByFileName({{"", "/p/a.icc"}, {"", "/q/B.ICC"}}, "b.icc"), 2);
    EXPECT_EQ(FindPathIndex({{"", "/p/a.icc"}, {"", "/q/b.icc"}}, "/q/b.icc"), 2);
}

}  // namespace
}  // namespace qm
