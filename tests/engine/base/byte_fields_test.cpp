/*
 * Checks reading and writing of numbers in a block of five bytes, in both byte orders and at its
 * end, where a field that doesn't fit whole is refused.
 */
#include "engine/base/bytes/byte_fields.h"

#include <gtest/gtest.h>

namespace qm {
namespace {

const std::vector<uint8_t> kBlock = {0x12, 0x34, 0x56, 0x78, 0x9A};

TEST(ByteFields, ReadsBothOrdersInsideTheBlockOnly) {
    // Little-endian unless told otherwise: bytes 34 56 give 0x5634.
    EXPECT_EQ(ReadField<uint16_t>(kBlock, 1), 0x5634);
    EXPECT_EQ(ReadField<uint16_t>(kBlock, 1, std::endian::big), 0x3456);
    EXPECT_EQ(ReadField<int32_t>(kBlock, 1, std::endian::big), 0x3456789A);
    // Would need bytes 2 to 5, but the last is 4.
    EXPECT_EQ(ReadField<uint32_t>(kBlock, 2), std::nullopt);
    // Here offset plus size wraps round to 0, so a plain sum would pass the check.
    EXPECT_EQ(ReadField<uint8_t>(kBlock, SIZE_MAX), std::nullopt);
}

TEST(ByteFields, WritesNothingPastTheEnd) {
    std::vector<uint8_t> block = kBlock;
    EXPECT_FALSE(WriteField<uint32_t>(block, 2, 0));
    EXPECT_EQ(block, kBlock);
    EXPECT_TRUE(WriteField<uint16_t>(block, 3, 0x0102, std::endian::big));
    EXPECT_EQ(block, (std::vector<uint8_t>{0x12, 0x34, 0x56, 1, 2}));
}

TEST(ByteFields, ReaderStaysFailedPastTheEnd) {
    FieldReader reader(kBlock, std::endian::big);
    EXPECT_EQ(reader.Read<uint16_t>(), 0x1234);
    EXPECT_EQ(reader.ReadBytes(2).size(), 2u);
    EXPECT_FALSE(reader.Failed());
    // One byte is left for two: the result is 0 and the position stays, so the next read still
    // gets 0x9A. The failure remains set even though that read succeeds.
    EXPECT_EQ(reader.Read<uint16_t>(), 0);
    EXPECT_TRUE(reader.Failed());
    EXPECT_EQ(reader.Read<uint8_t>(), 0x9A);
    EXPECT_TRUE(reader.Failed());
}

}  // namespace
}  // namespace qm
