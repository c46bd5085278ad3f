/*
 * Exercises installing and importing colour presets on real resource files in a temporary folder.
 * The fixture opens one store there; InstallColorPresets writes the program's own presets into it,
 * and ImportColorPresets brings in presets from a second file. The tests judge the outcome mainly
 * by the counts, names and sizes of the resources, so they depend on the numbers of presets that
 * the program brings along.
 */
#include "engine/selective/color_presets.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <random>
#include <string>

#include "engine/frames/selective_color_layer.h"
#include "engine/selective/correction_tables.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

class ColorPresetsTest : public testing::Test {
 protected:
    ColorPresetsTest() { EXPECT_TRUE(store.Open(folder.File("own.prf"))); }

    // All cells of the table hold the same value, 6 rows of 6 or 12 rows of 6, so what the preset
    // contains does not depend on the row that is cut out.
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

    // Declared before the store, so it is constructed first and destroyed last: the store is gone
    // before its folder is.
    test::TempFolder folder;
    ResourceFile store;
};

TEST_F(ColorPresetsTest, BringsTheOwnPresetsOfTheProgramOnce) {
    AddRow(store, kTwelveColors, 4, "mine", 3);
    ASSERT_TRUE(InstallColorPresets(store));
    EXPECT_EQ(CountRows(kSixColors, 6), 72);
    // Range 4 already holds "mine", so its 7 own presets are left out of the 38 and the 1 added
    // above remains, which makes 32.
    EXPECT_EQ(CountRows(kTwelveColors, 12), 38 - 7 + 1);  // no more for a range that has one
    const auto warmer = ViewResource(store, MakeFourCharCode("P1CM"), 5);
    ASSERT_TRUE(warmer);
    EXPECT_EQ(ReadColorPreset(*warmer, kSixColors)->at(5), 15);
    EXPECT_EQ(GetResourceName(store, MakeFourCharCode("P6CM"), 67), "orange");

    // A second start finds nothing to write, and puts back what was changed.
    const auto written = std::filesystem::last_write_time(store.Path());
    ASSERT_TRUE(InstallColorPresets(store));
    EXPECT_EQ(std::filesystem::last_write_time(store.Path()), written);
    // An empty body under the ID and name of an own preset plays the changed one. It must grow
    // back to 76 bytes, which is 4 more than 36 values of 2 bytes.
    ASSERT_TRUE(AddResource(store, MakeFourCharCode("P1CM"), 5, {}, "warmer"));
    ASSERT_TRUE(InstallColorPresets(store));
    EXPECT_EQ(GetResourceSize(store, MakeFourCharCode("P1CM"), 5), 76U);
}

TEST_F(ColorPresetsTest, LeavesWhatWasSavedInPlaceOfAnOwnPreset) {
    ASSERT_TRUE(InstallColorPresets(store));
    const FourCharCode type = RowPresetType(kSixColors, 0);
    const std::vector<uint8_t> mine = MakeTablePreset(std::vector<int16_t>(36, 5));
    ASSERT_TRUE(SaveNamedResource(store, type, mine, "warmer"));
    ASSERT_TRUE(InstallColorPresets(store));
    // Still 72: the saved table counts as the own preset of that name, so no second "warmer" is
    // added beside it.
    EXPECT_EQ(CountRows(kSixColors, 6), 72);
    const auto stored = ViewResource(store, type, *FindResourceByName(store, type, "warmer"));
    EXPECT_TRUE(std::ranges::equal(*stored, mine));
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
    // One byte less than the 76 of a six-colour preset, so it must not arrive; of the two tables
    // only "skin" is counted below.
    ASSERT_TRUE(AddResource(other, tables, 129, std::vector<uint8_t>(75), "cut short"));

    for (int time = 0; time < 2; ++time) {
        ASSERT_TRUE(ImportColorPresets(other, store, kSixColors));
        // The 72 own presets are in both files and come in no second time. "meadow" and "stronger"
        // make 74, the latter although its name is taken. The second round must change nothing.
        EXPECT_EQ(CountRows(kSixColors, 6), 74);
        EXPECT_EQ(CountResources(store, tables), 1);
    }
    EXPECT_TRUE(FindResourceByName(store, RowPresetType(kSixColors, 1), "meadow"));
}

// Files of other people may be cut short or changed anywhere.
TEST_F(ColorPresetsTest, ImportsNothingWrongFromDamagedFiles) {
    const std::string path = folder.File("other.prf");
    {
        // The block ends the life of this file object before the bytes are read back from the
        // disk.
        ResourceFile other;
        ASSERT_TRUE(other.Open(path));
        AddRow(other, kTwelveColors, 3, "lime", 12);
        ASSERT_TRUE(AddResource(other, TablePresetType(kTwelveColors), 128,
                                MakeTablePreset(std::vector<int16_t>(72, 5)), "all"));
    }
    std::ifstream file(path, std::ios::binary);
    const std::string sound{std::istreambuf_iterator<char>(file), {}};
    std::mt19937 random(10);
    for (int attempt = 0; attempt < 300; ++attempt) {
        std::string damaged = sound;
        // Even attempts lose at least the last byte and may lose everything, hence the check for
        // empty below. Attempt 5 is odd and a multiple of 5, so the file stays whole.
        if (attempt % 2 == 0) damaged.resize(random() % damaged.size());
        for (int flips = attempt % 5; flips > 0 && !damaged.empty(); --flips) {
            damaged[random() % std::min<size_t>(damaged.size(), 400)] ^= char(1 << random() % 8);
        }
        // The temporary stream closes the file at the end of this statement, before it is opened
        // again below.
        std::ofstream(path, std::ios::binary) << damaged;
        // A fresh copy for each attempt, so that nothing imported from an earlier damaged file is
        // counted again.
        ResourceFile other, copy;
        copy.OpenCopy(store.Path());
        if (!other.OpenReadOnly(path)) continue;
        ASSERT_TRUE(ImportColorPresets(other, copy, kTwelveColors));
        for (int row = 0; row < kColorRanges; ++row) {
            const FourCharCode type = RowPresetType(kTwelveColors, row);
            for (int index = 1; index <= CountResources(copy, type); ++index) {
                // 72 values of 2 bytes and 4 more bytes. Whatever gets through the import must
                // have this full size.
                EXPECT_EQ(GetResourceSizeByIndex(copy, type, index), 148U);
            }
        }
    }
}

}  // namespace
}  // namespace qm
