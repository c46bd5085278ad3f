/*
 * Pins down how an album remembers what people did to its pictures: the bytes of its records, and
 * above all how texts, marks and places stay with files that are renamed, retouched, swapped or
 * away for a while. Many tests go the same way: write files, open the album, sync it, change an
 * entry, save, alter the folder behind its back and look again. Changes to an Album object live in
 * memory until Save, which also joins in what another object wrote to info.alb meanwhile. File
 * times are set by hand where recognition hangs on them.
 */
#include "engine/lighttable/album_file.h"

#include <random>

#include "album_folder.h"
#include "engine/base/bytes/byte_fields.h"
#include "engine/base/files/file_names.h"
#include "engine/settings/resource_file.h"
#include "platform/base/files.h"
#include "support/failing_reads.h"
#include "support/no_open_files.h"
#include "support/tagged_picture.h"
#include "support/tiff_fixture.h"

namespace qm::test {
namespace {

// Fills the fields with values that differ from the defaults, so a field that gets lost on the way
// shows up when whole entries are compared.
AlbumEntry MakeEntry(const std::string& path) {
    AlbumEntry entry;
    entry.pictureRect = {20, 30, 116, 102};
    entry.cellRect = {10, 20, 130, 160};
    entry.hasImage = true;
    entry.path = path;
    entry.displayName = "shown";
    entry.comment = "A comment";
    entry.mark = kMarkedByPerson;
    entry.isSelected = true;
    entry.isProcessed = true;
    entry.turn = WaitingTurn{{true, false, true}, WaitingTurn::kHasArrived};
    return entry;
}

class AlbumFile : public AlbumFolders {
 protected:
    // The tests of this fixture find an empty album named Trip. Its info.alb isn't there until
    // something is saved, and some tests put another thing in that place first.
    AlbumFile() { EXPECT_EQ(CreateAlbum("Trip"), AlbumNameResult::kDone); }
    std::string InTrip(const std::string& name) const { return Albums() + "Trip/" + name; }
    // Scans don't say when they were made.
    static void WriteScan(const std::string& path, uint16_t level) {
        TestPicture picture(60, 40, 3, 8);
        std::ranges::fill(picture.samples, level);
        WriteTiff(path, picture);
        // The level goes into the time as well. Two scans of one level are therefore alike in
        // pixels and time, and writing a scan again with its old level brings back the same file
        // as far as the album can tell.
        SetFileModifiedTime(path, 1'700'000'000'000'000'000 + level);
    }
    static void WritePhotograph(const std::string& path, const std::string& taken, uint8_t level) {
        TiffDirectory tags;
        tags.SetTagText(36867, taken);
        WriteTaggedPicture(path, std::move(tags), 60, 40, std::vector<uint8_t>(60 * 40, level));
    }
    // As the light table does.
    static Album OpenTrip() {
        std::optional<Album> album = Album::Open("Trip");
        // Saves just when the sync has changed something. What the album has learned about missing
        // or new files is thus on disk for the next opening, which the tests below rely on when
        // they call this and drop the result.
        EXPECT_TRUE(!album->SyncWithFolder() || album->Save());
        return *album;
    }
    Album OpenTripWithTwoTexts() const {
        WriteScan(InTrip("1.tif"), 80);
        WriteScan(InTrip("2.tif"), 200);
        Album album = OpenTrip();
        album.Find(InTrip("1.tif"))->comment = "Grandma";
        album.Find(InTrip("2.tif"))->comment = "Grandpa";
        EXPECT_TRUE(album.Save());
        return album;
    }
};

TEST_F(AlbumFile, RecordsHaveTheirFieldsInPlace) {
    // The numbers below are offsets in the stored record. They must not move, or albums that are
    // already on disk would be misread.
    std::vector<uint8_t> record = EncodeAlbumEntries({{MakeEntry("/a/b.jpg")}}, "/a/");
    ASSERT_EQ(record.size(), 820);
    EXPECT_EQ(ReadField<int32_t>(record, 0), 20);    // the picture
    EXPECT_EQ(ReadField<int32_t>(record, 28), 160);  // bottom of the cell
    EXPECT_EQ(record[32], 1);
    EXPECT_STREQ(reinterpret_cast<const char*>(&record[33]), "/a/b.jpg");
    // The path field runs from 33 to 289, which is 256 bytes with its closing zero, so it holds
    // 255 bytes of text. The comment, from 552 to 808, has the same room.
    EXPECT_STREQ(reinterpret_cast<const char*>(&record[289]), "shown");
    EXPECT_EQ(ReadField<int32_t>(record, 548), 3);
    EXPECT_STREQ(reinterpret_cast<const char*>(&record[552]), "A comment");
    EXPECT_EQ((std::vector<uint8_t>(record.begin() + 808, record.end())),
              (std::vector<uint8_t>{1, 1, 1, 0, 0, 2, 0, 0, 1, 0, 0, 0}));
    EXPECT_EQ(DecodeAlbumEntries(record, "/a/"), std::vector{MakeEntry("/a/b.jpg")});

    // Turned back to how the pixels lie; earlier versions wrote all zeros for no turn.
    AlbumEntry back = MakeEntry("/a/b.jpg");
    back.turn = WaitingTurn{};
    record = EncodeAlbumEntries({{back}}, "/a/");
    // A turn that changes nothing is not the same as no turn, so it has to survive as a value.
    EXPECT_EQ(DecodeAlbumEntries(record, "/a/").front().turn, WaitingTurn{});
    // Byte 813 holds the state of the turn. With it and the flags at zero there is no turn, while
    // a flag alone, as set next, is read as one that was noted.
    record[813] = 0;
    EXPECT_FALSE(DecodeAlbumEntries(record, "/a/").front().turn);
    record[809] = 1;
    EXPECT_EQ(DecodeAlbumEntries(record, "/a/").front().turn,
              (WaitingTurn{{false, false, true}, WaitingTurn::kNoted}));
}

TEST_F(AlbumFile, KeepsLongPathsAndCutsCommentsBetweenCharacters) {
    std::string deep = Temp().Path().string();
    // Eight folders of 121 bytes with their slashes make 968, far more than the path field of a
    // record can hold.
    for (int i = 0; i < 8; ++i) deep += "/" + std::string(120, 'd');
    const std::string own = InTrip(std::string(245, 'n') + ".jpg");
    Write(own, "x");
    std::optional<Album> album = Album::Open("Trip");
    ASSERT_TRUE(album);
    album->entries = {MakeEntry(own), MakeEntry(deep + "/far.jpg")};
    // 254 letters and a character of two bytes make 256, one more than fits. Cutting at 255 would
    // keep half of the é, so the whole character has to go.
    album->entries[0].comment = std::string(254, 'c') + "é";
    album->entries[1].waitsForCopy = true;
    ASSERT_TRUE(album->Save());

    // The file far.jpg was never created, and its entry still comes back, since the folder is
    // compared in SyncWithFolder and not in Open.
    album = Album::Open("Trip");
    ASSERT_EQ(album->entries.size(), 2);
    EXPECT_EQ(album->entries[0].path, own);
    EXPECT_EQ(album->entries[0].comment, std::string(254, 'c'));
    EXPECT_EQ(album->entries[1].path, deep + "/far.jpg");
}

TEST_F(AlbumFile, FollowsItsFolderButLeavesWaitingPicturesAlone) {
    Write(InTrip("kept.jpg"), "x");
    Write(InTrip("new.jpg"), "x");
    Write(InTrip("same.jpg"), "another picture of that name");
    Write(InTrip(".hidden.jpg"), "x");
    Write(InTrip("notes.txt"), "x");
    std::optional<Album> album = Album::Open("Trip");
    album->entries = {MakeEntry(InTrip("kept.jpg")), MakeEntry(InTrip("gone.jpg")),
                      MakeEntry("/old/place/kept.jpg"), MakeEntry("/card/same.jpg")};
    // Waiting for a copy is what protects this entry. The one from /old/place lies outside the
    // folder too, but waits for nothing and is dropped.
    album->entries[3].waitsForCopy = true;
    EXPECT_TRUE(album->SyncWithFolder());
    std::vector<std::string> paths;
    for (const AlbumEntry& entry : album->entries) paths.push_back(entry.path);
    // Entries that stay keep their order and new files are added behind them. The waiting picture
    // and the file of the same name are two pictures, so both are listed.
    EXPECT_EQ(paths, (std::vector{InTrip("kept.jpg"), std::string("/card/same.jpg"),
                                  InTrip("new.jpg"), InTrip("same.jpg")}));
    EXPECT_TRUE(album->entries[1].waitsForCopy);
    // A second sync finds nothing to do. If it reported a change each time, the album would be
    // written at every look.
    EXPECT_FALSE(album->SyncWithFolder());
}

// The program was stopped between the copies and the next writing of the album.
TEST_F(AlbumFile, TakesNoPictureTwiceWhoseCopyIsThere) {
    const std::string source = Temp().Path().string() + "/scans/";
    std::filesystem::create_directory(source);
    std::optional<Album> album = Album::Open("Trip");
    const std::vector<std::string> names{"copied.tif", "from a card.tif", "turned.tif",
                                         "once more.tif", "next of its name.tif"};
    for (const std::string& name : names) {
        AlbumEntry& entry = album->entries.emplace_back();
        entry.path = source + name;
        entry.waitsForCopy = true;
        for (const std::string& path : {entry.path, InTrip(name)}) {
            Write(path, "x");
            // Source and copy get the same contents and the same time, down to the nanosecond, so
            // each pair looks like a finished copy. The lines after the loop then give four of the
            // five a reason to be judged in their own way.
            SetFileModifiedTime(path, 1'700'000'000'123'456'789);
        }
    }
    // The mark has to be taken before the file is removed. Afterwards it is all that can tell that
    // the copy came from the card.
    album->entries[1].cardFile = GetFileMark(source + names[1]);
    std::filesystem::remove(source + names[1]);
    // The turn is still to be done, so the copy that lies there can't be its result.
    album->entries[2].turn = WaitingTurn{{false, false, true}, WaitingTurn::kWaits};
    // The album lists this copy already. The waiting entry therefore asks for a second one and
    // must stay.
    album->entries.emplace_back().path = InTrip(names[3]);
    // The source is now younger than the file in the album, so the two merely share a name.
    SetFileModifiedTime(source + names[4], 1'800'000'000'000'000'000);

    EXPECT_TRUE(album->SyncWithFolder());
    for (const std::string& name : names) {
        const bool isCopied = name == names[0] || name == names[1];
        EXPECT_TRUE(album->Find(InTrip(name))) << name;
        // The source entry is gone exactly where the copy was recognized, as with the first two
        // names. The other three go on waiting beside the file of their name.
        EXPECT_EQ(album->Find(source + name) == nullptr, isCopied) << name;
    }
    EXPECT_EQ(album->entries.size(), 8) << "five files, and three that wait";
}

TEST_F(AlbumFile, KnowsPicturesAgainThatWereAway) {
    const std::string photograph = InTrip("photo.tif"), scan = InTrip("Scan1.tif");
    const RECT place{500, 700, 620, 820};
    // Both files are alike in pixels and time, so on their return the name alone can tell them
    // apart.
    for (const std::string& path : {photograph, scan}) WriteScan(path, 80);
    Album album = OpenTrip();
    album.Find(scan)->comment = "Grandma";
    // This one gets no text, just a place, and that has to be remembered as well.
    album.Find(photograph)->cellRect = place;
    ASSERT_TRUE(album.Save());

    const std::string elsewhere = Albums() + "../elsewhere/";
    std::filesystem::create_directory(elsewhere);
    for (const std::string& path : {photograph, scan})
        std::filesystem::rename(path, elsewhere + ExtractPathFileName(path));
    EXPECT_TRUE(OpenTrip().entries.empty());
    WriteScan(scan, 200);  // the next one
    album = OpenTrip();
    EXPECT_EQ(album.Find(scan)->comment, "");
    // The new file isn't given the old text, but the album can't rule out that it is the same
    // scan, so it hands out the earlier entry as a question.
    EXPECT_EQ(album.TakeUncertain().size(), 1u) << "or the same one, retouched";
    std::filesystem::remove(scan);
    OpenTrip();
    for (const std::string& path : {photograph, scan})
        std::filesystem::rename(elsewhere + ExtractPathFileName(path), path);
    album = OpenTrip();
    // The question was never answered. The text is still kept, and goes to the real scan when that
    // comes back.
    EXPECT_EQ(album.Find(scan)->comment, "Grandma");
    EXPECT_EQ(album.Find(photograph)->cellRect, place);
    EXPECT_TRUE(album.TakeUncertain().empty());
}

// The album is opened while one of them is away and another one has its name.
TEST_F(AlbumFile, KnowsPicturesAgainThatComeBackUnderOtherNames) {
    WriteScan(InTrip("1.tif"), 80);
    WriteScan(InTrip("2.tif"), 200);
    Album album = OpenTrip();
    album.Find(InTrip("1.tif"))->comment = "Grandma";
    ASSERT_TRUE(album.Save());
    std::filesystem::rename(InTrip("1.tif"), Albums() + "../away.tif");
    std::filesystem::rename(InTrip("2.tif"), InTrip("1.tif"));
    album = OpenTrip();
    // The file now called 1.tif was known as 2.tif, but its name belongs to a text whose picture
    // is away.
    EXPECT_EQ(album.TakeUncertain().size(), 1u);
    album.ForgetUncertain();  // it is another one
    std::filesystem::rename(Albums() + "../away.tif", InTrip("Grandma, 1950.tif"));
    album = OpenTrip();
    EXPECT_EQ(album.Find(InTrip("1.tif"))->comment, "");
    // Saying that it is another picture settles the question about the name but doesn't throw the
    // text away. The lost file is known again by its marks although its name is new.
    EXPECT_EQ(album.Find(InTrip("Grandma, 1950.tif"))->comment, "Grandma");
}

// Other programs take a file away to write it anew, or a stick has been pulled out.
TEST_F(AlbumFile, KeepsTextsOfPicturesThatAreThereAgainBeforeItIsSaved) {
    WriteScan(InTrip("1.tif"), 80);
    Album album = OpenTrip();
    album.Find(InTrip("1.tif"))->comment = "Grandma";
    ASSERT_TRUE(album.Save());
    std::filesystem::remove(InTrip("1.tif"));
    // The entry leaves the memory here, and the save below happens without another sync. The text
    // must not be written off just because the file was away at the moment of looking.
    album.SyncWithFolder();
    WriteScan(InTrip("1.tif"), 80);
    ASSERT_TRUE(album.Save());
    EXPECT_EQ(OpenTrip().Find(InTrip("1.tif"))->comment, "Grandma");
}

TEST_F(AlbumFile, FollowsPicturesThatWereRetouchedBeforeTheyAreRenamed) {
    WriteScan(InTrip("1.tif"), 80);
    Album album = OpenTrip();
    album.Find(InTrip("1.tif"))->comment = "Grandma";
    ASSERT_TRUE(album.Save());
    WriteScan(InTrip("1.tif"), 90);
    // The opening in between lets the album note the retouched file under its old name. After the
    // renaming neither the name nor the first time would lead back to the text.
    OpenTrip();
    std::filesystem::rename(InTrip("1.tif"), InTrip("Grandma, 1950.tif"));
    EXPECT_EQ(OpenTrip().Find(InTrip("Grandma, 1950.tif"))->comment, "Grandma");
}

// Results come into the album that is shown, or a second run of the program shows it.
TEST_F(AlbumFile, FollowsSwappedNamesOnceThoughTwoLook) {
    Album album = OpenTripWithTwoTexts();
    std::filesystem::rename(InTrip("1.tif"), InTrip("aside.tif"));
    std::filesystem::rename(InTrip("2.tif"), InTrip("1.tif"));
    std::filesystem::rename(InTrip("aside.tif"), InTrip("2.tif"));
    // Stands for a second viewer: it sees the swap first and writes the exchanged texts to the
    // disk.
    OpenTrip();
    ASSERT_TRUE(album.Save());
    // The first object still held the old order and took over the exchanged one when it saved.
    // Finding the swap a second time would turn the texts back to the wrong pictures.
    album.AddNewPictures();
    EXPECT_EQ(album.Find(InTrip("1.tif"))->comment, "Grandpa");
    EXPECT_EQ(album.Find(InTrip("2.tif"))->comment, "Grandma");
}

TEST_F(AlbumFile, FollowsPicturesThatAreRenamedAfterTheirAlbum) {
    Album album = OpenTripWithTwoTexts();
    std::filesystem::rename(Albums() + "Trip", Albums() + "Sea");
    album.ChangeName("Sea");
    // The second picture has to move first, or the first would be renamed over it.
    std::filesystem::rename(album.Folder() + "2.tif", album.Folder() + "3.tif");
    std::filesystem::rename(album.Folder() + "1.tif", album.Folder() + "2.tif");
    ASSERT_TRUE(album.Save());
    album = *Album::Open("Sea");
    album.SyncWithFolder();
    EXPECT_EQ(album.Find(album.Folder() + "2.tif")->comment, "Grandma");
    EXPECT_EQ(album.Find(album.Folder() + "3.tif")->comment, "Grandpa");
}

TEST_F(AlbumFile, FollowsPicturesThatOtherProgramsRename) {
    std::vector<AlbumEntry> renamed;
    for (const char* const name : {"a.jpg", "b.jpg", "c.jpg"}) {
        renamed.push_back(MakeEntry(Write(InTrip(name), name)));
        // The contents have one length, so the times, which differ by the letter's code in
        // nanoseconds, are what tells the files apart.
        SetFileModifiedTime(renamed.back().path, 1'700'000'000'000'000'000 + name[0]);
    }
    renamed[1].comment = renamed[1].displayName = "";
    renamed[1].mark = 0;
    renamed[1].turn.reset();
    // The second entry is stripped of text, mark and turn. Its place on the table is all that
    // shows whether it was recognized.
    renamed[1].cellRect = {500, 700, 620, 820};
    std::optional<Album> album = Album::Open("Trip");
    album->entries = renamed;
    ASSERT_TRUE(album->Save());

    for (AlbumEntry& entry : renamed) {
        const std::string path = InTrip("At sea, " + ExtractPathFileName(entry.path));
        std::filesystem::rename(entry.path, path);
        entry.path = path;
    }
    album = Album::Open("Trip");
    EXPECT_TRUE(album->AddNewPictures()) << "while the light table shows it";
    EXPECT_EQ(album->entries, renamed);
    // Opened again without a save in between, so this sync starts from the same old names as the
    // call above.
    album = Album::Open("Trip");
    EXPECT_TRUE(album->SyncWithFolder()) << "when it is opened the next time";
    EXPECT_EQ(album->entries, renamed);

    // Nobody knows which is which.
    for (const AlbumEntry& entry : renamed)
        SetFileModifiedTime(entry.path, 1'700'000'000'000'000'000);
    ASSERT_TRUE(album->Save());
    for (const AlbumEntry& entry : renamed)
        std::filesystem::rename(entry.path, entry.path + ".jpg");
    // Length and time are now the same for the three, though their contents differ. The album
    // gives up the texts rather than hand one to the wrong picture.
    album->SyncWithFolder();
    ASSERT_EQ(album->entries.size(), 3);
    for (const AlbumEntry& entry : album->entries) EXPECT_EQ(entry.comment, "");
}

// Whoever puts a picture into a numbered series renames all that follow.
TEST_F(AlbumFile, TextsFollowPicturesThatGetEachOthersNames) {
    for (const char* const name : {"1.jpg", "2.jpg", "3.jpg"}) {
        const std::string path = Write(InTrip(name), name);
        SetFileModifiedTime(path, 1'700'000'000'000'000'000 + name[0]);
    }
    std::optional<Album> album = Album::Open("Trip");
    album->SyncWithFolder();
    for (AlbumEntry& entry : album->entries) entry.comment = ExtractPathFileName(entry.path);
    ASSERT_TRUE(album->Save());
    // A second object that stays open like the light table, while the other one is read from disk
    // again.
    std::optional<Album> shown = album;

    const auto rename = [&](const std::string& from, const std::string& to) {
        std::filesystem::rename(InTrip(from), InTrip(to));
    };
    const auto expectTexts = [&](Album& seen, const std::map<std::string, std::string>& texts) {
        std::map<std::string, std::string> found;
        for (const AlbumEntry& entry : seen.entries)
            found[ExtractPathFileName(entry.path)] = entry.comment;
        EXPECT_EQ(found, texts);
        // The map would hide two entries with one path, so their number is compared too.
        EXPECT_EQ(seen.entries.size(), texts.size());
    };
    // The renaming goes from the end of the series backwards, so no step writes over a file that
    // is still needed.
    for (const auto& [from, to] : {std::pair("3.jpg", "4.jpg"), {"2.jpg", "3.jpg"}}) {
        rename(from, to);
        EXPECT_TRUE(shown->AddNewPictures()) << "between two steps";
    }
    rename("1.jpg", "2.jpg");
    EXPECT_TRUE(shown->AddNewPictures());
    const std::map<std::string, std::string> moved{
        {"2.jpg", "1.jpg"}, {"3.jpg", "2.jpg"}, {"4.jpg", "3.jpg"}};
    expectTexts(*shown, moved);
    // Nothing was saved during the three steps, so this opening meets the old names and has to
    // solve the whole chain at once: 2.jpg exists before and after, but is now the former 1.jpg.
    album = Album::Open("Trip");
    EXPECT_TRUE(album->SyncWithFolder()) << "all at once";
    expectTexts(*album, moved);
    ASSERT_TRUE(album->Save());

    rename("2.jpg", "other.jpg");
    rename("3.jpg", "2.jpg");
    rename("other.jpg", "3.jpg");
    album = Album::Open("Trip");
    EXPECT_TRUE(album->SyncWithFolder());
    // Before the swap 2.jpg carried the text "1.jpg" and 3.jpg the text "2.jpg". The texts go
    // along with the files, so they change places.
    expectTexts(*album, {{"2.jpg", "2.jpg"}, {"3.jpg", "1.jpg"}, {"4.jpg", "3.jpg"}});
    ASSERT_TRUE(album->Save());

    // The original is kept under another name, and the retouched picture has its old one.
    rename("4.jpg", "original.jpg");
    Write(InTrip("4.jpg"), "retouched");
    album = Album::Open("Trip");
    EXPECT_TRUE(album->SyncWithFolder());
    // The text follows the original by its marks and also stays with the name, so both files have
    // it and nobody is asked.
    expectTexts(
        *album,
        {{"2.jpg", "2.jpg"}, {"3.jpg", "1.jpg"}, {"4.jpg", "3.jpg"}, {"original.jpg", "3.jpg"}});
}

// Programs write a picture anew beside the old one, or people do, and the light table sees both.
TEST_F(AlbumFile, AsksWhoseTextItIsWhenAnotherFileTakesItsName) {
    Write(InTrip("a.jpg"), "a");
    std::optional<Album> album = Album::Open("Trip");
    album->SyncWithFolder();
    album->Find(InTrip("a.jpg"))->comment = "Grandma";
    ASSERT_TRUE(album->Save());
    Write(InTrip("a.new.jpg"), "retouched");
    // The new file is noted here as a picture of its own, without a text. That makes the next step
    // doubtful: its marks say no text, its name says Grandma.
    EXPECT_TRUE(album->AddNewPictures());
    std::filesystem::rename(InTrip("a.new.jpg"), InTrip("a.jpg"));
    EXPECT_TRUE(album->AddNewPictures());
    ASSERT_EQ(album->entries.size(), 1u);
    // What comes out is the entry as it was before the other file took the name, so a caller can
    // still show or give back its text.
    const std::vector<AlbumEntry> before = album->TakeUncertain();
    ASSERT_EQ(before.size(), 1u);
    EXPECT_EQ(before[0].path, InTrip("a.jpg"));
    EXPECT_EQ(before[0].comment, "Grandma");
}

// Cameras say when they took a picture, so nobody has to be asked.
TEST_F(AlbumFile, KeepsTextAndPlaceOfARetouchedPhotographThatWasWrittenBesideIt) {
    const std::string taken = "2026:12:24 10:00:01";
    WritePhotograph(InTrip("a.tif"), taken, 80);
    std::optional<Album> album = Album::Open("Trip");
    album->SyncWithFolder();
    AlbumEntry& entry = *album->Find(InTrip("a.tif"));
    entry.comment = "Grandma";
    entry.cellRect = {10, 20, 130, 160};
    // A copy from before the album changes. The reference above points into the entries and isn't
    // used any more once pictures are added.
    const std::vector<AlbumEntry> before = album->entries;
    ASSERT_TRUE(album->Save());
    WritePhotograph(InTrip("a.new.tif"), taken, 120);
    EXPECT_TRUE(album->AddNewPictures());
    std::filesystem::rename(InTrip("a.new.tif"), InTrip("a.tif"));
    EXPECT_TRUE(album->AddNewPictures());
    EXPECT_TRUE(album->TakeUncertain().empty());
    // The same time of taking proves it the same photograph, though pixels and file are new. The
    // whole entry is compared, so its place has to stay too.
    EXPECT_EQ(album->entries, before);
}

// Names of cameras repeat.
TEST_F(AlbumFile, GivesNoTextToAnotherPhotographThatHasTakenTheNameMeanwhile) {
    const std::string photograph = InTrip("IMG_1.tif"), away = Albums() + "../away.tif";
    WritePhotograph(photograph, "2026:12:24 10:00:01", 80);
    Album album = OpenTrip();
    album.Find(photograph)->comment = "Grandma";
    ASSERT_TRUE(album.Save());
    std::filesystem::rename(photograph, away);
    WritePhotograph(photograph, "2026:12:25 18:30:00", 120);
    album = OpenTrip();
    ASSERT_EQ(album.entries.size(), 1u);
    EXPECT_EQ(album.Find(photograph)->comment, "");
    // The times of taking differ, which settles the matter without a question. The old text isn't
    // lost but waits for its own picture, which returns below under another name.
    EXPECT_TRUE(album.TakeUncertain().empty());
    std::filesystem::rename(away, InTrip("Christmas.tif"));
    EXPECT_EQ(OpenTrip().Find(InTrip("Christmas.tif"))->comment, "Grandma");
}

// Results come into albums whose pictures nobody looks at just then.
TEST_F(AlbumFile, WaitsWithTheQuestionUntilSomebodyLooksAtTheAlbum) {
    const std::string scan = InTrip("Scan1.tif"), result = InTrip("result.tif");
    WriteScan(scan, 80);
    Album album = OpenTrip();
    album.Find(scan)->comment = "Grandma";
    ASSERT_TRUE(album.Save());
    std::filesystem::remove(scan);
    // Opened just to have the loss of the scan noted on disk before another file takes its name.
    OpenTrip();
    WriteScan(scan, 200);
    WriteScan(result, 120);
    // This call opens and writes the album with nobody looking. Had it used up the question about
    // the scan, the text would have been lost silently.
    AddSavedPicturesToAlbums({result});

    const std::vector<AlbumEntry> before = OpenTrip().TakeUncertain();
    ASSERT_EQ(before.size(), 1u);
    EXPECT_EQ(before[0].comment, "Grandma");
    // No save follows, and the next opening already has to be free of the question.
    album.ForgetUncertain();
    EXPECT_TRUE(OpenTrip().TakeUncertain().empty()) << "answered";
}

TEST_F(AlbumFile, HardlyGrowsWithEachPictureThatWasDeleted) {
    const auto sizeAfter = [&](int deleted) {
        for (int i = 0; i < deleted; ++i) {
            const std::string path = InTrip(std::to_string(i) + ".jpg");
            Write(path, "x");
            std::optional<Album> album = Album::Open("Trip");
            // A new file and a removed one are both a change, so the sync must answer true in both
            // halves of the round.
            EXPECT_TRUE(album->SyncWithFolder() && album->Save());
            std::filesystem::remove(path);
            EXPECT_TRUE(album->SyncWithFolder() && album->Save());
        }
        return std::filesystem::file_size(InTrip("info.alb"));
    };
    const auto before = sizeAfter(2);
    // Nine rounds are seven more than two, and each may add 50 bytes at most. Keeping a full
    // record for each deleted picture would cost 820.
    EXPECT_LE(sizeAfter(9), before + 7 * 50);
}

TEST_F(AlbumFile, JoinsTheChangesOfTwoRuns) {
    for (const char* name : {"a.jpg", "b.jpg", "c.jpg", "d.jpg"}) Write(InTrip(name), name);
    std::optional<Album> first = Album::Open("Trip");
    first->SyncWithFolder();
    ASSERT_TRUE(first->Save());
    // From here on both objects start from the same saved state, and neither is told what the
    // other one does.
    std::optional<Album> second = Album::Open("Trip");

    first->Find(InTrip("a.jpg"))->comment = "from the first";
    first->Find(InTrip("b.jpg"))->mark = kMarkedByPerson;
    std::filesystem::remove(InTrip("c.jpg"));
    // No sync runs on the first object, so the entry has to be taken out by hand.
    std::erase_if(first->entries, [&](const AlbumEntry& e) { return e.path == InTrip("c.jpg"); });
    ASSERT_TRUE(first->Save());

    second->Find(InTrip("b.jpg"))->comment = "from the second";
    Write(InTrip("e.jpg"), "e");
    second->SyncWithFolder();
    ASSERT_TRUE(second->Save());

    const std::optional<Album> both = Album::Open("Trip");
    ASSERT_EQ(both->entries.size(), 4);
    // Saving joins by field and not by entry: b keeps the mark of the first and the comment of the
    // second. The saving object takes the result into its own memory, where c is gone as well.
    EXPECT_EQ(both->entries, second->entries);
    EXPECT_EQ(second->Find(InTrip("a.jpg"))->comment, "from the first");
    EXPECT_EQ(second->Find(InTrip("b.jpg"))->comment, "from the second");
    EXPECT_EQ(second->Find(InTrip("b.jpg"))->mark, kMarkedByPerson);
    EXPECT_EQ(GetImageCaption(InTrip("b.jpg")), "from the second");
}

TEST_F(AlbumFile, KeepsItsCommentsUnderANewName) {
    Write(InTrip("a.jpg"), "x");
    std::optional<Album> album = Album::Open("Trip");
    album->entries = {MakeEntry(InTrip("a.jpg"))};
    ASSERT_TRUE(album->Save());
    std::filesystem::rename(Albums() + "Trip", Albums() + "Journey");
    album->ChangeName("Journey");
    ASSERT_TRUE(album->Save());
    album = Album::Open("Journey");
    album->SyncWithFolder();
    EXPECT_EQ(album->entries, std::vector{MakeEntry(Albums() + "Journey/a.jpg")});
}

TEST_F(AlbumFile, KeepsItsWorkWhereItIsCopiedTo) {
    Write(InTrip("a.jpg"), "x");
    std::optional<Album> album = Album::Open("Trip");
    album->entries = {MakeEntry(InTrip("a.jpg"))};
    ASSERT_TRUE(album->Save());
    const std::string stick = Albums() + "../Stick/";
    std::filesystem::copy(Albums() + "Trip", stick);
    // The folder lies outside the albums, so the caption has to come from the info.alb beside the
    // picture.
    EXPECT_EQ(GetImageCaption(stick + "a.jpg"), "A comment");
    std::filesystem::rename(stick, Albums() + "Moved");
    std::optional<Album> moved = Album::Open("Moved");
    // Nobody called ChangeName here. The paths have to follow the folder in which the album was
    // opened.
    EXPECT_EQ(moved->entries, std::vector{MakeEntry(Albums() + "Moved/a.jpg")});

    // Somebody else writes a comment there, and brings the album back while it is open.
    moved->entries[0].comment = "A better one";
    ASSERT_TRUE(moved->Save());
    std::filesystem::copy(Albums() + "Moved/info.alb", InTrip("info.alb"),
                          std::filesystem::copy_options::overwrite_existing);
    std::filesystem::remove_all(Albums() + "Moved");
    album->entries[0].mark = 0;
    // The file on disk now stems from another folder and holds a newer comment. Its record has to
    // be matched with the picture in Trip, or there would be two entries afterwards.
    ASSERT_TRUE(album->Save());
    ASSERT_EQ(album->entries.size(), 1);
    EXPECT_EQ(album->entries[0].comment, "A better one");
    EXPECT_EQ(album->entries[0].mark, 0);
}

TEST_F(AlbumFile, IsNeverWrittenOverWhenItCannotBeRead) {
    Write(InTrip("a.jpg"), "a");
    std::filesystem::create_directory(InTrip("info.alb"));  // stands for any file that won't open
    std::optional<Album> album = Album::Open("Trip");
    ASSERT_TRUE(album);
    EXPECT_TRUE(album->SyncWithFolder());
    // Saving has to fail rather than replace what it couldn't read. The pictures can still be
    // shown, from memory.
    EXPECT_FALSE(album->Save());
    EXPECT_EQ(album->entries.size(), 1);
}

// An album from elsewhere may bring a link to any file of the person.
TEST_F(AlbumFile, ReplacesNoOtherFileThroughALink) {
    const std::string picture = Write(InTrip("a.jpg"), "picture");
    const std::string profile = Write(".profile", "mine"), info = InTrip("info.alb");
    const std::string elsewhere = Temp().File("elsewhere.alb");
    std::filesystem::remove(info);
    std::filesystem::create_symlink(profile, info);
    std::optional<Album> album = Album::Open("Trip");
    album->SyncWithFolder();
    album->Find(picture)->comment = "Sea";
    EXPECT_TRUE(album->Save());
    // The save puts a new file in the place of the link. Writing through it would have destroyed
    // the profile.
    EXPECT_EQ(Read(profile), "mine");
    EXPECT_EQ(Album::Open("Trip")->Find(picture)->comment, "Sea");

    std::filesystem::rename(info, elsewhere);
    // Here the link leads to a real album, so reading through it and saving must both work.
    std::filesystem::create_symlink(elsewhere, info);
    album = Album::Open("Trip");
    EXPECT_TRUE(album->Save());
    EXPECT_EQ(Album::Open("Trip")->Find(picture)->comment, "Sea") << "of a person's own link";
}

TEST_F(AlbumFile, CommentsComeBackWhenTheyCannotBeReadOnce) {
    if (!test::NoOpenFiles::kIsPossible) GTEST_SKIP() << "the sanitizer needs files";
    Write(InTrip("a.jpg"), "a");
    std::optional<Album> album = Album::Open("Trip");
    album->entries = {MakeEntry(InTrip("a.jpg"))};
    album->entries[0].comment = "kept";
    ASSERT_TRUE(album->Save());
    {
        // While this object lives no file can be opened. The empty answer must not be remembered,
        // because the same question is asked again right after the block.
        const test::NoOpenFiles silence;
        EXPECT_EQ(GetImageCaption(InTrip("a.jpg")), "");
    }
    EXPECT_EQ(GetImageCaption(InTrip("a.jpg")), "kept");
}

TEST_F(AlbumFile, SurvivesDamagedRecords) {
    // The seed is fixed, so a failing round can be repeated.
    std::mt19937 random(7);
    const AlbumEntry entries[] = {MakeEntry("/a/b.jpg"), MakeEntry("/a/c.jpg")};
    const std::vector<uint8_t> sound = EncodeAlbumEntries(entries, "/a/");
    for (int i = 0; i < 2000; ++i) {
        std::vector<uint8_t> damaged = sound;
        for (int n = 0; n < 8; ++n) damaged[random() % damaged.size()] = uint8_t(random());
        for (const AlbumEntry& entry : DecodeAlbumEntries(damaged, "/a/")) {
            // Whatever the bytes say, decoding has to deliver entries that the light table can
            // work with: no relative path, no cell of absurd width and no picture left of its
            // cell's edge.
            EXPECT_TRUE(entry.path.empty() || entry.path.starts_with('/'));
            EXPECT_LE(entry.cellRect.right - entry.cellRect.left, 4096);
            const CellLook look{.sizeClass = 3, .hasCommentLine = true};
            EXPECT_GE(MakePictureItem(entry, look).pictureRect.left, 0);
        }
    }
    // 900 bytes are one record of 820 and a piece of the next. Data of such a length is refused as
    // a whole, the sound record included.
    EXPECT_TRUE(DecodeAlbumEntries(std::span(sound).first(900), "/a/").empty());
}

// It noted no file's size and time but those of pictures with a text.
TEST_F(AlbumFile, OfTheVersionBeforeOpensWithoutReadingItsPictures) {
    OpenTripWithTwoTexts();
    {
        // The block closes the resource file before the album opens it again.
        ResourceFile file;
        ASSERT_TRUE(file.Open(InTrip("info.alb")));
        ASSERT_TRUE(RemoveResource(file, MakeFourCharCode("LTFN"), kAlbumRecordId));
    }
    const FailingRead first(InTrip("1.tif"), 0);
    EXPECT_EQ(OpenTrip().Find(InTrip("1.tif"))->comment, "Grandma");
    // The read fault was ready but never met, so the text was found without touching the picture.
    EXPECT_FALSE(first.HasHappened());
}

TEST_F(AlbumFile, OpensWithNamesThatWereCutOff) {
    Write(InTrip("a.jpg"), "a");
    ResourceFile file;
    ASSERT_TRUE(file.Open(InTrip("info.alb")));
    for (const size_t size : {1, 6, 31}) {
        const std::vector<uint8_t> cut(size, 1);
        ASSERT_TRUE(AddResource(file, MakeFourCharCode("LTFN"), kAlbumRecordId, cut, ""));
        std::optional<Album> album = Album::Open("Trip");
        // The album was never saved, so a.jpg is new in each round and the sync has to report it.
        // A name list that ends too early must not stop that.
        EXPECT_TRUE(album && album->SyncWithFolder());
    }
}

TEST_F(AlbumFile, PicturesKeepTheirPlaceAtEveryScale) {
    const AlbumEntry entry = MakeEntry("/a/b.jpg");
    for (const double scale : {1.25, 1.5, 2.0}) {
        const CellLook look{.sizeClass = 3, .hasCommentLine = true, .scale = scale};
        const PictureItem item = MakePictureItem(entry, look);
        // A left edge of 10 becomes 12.5 at the scale 1.25, which is no whole pixel, so the
        // expected value comes from the same rounding.
        EXPECT_EQ(item.cellRect.left, look.Pixels(entry.cellRect.left));
        EXPECT_EQ(PictureFromCell(item.cellRect, look).right - item.pictureRect.right, 0);
        const AlbumEntry again = MakeAlbumEntry(item, scale);
        EXPECT_EQ(again.comment, entry.comment);
        EXPECT_EQ(again.turn, entry.turn);
        // The first way to pixels and back may shift an edge by rounding, so the rectangles aren't
        // compared with the original. From the second time on nothing may move, or pictures would
        // creep with every save.
        EXPECT_EQ(MakeAlbumEntry(MakePictureItem(again, look), scale), again) << scale;
    }
}

// A suite of its own, because these tests have to begin without any album.
struct AlbumNames : AlbumFolders {};

TEST_F(AlbumNames, StayInTheAlbumsFolder) {
    for (const char* bad : {"", ".", "..", "../x", "a/b", ".hidden", "a\\b"}) {
        EXPECT_EQ(CreateAlbum(bad), AlbumNameResult::kBadName) << bad;
        EXPECT_FALSE(GetFolderOfAlbum(bad)) << bad;
    }
    EXPECT_EQ(CreateAlbum(std::string(64, 'n')), AlbumNameResult::kBadName);
    EXPECT_EQ(CreateAlbum("Trip"), AlbumNameResult::kDone);
    // The names differ in case alone, and that is enough to count as taken.
    EXPECT_EQ(CreateAlbum("trip"), AlbumNameResult::kNameTaken);
    EXPECT_EQ(GetAlbumNames(), std::vector<std::string>{"Trip"});
    EXPECT_TRUE(IsPathInAlbums(Albums() + "Trip/a.jpg"));
    // A picture belongs to an album just when it lies directly in the album's folder, neither
    // deeper nor beside the albums.
    EXPECT_FALSE(IsPathInAlbums(Albums() + "Trip/sub/a.jpg"));
    EXPECT_FALSE(IsPathInAlbums(Albums() + "a.jpg"));
}

TEST_F(AlbumNames, ARenamedFolderKeepsItsComments) {
    ASSERT_EQ(CreateAlbum("Trip"), AlbumNameResult::kDone);
    Write(Albums() + "Trip/a.jpg", "a");
    std::optional<Album> album = Album::Open("Trip");
    album->SyncWithFolder();
    album->entries[0].comment = "kept";
    ASSERT_TRUE(album->Save());

    std::filesystem::rename(Albums() + "Trip", Albums() + "Journey");
    album = Album::Open("Journey");
    ASSERT_TRUE(album);
    // No ChangeName came before. The saved entries are matched with the new folder on opening, so
    // the sync sees the same picture and not a lost and a new one.
    EXPECT_FALSE(album->SyncWithFolder()) << "nothing is missing or new";
    EXPECT_TRUE(album->Save());
    EXPECT_EQ(GetImageCaption(Albums() + "Journey/a.jpg"), "kept");
}

TEST_F(AlbumNames, ThereIsAlwaysACurrentAlbum) {
    const std::string first = EnsureCurrentAlbum();
    EXPECT_EQ(GetAlbumNames(), std::vector{first});
    // This removes nothing but an empty folder, so a fresh album must not hold a file yet.
    std::filesystem::remove(Albums() + first);
    ASSERT_EQ(CreateAlbum("Left"), AlbumNameResult::kDone);
    // The remembered album is gone, so one that exists is taken instead of making another.
    EXPECT_EQ(EnsureCurrentAlbum(), "Left");
}

}  // namespace
}  // namespace qm::test
