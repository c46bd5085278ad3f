#include "engine/lighttable/renamed_pictures.h"

#include "album_folder.h"
#include "engine/base/files/file_names.h"
#include "engine/lighttable/album_file.h"
#include "engine/settings/album_folders.h"
#include "platform/base/files.h"

namespace qm::test {
namespace {

struct RenamedPictures : AlbumFolders {
    // Each picture holds its name, and has it as its comment. Answers the folder.
    std::string MakeAlbum(const std::vector<std::string>& names) {
        EXPECT_EQ(CreateAlbum("One"), AlbumNameResult::kDone);
        const std::string folder = Albums() + "One/";
        for (const std::string& name : names) Write(folder + name, name);
        std::optional<Album> album = Album::Open("One");
        album->SyncWithFolder();
        for (AlbumEntry& entry : album->entries) entry.comment = Read(entry.path);
        EXPECT_TRUE(album->Save());
        return folder;
    }
};

TEST_F(RenamedPictures, KeepTheirCommentsInAlbums) {
    const std::string one = MakeAlbum({"a.jpg", "b.jpg", "c.jpg"}), two = Albums() + "Two/";
    ASSERT_EQ(CreateAlbum("Two"), AlbumNameResult::kDone);

    std::filesystem::rename(one + "a.jpg", one + "new.jpg");
    std::filesystem::rename(one + "b.jpg", two + "b.jpg");
    std::filesystem::copy_file(one + "c.jpg", two + "copy.jpg");
    FollowRenamedPictures({{one + "a.jpg", one + "new.jpg"},
                           {one + "b.jpg", two + "b.jpg"},
                           {one + "c.jpg", two + "copy.jpg"},
                           {Temp().File("x.jpg"), Temp().File("y.jpg")}});
    EXPECT_EQ(GetImageCaption(one + "new.jpg"), "a.jpg");
    EXPECT_EQ(GetImageCaption(two + "b.jpg"), "b.jpg");
    EXPECT_EQ(GetImageCaption(one + "c.jpg"), "c.jpg");
    EXPECT_EQ(GetImageCaption(two + "copy.jpg"), "c.jpg");
    EXPECT_EQ(Album::Open("One")->entries.size(), 2);
}

// After the first picture was deleted, each of the others takes the name before its own.
TEST_F(RenamedPictures, KeepTheirCommentsWhenTheyAreNumberedAnew) {
    const std::string folder = MakeAlbum({"2.jpg", "3.jpg", "4.jpg"});

    std::vector<RenamedFile> files;
    for (int i = 2; i <= 4; ++i) {
        files.push_back(
            {folder + std::to_string(i) + ".jpg", folder + std::to_string(i - 1) + ".jpg"});
        std::filesystem::rename(files.back().from, files.back().to);
    }
    FollowRenamedPictures(files);
    for (const RenamedFile& file : files) EXPECT_EQ(GetImageCaption(file.to), Read(file.to));
    EXPECT_EQ(Album::Open("One")->entries.size(), 3);
}

// After they were put into another order by hand.
TEST_F(RenamedPictures, KeepTheirCommentsWhenTheyGetEachOthersNames) {
    const std::string folder = MakeAlbum({"1.jpg", "2.jpg", "3.jpg"});

    const std::vector<RenamedFile> files{{folder + "3.jpg", folder + "1.jpg"},
                                         {folder + "2.jpg", folder + "3.jpg"},
                                         {folder + "1.jpg", folder + "2.jpg"}};
    for (const RenamedFile& file : files) Write(file.to, ExtractPathFileName(file.from));
    FollowRenamedPictures(files);
    for (const RenamedFile& file : files) EXPECT_EQ(GetImageCaption(file.to), Read(file.to));
    EXPECT_EQ(Album::Open("One")->entries.size(), 3);
}

TEST_F(RenamedPictures, KeepTheirConvertedCopies) {
    const std::string old = Write("a.CRW", "raw"), renamed = Temp().File("b.CRW");
    const std::string cache = CreateCacheFolder().value();
    Write(cache + "Trip/" + MakeCacheFileName(old).value(), "copy");
    std::filesystem::rename(old, renamed);
    FollowRenamedPictures({{old, renamed}});
    EXPECT_EQ(Read(cache + "Trip/" + MakeCacheFileName(renamed).value()), "copy");
}

// The raw files of some cameras have one size, and those of a series one time.
TEST_F(RenamedPictures, GetNobodyElsesConvertedCopyWithEachOthersNames) {
    const std::string cache = CreateCacheFolder().value();
    const auto write = [&](const std::string& name, const std::string& content) {
        const std::string raw = Write(name, content);
        SetFileModifiedTime(raw, 1'700'000'000'000'000'000);
        return std::pair(raw, cache + MakeCacheFileName(raw).value());
    };
    for (const char* const name : {"a.CRW", "b.CRW"}) Write(write(name, name).second, name);
    const auto [a, copyOfA] = write("a.CRW", "b.CRW");
    const auto [b, copyOfB] = write("b.CRW", "a.CRW");
    FollowRenamedPictures({{b, a}, {a, b}});
    EXPECT_TRUE(!GetFileStatus(copyOfA) || Read(copyOfA) == "b.CRW");
    EXPECT_TRUE(!GetFileStatus(copyOfB) || Read(copyOfB) == "a.CRW");
}

TEST_F(RenamedPictures, SavedOnesCountAsProcessed) {
    ASSERT_EQ(CreateAlbum("One"), AlbumNameResult::kDone);
    const std::string old = Write(Albums() + "One/old.tif", "x");
    AddSavedPicturesToAlbums({old});
    const std::string saved = Write(Albums() + "One/saved.tif", "x");
    AddSavedPicturesToAlbums({saved, Temp().File("elsewhere.tif")});
    std::optional<Album> album = Album::Open("One");
    ASSERT_EQ(album->entries.size(), 2);
    EXPECT_TRUE(album->Find(saved)->isProcessed && album->Find(saved)->isSelected);
    EXPECT_TRUE(album->Find(old)->isProcessed && !album->Find(old)->isSelected);
}

}  // namespace
}  // namespace qm::test
