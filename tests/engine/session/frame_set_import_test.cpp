/*
 * Checks that frame sets taken over from another installation bring along the masks, films and
 * motives their frames refer to, although both sides use the same names and numbers.
 * gPreferenceFile serves the two sides in turn: a test may fill theirs first, but ours has to be
 * open when Import runs. Import writes the set into their file, imports it and returns the frames
 * as stored here. Records equal to ours are used again, differing ones are added under a new name
 * or number, and ours stay as they were.
 */
#include "engine/session/frame_set_import.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "engine/base/text/text_cut.h"
#include "engine/film/film_families.h"
#include "engine/film/film_stores.h"
#include "engine/frames/frame_sets.h"
#include "engine/frames/selection_masks.h"
#include "engine/settings/session_stores.h"
#include "engine/tone/motive_presets.h"
#include "support/data_home.h"

namespace qm {
namespace {

constexpr FourCharCode kSetType = MakeFourCharCode("FRsA");

// Two installations whose masks, films and motives have the same names and numbers.
class FrameSetImportTest : public testing::Test {
 protected:
    FrameSetImportTest() {
        std::filesystem::create_directories(m_home.Folder().File("theirs/Prefs"));
        std::filesystem::create_directories(m_home.Folder().File("theirs/Colvane"));
        frame.version = kFrameSettingsVersion;
    }
    // The stores are closed here, before m_home, which holds their files, is destroyed.
    ~FrameSetImportTest() override {
        CloseFilmStores();
        gPreferenceFile.Close();
    }
    void OpenTheirs() { ASSERT_TRUE(gPreferenceFile.Open(m_theirs)); }
    void OpenOurs() { ASSERT_TRUE(OpenPreferenceFile()); }
    // Their file is closed before the import gets it by its path. If no set arrives, blank frames
    // of the same count are returned, so that callers can still use front() and report a failed
    // check.
    FrameList Import(const FrameList& frames) {
        ResourceFile theirs;
        EXPECT_TRUE(theirs.Open(m_theirs));
        EXPECT_TRUE(SaveFrameSet(theirs, kSetType, "Strip", frames, picture));
        theirs.Close();
        EXPECT_EQ(ImportFrameSets(gPreferenceFile, kSetType, m_theirs), 1);
        return ReadFrameSet(gPreferenceFile, kSetType, 128).value_or(FrameList(frames.size()));
    }

    // Has to be declared before m_theirs, whose initial value is built from it.
    test::DataHome m_home;
    const std::string m_theirs = m_home.Folder().File("theirs/Prefs/theirs.prf");
    FrameSettings frame;
    FramedPicture picture;  // on which their set was made
};

// Each person's masks are called "Mask_1", "Mask_2" and so on.
TEST_F(FrameSetImportTest, BringsTheirMasks) {
    const auto mask = [](int left) {
        return SelectionMask{Region(RECT{left, 0, left + 50, 50}), {0, 0, 100, 100}};
    };
    OpenTheirs();
    ASSERT_TRUE(WriteMaskRecord(kMaskType, 1, "Mask_1", mask(0)));
    ASSERT_TRUE(WriteMaskRecord(kMaskType, 2, "Mask_2", mask(20)));
    frame.colorLayerCount = 3;
    StoreText(frame.colorLayers[0].maskName, "Mask_1");
    StoreText(frame.colorLayers[1].maskName, "Mask_2");
    StoreText(frame.colorLayers[2].maskName, "Mask_3");  // which was deleted

    // Ours differs in Mask_1 and agrees in Mask_2. Theirs has no Mask_3, so that layer must not
    // pick up ours of the same name. One mask is added to our three, which makes the four counted
    // below.
    OpenOurs();
    ASSERT_TRUE(WriteMaskRecord(kMaskType, 1, "Mask_1", mask(50)));
    ASSERT_TRUE(WriteMaskRecord(kMaskType, 2, "Mask_2", mask(20)));
    ASSERT_TRUE(WriteMaskRecord(kMaskType, 3, "Mask_3", mask(50)));
    const FrameList frames = Import({frame});
    const auto maskOf = [&](int layer) {
        return ReadMaskRegion(kMaskType, LoadText(frames.front().colorLayers[layer].maskName));
    };
    EXPECT_EQ(maskOf(0), mask(0));
    EXPECT_EQ(maskOf(1), mask(20));
    EXPECT_FALSE(maskOf(2));
    EXPECT_EQ(CountResources(gPreferenceFile, kMaskType), 4);
    EXPECT_EQ(ReadMaskRegion(kMaskType, "Mask_1"), mask(50)) << "ours stays";
}

TEST_F(FrameSetImportTest, KnowsThePictureOfEachSet) {
    OpenOurs();
    const auto pictureHere = [] { return ReadPictureOfFrameSet(gPreferenceFile, kSetType, 128); };
    picture = {6000, 4000, 72, 72};
    Import({frame});
    EXPECT_EQ(pictureHere(), picture);
    // Their next set, of an earlier version, gets the number of a deleted one.
    ASSERT_TRUE(RemoveResource(gPreferenceFile, kSetType, 128));
    // An empty picture has to come back empty, not as the 6000 x 4000 stored for the first set
    // under this number.
    picture = {};
    Import({frame});
    EXPECT_EQ(pictureHere(), picture);
}

TEST_F(FrameSetImportTest, BringsTheirFilms) {
    const auto film = [](uint16_t middle) {
        FilmProfile profile = *LoadFilmProfile(kStandardFilm, "");
        profile.curves[0][4].output[1] = middle;
        return profile;
    };
    OpenOurs();
    ASSERT_EQ(StoreFilmProfile(GetFilmProfileStoreForFamily("CvFa"), film(1), "Ours", {}), 2502);
    ResourceFile theirs;
    ASSERT_TRUE(
        theirs.Open(m_home.Folder().File("theirs/Colvane/") + FindFilmFamily("CvFa").storeName));
    for (const auto& [id, name] : {std::pair{2502, "Theirs"}, {2503, "Ours"}}) {
        const std::vector<uint8_t> record = FilmProfileRecord(film(id == 2502 ? 2 : 1));
        ASSERT_TRUE(AddResource(theirs, kFilmProfileType, id, record, name));
    }
    theirs.Close();

    // The letters of the family CvFa are stored in reverse order.
    frame.filmFamilyCode = {'a', 'F', 'v', 'C'};
    FrameList frames;
    // Their 2502 is new here and becomes 2503 both times it occurs, while their 2503 equals our
    // 2502. Number 2504 is in neither store and, like 101, stays as it is.
    for (const uint16_t id : {2502, 2503, 2502, 2504, 101}) {
        frame.filmProfileId = id;
        frames.push_back(frame);
    }
    std::vector<int> films;
    for (const FrameSettings& imported : Import(frames)) films.push_back(imported.filmProfileId);
    EXPECT_EQ(films, (std::vector<int>{2503, 2502, 2503, 2504, 101}));
    EXPECT_FALSE(LoadFilmProfile(2504, "CvFa")) << "which they had lost";
    EXPECT_EQ(*LoadFilmProfile(2503, "CvFa"), film(2));
    EXPECT_EQ(*LoadFilmProfile(2502, "CvFa"), film(1)) << "ours stays";
}

TEST_F(FrameSetImportTest, BringsTheirMotives) {
    const auto save = [](const char* name, int16_t contrast) {
        const MotivePreset preset{.contrast = contrast, .useContrast = 1};
        SaveUserMotivePreset(gPreferenceFile, preset, name);
    };
    OpenTheirs();
    save("Beach", 1);
    save("Forest", 2);
    OpenOurs();
    save("Forest", 2);
    save("Beach", 3);

    FrameList frames;
    // Their Beach differs from ours and is added as the third motive, Beach+; their Forest equals
    // our first. Number 50 has no stored motive and becomes kUserDefinedMotive, while kSnowMotive
    // is kept.
    for (const int motive :
         {kFirstStoredMotive + 0, kFirstStoredMotive + 1, 50, int{kSnowMotive}}) {
        frame.imageType = static_cast<uint8_t>(motive);
        frames.push_back(frame);
    }
    std::vector<int> motives;
    for (const FrameSettings& imported : Import(frames)) motives.push_back(imported.imageType);
    EXPECT_EQ(motives, (std::vector<int>{kFirstStoredMotive + 2, kFirstStoredMotive,
                                         kUserDefinedMotive, kSnowMotive}));
    EXPECT_EQ(GetStoredMotiveNames(gPreferenceFile),
              (std::vector<std::string>{"Forest", "Beach", "Beach+"}));
}

}  // namespace
}  // namespace qm
