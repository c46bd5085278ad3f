/*
 * Checks the text that FormatExifTagText and FormatTagValue make of raw tag bytes. Value and
 * Fraction build such bytes, a table pairs them with the expected text, and the other tests cover
 * the labels and the limit of length.
 */
#include "engine/formats/exif_text.h"

#include <gtest/gtest.h>

#include "engine/base/bytes/byte_fields.h"

namespace qm {
namespace {

// Appends the numbers in the order given. The type of each argument sets the width of its field,
// which is why the short values below are written as uint16_t{16} and not as a plain 16.
template <class... Numbers>
TagValue Value(uint16_t type, Numbers... numbers) {
    TagValue value{type, {}};
    (AppendField(value.data, numbers), ...);
    return value;
}

TagValue Fraction(uint32_t numerator, uint32_t denominator) {
    return Value(kTiffRational, numerator, denominator);
}

TEST(ExifText, ShowsValuesAsPeopleReadThem) {
    struct Case {
        uint16_t group;
        uint16_t tag;
        TagValue value;
        const char* text;
    };
    // Some texts are computed: 10/1250 is 1/125, and an aperture value of 6 is 2^(6/2) = F 8.
    // Empty, unknown and reserved values must give a text too, not an error.
    const std::vector<Case> cases = {
        {kTagExifIfd, 33434, Fraction(10, 1250), "1/125 Sec"},
        {kTagExifIfd, 33437, Fraction(28, 10), "F 2.8"},
        {kTagExifIfd, 37378, Fraction(6, 1), "6.0 (F 8.0)"},
        {kTagExifIfd, 37385, Value(kTiffShort, uint16_t{16}), "16 (Unknown)"},
        {kTagExifIfd, 37385, Value(kTiffShort, uint16_t{1}), "Fire"},
        {kTagExifIfd, 37385, {}, " (Unknown)"},
        {kTagExifIfd, 40961, Value(kTiffShort, uint16_t{65535}), "Uncalibrated"},
        {kTagExifIfd, 36864, {kTiffUndefined, {'0', '2', '2', 1}}, "022\\1"},
        {kTagExifIfd, 37121, {kTiffUndefined, {1, 2, 3, 0}}, "YCbCr"},
        {kTagExifIfd, 34852, {kTiffAscii, {'a', 'b', 0}}, "ab"},
        {kTagGpsIfd, 6, Fraction(120, 1), "120.00 (m)"},
        {kTagGpsIfd, 12, {kTiffAscii, {'K', 0}}, "Kilometers per hour"},
        {kTagBitsPerSample, 0, Value(kTiffShort, uint16_t{8}, uint16_t{8}, uint16_t{8}), "8,8,8"},
        {kTagPrintIm, 1, {kTiffUndefined, {18, 0, 22, 0}}, "1.8 / 2.2"},
        {kTagPrintIm, 257, {kTiffUndefined, {12}}, "12 (Reserved)"},
        {kTagPrintIm, 258, {kTiffUndefined, {0x82}}, "A little soft"},
        {kTagPrintIm, 258, {kTiffUndefined, {7}}, "Unknown"},
        {kTagPrintIm, 263, {kTiffUndefined, {0x80, 0x82, 1}}, "R: Off / G: On / B: Unknown"},
        {60000, 0, Fraction(1, 1), ""},
    };
    for (const Case& row : cases) {
        EXPECT_EQ(FormatExifTagText({row.group, row.tag, row.value}).value, row.text)
            << row.group << " " << row.tag;
    }
    // The label depends on group and tag alone, so an empty value still has one.
    EXPECT_EQ(FormatExifTagText({kTagExifIfd, 33434, {}}).label, "Exposure time");
}

TEST(ExifText, KnowsAllTagsWithTheirLabels) {
    EXPECT_EQ(ExifTagRows().size(), 108u);
    for (const ExifTagRow& row : ExifTagRows()) {
        const std::string label = FormatExifTagText({row.group, row.tag, {}}).label;
        // A row without a labelId must give an empty label, and one with it must not.
        EXPECT_EQ(label.empty(), row.labelId == 0) << row.group << " " << row.tag;
    }
}

TEST(ExifText, EndsBeforeTheTextGrowsTooLong) {
    const TagValue value{kTiffByte, std::vector<uint8_t>(1000, 255)};
    const std::string text = FormatTagValue(value, TagTextStyle::kPlain);
    // 64 numbers of 3 digits with 63 commas make exactly 255, so the last number is whole.
    EXPECT_EQ(text.size(), 255u);
    EXPECT_TRUE(text.ends_with(",255"));
    // Never inside of a character.
    std::string words;
    while (words.size() < 300) words += "ü";
    // Each ü takes 2 bytes in UTF-8, so a limit of 255 would split the 128th. The text must end
    // after 127 of them, at 254 bytes.
    EXPECT_EQ(FormatTagValue({kTiffAscii, {words.begin(), words.end()}}, TagTextStyle::kPlain),
              words.substr(0, 254));
}

}  // namespace
}  // namespace qm
