/*
 * Writes view state through the record functions into a resource store in a temporary folder and
 * reads it back. The checks look at the number a record gets, its bytes in the store, and the
 * inputs for which a stored value is refused or limited. The fixture opens a new store for each of
 * its tests, but dialog positions also live in a global, which the test that fills it must clear.
 * The last test needs no store and covers resolution steps and unit conversion.
 */
#include "engine/frames/view_records.h"

#include <gtest/gtest.h>

#include "engine/settings/session_records.h"
#include "engine/settings/units.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

class ViewRecords : public testing::Test {
 protected:
    void SetUp() override { ASSERT_TRUE(m_store.Open(m_folder.File("test.prf"))); }
    // An absent resource gives an empty vector, so a comparison fails plainly instead of crashing.
    // The bytes are copied and do not follow later writes to the store.
    std::vector<uint8_t> Stored(std::string_view type, int32_t id) const {
        const auto data = ViewResource(m_store, MakeFourCharCode(type), id);
        return data ? std::vector<uint8_t>(data->begin(), data->end()) : std::vector<uint8_t>();
    }

    test::TempFolder m_folder;
    ResourceFile m_store;
};

OriginalKind FurtherKind(int16_t number) {
    return {.furtherKindInUse = true, .furtherKindNumber = number};
}

// The number is a sum of choices: the second field adds 100, transparency adds 1, and the upright
// image lacks the 1000 of the wide one, hence 51 against 1051. Number 12 gives 1001, below the
// 1004 of number 3, so large numbers are not simply added on.
TEST_F(ViewRecords, KeepsPreviewSizesApart) {
    const SIZE wide = {4000, 3000};
    EXPECT_EQ(ComputePreviewSizeId({{}, false, wide}), 1050);
    EXPECT_EQ(ComputePreviewSizeId({{}, true, wide}), 1150);
    EXPECT_EQ(ComputePreviewSizeId({{.transparent = true}, false, wide}), 1051);
    EXPECT_EQ(ComputePreviewSizeId({{.transparent = true}, false, {3000, 4000}}), 51);
    EXPECT_EQ(ComputePreviewSizeId({FurtherKind(3), false, wide}), 1004);
    EXPECT_EQ(ComputePreviewSizeId({FurtherKind(12), false, wide}), 1001);
}

TEST_F(ViewRecords, TakesOnlySizesThatFitTheImage) {
    const PreviewView view = {{}, false, {4000, 3000}};
    EXPECT_FALSE(ReadPreviewSize(m_store, view, 40, 30));
    EXPECT_TRUE(SavePreviewSize(m_store, view, {400, 300, 16, 24}));
    // The bytes are little-endian: 1 in four bytes, 400 as 144 + 256, 300 as 44 + 256, then 16 and
    // 24 in two bytes each.
    EXPECT_EQ(Stored("DSiz", 1050),
              (std::vector<uint8_t>{1, 0, 0, 0, 144, 1, 0, 0, 44, 1, 0, 0, 16, 0, 24, 0}));
    EXPECT_TRUE(ReadPreviewSize(m_store, view, 40, 30));
    EXPECT_FALSE(ReadPreviewSize(m_store, view, 30, 40));
    EXPECT_FALSE(ReadPreviewSize(m_store, view, 0, 0));
    // An image of 40 x 30 wants a width of 400 for a height of 300. A width of 402 still passes
    // and 403 does not, so rounding of a few pixels is forgiven.
    EXPECT_TRUE(SavePreviewSize(m_store, view, {402, 300, 16, 24}));
    EXPECT_TRUE(ReadPreviewSize(m_store, view, 40, 30));
    EXPECT_TRUE(SavePreviewSize(m_store, view, {403, 300, 16, 24}));
    EXPECT_FALSE(ReadPreviewSize(m_store, view, 40, 30));
}

TEST_F(ViewRecords, RememberHowLargeZoomedPreviewsAreWanted) {
    EXPECT_EQ(ReadRelativeZoomSize(m_store), 1);
    EXPECT_FALSE(SaveRelativeZoomSize(m_store, false, {600, 300})) << "nothing was zoomed to";
    EXPECT_TRUE(SaveZoomInfo(m_store, false, {{1, 2, 3, 4}, {400, 300}}));
    EXPECT_TRUE(SaveZoomInfo(m_store, true, {{1, 2, 3, 4}, {300, 400}}));
    EXPECT_EQ(Stored("ZInf", 128).size(), 48u);
    EXPECT_EQ(ReadZoomInfo(m_store, true)->area, (DoubleRect{1, 2, 3, 4}));
    EXPECT_TRUE(SaveRelativeZoomSize(m_store, false, {600, 300}));
    EXPECT_EQ(ReadRelativeZoomSize(m_store), 1.5f);
    // The stored size here is 300 x 400, so the height decides: 300 / 400 = 0.75. The widths would
    // have given 2.
    EXPECT_TRUE(SaveRelativeZoomSize(m_store, true, {600, 300}));
    EXPECT_EQ(ReadRelativeZoomSize(m_store), 0.75f) << "the longer side counts";
    EXPECT_EQ(ComputePreviewSizeId({{}, true, {4000, 3000}, true}), 5150);
}

TEST_F(ViewRecords, KeepsPreviewBoxesApart) {
    const struct {
        OriginalKind kind;
        bool isNegative;
        int id;
    } cases[] = {{{}, false, 128},
                 {{.transparent = true}, false, 129},
                 {FurtherKind(0), false, 130},
                 {FurtherKind(2), false, 132},
                 {{.transparent = true}, true, 179}};
    for (const auto& [kind, isNegative, id] : cases) {
        // The box is as wide as the record's number, so a box read from another kind's record
        // would not compare equal.
        const DoubleRect box = {0, 0, 1.0 * id, 1};
        EXPECT_TRUE(SavePreviewBox(m_store, kind, isNegative, box));
        EXPECT_EQ(Stored("PvBx", id).size(), 48u);
        EXPECT_EQ(ReadPreviewBox(m_store, kind, isNegative), box);
    }
    std::vector<uint8_t> record = Stored("PvBx", 128);
    // Size and box stay as they were; the first byte alone makes the reader refuse the record.
    record[0] = 2;
    EXPECT_TRUE(AddResource(m_store, MakeFourCharCode("PvBx"), 128, record, ""));
    EXPECT_FALSE(ReadPreviewBox(m_store, {}, false));
}

TEST_F(ViewRecords, ForgetsThePreviewSizeOnASmallerScreen) {
    const PreviewView view = {{}, false, {4000, 3000}};
    SavePreviewSize(m_store, view, {400, 300});
    EXPECT_TRUE(SaveScreenGeometry(m_store, {0, 0, 1920, 1080}, nullptr));
    EXPECT_TRUE(SaveScreenGeometry(m_store, {0, 0, 2560, 1440}, &view));
    EXPECT_TRUE(ReadPreviewSize(m_store, view, 40, 30));
    // One shorter side is enough to forget the size: the width stays at 2560, but the height falls
    // from 1440 to 1080.
    EXPECT_TRUE(SaveScreenGeometry(m_store, {0, 0, 2560, 1080}, &view));
    EXPECT_FALSE(ReadPreviewSize(m_store, view, 40, 30));
    EXPECT_EQ(CountResources(m_store, MakeFourCharCode("GEOM")), 1);
}

TEST_F(ViewRecords, KeepsDialogPositions) {
    EXPECT_FALSE(LoadDialogPositions(m_store));
    StoreDialogPosition(5, {10, -20});
    StoreDialogPosition(100, {1, 1});
    EXPECT_TRUE(SaveDialogPositions(m_store));
    // 800 bytes are a hundred positions of two 32-bit coordinates, so storing position 100 has not
    // made the record longer.
    EXPECT_EQ(Stored("DPOS", 16000).size(), 800u);
    // Cleared so that position 5 can only come from the record.
    WritableDialogPositions() = {};
    EXPECT_TRUE(LoadDialogPositions(m_store));
    EXPECT_EQ(gDialogPositions[5], (POINT{10, -20}));
    // The global outlives the fixture, so later tests in this process would see the position.
    WritableDialogPositions() = {};
}

TEST_F(ViewRecords, RefusesPreviewParametersOfOtherVersions) {
    PreviewParameters parameters;
    parameters.scaleX = 1.5;
    EXPECT_TRUE(WritePreviewParamRecord(m_store, parameters));
    // Writing does not look at the version; reading does and takes the record once it says 8.
    EXPECT_FALSE(ReadPreviewParamRecord(m_store));
    parameters.frame.version = 8;
    EXPECT_TRUE(WritePreviewParamRecord(m_store, parameters));
    EXPECT_EQ(ReadPreviewParamRecord(m_store)->scaleX, 1.5);
}

TEST_F(ViewRecords, KeepsSwitchesInRange) {
    EXPECT_EQ(ReadTdemSetting(m_store), 1);
    EXPECT_EQ(ReadTmFFSetting(m_store), 0);
    SaveTdemSetting(m_store, 7);
    SaveTmFFSetting(m_store, 5);
    EXPECT_EQ(ReadTdemSetting(m_store), 3);
    EXPECT_EQ(ReadTmFFSetting(m_store), 1);
    // Limits apply on reading: the store keeps the 7 that reads as 3.
    EXPECT_EQ(Stored("Tdem", 128), std::vector<uint8_t>{7});
}

TEST_F(ViewRecords, RemembersTheKindOfOriginalThatTheSourceOffers) {
    EXPECT_EQ(ReadOriginalKind(m_store, {}), OriginalKind());
    SaveTransparencyFlag(m_store, true);
    SaveUseOption(m_store, FurtherKind(4));
    EXPECT_EQ(ReadOriginalKind(m_store, {true, true, 2}).furtherKindNumber, 2);
    EXPECT_EQ(ReadOriginalKind(m_store, {}), (OriginalKind{.transparent = true}));
    EXPECT_EQ(CountResources(m_store, MakeFourCharCode("OPTI")), 0);
    EXPECT_EQ(ReadOriginalKind(m_store, {.transparent = false}), OriginalKind());
    EXPECT_EQ(ReadOriginalKind(m_store, {}), OriginalKind());
    EXPECT_TRUE(ReadOriginalKind(m_store, {.reflective = false}).transparent);
}

TEST(Units, FindsStepsAndConverts) {
    const int32_t steps[] = {50, 100, 200, 400};
    // The result counts from 1 and is the place of the first step not below the value; 150 gives 3
    // for the step 200. A value above the last step gives one more than their count.
    for (const auto& [value, step] : {std::pair{30, 1}, {100, 2}, {150, 3}, {500, 5}}) {
        EXPECT_EQ(FindResolutionStep(steps, value), step) << value;
    }
    // Unit 1 divides by 2.54 and ignores nothing else here; unit 4 divides by the resolution, 600
    // / 300 = 2. A resolution of zero and an unknown unit both give 0.
    EXPECT_EQ(ConvertFromUnit(25.4, 1, 300), 10);
    EXPECT_EQ(ConvertFromUnit(600, 4, 300), 2);
    EXPECT_EQ(ConvertFromUnit(600, 4, 0), 0);
    EXPECT_EQ(ConvertFromUnit(600, 9, 300), 0);
}

}  // namespace
}  // namespace qm
