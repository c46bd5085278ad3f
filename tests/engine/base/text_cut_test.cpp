/*
 * Checks that text which is too long for its place is cut between UTF-8 characters, and that
 * fields of fixed size hold no remains of earlier text.
 */
#include "engine/base/text/text_cut.h"

#include <gtest/gtest.h>

#include "engine/base/bytes/pstring.h"

namespace qm {
namespace {

TEST(TextCut, EndsWithAWholeCharacter) {
    const std::string text = "aé€😀";  // characters of 1, 2, 3 and 4 bytes
    // The characters end at 1, 3, 6 and 10 bytes; a limit of 5 thus goes back to 3.
    const size_t lengths[] = {0, 1, 1, 3, 3, 3, 6, 6, 6, 6, 10, 10};
    for (size_t maxBytes = 0; maxBytes < std::size(lengths); ++maxBytes) {
        EXPECT_EQ(CutText(text, maxBytes), text.substr(0, lengths[maxBytes])) << maxBytes;
    }
}

TEST(TextCut, BytesThatAreNoUtf8AreCutAnywhere) {
    EXPECT_EQ(CutText(std::string(20, '\x80'), 10).size(), 10u);
}

TEST(TextCut, FieldsKeepAClosingZeroAndNoOldBytes) {
    char field[5] = {'x', 'x', 'x', 'x', 'x'};
    StoreText(field, "abé");  // 4 bytes and the zero just fit
    EXPECT_EQ(LoadText(field), "abé");
    // Needs 5 bytes where 4 are free, so the whole last character goes.
    StoreText(field, "abcé");
    EXPECT_EQ(LoadText(field), "abc");
    EXPECT_EQ(field[4], '\0');
    // Without a closing zero, reading stops at the end of the array.
    const char full[3] = {'a', 'b', 'c'};
    EXPECT_EQ(LoadText(full), "abc");
}

TEST(PString, StoresTheLengthFirstAndSurvivesADamagedOne) {
    // One of the 8 bytes holds the length, which leaves 7 for text; a stored length of 200 is
    // limited to that.
    PString<8> field("abcdefghij");
    EXPECT_EQ(field.Text(), "abcdefg");
    auto* bytes = reinterpret_cast<uint8_t*>(&field);
    EXPECT_EQ(bytes[0], 7);
    bytes[0] = 200;
    EXPECT_EQ(field.Text(), "abcdefg");
    field = "x";
    EXPECT_EQ(bytes[2], 0);
}

}  // namespace
}  // namespace qm
