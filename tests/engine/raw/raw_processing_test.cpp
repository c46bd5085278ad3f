// Steps between the loaded samples and the finished copy, for sensors of which there are no files
// to try.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

#include "engine/raw/camera_models.h"
#include "engine/raw/processing/raw_picture.h"

namespace qm {
namespace {

constexpr int32_t kSize = 60;

// Soft slopes, different for each colour: methods that take the right neighbours find them again.
int SlopeAt(int32_t r, int32_t c, int k) { return 2000 + 500 * k + 12 * r - 7 * c + k * (r + c); }

TEST(Demosaicing, FindsSlopesOnAllKindsOfSensors) {
    struct Case {
        const char* name;
        uint32_t filters;
        int colors;
        bool isLattice;
    };
    constexpr Case kCases[] = {
        {"red first", kRggb, 3, false},
        {"green and red first", kGrbg, 3, false},
        {"green and blue first", kGbrg, 3, false},
        {"blue first", kBggr, 3, false},
        {"pairs of rows exchanged", 0x94619461, 3, false},
        {"four colours", 0xE1E4E1E4, 4, false},
        {"lattice", kGbrg, 3, true},
    };
    for (const Case& test : kCases) {
        SCOPED_TRACE(test.name);
        RawPicture picture;
        picture.raw.width = picture.raw.height = kSize;
        picture.raw.filters = test.filters;
        picture.raw.colors = test.colors;
        picture.raw.maximum = 16383;
        // The filters are those of the case with green and blue first, so the maker alone tells
        // Interpolate that the samples lie on a lattice.
        if (test.isLattice) picture.raw.makerId = maker::kFujifilm;
        ASSERT_TRUE(picture.image.Allocate(kSize, kSize, test.filters));
        for (int32_t r = 0; r < kSize; ++r) {
            for (int32_t c = 0; c < kSize; ++c) {
                int color = picture.image.ColorAt(r, c);
                if (test.isLattice) {
                    // Cells whose row and column are both even or both odd have no sample here. Of
                    // the rest, even columns are green, and red and blue take turns in odd
                    // columns: row 0 has blue in column 1 and red in column 3, row 2 the other way
                    // round.
                    if (r % 2 == c % 2) continue;
                    color = c % 2 == 0 ? 1 : (r % 4 == 0) == ((c + 1) % 4 == 0) ? 0 : 2;
                }
                picture.image.PutChannel(r, c, color, SlopeAt(r, c, color));
            }
        }
        ASSERT_TRUE(Interpolate(picture));
        int worst = 0;
        // Near the edge a pixel lacks neighbours on one side, so slopes can't be found there as
        // they can inside; 8 pixels all round are left out.
        for (int32_t r = 8; r < kSize - 8; ++r) {
            for (int32_t c = 8; c < kSize - 8; ++c) {
                for (int k = 0; k < test.colors; ++k) {
                    worst =
                        std::max(worst, std::abs(picture.image.Pixel(r, c)[k] - SlopeAt(r, c, k)));
                }
            }
        }
        EXPECT_LE(worst, 12);  // a step of one pixel
    }
}

TEST(FoveonPictures, StayEvenAndLoseSinglePixels) {
    // Fills all three channels with one level, changes the middle channel of one pixel and gives
    // this channel after processing, for that pixel and for two far from it.
    const auto process = [](uint16_t level, uint16_t odd) {
        RawPicture picture;
        picture.raw.width = picture.raw.height = kSize;
        EXPECT_TRUE(picture.image.Allocate(kSize, kSize, 0));
        for (int32_t r = 0; r < kSize; ++r) std::ranges::fill(picture.image.Row(r), level);
        picture.image.Pixel(30, 30)[1] = odd;
        EXPECT_TRUE(ProcessFoveon(picture));
        return std::array<int, 3>{picture.image.Pixel(30, 30)[1], picture.image.Pixel(20, 20)[1],
                                  picture.image.Pixel(40, 37)[1]};
    };
    EXPECT_EQ(process(0, 0), (std::array{0, 0, 0}));
    const auto [odd, one, other] = process(3000, 3000);
    EXPECT_GT(one, 1000);
    EXPECT_NEAR(one, other, 30);
    EXPECT_NEAR(odd, one, 30);
    // A pixel three times as bright as its surroundings must nearly vanish: within 300 of the
    // result for the even picture.
    EXPECT_NEAR(process(3000, 9000)[0], odd, 300);
}

}  // namespace
}  // namespace qm
