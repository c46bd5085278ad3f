/*
 * Feeds hand-made PrintIM blocks to the parser and checks which values it delivers for a list of
 * requests. Each request names a setting and receives its value in place, so the same array serves
 * two calls: one with a complete block and one with a block cut short by a byte. The cases vary
 * the version, the byte orders of block and file, and whether the long value lies inside the block
 * or elsewhere in the file.
 */
#include "engine/formats/print_im.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "engine/base/bytes/byte_fields.h"

namespace qm {
namespace {

// The settings 9 (a number) and 14 (12 bytes, at `offset`).
std::vector<uint8_t> MakeBlock(const char* version, std::endian order, uint32_t offset) {
    // Name 8, version 4, zero 2 and count 2 make 16 bytes; two entries of 6 bytes bring the block
    // to 28, which is where the caller appends the 12 bytes of setting 14.
    std::vector<uint8_t> block{'P', 'r', 'i', 'n', 't', 'I', 'M', 0};
    for (int i = 0; i < 4; ++i) block.push_back(static_cast<uint8_t>(version[i]));
    AppendField(block, uint16_t{0});
    AppendField(block, uint16_t{2}, order);
    AppendField(block, uint16_t{9}, order);
    AppendField(block, uint32_t{258}, order);
    AppendField(block, uint16_t{14}, order);
    AppendField(block, offset, order);
    return block;
}

TEST(PrintIm, FindsValuesInsideAndOutsideTheBlock) {
    struct Case {
        const char* version;
        std::endian order;      // of the block
        std::endian fileOrder;  // which the block needn't share
        bool isInBlock;
    };
    for (const Case& row : {Case{"0250", std::endian::little, std::endian::little, true},
                            Case{"0300", std::endian::big, std::endian::big, true},
                            Case{"0300", std::endian::little, std::endian::big, true},
                            Case{"0100", std::endian::big, std::endian::big, false}}) {
        SCOPED_TRACE(row.version);
        // The file has 12 bytes at 5 + 40, the block at 28.
        std::vector<uint8_t> file(60);
        std::fill_n(file.begin() + 45, 12, 'f');
        // In the last case the offset counts from the base passed to the parser, 5, so 40 leads to
        // byte 45 of the file.
        std::vector<uint8_t> block = MakeBlock(row.version, row.order, row.isInBlock ? 28 : 40);
        block.insert(block.end(), 12, 'b');

        ImageTagRequest requests[3];
        requests[0] = {kTagPrintIm, 9, {kTiffLong, {}}};
        requests[1] = {kTagPrintIm, 14, {}};
        requests[2] = {kTagPrintIm, kPrintImVersion, {}};
        ParsePrintIm(requests, block, row.fileOrder, *MakeMemorySource(file), 5);
        EXPECT_EQ(ReadField<uint32_t>(requests[0].value.data, 0), 258u);
        EXPECT_EQ(requests[0].value.type, kTiffLong);
        EXPECT_EQ(requests[1].value.data, std::vector<uint8_t>(12, row.isInBlock ? 'b' : 'f'));
        EXPECT_EQ(requests[1].value.type, kTiffUndefined);
        const auto& version = requests[2].value.data;
        const std::string digits = row.version;
        EXPECT_EQ(std::string(version.begin(), version.end()),
                  digits.substr(0, 2) + "." + digits.substr(2));

        // A value that reaches beyond the block isn't delivered.
        block.pop_back();
        // Cleared so that the value of the first call can't pass for a new one. The block now has
        // 39 bytes, and 28 + 12 would need 40; a value outside the block is still found.
        requests[1].value = {};
        ParsePrintIm(requests, block, row.fileOrder, *MakeMemorySource(file), 5);
        EXPECT_EQ(requests[1].value.data.empty(), row.isInBlock);
    }
}

}  // namespace
}  // namespace qm
