/*
 * Checks that a thumbnail is turned upright and fitted into its box, using a picture that is red
 * on its left half.
 */
#include "batch/windows/file_dialogs.h"

#include <gtest/gtest.h>

#include "support/temp_folder.h"
#include "support/tiff_fixture.h"

namespace qm {
namespace {

TEST(FileDialogs, ShowPicturesUpright) {
    const test::TempFolder folder;
    test::TestPicture picture(40, 20, 3, 8);
    picture.orientation = 6;  // the left side is the top of the scene
    for (int32_t y = 0; y < 20; ++y) {
        for (int32_t x = 0; x < 20; ++x) picture.At(x, y, 0) = 255;
    }
    test::WriteTiff(folder.File("portrait.tif"), picture);
    const PackedDib shown = ReadUprightThumbnail(folder.File("portrait.tif"), {0, 0, 200, 100});
    ASSERT_TRUE(shown);
    // Upright, 40 x 20 becomes 20 x 40; the height of 100 allows a factor of 2.5, hence 50 x 100.
    EXPECT_EQ(GetDibWidth(shown), 50);
    EXPECT_EQ(GetDibHeight(shown), 100);
    // The red left half is now the top, rows 0 to 49, so row 20 is red and row 80 black.
    EXPECT_EQ(AverageDibColor(shown, 25, 20, 2), RGB(255, 0, 0));
    EXPECT_EQ(AverageDibColor(shown, 25, 80, 2), RGB(0, 0, 0));
}

}  // namespace
}  // namespace qm
