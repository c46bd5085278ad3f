/*
 * Writes made calibration files to a temporary folder and reads them back, to check that byte
 * order makes no difference and that incomplete files are refused. The parsed result holds grey
 * curves and an 8-bit color grid, and the grid is tried on a single pixel.
 */
#include "engine/color/itp_file.h"

#include <gtest/gtest.h>

#include "engine/base/files/atomic_file.h"
#include "support/made_itp_file.h"
#include "support/temp_folder.h"

namespace qm::test {
namespace {

TEST(ItpFile, IsTheSameInBothByteOrders) {
    const TempFolder folder;
    const std::string path = folder.File("a.itp");
    for (const std::endian order : {std::endian::big, std::endian::little}) {
        ASSERT_TRUE(SaveFileAtomically(path, MakeItpFile(order, 2)));
        const auto calibration = ReadItpFile(path, false);
        ASSERT_TRUE(calibration);
        ASSERT_EQ(calibration->greys[0].size(), 21u);
        EXPECT_NEAR(calibration->greys[1][19].input, 225 / 255.0, 1e-9);
        EXPECT_NEAR(calibration->greys[1][19].output, 250 / 255.0, 1e-9);
        // The grid of the made file swaps the first two channels: 200, 40, 90 must become 40, 200,
        // 90, give or take a level. The pixel is converted in place, so its three channels must be
        // read before the first is written.
        uint8_t color[3] = {200, 40, 90};
        ApplyColorGrid<uint8_t>(*calibration->grid8, InterleavedRows<const uint8_t>(color, 1, 1, 3),
                                InterleavedRows(color, 1, 1, 3));
        EXPECT_NEAR(color[0], 40, 1);
        EXPECT_NEAR(color[1], 200, 1);
        EXPECT_NEAR(color[2], 90, 1);
    }
}

TEST(ItpFile, DamagedOnesAreRefused) {
    const TempFolder folder;
    const std::string path = folder.File("a.itp");
    const std::vector<uint8_t> whole = MakeItpFile(std::endian::little, 2);
    // The flag of the reader goes with the second argument of the maker: 1 is read with true, 2
    // with false, and 3 is refused with false.
    ASSERT_TRUE(SaveFileAtomically(path, MakeItpFile(std::endian::little, 1)));
    EXPECT_TRUE(ReadItpFile(path, true));
    ASSERT_TRUE(SaveFileAtomically(path, MakeItpFile(std::endian::little, 3)));
    EXPECT_FALSE(ReadItpFile(path, false));
    // Even one missing byte at the end is enough for a refusal, as is an empty file.
    for (const size_t size : {size_t{0}, size_t{1}, size_t{3000}, whole.size() - 1}) {
        ASSERT_TRUE(SaveFileAtomically(path, std::span(whole).first(size)));
        EXPECT_FALSE(ReadItpFile(path, false)) << size;
    }
}

}  // namespace
}  // namespace qm::test
