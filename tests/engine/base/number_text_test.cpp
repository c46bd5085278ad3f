/*
 * Checks how numbers become text and how text becomes numbers. There are two formats, for people
 * and for stored documents, and two ways of reading: a lenient one for typed input, which takes
 * what it can, and a strict one, which refuses the whole text if any part doesn't fit.
 */
#include "engine/base/text/number_text.h"

#include <gtest/gtest.h>

namespace qm {
namespace {

TEST(NumberText, FormatsForPeopleAndForDocuments) {
    struct Case {
        double value;
        int decimals;
        const char* people;
        const char* stored;
    };
    // Exact halves are rounded away from zero, so 2.5 gives 3 and 0.125 gives 0.13. A minus stays
    // even if only zeros are left. Among these values the two formats differ only for 2.675.
    const Case cases[] = {
        {3.14159, 2, "3.14", "3.14"},
        {0.004, 2, "0.00", "0.00"},
        {-0.004, 2, "-0.00", "-0.00"},
        {0.4, 0, "0", "0"},
        {2.5, 0, "3", "3"},
        {-2.5, 0, "-3", "-3"},
        {0.125, 2, "0.13", "0.13"},
        {-0.375, 2, "-0.38", "-0.38"},
        {2.675, 2, "2.68", "2.67"},  // the binary number is a little less than 2.675
        {1.005, 2, "1.00", "1.00"},
        {500000, 2, "500000.00", "500000.00"},
        {99.999, 2, "100.00", "100.00"},
        {1e17, 1, "100000000000000000.0", "100000000000000000.0"},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(FormatDecimal(c.value, c.decimals), c.people) << c.value;
        EXPECT_EQ(FormatStoredDecimal(c.value, c.decimals), c.stored) << c.value;
    }
}

TEST(NumberText, ReadsWhatPeopleType) {
    // Comma and point both work, and reading stops at the first character that doesn't fit;
    // without a number before it the result is 0. Nine digits count on each side: the tenth is
    // dropped, so 1234567890.5 becomes 123456789.5.
    const std::pair<const char*, double> cases[] = {
        {"12,5", 12.5}, {"-0.05", -0.05},  {"+.5", 0.5},
        {"abc", 0},     {"a.5", 0},        {"", 0},
        {"7", 7},       {"3.25 mm", 3.25}, {"1234567890.5", 123456789.5},
        {"-", 0},       {"1.", 1},         {"0.0010", 0.001},
        {".,5", 0},     {"5.x", 5},        {"2.1234567891", 2.123456789},
    };
    for (const auto& [text, value] : cases)
        EXPECT_DOUBLE_EQ(ParseTypedDecimal(text), value) << text;
}

TEST(NumberText, TakesOnlyWholeNumbers) {
    EXPECT_EQ(ParseNumber("-2.50"), -2.5);
    // The strict reader knows only the point, and even a space at the end makes it refuse.
    EXPECT_EQ(ParseNumber("2,5"), std::nullopt);
    EXPECT_EQ(ParseNumber("2.5 "), std::nullopt);
    EXPECT_EQ(ParseNumber(""), std::nullopt);
    EXPECT_EQ(ParseInteger("+17"), 17);
    EXPECT_EQ(ParseInteger("17x"), std::nullopt);
    // Too large even for 64 bits: the answer is no value, not a clipped one.
    EXPECT_EQ(ParseInteger("99999999999999999999"), std::nullopt);
}

TEST(NumberText, HexDigitsAreUpperCase) {
    EXPECT_EQ(FormatHexByte(10), "0A");
    EXPECT_EQ(FormatHexByte(255), "FF");
}

}  // namespace
}  // namespace qm
