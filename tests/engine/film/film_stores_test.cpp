/*
 * Exercises the files that keep film profiles, one store for each family of scanners, inside a
 * temporary data home. Profiles are stored, the stores are closed, and reading them again shows
 * what was really written. Built-in profiles sit beside those of the person, and installing,
 * importing or borrowing must not harm the latter. Damaged records are tried as well, and the last
 * test checks how a picture's scanner leads to its family.
 */
#include "engine/film/film_stores.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "engine/base/files/app_folders.h"
#include "engine/film/film_families.h"
#include "engine/image/image_info.h"
#include "engine/settings/session_stores.h"
#include "support/data_home.h"
#include "support/decimal_commas.h"

namespace qm {
namespace {

namespace fs = std::filesystem;

// Of a host. For the whole program, which reads the profiles only once.
const test::DecimalCommas kCommas;

class FilmStoresTest : public testing::Test {
 protected:
    // Members are constructed before this body runs, so m_home is already in place when the
    // preference file is opened. The destructor's body in turn closes the file before m_home goes.
    FilmStoresTest() { OpenPreferenceFile(); }
    ~FilmStoresTest() override {
        BorrowFilmStores("");
        gPreferenceFile.Close();
    }
    // Changes a single output value of the standard profile, so profiles made with different
    // values compare as unequal and a test can tell which one it got back.
    static FilmProfile Bent(uint16_t middle) {
        // From a store that no test looks into.
        FilmProfile profile = *LoadFilmProfile(kStandardFilm, "CvFb");
        profile.curves[0][4].output[1] = middle;
        return profile;
    }
    static std::string StorePath(const char* name) { return PathOfColvaneFolder() + name; }

    test::DataHome m_home;
};

TEST_F(FilmStoresTest, KeepTheProfilesOfThePersonWhenBuiltInOnesAreInstalled) {
    ResourceFile& store = GetFilmProfileStoreForFamily("CvFa");
    EXPECT_EQ(CountResources(store, kFilmProfileType), 5);
    const auto id = StoreFilmProfile(store, Bent(99), "Mine", {});
    ASSERT_EQ(id, 2502);
    // Number 101 belongs to a built-in profile, and storing under it is refused.
    EXPECT_FALSE(StoreFilmProfile(store, Bent(99), "Not mine", 101));
    // As after an update, and after a built-in profile was damaged.
    ASSERT_TRUE(RemoveResource(store, MakeFourCharCode("vNum"), 128));
    ASSERT_TRUE(AddResource(store, kFilmProfileType, 101, std::vector<uint8_t>(7, 255), "Broken"));
    // Closing makes the next access open the file again, which is when the built-in profiles are
    // put in order. The person's 2502 has to survive this, and the 7 broken bytes under 101 have
    // to be replaced.
    CloseFilmStores();
    EXPECT_EQ(*LoadFilmProfile(2502, "CvFa"), Bent(99));
    EXPECT_EQ(GetResourceName(GetFilmProfileStoreForFamily("CvFa"), kFilmProfileType, 101),
              "Generic, soft");
    // Numbers count within one store only: 2502 of CvFa doesn't exist in CvFb. Number 0, in
    // contrast, falls back to the standard profile.
    EXPECT_FALSE(LoadFilmProfile(2502, "CvFb"));
    EXPECT_EQ(*LoadFilmProfile(0, "CvFb"), *LoadFilmProfile(kStandardFilm, "CvFb"));
}

TEST_F(FilmStoresTest, TakeOverWhatOlderVersionsKeptInThePreferences) {
    for (const auto& [id, name] : {std::pair{7, "Old"}, {2501, "First"}, {2502, "Second"}})
        AddResource(gPreferenceFile, kFilmProfileType, id, FilmProfileRecord(Bent(5)), name);
    // After this the profiles 2501 and 2502 can be read from the store of CvFz with their old
    // contents and names.
    ASSERT_TRUE(InstallBuiltInFilmProfiles());
    EXPECT_EQ(CountResources(gPreferenceFile, kFilmProfileType), 2);
    EXPECT_EQ(GetStringListItem(gPreferenceFile, 2272, 2), "HP");
    EXPECT_EQ(*LoadFilmProfile(2501, "CvFz"), Bent(5));
    EXPECT_EQ(GetResourceName(GetFilmProfileStoreForFamily("CvFz"), kFilmProfileType, 2502),
              "Second");
}

// The program without windows, and a second one, read what the person has and change nothing.
TEST_F(FilmStoresTest, CanBeBorrowed) {
    ASSERT_TRUE(StoreFilmProfile(GetFilmProfileStoreForFamily("CvFz"), Bent(42), "Mine", {}));
    // The store has to be closed before its time is noted, so that a late write isn't taken for a
    // change by the borrower.
    CloseFilmStores();
    const std::string path = StorePath("Others");
    const auto written = fs::last_write_time(path);
    for (const bool isSecondRun : {false, true}) {
        if (isSecondRun) {
            BorrowFilmStores("");
            gPreferenceFile.OpenCopy(gPreferenceFile.Path());
        } else {
            BorrowFilmStores(PathOfColvaneFolder());
        }
        EXPECT_EQ(*LoadFilmProfile(2502, "CvFz"), Bent(42));
        // Storing while borrowed is tried on purpose: the file's time must stay the same. Asking
        // for CvFa, which has no store file yet, must not create one either.
        StoreFilmProfile(GetFilmProfileStoreForFamily("CvFz"), Bent(43), "More", {});
        GetFilmProfileStoreForFamily("CvFa");
        EXPECT_EQ(fs::last_write_time(path), written);
        EXPECT_FALSE(fs::exists(StorePath("Epson")));
    }
}

TEST_F(FilmStoresTest, ImportsBesideWhatIsThere) {
    ASSERT_EQ(StoreFilmProfile(GetFilmProfileStoreForFamily("CvFa"), Bent(1), "Mine", {}), 2502);
    ResourceFile other;
    ASSERT_TRUE(other.Open(m_home.Folder().File("other.prf")));
    const auto add = [&](const char* type, int32_t id, const FilmProfile& profile,
                         const char* name) {
        ASSERT_TRUE(AddResource(other, TextToTypeCode(type), id, FilmProfileRecord(profile), name));
    };
    // Its number is taken by the person's own profile, so it moves on to 2503. The next one equals
    // what is already there and is not added again.
    add("CvFa", 2502, Bent(2), "Theirs");
    add("CvFa", 2503, Bent(1), "Mine");
    // An imported 101 does take the place of the built-in profile, unlike one that is passed to
    // StoreFilmProfile.
    add("CvFa", 101, Bent(3), "Measured");
    // Records of the plain type name no family and go to the one given to the import, here CvFe.
    // The one numbered 1 is left out, and CvFe keeps the usual standard.
    ASSERT_TRUE(AddResource(other, kFilmProfileType, 2502, FilmProfileRecord(Bent(4)), "Plain"));
    ASSERT_TRUE(AddResource(other, kFilmProfileType, 1, FilmProfileRecord(Bent(4)), "<Standard>"));

    // The second round proves that importing the same file again adds nothing. The count of 7 is
    // made of 5 built-in profiles, Mine and Theirs.
    for (int times = 0; times < 2; ++times) {
        ASSERT_TRUE(ImportFilmProfiles(other, "CvFe"));
        ResourceFile& store = GetFilmProfileStoreForFamily("CvFa");
        EXPECT_EQ(CountResources(store, kFilmProfileType), 7);
        EXPECT_EQ(*LoadFilmProfile(2502, "CvFa"), Bent(1));
        EXPECT_EQ(*LoadFilmProfile(2503, "CvFa"), Bent(2));
        EXPECT_EQ(*LoadFilmProfile(101, "CvFa"), Bent(3));
        EXPECT_EQ(*LoadFilmProfile(2502, "CvFe"), Bent(4));
        EXPECT_EQ(*LoadFilmProfile(1, "CvFe"), *LoadFilmProfile(kStandardFilm, "CvFb"));
    }
}

// Whatever stands in them, records that can't be a profile are left out, and nothing reads past
// their end.
TEST_F(FilmStoresTest, SurviveDamagedProfiles) {
    ResourceFile& store = GetFilmProfileStoreForFamily("CvFa");
    const std::vector<uint8_t> record = FilmProfileRecord(*LoadFilmProfile(kStandardFilm, "CvFb"));
    // A changed byte may still give a valid profile. Then its own record must not be longer than
    // the bytes it came from, which would mean points that were never there.
    const auto tryRecord = [&](std::span<const uint8_t> bytes) {
        if (const auto profile = ReadFilmProfile(bytes)) {
            EXPECT_LE(FilmProfileRecord(*profile).size(), bytes.size());
        }
    };
    for (size_t length = 0; length < record.size(); ++length) {
        EXPECT_FALSE(ReadFilmProfile(std::span(record).first(length))) << length;
    }
    for (size_t i = 0; i < record.size(); ++i) {
        // Flips the lowest bit, the highest bit or all eight of each byte in turn, so that counts
        // and sizes in the record become slightly or wildly wrong.
        for (const uint8_t flip : {0x01, 0x80, 0xff}) {
            std::vector<uint8_t> damaged = record;
            damaged[i] ^= flip;
            tryRecord(damaged);
        }
    }
    // An import takes the sound one only, and the person's own stays.
    ASSERT_TRUE(StoreFilmProfile(store, Bent(1), "Mine", {}));
    ResourceFile other;
    ASSERT_TRUE(other.Open(m_home.Folder().File("other.prf")));
    const FourCharCode type = TextToTypeCode("CvFa");
    ASSERT_TRUE(AddResource(other, type, 2600, std::span(record).first(100), "Cut"));
    ASSERT_TRUE(AddResource(other, type, 2601, record, "Sound"));
    ASSERT_TRUE(ImportFilmProfiles(other, "CvFa"));
    EXPECT_FALSE(FindResourceByName(store, kFilmProfileType, "Cut"));
    EXPECT_TRUE(FindResourceByName(store, kFilmProfileType, "Sound"));
    EXPECT_EQ(*LoadFilmProfile(2502, "CvFa"), Bent(1));
}

TEST(FilmFamilies, AreFoundByTheScannerOfAPicture) {
    struct Case {
        int maker;
        int model;
        const char* family;
    };
    // The maker alone doesn't decide: 70 leads to CvFz with model 4010 and to Cx06 with 4008.
    for (const Case& c : {Case{0, 5, "CvFz"},
                          {70, 4010, "CvFz"},
                          {70, 4008, "Cx06"},
                          {61, 7400, "Cv56"},
                          {9, 600, "Cv32"},
                          {9, 7, "CvFa"},
                          {59, 3009, "Cv20"}}) {
        StoredScanRecord scan;
        scan.deviceFamily = c.maker;
        scan.deviceModel = c.model;
        EXPECT_EQ(FindScannerFamily(scan), c.family) << c.maker << " " << c.model;
    }
    // Two names share a code: the first one has the store.
    EXPECT_EQ(FindFilmFamily("CvFc").storeName, "Microtek");
    EXPECT_EQ(FindFilmFamily("none").storeName, "Others");
    // The four characters of a code are held in reverse order and turned round for the text.
    EXPECT_EQ(FilmFamilyText({'a', 'F', 'v', 'C'}), "CvFa");
}

}  // namespace
}  // namespace qm
