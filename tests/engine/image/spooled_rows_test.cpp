/*
 * Stores pictures in memory or, when the budget does not allow it, in a file of the given folder,
 * and reads them back through views of the whole, of strips and of tiles. The budget is shared by
 * the images alive at a time, and creation yields nothing when there is no room.
 */
#include "engine/image/spooled_rows.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "support/temp_folder.h"

namespace qm {
namespace {

constexpr int64_t kNoMemory = 0;

TEST(SpooledRows, KeepsPixelsInMemoryAndInAFile) {
    const test::TempFolder folder;
    for (const int64_t budget : {SpooledRows::kMemoryBudget, kNoMemory}) {
        auto image = SpooledRows::Create(300, 200, 3, 2, folder.Path(), budget);
        ASSERT_TRUE(image);
        EXPECT_EQ(image->IsInFile(), budget == kNoMemory);
        EXPECT_TRUE(std::filesystem::is_empty(folder.Path()));  // nothing stays after a crash
        const auto all = image->All<uint16_t>();
        EXPECT_EQ(all.At(299, 199, 2), 0);
        for (int y = 0; y < 200; ++y) {
            for (int x = 0; x < 300; ++x) {
                for (int plane = 0; plane < 3; ++plane) {
                    // The largest value is 199 * 300 + 299 + 2 = 60001, which still fits into 16
                    // bits.
                    all.At(x, y, plane) = uint16_t(y * 300 + x + plane);
                }
            }
        }
        // Reading goes on from the moved object, so the pixels must survive the change of owner.
        const SpooledRows moved = std::move(*image);
        // Row 3 of a strip that starts at row 50 is row 53.
        EXPECT_EQ(moved.Strip<uint16_t>(50, 10).At(7, 3, 1), 53 * 300 + 7 + 1);
        const auto tile = moved.Tile<uint16_t>(100, 150, 20, 10);
        EXPECT_EQ(tile.width, 20);
        EXPECT_EQ(tile.At(19, 9, 2), uint16_t(159 * 300 + 119 + 2));
    }
}

TEST(SpooledRows, CountsAllImagesAgainstTheBudget) {
    const test::TempFolder folder;
    // One image takes 100000 bytes, so a second one exceeds the budget until the first is
    // released.
    constexpr int64_t kBudget = 150 * 1000;
    const auto create = [&] {
        return SpooledRows::Create(1000, 100, 1, 1, folder.Path(), kBudget);
    };
    auto first = create();
    EXPECT_FALSE(first->IsInFile());
    EXPECT_TRUE(create()->IsInFile());
    first.reset();
    EXPECT_FALSE(create()->IsInFile());
}

TEST(SpooledRows, SaysWhenThereIsNoRoom) {
    const test::TempFolder folder;
    // 30 TB: more than any disk of a test machine.
    EXPECT_FALSE(SpooledRows::Create(2000000, 2000000, 4, 2, folder.Path()));
    // Without memory the file is needed, and its folder does not exist.
    EXPECT_FALSE(SpooledRows::Create(10, 10, 1, 1, folder.File("missing"), kNoMemory));
    EXPECT_FALSE(SpooledRows::Create(0, 10, 1, 1, folder.Path()));
    EXPECT_TRUE(std::filesystem::is_empty(folder.Path()));
}

}  // namespace
}  // namespace qm
