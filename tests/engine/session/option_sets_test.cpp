/*
 * Checks how sets of general settings are saved in a resource file, found again by their content
 * and loaded over the current settings. Saving gives an id that finding and loading share; finding
 * gives 0 where no set fits. Only some of the settings decide whether a set fits, and a loaded set
 * keeps values of the current image and person instead of the stored ones. Each test begins with a
 * new store in a temporary folder.
 */
#include "engine/session/option_sets.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>

#include "engine/base/text/text_cut.h"
#include "support/data_home.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

class OptionSetsTest : public testing::Test {
 protected:
    // Done here and not in a constructor, because a failed ASSERT in SetUp keeps the test body
    // from running without a store.
    void SetUp() override { ASSERT_TRUE(m_store.Open(m_folder.File("store"))); }

    test::DataHome m_home;
    const test::TempFolder m_folder;
    ResourceFile m_store;
};

TEST_F(OptionSetsTest, ASetIsFoundByWhatBelongsToIt) {
    GeneralSettings settings;
    settings.generalGammaR = 1.8;
    StoreText(settings.cmsProfileGrey, "/profiles/grey.icc");
    const auto first = SaveOptionSet(m_store, "Newspaper", settings);
    EXPECT_EQ(first, 128);

    // Each case changes one thing. The text "/profiles/grey.icc" has 18 characters, so a byte at
    // index 200 lies behind its end and mustn't count, while index 1 changes the text itself.
    const struct {
        const char* what;
        void (*change)(GeneralSettings&);
        bool belongsToSet;
    } kCases[] = {
        {"quality", [](GeneralSettings& s) { s.specialUseHiReQQ = 0; }, false},
        {"frame colour", [](GeneralSettings& s) { s.internalFrameColor = 1; }, false},
        {"current image", [](GeneralSettings& s) { s.currentImage[84] = 1; }, false},
        {"film base", [](GeneralSettings& s) { s.filmBasePairs[0] = 9; }, false},
        {"behind a text", [](GeneralSettings& s) { s.cmsProfileGrey[200] = 'x'; }, false},
        {"albums", [](GeneralSettings& s) { StoreText(s.specialAlbumFolder, "/new/"); }, false},
        {"unknown byte", [](GeneralSettings& s) { s.reserved1940[0] = 1; }, false},
        {"unit", [](GeneralSettings& s) { s.generalMeasureUnits = 1; }, true},
        {"text", [](GeneralSettings& s) { s.cmsProfileGrey[1] = 'P'; }, true},
        {"old block", [](GeneralSettings& s) { s.reserved1192[263] = 1; }, true},
        {"output width lock", [](GeneralSettings& s) { s.outputWidthLock = 1; }, true},
    };
    for (const auto& [what, change, belongsToSet] : kCases) {
        // A fresh copy for each case, so that changes don't add up.
        GeneralSettings other = settings;
        change(other);
        EXPECT_EQ(FindMatchingOptionSet(m_store, other), belongsToSet ? 0 : 128) << what;
    }
}

TEST_F(OptionSetsTest, SavingReplacesTheSetOfTheSameName) {
    GeneralSettings settings;
    SaveOptionSet(m_store, "A", settings);
    SaveOptionSet(m_store, "B", settings);
    settings.autoLight = 7;
    // The set keeps its id instead of getting a third one.
    EXPECT_EQ(SaveOptionSet(m_store, "A", settings), 128);
    std::map<int32_t, std::string> names;
    for (const OptionSet& set : ListOptionSets(m_store)) names[set.id] = set.name;
    EXPECT_EQ(names, (std::map<int32_t, std::string>{{128, "A"}, {129, "B"}}));
    // Both sets were equal at first. Only A was saved with the new autoLight, so finding it shows
    // that its content was replaced.
    EXPECT_EQ(FindMatchingOptionSet(m_store, settings), 128);
}

TEST_F(OptionSetsTest, LoadingBringsUsableSettingsAndKeepsTheImage) {
    // The stored set holds values that may not be taken over as they are: a cache size of 0, a
    // folder that doesn't exist, and data of another image.
    GeneralSettings stored;
    stored.generalGammaR = 1.8;
    stored.specialMaxCacheSize = 0;
    StoreText(stored.generalScratchDisk, "/gone/since/then/");
    StoreText(stored.specialAlbumFolder, "/old albums/");
    stored.currentImage[3] = 9;
    stored.filmBasePairs[0] = 9;
    const int32_t id = SaveOptionSet(m_store, "Old", stored).value();

    GeneralSettings current;
    current.currentImage[3] = 5;
    StoreText(current.specialAlbumFolder, "/albums/");
    // The film base in use has to win over the stored 9.
    std::ranges::copy(kDefaultFilmBase, current.filmBasePairs);
    const auto loaded = LoadOptionSet(m_store, id, current, {});
    ASSERT_TRUE(loaded);
    EXPECT_EQ(loaded->generalGammaR, 1.8);
    // The stored 0 is raised to 1.
    EXPECT_EQ(loaded->specialMaxCacheSize, 1);
    EXPECT_NE(LoadText(loaded->generalScratchDisk), "/gone/since/then/");
    EXPECT_EQ(LoadText(loaded->specialAlbumFolder), "/albums/") << "where the person's albums are";
    EXPECT_EQ(loaded->currentImage[3], 5);
    EXPECT_EQ(std::to_array(loaded->filmBasePairs), kDefaultFilmBase);
    // The loaded settings note which set they came from.
    EXPECT_EQ(loaded->internalSaveOptRsrcId, id);

    // A damaged record under 200 and an id that was never stored, 201, both give no settings at
    // all rather than partly filled ones.
    const std::vector<uint8_t> half(3000);
    AddResource(m_store, kOptionSetType, 200, half, "Damaged");
    EXPECT_FALSE(LoadOptionSet(m_store, 200, current, {}));
    EXPECT_FALSE(LoadOptionSet(m_store, 201, current, {}));
}

}  // namespace
}  // namespace qm
