/*
 * Checks with a few hand-made pixels how one channel is picked out of rows of colour, and how grey
 * rows are packed into bits.
 */
#include "engine/pipeline/grey_rows.h"

#include <gtest/gtest.h>

#include <vector>

namespace qm {
namespace {

TEST(GreyRows, OneColourIsCopied) {
    // Each row holds its red, green and blue runs in turn, so blue is 500, 600 and then 700, 800.
    const std::vector<uint16_t> rgb{1, 2, 30, 40, 500, 600, 3, 4, 50, 60, 700, 800};
    std::vector<uint16_t> grey(4);
    const GreyConversion conversion({});
    const Rows<const uint16_t> in = PlanarRows(rgb.data(), 2, 2, 3);
    ConvertRgbLinesToGray(in, GreySource::Blue, conversion, PlanarRows(grey.data(), 2, 2, 1));
    EXPECT_EQ(grey, (std::vector<uint16_t>{500, 600, 700, 800}));
}

TEST(GreyRows, BitsAreBlackBelowOneHalf) {
    // The ninth pixel starts a second byte, whose unused bits must be cleared; the 0xAA behind it
    // must survive.
    const std::vector<uint16_t> grey{32767, 32768, 65535, 0, 65535, 65535, 65535, 65535, 32767};
    std::vector<uint8_t> bits{0xFF, 0xFF, 0xAA};
    ConvertGreyToBits<uint16_t>(PlanarRows(grey.data(), 9, 1, 1), bits.data(), 2);
    EXPECT_EQ(bits, (std::vector<uint8_t>{0b10010000, 0b10000000, 0xAA}));
    const std::vector<uint8_t> small{127, 128};
    ConvertGreyToBits<uint8_t>(PlanarRows(small.data(), 2, 1, 1), bits.data(), 1);
    EXPECT_EQ(bits[0], 0b10000000);
}

}  // namespace
}  // namespace qm
