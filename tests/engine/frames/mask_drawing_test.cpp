/*
 * Turns drags and corner points into regions, then stores such regions as named masks and loads
 * them for previews of other sizes and orientations. The second test shares the global preference
 * file between its steps, and each step works on the mask that the one before has left.
 */
#include "engine/frames/mask_drawing.h"

#include <gtest/gtest.h>

#include "engine/settings/session_stores.h"
#include "support/data_home.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

TEST(MaskDrawing, SmallDragsAndTwoCornersSelectNothing) {
    EXPECT_TRUE(RectangleSelection({10, 10}, {14, 15}).IsEmpty());
    // The corners may come in any order, and a drag of 6 by 2 counts although one side is tiny; 4
    // by 5 above doesn't.
    EXPECT_EQ(RectangleSelection({20, 10}, {14, 12}), Region(RECT{14, 10, 20, 12}));
    constexpr POINT kLine[]{{0, 0}, {50, 50}};
    EXPECT_TRUE(PolygonRegionFromPoints(kLine).IsEmpty());
    // Areas that a line surrounds twice belong to the mask.
    constexpr POINT kLoop[]{{0, 0}, {9, 0}, {9, 9}, {0, 9}, {0, 0}, {9, 0}, {9, 9}, {0, 9}};
    EXPECT_TRUE(PolygonRegionFromPoints(kLoop).Contains(5, 5));
}

TEST(MaskDrawing, ChangesMasksOfOtherPreviewSizes) {
    const test::DataHome home;
    const test::TempFolder folder;
    ASSERT_TRUE(gPreferenceFile.Open(folder.File("preferences.prf")));
    const RECT small{0, 0, 100, 50};
    ASSERT_EQ(StoreDrawnMask(kMaskType, "m", Region(RECT{10, 10, 20, 20}), small, {},
                             MaskChange::kReplace),
              "m");
    // The same image twice as large, and mirrored.
    const RECT large{0, 0, 200, 100};
    const Orientation mirrored{.mirrorX = true};
    ASSERT_TRUE(StoreDrawnMask(kMaskType, "m", Region(RECT{0, 0, 165, 30}), large, mirrored,
                               MaskChange::kSubtract));
    // 10 to 20 is 20 to 40 there, and from the right 160 to 180.
    const Region left = Region(RECT{160, 20, 180, 40}) - Region(RECT{160, 20, 165, 30});
    EXPECT_EQ(LoadMaskForPreview(kMaskType, "m", large, mirrored), left);

    // The move stops at the edge of the image and the mask keeps its width of 20, while the 10
    // downwards are carried out in full.
    ASSERT_TRUE(MoveStoredMask(kMaskType, "m", large, mirrored, {-500, 10}));
    EXPECT_EQ(LoadMaskForPreview(kMaskType, "m", large, mirrored)->Bounds(), (RECT{0, 30, 20, 50}));
    EXPECT_FALSE(StoreDrawnMask(kMaskType, "", left, large, {}, MaskChange::kReplace));

    // Details from a large picture outlive a stroke on a small one.
    const RECT full{0, 0, 6000, 3000};
    // On the preview of 200 pixels these 12 pixels would be 0.4 wide and vanish if the stored mask
    // were scaled down for the stroke. The stroke is scaled up by 30 instead, from 10 to 20 to 300
    // to 600.
    const Region speck(RECT{1016, 1016, 1028, 1028});
    ASSERT_TRUE(StoreDrawnMask(kMaskType, "fine", speck, full, {}, MaskChange::kReplace));
    ASSERT_TRUE(StoreDrawnMask(kMaskType, "fine", Region(RECT{10, 10, 20, 20}), {0, 0, 200, 100},
                               {}, MaskChange::kAdd));
    EXPECT_EQ(LoadMaskForPreview(kMaskType, "fine", full, {}),
              speck | Region(RECT{300, 300, 600, 600}));
    // The file is global and outlives the test, so it is closed while its folder still exists.
    gPreferenceFile.Close();
}

}  // namespace
}  // namespace qm
