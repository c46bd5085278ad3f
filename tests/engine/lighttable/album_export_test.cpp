/*
 * Checks the export of album pictures into another folder, the marking of names that clash, and
 * the search through folders by name and comment. The export tests put files on both sides first,
 * run ExportPictures with a progress callback that answers true, and then read both folders, since
 * what must stay untouched matters as much as what is copied. The search tests work on a tree that
 * holds an album, a loose picture and a link back to its top.
 */
#include "engine/lighttable/album_export.h"

#include <chrono>
#include <filesystem>
#include <utility>

#include "album_folder.h"
#include "engine/lighttable/album_file.h"
#include "engine/lighttable/picture_search.h"
#include "platform/base/files.h"
#include "support/tagged_picture.h"

namespace qm::test {
namespace {

class AlbumExport : public AlbumFolders {
 protected:
    ExportResult Export(const std::vector<std::string>& pictures, const std::string& folder) const {
        return ExportPictures(pictures, folder, [](int64_t, int64_t) { return true; });
    }
    // Ends in a slash because the tests append bare file names to it.
    const std::string m_out = Temp().File("out/");
};

TEST_F(AlbumExport, CopiesWithCompanionsAndReplacesOnlyWhole) {
    const std::string raw = Write("album/a.CRW", "raw"), gone = Temp().File("album/gone.jpg");
    Write("album/a.THM", "small");
    Write(m_out + "gone.jpg", "older");
    Write(m_out + "a.CRW", "old");
    // The old copy and the new file are both three bytes long, so their size alone would not show
    // the change.
    EXPECT_EQ(FindChangedCopies({raw}, m_out), std::vector{raw});
    // The second picture was never written, so its copy has to fail without stopping the first
    // one.
    EXPECT_EQ(Export({raw, gone}, m_out).failed, std::vector{gone});
    EXPECT_EQ(Read(m_out + "a.CRW"), "raw");
    EXPECT_EQ(Read(m_out + "a.THM"), "small");
    EXPECT_EQ(Read(m_out + "gone.jpg"), "older");
    // Two copies and the older file make three: nothing half written is left beside them, and the
    // failed picture has not cost the person the copy from before.
    EXPECT_EQ(ListFolder(m_out).size(), 3);
}

TEST_F(AlbumExport, LeavesPicturesAloneThatAreThereAlready) {
    const std::string picture = Write("album/a.jpg", "picture");
    const std::string folder = Temp().File("album/"), link = Temp().File("link");
    std::filesystem::create_directory_symlink(folder, link);
    // The target is the album's own folder, once by its name and once through a link without a
    // closing slash. Copying here would mean writing a picture over itself, and comparing path
    // names would not notice the second case.
    for (const std::string& target : {folder, link}) {
        EXPECT_TRUE(FindChangedCopies({picture}, target).empty());
        EXPECT_TRUE(Export({picture}, target).failed.empty());
        EXPECT_EQ(Read(picture), "picture");
        EXPECT_EQ(ListFolder(folder).size(), 1);
    }
}

TEST_F(AlbumExport, ReplacesALinkAndNotWhatItLeadsTo) {
    const std::string picture = Write("album/a.jpg", "new"), other = Write("other.jpg", "precious");
    std::filesystem::create_directory(m_out);
    std::filesystem::create_symlink(other, m_out + "a.jpg");
    EXPECT_TRUE(Export({picture}, m_out).failed.empty());
    EXPECT_EQ(Read(m_out + "a.jpg"), "new");
    // Had the export opened the existing name and written into it, the words would have gone
    // through the link into this file.
    EXPECT_EQ(Read(other), "precious");

    // A link in the album's own place leads back to the picture.
    std::filesystem::remove(m_out + "a.jpg");
    std::filesystem::create_symlink(picture, m_out + "a.jpg");
    EXPECT_TRUE(Export({picture}, m_out).failed.empty());
    EXPECT_EQ(Read(picture), "new");
    // Following the link, the export would find the picture already there and might skip it. The
    // folder must get a real file of its own, and the picture must not be emptied on the way.
    EXPECT_FALSE(std::filesystem::is_symlink(m_out + "a.jpg"));
}

// Scanning programs begin their numbers anew, and note no time.
TEST_F(AlbumExport, TellsWhichFilesMayBeOtherScansOfTheirNames) {
    const auto write = [&](const std::string& name, uint8_t level, const std::string& taken = {}) {
        TiffDirectory tags;
        // The time is left out when none is given, which makes the file a scan instead of a
        // photograph.
        if (!taken.empty()) tags.SetTagText(36867, taken);
        // Writes an empty file first to get the full path, then puts the picture in its place.
        const std::string path = Write(name, "");
        WriteTaggedPicture(path, std::move(tags), 60, 40, std::vector<uint8_t>(60 * 40, level));
        return path;
    };
    const std::string morning = "2026:12:01 08:00:00", noon = "2026:12:01 12:00:00";
    for (const std::string& earlier :
         {write(m_out + "Scan1.tif", 10), write(m_out + "Scan2.tif", 10),
          write(m_out + "a.tif", 10, morning), write(m_out + "b.tif", 10, morning)}) {
        // Quick disks would else give all files one time, as an unchanged copy has it.
        std::filesystem::last_write_time(
            earlier, std::filesystem::file_time_type::clock::now() - std::chrono::hours(1));
    }
    const std::string same = write("album/Scan1.tif", 10), changed = write("album/Scan2.tif", 20),
                      edited = write("album/a.tif", 20, morning),
                      other = write("album/b.tif", 20, noon);
    // Scan1 has the same pixels and passes. Scan2 differs and has no time that could explain it.
    // The picture a differs too, but was taken at the same moment, so it counts as an edited copy;
    // b was taken at another moment and is another picture.
    EXPECT_EQ(FindNamesakes({same, changed, edited, other}, m_out), (std::vector{changed, other}));
}

TEST(DuplicateNames, DifferInMoreThanCase) {
    // The answers stand in the order of the names. Both partners of a pair are marked, not just
    // the later one, and the umlaut shows that case is ignored beyond ASCII.
    EXPECT_EQ(MarkDuplicateNames({"ä.jpg", "b.jpg", "Ä.JPG", "c.jpg"}),
              (std::vector<bool>{true, false, true, false}));
}

class PictureSearch : public AlbumFolders {
 protected:
    std::vector<std::string> Find(const PictureQuery& query) const {
        std::vector<std::string> names;
        SearchFolder(Temp().File("base"), query,
                     {[&](SearchResult found) {
                          // Keeps the bare name, so the tests can't see the folder but do see the
                          // order and any picture found twice.
                          names.push_back(std::filesystem::path(found.path).filename());
                      },
                      [](const std::string&) { return true; }});
        return names;
    }
};

TEST_F(PictureSearch, LooksAtNamesAndComments) {
    ASSERT_EQ(CreateAlbum("Trip"), AlbumNameResult::kDone);
    Write(Albums() + "Trip/sea.jpg", "x");
    Write(Albums() + "Trip/Seagull.TIF", "x");
    Write(Albums() + "Trip/notes.txt", "x");
    Write(Temp().File("base/a sea.jpg"), "x");
    std::filesystem::create_directory_symlink(Temp().File("base"), Albums() + "Trip/loop");
    std::optional<Album> album = Album::Open("Trip");
    album->SyncWithFolder();
    album->Find(Albums() + "Trip/sea.jpg")->comment = "Waves at night";
    // The search opens the folder by itself and knows nothing of this object, so the comment has
    // to be on disk first.
    ASSERT_TRUE(album->Save());

    using Names = std::vector<std::string>;
    // An empty query takes each picture once: the text file is left out, and the link back to base
    // is not followed.
    EXPECT_EQ(Find({}), (Names{"a sea.jpg", "Seagull.TIF", "sea.jpg"}));
    EXPECT_EQ(Find({TextTest::kBeginsWith, "SEA"}), (Names{"Seagull.TIF", "sea.jpg"}));
    EXPECT_EQ(Find({TextTest::kIsNot, "sea.jpg"}), (Names{"a sea.jpg", "Seagull.TIF"}));
    // An unset name test lets all names pass, and the comment is searched for a part of it in any
    // case.
    EXPECT_EQ(Find({.comment = "waves"}), Names{"sea.jpg"});
    // Old archives hold names that are no UTF-8.
    Write(Temp().File("base/M\xFCnchen.jpg"), "x");
    // The byte FC can't occur in UTF-8. The name must still match on its readable part and come
    // back byte for byte.
    EXPECT_EQ(Find({TextTest::kContains, "nchen"}), Names{"M\xFCnchen.jpg"});
    // Pictures without a comment pass no test of it.
    EXPECT_EQ(Find({.commentTest = TextTest::kContainsNot, .comment = "boat"}), Names{"sea.jpg"});

    Write(Albums() + "Trip/IDA KÄTHE.jpg", "x");
    EXPECT_EQ(Find({TextTest::kContains, "ida Käthe"}), Names{"IDA KÄTHE.jpg"});
}

}  // namespace
}  // namespace qm::test
