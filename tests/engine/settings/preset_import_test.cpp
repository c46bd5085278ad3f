/*
 * Checks the import of presets from one store into another: each record passes through a convert
 * function that may refuse it, equal ones can be skipped, and a new one gets a free id and a name
 * of its own.
 */
#include "engine/settings/preset_import.h"

#include <gtest/gtest.h>

#include "support/temp_folder.h"

namespace qm {
namespace {

constexpr FourCharCode kType = MakeFourCharCode("Test");
constexpr uint8_t kWarm[] = {1}, kCold[] = {2}, kBroken[] = {9};

std::optional<std::vector<uint8_t>> TakeSoundOnes(std::span<const uint8_t> data) {
    if (data[0] == kBroken[0]) return std::nullopt;
    return std::vector<uint8_t>(data.begin(), data.end());
}

TEST(PresetImport, KeepsWhatIsThereAndNamesNewOnesApart) {
    const test::TempFolder folder;
    ResourceFile source, store;
    ASSERT_TRUE(source.Open(folder.File("source")));
    ASSERT_TRUE(store.Open(folder.File("store")));
    const std::string longName(63, 'x');
    AddResource(source, kType, 5, kWarm, "Warm");
    AddResource(source, kType, 6, kCold, longName);
    AddResource(source, kType, 7, kBroken, "Broken");
    AddResource(store, kType, 130, kWarm, "Warm");
    AddResource(store, kType, 131, kWarm, longName);

    PresetImport import{.type = kType, .convert = TakeSoundOnes, .skipsEqual = true};
    // Warm is already there and Broken is refused. Only the long name comes with other data, so it
    // is added as 132.
    EXPECT_EQ(ImportPresets(source, store, import), 1);
    // A name holds 63 bytes, so three of them give way to the id.
    EXPECT_EQ(GetResourceName(store, kType, 132), std::string(60, 'x') + "132");
    EXPECT_EQ(ViewResource(store, kType, 131)->front(), kWarm[0]);
    EXPECT_EQ(ImportPresets(source, store, import), 0);

    import.skipsEqual = false;
    // Now equal data no longer matters: both sound records are added again, as 133 and 134.
    EXPECT_EQ(ImportPresets(source, store, import), 2);
    EXPECT_EQ(GetResourceName(store, kType, 133), "Warm133");
}

}  // namespace
}  // namespace qm
