#include "engine/settings/preset_import.h"

#include <gtest/gtest.h>

#include "support/temp_folder.h"

namespace qm {
namespace {

constexpr FourCharCode kType = MakeFourCharCode("Test");

TEST(PresetImport, KeepsWhatIsThereAndNamesNewOnesApart) {
    const test::TempFolder folder;
    ResourceFile source, store;
    ASSERT_TRUE(source.Open(folder.File("source")));
    ASSERT_TRUE(store.Open(folder.File("store")));
    const std::vector<uint8_t> warm{1}, cold{2}, broken{9};
    AddResource(source, kType, 5, warm, "Warm");
    AddResource(source, kType, 6, cold, "Cold");
    AddResource(source, kType, 7, broken, "Broken");
    AddResource(store, kType, 130, warm, "Warm");
    AddResource(store, kType, 131, warm, "Cold");

    PresetImport import{.type = kType};
    import.skipsEqual = true;
    import.convert = [&](std::span<const uint8_t> data)
                         ->std::optional<std::vector<uint8_t>> {
                             if (data[0] == broken[0]) return std::nullopt;
    return std::vector<uint8_t>(data.begin(), data.end());
};
EXPECT_EQ(ImportPresets(source, store, import), 1);
EXPECT_EQ(GetResourceName(store, kType, 132), "Cold132");
EXPECT_EQ((*ViewResource(store, kType, 131))[0], warm[0]);
EXPECT_EQ(CountResources(store, kType), 3);

import.skipsEqual = false;
EXPECT_EQ(ImportPresets(source, store, import), 2);
EXPECT_EQ(GetResourceName(store, kType, 133), "Warm133");
}  // namespace

}  // namespace qm
}  // namespace qm
