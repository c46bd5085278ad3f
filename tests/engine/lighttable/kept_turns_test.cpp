/*
 * Checks the turns that are kept for pictures until they can be applied. KeepTurn notes a turn,
 * SaveKeptTurns writes it out, FindKeptTurn looks it up and TakeKeptTurn hands it out a single
 * time; FollowRenamedPictures carries it along when files move or are copied. The fixture has an
 * album and a folder that plays a memory card, both in a temporary home. Many tests change a
 * file's path, time or size and ask whether the turn still belongs to it.
 */
#include "engine/lighttable/kept_turns.h"

#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <functional>

#include "engine/base/bytes/byte_fields.h"
#include "engine/base/files/app_folders.h"
#include "engine/base/files/atomic_file.h"
#include "engine/lighttable/album_file.h"
#include "engine/lighttable/albums.h"
#include "engine/lighttable/renamed_pictures.h"
#include "engine/settings/resource_file.h"
#include "platform/base/files.h"
#include "support/data_home.h"
#include "support/no_open_files.h"
#include "support/small_files.h"

namespace qm {
namespace {

namespace fs = std::filesystem;

// Mirrored both ways, which is the same as half a turn.
constexpr Orientation kTurned{.mirrorX = true, .mirrorY = true};

class KeptTurnsTest : public testing::Test {
 protected:
    KeptTurnsTest() {
        CreateAlbum("Trip");
        MakePicture(File("card/a.jpg"));
    }
    std::string File(const std::string& path) const { return m_home.Folder().File(path); }
    // The album has to exist, since the result is used without a check; the constructor creates
    // it.
    static std::string InAlbum(const std::string& name) { return *GetFolderOfAlbum("Trip") + name; }
    // Every file gets the same 7 bytes, so neither content nor size tells two of them apart.
    static void MakePicture(const std::string& path) {
        fs::create_directories(fs::path(path).parent_path());
        EXPECT_TRUE(SaveFileAtomically(path, std::string("picture")));
    }
    static void Turn(const std::string& path) {
        KeepTurn(path, WaitingTurn{kTurned});
        SaveKeptTurns();
    }
    // The file is moved first and reported afterwards, the order in which FollowRenamedPictures is
    // used in these tests. It takes folders as well as files.
    static void Move(const std::string& from, const std::string& to) {
        fs::create_directories(fs::path(to).parent_path());
        fs::rename(from, to);
        FollowRenamedPictures({{from, to}});
    }

    test::DataHome m_home;
};

TEST_F(KeptTurnsTest, ArriveOnceWhereverThePictureIsByThen) {
    const std::string album = InAlbum("a.jpg"), card = File("card/a.jpg");
    // Each row keeps a turn at `turned`, runs `change` and expects the turn at `now`. The
    // functions refer to the two paths above, so the table must not outlive them.
    const struct {
        const char* name;
        std::string turned;
        std::function<void()> change;
        std::string now;
    } kWays[] = {
        {"stays", card, [] {}, card},
        {"renamed", card, [&] { Move(card, File("card/b.jpg")); }, File("card/b.jpg")},
        {"its folder renamed", card, [&] { Move(File("card"), File("disk")); }, File("disk/a.jpg")},
        {"copied", card,
         [&] {
             fs::create_directory(File("copies"));
             ASSERT_EQ(CopyFile(card, File("copies/a.jpg")), MoveResult::Done);
             FollowRenamedPictures({{card, File("copies/a.jpg")}});
             // A copy is reported like a rename, but as the original still exists, it keeps its
             // turn too.
             EXPECT_TRUE(FindKeptTurn(card));
         },
         File("copies/a.jpg")},
        {"moved into an album", card, [&] { Move(card, album); }, album},
        {"in an album", album, [] {}, album},
        {"moved out of it", album, [&] { Move(album, File("new/a.jpg")); }, File("new/a.jpg")},
        {"opened by a link to its folder", card,
         [&] { fs::create_directory_symlink(File("card"), File("link")); }, File("link/a.jpg")},
    };
    for (const auto& way : kWays) {
        SCOPED_TRACE(way.name);
        // Made anew for every row, because an earlier one may have moved or removed the file or
        // its whole folder.
        MakePicture(way.turned);
        Turn(way.turned);
        way.change();
        EXPECT_EQ(ReadKeptTurns(fs::path(way.now).parent_path()).size(), 1u);
        EXPECT_EQ(TakeKeptTurn(way.now), kTurned);
        // Taking a turn uses it up, so that it is not applied twice, but the record itself stays
        // and can still be found.
        EXPECT_FALSE(TakeKeptTurn(way.now));
        EXPECT_TRUE(FindKeptTurn(way.now)) << "the light table goes on showing it so";
        fs::remove(way.now);
    }
}

TEST_F(KeptTurnsTest, FollowASeriesThatMovesOnByOneNumber) {
    // Of one burst, on a memory card.
    const auto time = fs::last_write_time(File("card/a.jpg"));
    for (const char* name : {"card/1.jpg", "card/2.jpg", "card/3.jpg"}) {
        MakePicture(File(name));
        fs::last_write_time(File(name), time);
    }
    Turn(File("card/2.jpg"));
    // Runs from the highest number down, so that no file overwrites the next. With equal sizes and
    // times, the list alone tells where the turn belongs: it goes from 2 to 3 and must not be
    // carried on from 3 to 4 by the first pair.
    const std::vector<RenamedFile> renamed = {{File("card/3.jpg"), File("card/4.jpg")},
                                              {File("card/2.jpg"), File("card/3.jpg")},
                                              {File("card/1.jpg"), File("card/2.jpg")}};
    for (const auto& [from, to] : renamed) fs::rename(from, to);
    FollowRenamedPictures(renamed);
    EXPECT_EQ(ReadKeptTurns(File("card")), (TurnsByPath{{File("card/3.jpg"), {kTurned}}}));
}

TEST_F(KeptTurnsTest, ThatWereTakenBackStaySoWhenTheirFileCannotBeReadOnce) {
    if (!test::NoOpenFiles::kIsPossible) GTEST_SKIP() << "the sanitizer needs files";
    const std::string path = File("card/a.jpg");
    Turn(path);
    KeepTurn(path, {});
    {
        // While this lives, saving cannot open the file that still holds the turn. That the turn
        // was taken back has to be remembered until a later save succeeds, or the old turn would
        // show up again.
        const test::NoOpenFiles silence;
        SaveKeptTurns();
    }
    EXPECT_FALSE(FindKeptTurn(path));
    SaveKeptTurns();
    EXPECT_FALSE(FindKeptTurn(path));
}

TEST_F(KeptTurnsTest, ComeAlongWithAnAlbumOnAStick) {
    for (const char* name : {"scan.tif", "photo.jpg"}) {
        MakePicture(InAlbum(name));
        Turn(InAlbum(name));
    }
    // Nothing is reported here, so the copy finds its turns through what was copied with the
    // album.
    fs::copy(InAlbum(""), File("stick"));
    EXPECT_EQ(FindKeptTurn(File("stick/scan.tif")), WaitingTurn{kTurned});
    EXPECT_FALSE(FindKeptTurn(File("stick/photo.jpg"))) << "the file may have been turned there";
    // An explicit "no turn" is a record of its own and overrules the one that came with the album.
    // An empty second argument, as in other tests, removes the record instead.
    KeepTurn(File("stick/scan.tif"), WaitingTurn{});
    SaveKeptTurns();
    EXPECT_EQ(FindKeptTurn(File("stick/scan.tif")), WaitingTurn{});
}

TEST_F(KeptTurnsTest, StayWithFilesWhoseTimesAMemoryCardChanges) {
    constexpr int64_t kSecond = 1'000'000'000;
    const std::string path = File("card/a.jpg"), copy = File("stick/a.jpg");
    SetFileModifiedTime(path, 1'700'000'001 * kSecond + 5);
    Turn(path);
    // Exactly 3600 seconds later: FAT cards store local time, so their files seem to shift by
    // whole hours when the clocks change.
    const int64_t inSummer = (1'700'000'001 + 3600) * kSecond + 5;
    SetFileModifiedTime(path, inSummer);
    EXPECT_TRUE(FindKeptTurn(path));

    fs::create_directory(File("stick"));
    ASSERT_EQ(CopyFile(path, copy), MoveResult::Done);
    // FAT also stores times in steps of 2 seconds. The second here is odd, so the copy ends up 1
    // second and 5 nanoseconds earlier.
    SetFileModifiedTime(copy, inSummer - inSummer % (2 * kSecond));
    FollowRenamedPictures({{path, copy}});
    EXPECT_TRUE(FindKeptTurn(copy));
}

TEST_F(KeptTurnsTest, BelongToOneFile) {
    const std::string path = File("card/a.jpg");
    Turn(path);
    // An hour from now, not from the file's own time, so the difference is no exact hour like the
    // one accepted in the test above.
    fs::last_write_time(path, fs::file_time_type::clock::now() + std::chrono::hours(1));
    EXPECT_FALSE(FindKeptTurn(path));
    Turn(path);
    const auto time = fs::last_write_time(path);
    // The new text has 14 bytes instead of 7, and the time is put back below, so the time alone
    // would not reveal the change.
    EXPECT_TRUE(SaveFileAtomically(path, std::string("turned picture")));
    fs::last_write_time(path, time);
    EXPECT_FALSE(FindKeptTurn(path)) << "some programs turn a picture and keep its time";
    Turn(path);
    KeepTurn(path, {});
    EXPECT_FALSE(FindKeptTurn(path));
}

TEST_F(KeptTurnsTest, OfEarlierVersionsGoOnWaiting) {
    const std::string path = File("card/a.jpg");
    std::vector<uint8_t> bytes;
    // The old record, field by field: time of the file, four bytes for the turn and its state,
    // length of the path, and the path without a closing zero.
    AppendField(bytes, GetFileStatus(path)->modified);
    AppendBytes(bytes, std::vector<uint8_t>{1, 1, 0, WaitingTurn::kWaits});
    AppendField(bytes, static_cast<uint32_t>(path.size()));
    bytes.insert(bytes.end(), path.begin(), path.end());
    {
        ResourceFile file;
        ASSERT_TRUE(file.Open(*CreateLightTableFolder() + "turns.prf"));
        ASSERT_TRUE(AddResource(file, MakeFourCharCode("LTTn"), 129, bytes, ""));
    }
    EXPECT_EQ(FindKeptTurn(path), WaitingTurn{kTurned});
    MakePicture(File("card/b.jpg"));
    Turn(File("card/b.jpg"));
    EXPECT_EQ(ReadKeptTurns(File("card")).size(), 2u);
    // In an earlier version they would turn pictures again that have been opened since.
    ResourceFile file;
    ASSERT_TRUE(file.OpenReadOnly(*CreateLightTableFolder() + "turns.prf"));
    // Just the record added by hand has the old type; the turn of b.jpg was saved, but not under
    // this type.
    EXPECT_EQ(CountResources(file, MakeFourCharCode("LTTn")), 1);
}

TEST_F(KeptTurnsTest, WaitForRoomOnTheDisk) {
    const std::string path = File("card/a.jpg");
    {
        // Saving fails for want of room as long as this lives, yet the turn is still found.
        const test::SmallFiles disk(10);
        Turn(path);
        EXPECT_TRUE(FindKeptTurn(path));
    }
    // With room again, the turn that could not be written is saved now and must survive the next
    // one being added.
    SaveKeptTurns();
    MakePicture(File("card/b.jpg"));
    Turn(File("card/b.jpg"));
    EXPECT_EQ(ReadKeptTurns(File("card")).size(), 2u);
}

}  // namespace
}  // namespace qm
