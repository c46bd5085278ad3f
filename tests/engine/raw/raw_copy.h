// Reads the copies that conversions of raw files write.
#pragma once

#include <gtest/gtest.h>

#include <array>
#include <string>
#include <vector>

#include "engine/base/bytes/byte_fields.h"
#include "platform/base/files.h"

namespace qm::test {

// Holds a picture read back from a big-endian file of 16-bit samples, where ReadRawCopy takes the
// size from the header and fills the three planes one after another, row by row, in the order At
// relies on.
struct RawCopy {
    int32_t width = 0;
    int32_t height = 0;
    std::array<uint8_t, 6> reserved{};
    std::array<std::vector<uint16_t>, 3> planes;

    uint16_t At(int32_t row, int32_t column, int plane) const {
        return planes[plane][static_cast<size_t>(row) * width + column];
    }
};

inline RawCopy ReadRawCopy(const std::string& path) {
    RawCopy copy;
    const std::vector<uint8_t> bytes = ReadWholeFile(path).value_or(std::vector<uint8_t>{});
    FieldReader reader(bytes, std::endian::big);
    EXPECT_EQ(reader.Read<uint32_t>(), 0x38425053u);  // "8BPS"
    reader.Skip(2);
    for (uint8_t& byte : copy.reserved) byte = reader.Read<uint8_t>();
    reader.Skip(2);
    copy.height = reader.Read<int32_t>();
    copy.width = reader.Read<int32_t>();
    reader.Seek(40);
    // Three planes of two bytes a sample make six bytes a pixel, which must fill the rest of the
    // file exactly: 64 by 48 pixels leave 18432 bytes.
    EXPECT_EQ(reader.Left(), size_t{6} * copy.width * copy.height);
    for (std::vector<uint16_t>& plane : copy.planes) {
        plane.resize(size_t{1} * copy.width * copy.height);
        for (uint16_t& sample : plane) sample = reader.Read<uint16_t>();
    }
    return copy;
}

}  // namespace qm::test
