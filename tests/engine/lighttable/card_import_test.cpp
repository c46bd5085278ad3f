/*
 * Checks the import of pictures from a memory card, from finding the card to remembering the
 * person's choices. The fixture makes a temporary folder stand for the only removable volume, and
 * the tests fill it with small files whose content tells where they came from. Most tests then
 * create the album "Trip", build a request with MakeImportRequest, run it through Import and
 * compare the result with the files in the album or on the card. The list of volumes and the
 * preference file are shared beyond a single test, so the fixture sets them up and clears them
 * each time.
 */
#include "engine/lighttable/card_import.h"

#include <functional>
#include <future>
#include <map>
#include <set>

#include "album_folder.h"
#include "engine/lighttable/album_file.h"
#include "engine/settings/session_stores.h"
#include "platform/base/files.h"
#include "platform/base/volumes.h"
#include "support/tagged_picture.h"

namespace qm::test {
namespace {

class CardImport : public AlbumFolders {
 protected:
    CardImport() {
        // Puts a list of the test's own in place, so what a test finds doesn't depend on the cards
        // in the machine.
        UseRemovableVolumes({Card()});
        std::filesystem::create_directories(Card());
        gPreferenceFile.Open(Temp().File("prefs"));
    }
    // Runs before the base class is destroyed, so the preference file is closed while its
    // temporary folder still exists.
    ~CardImport() override {
        UseRemovableVolumes({});
        gPreferenceFile.Close();
    }
    // The result ends in a slash when name is empty, which is the form of the volume's root that
    // the tests compare with.
    std::string Card(const std::string& name = "") const {
        return Temp().Path().string() + "/card/" + name;
    }
    // Turns the importer's callbacks into a plain call: the promise is filled by the callback for
    // the end, and get() blocks until then. That callback must come exactly once, as a second
    // set_value would throw and a missing one would leave the test waiting. The promise is
    // declared before the importer and so outlives it.
    static ImportResult Import(const ImportRequest& request,
                               const std::function<void(const ImportProgress&)>& progress) {
        std::promise<ImportResult> result;
        CardImporter importer(
            request, {progress, [&](ImportResult done) { result.set_value(std::move(done)); }});
        return result.get_future().get();
    }
};

TEST_F(CardImport, FindsWhereTheCameraPutItsPictures) {
    EXPECT_TRUE(ListMemoryCards().empty());
    Write(Card("pictures/a.jpg"), "x");
    // Pictures alone don't make a memory card; the folder DCIM has to be there.
    EXPECT_TRUE(ListMemoryCards().empty());
    Write(Card("DCIM/100/a.jpg"), "x");
    Write(Card("DCIM/empty/notes.txt"), "x");
    // A single folder with pictures is named itself, and one with only notes.txt doesn't count.
    // Once a second has pictures, the answer is the folder above both.
    EXPECT_EQ(FindCardPictureFolder(Card()), Card("DCIM/100/"));
    Write(Card("DCIM/101/a.jpg"), "x");
    EXPECT_EQ(FindCardPictureFolder(Card()), Card("DCIM/"));
}

TEST_F(CardImport, OffersEachNewCardOnce) {
    Write(Card("DCIM/a.jpg"), "x");
    CardWatch watch;
    EXPECT_TRUE(watch.FindNewCards().empty());  // was there before
    const std::string second = Temp().File("second/");
    Write(second + "DCIM/b.jpg", "x");
    UseRemovableVolumes({Card(), second});
    ASSERT_EQ(watch.FindNewCards().size(), 1);
    EXPECT_TRUE(watch.FindNewCards().empty());
    UseRemovableVolumes({Card()});
    // Asks while the second card is away, so that its return below counts as a new card.
    EXPECT_TRUE(watch.FindNewCards().empty());
    UseRemovableVolumes({Card(), second});
    EXPECT_EQ(watch.FindNewCards().at(0).volume, second);
}

TEST_F(CardImport, BringsAllPicturesAndLeavesTheCardAsItIs) {
    constexpr int kPictures = 60;
    std::multiset<std::string> contents;
    for (int i = 0; i < kPictures; ++i) {
        // Halving i gives pictures 0 and 1 the same name, 0.jpg, in different folders. The 60
        // files share 30 names, so an import that let equal names overwrite each other would lose
        // half.
        const std::string name = std::to_string(i / 2) + ".jpg";
        contents.insert(std::to_string(i));
        Write(Card((i % 2 ? "DCIM/100/" : "DCIM/101/") + name), std::to_string(i));
    }
    // The link leads back to DCIM; a search that followed it would meet the same pictures again
    // and again.
    std::filesystem::create_directory_symlink("..", Card("DCIM/100/loop"));
    ASSERT_EQ(CreateAlbum("Trip"), AlbumNameResult::kDone);
    const auto request = MakeImportRequest(FindCardPictureFolder(Card()), "Trip", {});
    ASSERT_TRUE(request);

    const ImportResult result = Import(*request, [](const ImportProgress&) {});
    EXPECT_EQ(result.done.size(), kPictures);
    EXPECT_TRUE(result.failed.empty());
    std::multiset<std::string> arrived;
    for (const FolderEntry& entry : ListFolder(Albums() + "Trip")) {
        arrived.insert(Read(Albums() + "Trip/" + entry.name));
    }
    EXPECT_EQ(arrived, contents);
    // Shows that the pictures were copied rather than moved.
    EXPECT_EQ(CollectImageFiles(Card()).size(), kPictures);
}

// After a card was pulled out, and on the next day.
TEST_F(CardImport, CopiesNothingTwice) {
    ASSERT_EQ(CreateAlbum("Trip"), AlbumNameResult::kDone);
    const std::string album = Albums() + "Trip/";
    // Takes the name 1.jpg in the album before the import, so the card's own 1.jpg has to find
    // another.
    Write(album + "1.jpg", "of another card");
    // Of one size and time, as from a camera without a clock.
    for (const char* const name : {"100/1.jpg", "100/1.nef", "100/2.jpg", "101/2.jpg"})
        Write(Card("DCIM/") + name, name);
    const ImportRequest request = *MakeImportRequest(Card("DCIM/"), "Trip", {});
    const auto import = [&] {
        const ImportResult result = Import(request, [](const ImportProgress&) {});
        EXPECT_TRUE(result.failed.empty());
        return result.done.size();
    };
    const auto contents = [&] {
        std::map<std::string, std::string> files;
        for (const FolderEntry& entry : ListFolder(album)) {
            if (entry.name != kAlbumFileName) files[entry.name] = Read(album + entry.name);
        }
        return files;
    };
    EXPECT_EQ(import(), 4u);
    const auto all = contents();
    // The four from the card and the one that was there before.
    EXPECT_EQ(all.size(), 5u);
    EXPECT_EQ(import(), 0u);
    // Removes one copy at a time. Just that picture must come again, and under its earlier name,
    // or the comparison with all would fail.
    for (const auto& [name, content] : all) {
        if (content.starts_with("of")) continue;
        std::filesystem::remove(album + name);  // it hadn't come yet
        EXPECT_EQ(import(), 1u);
        EXPECT_EQ(contents(), all);
    }
    // A copy that the person renamed still counts as imported, so the name alone can't decide.
    std::filesystem::rename(album + "2.jpg", album + "Sea.jpg");
    EXPECT_EQ(import(), 0u);
    // Neither is left for the person when the card is emptied.
    std::filesystem::rename(album + "Sea.jpg", album + ".qm_copy_1_1");  // the program was killed
    // An unfinished copy under a temporary name doesn't count as the picture, even with the full
    // content.
    EXPECT_EQ(import(), 1u);
    std::filesystem::remove(album + "1.nef");
    // Removing a file that doesn't exist only returns false, so the copy may have had either name.
    std::filesystem::remove(album + "0_1.nef");
    // A link to the picture on the card is no copy: it would lead nowhere once the card is
    // emptied.
    std::filesystem::create_symlink(Card("DCIM/100/1.nef"), album + "Link.nef");
    EXPECT_EQ(import(), 1u);
    // Nine characters again, so name and size match the earlier picture and the import has to
    // notice the new one by something else.
    Write(Card("DCIM/100/1.jpg"), "the next!");
    EXPECT_EQ(import(), 1u);
    // Summer time moves what a card says, but an hour later there may also be another photograph.
    for (const std::string& file : CollectImageFiles(Card()))
        SetFileModifiedTime(file, GetFileStatus(file)->modified + int64_t{3600} * 1'000'000'000);
    EXPECT_EQ(import(), 0u);
    Write(Card("DCIM/100/1.jpg"), "one later");
    // Name and size are those of an earlier picture and the time is about an hour later, as after
    // a clock change. Only the content shows that it's another photograph.
    SetFileModifiedTime(Card("DCIM/100/1.jpg"), GetFileStatus(Card("DCIM/100/2.jpg"))->modified);
    EXPECT_EQ(import(), 1u);
}

// A camera may take one each hour through the night.
TEST_F(CardImport, TakesEachPictureOfTheSameDarkness) {
    ASSERT_EQ(CreateAlbum("Trip"), AlbumNameResult::kDone);
    for (const char* const hour : {"22", "23"}) {
        const std::string picture = Card("DCIM/") + hour + ".tif";
        std::filesystem::create_directories(Card("DCIM"));
        TiffDirectory tags;
        tags.SetTagText(36867, std::string("2026:12:24 ") + hour + ":00:00");
        // Both pictures have the same blank pixels and size; apart from the file name and time,
        // only the hour in this tag differs.
        WriteTaggedPicture(picture, std::move(tags), 60, 40, std::vector<uint8_t>(60 * 40));
        // stoll makes the product 64 bits wide, which it needs: 22 hours are 79,200 seconds, or
        // 79,200,000,000,000 nanoseconds.
        SetFileModifiedTime(picture, std::stoll(hour) * 3600 * 1'000'000'000);
        const ImportRequest request = *MakeImportRequest(Card("DCIM/"), "Trip", {});
        // The second request covers both pictures, so a count of 1 means that 23 was taken and 22
        // wasn't taken again.
        EXPECT_EQ(Import(request, [](const ImportProgress&) {}).done.size(), 1u) << hour;
    }
}

// A folder that couldn't be read at first looks like this, too.
TEST_F(CardImport, NamesPicturesThatAppearMeanwhile) {
    const std::string late = Card("DCIM/101/late.jpg");
    Write(Card("DCIM/100/early.jpg"), "early");
    Write(Card("DCIM/101/early.jpg"), "early");
    ASSERT_EQ(CreateAlbum("Trip"), AlbumNameResult::kDone);
    const auto request = MakeImportRequest(Card("DCIM/"), "Trip", {});
    // The picture is written from the progress callback, when the import is already running. It
    // isn't copied, but must be named as failed so that nobody takes the card for fully imported.
    const auto result = Import(*request, [&](const ImportProgress&) { Write(late, "late"); });
    EXPECT_EQ(result.done.size(), 2u);
    EXPECT_EQ(result.failed, std::vector{late});
}

// People empty a card when they aren't told of anything.
TEST_F(CardImport, NamesFilmsAndPicturesOfOtherKinds) {
    const std::string large(1'000'000, 'x');
    // The small companions 1.thm and camera.ctg and the hidden film must not be reported, while
    // the large files of other kinds must.
    Write(Card("DCIM/100/1.jpg"), "x");
    Write(Card("DCIM/100/1.thm"), "x");
    Write(Card("DCIM/100/camera.ctg"), "x");
    Write(Card("DCIM/100/.hidden.mov"), large);
    // Kept in sorted order, because the result is sorted before it's compared.
    const std::vector others{Card("DCIM/100/2.mov"), Card("DCIM/100/3.xyz"),
                             Card("DCIM/101/4.jpeg"), Card("PRIVATE/AVCHD/5.mts")};
    for (const std::string& path : others) Write(path, path.ends_with(".jpeg") ? "x" : large);
    ASSERT_EQ(CreateAlbum("Trip"), AlbumNameResult::kDone);
    const std::string pictures = FindCardPictureFolder(Card());
    // 4.jpeg in the folder 101 has no influence here, or the answer would be DCIM/. It's still
    // reported below, as is the film outside DCIM, so the search for things not taken covers more
    // than the imported folder.
    EXPECT_EQ(pictures, Card("DCIM/100/"));
    ImportResult result =
        Import(*MakeImportRequest(pictures, "Trip", {}), [](const ImportProgress&) {});
    EXPECT_EQ(result.done.size(), 1u);
    EXPECT_TRUE(result.failed.empty());
    std::ranges::sort(result.notTaken);
    EXPECT_EQ(result.notTaken, others);
}

TEST_F(CardImport, RemembersItsChoices) {
    // The preference file is new for this test, so this reads the default.
    EXPECT_TRUE(ReadImportSettings().toAlbum);
    WriteImportSettings({false, "/some/folder/", true, MoveAndRenameSettings{"%It", {}}});
    const ImportSettings settings = ReadImportSettings();
    EXPECT_FALSE(settings.toAlbum);
    EXPECT_EQ(settings.folder, "/some/folder/");
    ASSERT_TRUE(settings.renames && settings.naming);
    // The empty album name is accepted because these settings import to a folder instead.
    const auto request = MakeImportRequest("/card/", "", settings);
    ASSERT_TRUE(request);
    EXPECT_EQ(request->destination, "/some/folder/");
    EXPECT_EQ(request->naming.action, FileAction::kCopy);  // never renames on the card
    // A name that would lead out of the albums' folder gives no request at all.
    EXPECT_FALSE(MakeImportRequest("/card/", "../x", {}));
}

}  // namespace
}  // namespace qm::test
