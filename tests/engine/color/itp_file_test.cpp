#include "engine/color/itp_file.h"

#include <gtest/gtest.h>

#include "engine/base/atomic_file.h"
#include "engine/base/byte_fields.h"
#include "support/temp_folder.h"

namespace qm::test {
namespace {

// All greys a tenth darker than they should be, and a grid that exchanges red and green.
std::vector<uint8_t> MakeFile(std::endian order, int16_t version) {
    std::vector<uint8_t> file(2, order == std::endian::big ? 'M' : 'I');
    const auto add = [&](auto value) { AppendField(file, value, order); };
    add(version);
    for (const int32_t count : {72, 88, 1584}) add(count);
    file.resize(file.size() + 144);
    for (int grey = 0; grey < 22; ++grey) {
        const int level = 250 - grey * 11;
        for (int i = 0; i < 3; ++i) add(static_cast<int16_t>(level * 9 / 10));
        add(static_cast<int16_t>(level));
    }
    file.resize(file.size() + 3168);
    if (version == 1) return file;
    for (const uint16_t value : {3, 3, 13, 22}) add(value);
    file.resize(file.size() + 4 + 13 * 22 * 28 + 2 * 13 * 22 * 12);  // nothing was measured
    add(uint16_t{3});
    add(uint16_t{33});
    for (int node = 0; node < 33 * 33 * 33; ++node) {
        for (const int level : {node / 33 % 33, node / 33 / 33, node % 33})
            add(static_cast<int32_t>(level / 32.0 * (1 << 30)));
    }
    file.resize(file.size() + 80);
    return file;
}

TEST(ItpFile, IsTheSameInBothByteOrders) {
    const TempFolder folder;
    const std::string path = folder.File("a.itp");
    for (const std::endian order : {std::endian::big, std::endian::little}) {
        ASSERT_TRUE(SaveFileAtomically(path, MakeFile(order, 2)));
        const auto calibration = ReadItpFile(path, false);
        ASSERT_TRUE(calibration);
        ASSERT_EQ(calibration->greys[0].size(), 21u);
        EXPECT_NEAR(calibration->greys[1][19].input, 225 / 255.0, 1e-9);
        EXPECT_NEAR(calibration->greys[1][19].output, 250 / 255.0, 1e-9);
        uint8_t color[3] = {200, 40, 90};
        calibration->grid8->Apply(InterleavedRows<const uint8_t>(color, 1, 1, 3),
                                  InterleavedRows(color, 1, 1, 3));
        EXPECT_NEAR(color[0], 40, 1);
        EXPECT_NEAR(color[1], 200, 1);
        EXPECT_NEAR(color[2], 90, 1);
    }
}

TEST(ItpFile, DamagedOnesAreRefused) {
    const TempFolder folder;
    const std::string path = folder.File("a.itp");
    const std::vector<uint8_t> whole = MakeFile(std::endian::little, 2);
    ASSERT_TRUE(SaveFileAtomically(path, MakeFile(std::endian::little, 1)));
    EXPECT_TRUE(ReadItpFile(path, true));
    ASSERT_TRUE(SaveFileAtomically(path, MakeFile(std::endian::little, 3)));
    EXPECT_FALSE(ReadItpFile(path, false));
    for (const size_t size : {size_t{0}, size_t{1}, size_t{3000}, whole.size() - 1}) {
        ASSERT_TRUE(SaveFileAtomically(path, std::span(whole).first(size)));
        EXPECT_FALSE(ReadItpFile(path, false)) << size;
    }
}

}  // namespace
}  // namespace qm::test
