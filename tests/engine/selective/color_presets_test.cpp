#include "engine/selective/color_presets.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <string>

#include "engine/frames/selective_color_layer.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

class ColorPresetsTest : public testing::Test {
 protected:
    ColorPresetsTest() { EXPECT_TRUE(store.Open(folder.File("own.prf"))); }

    void AddRow(ResourceFile& file, int32_t form, int row, const std::string& name, int16_t value) {
        const std::vector<int16_t> table(form == kSixColors ? 36 : 72, value);
        EXPECT_TRUE(AddResource(file, RowPresetType(form, row),
                                NextResourceId(file, RowPresetType(form, row)),
                                MakeRowPreset(table, row), name));
    }
    int CountRows(int32_t form, int rows) {
        int count = 0;
        for (int row = 0; row < rows; ++row) {
            count += CountResources(store, RowPresetType(form, row));
        }
        return count;
    }

    test::TempFolder folder;
    ResourceFile store;
};

TEST_F(ColorPresetsTest, BringsTheOwnPresetsOfTheProgramOnce) {
    AddRow(store, kTwelveColors, 4, "mine", 3);
    ASSERT_TRUE(InstallColorPresets(store));
    EXPECT_EQ(CountRows(kSixColors, 6), 72);
    EXPECT_EQ(CountRows(kTwelveColors, 12), 38 - 7 + 1);  // no more for a range that has one
    const auto warmer = ViewResource(store, MakeFourCharCode("P1CM"), 5);
    ASSERT_TRUE(warmer);
    EXPECT_EQ(ReadColorPreset(*warmer, kSixColors)->at(5), 15);
    EXPECT_EQ(GetResourceName(store, MakeFourCharCode("P6CM"), 67), "orange");

    // A second start finds nothing to write, and puts back what was changed.
    const auto written = std::filesystem::last_write_time(store.Path());
    ASSERT_TRUE(InstallColorPresets(store));
    EXPECT_EQ(std::filesystem::last_write_time(store.Path()), written);
    ASSERT_TRUE(AddResource(store, MakeFourCharCode("P1CM"), 5, {}, "warmer"));
    ASSERT_TRUE(InstallColorPresets(store));
    EXPECT_EQ(GetResourceSize(store, MakeFourCharCode("P1CM"), 5), 76U);
}

TEST_F(ColorPresetsTest, ImportsWhatIsNotThereYet) {
    ASSERT_TRUE(InstallColorPresets(store));
    ResourceFile other;
    ASSERT_TRUE(other.Open(folder.File("other.prf")));
    ASSERT_TRUE(InstallColorPresets(other));
    AddRow(other, kSixColors, 1, "meadow", 12);
    AddRow(other, kSixColors, 1, "stronger", 9);  // the name of another preset
    const std::vector<int16_t> skin(36, 5);
    const FourCharCode tables = TablePresetType(kSixColors);
    ASSERT_TRUE(AddResource(other, tables, 128, MakeTablePreset(skin), "skin"));
    ASSERT_TRUE(AddResource(other, tables, 129, std::vector<uint8_t>(75), "cut short"));

    for (int time = 0; time < 2; ++time) {
        ASSERT_TRUE(ImportColorPresets(other, store, kSixColors));
        EXPECT_EQ(CountRows(kSixColors, 6), 74);
        EXPECT_EQ(CountResources(store, tables), 1);
    }
    EXPECT_TRUE(FindResourceByName(store, RowPresetType(kSixColors, 1), "meadow"));
}

}  // namespace
}  // namespace qm
