/*
 * Checks where the folders for templates, profiles, albums, preferences and cached pictures are
 * made, and when making them is refused. The later tests look up copies in the cache, make room in
 * it and try to empty it. The fixture provides a temporary data home and puts the albums into a
 * folder of their own through the general settings, which it resets at the end because they are
 * shared by the whole process.
 */
#include "engine/base/files/app_folders.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include <fstream>
#include <sstream>

#include "engine/base/files/file_names.h"
#include "engine/base/files/folders.h"
#include "engine/base/files/icon_file.h"
#include "engine/base/text/text_cut.h"
#include "engine/formats/file_cache.h"
#include "engine/settings/album_folders.h"
#include "engine/settings/general_settings.h"
#include "platform/base/files.h"
#include "platform/base/volumes.h"
#include "support/data_home.h"

namespace qm {
namespace {

void Write(const std::string& path, size_t size) { std::ofstream(path) << std::string(size, 'x'); }

class AppFolders : public testing::Test {
 protected:
    AppFolders() {
        std::filesystem::create_directory(m_folder.File("albums"));
        StoreText(WritableGeneralSettings().specialAlbumFolder, m_folder.File("albums"));
    }
    ~AppFolders() override { WritableGeneralSettings() = {}; }
    // Must be declared before `m_folder`, which refers to the folder inside it.
    test::DataHome m_home;
    const test::TempFolder& m_folder = m_home.Folder();
};

TEST_F(AppFolders, LieBelowTheUsersDataFolder) {
    const std::string product = m_folder.File("Harrowdel Ravovev/Quillomere/");
    EXPECT_EQ(CreateTemplatesFolder(), product + "Templates/");
    EXPECT_TRUE(IsFolder(product + "Templates"));
    EXPECT_EQ(CreateProfilesFolder(), product + "Profiles/");
    EXPECT_TRUE(IsOffCdrom(product));
    EXPECT_EQ(CreateAlbumsFolder(), m_folder.File("albums/Quillomere/Albums/"));
    // Previews of private pictures are nobody else's business.
    EXPECT_EQ(std::filesystem::status(m_folder.File("Harrowdel Ravovev")).permissions(),
              std::filesystem::perms::owner_all);
}

TEST_F(AppFolders, AFolderOfAlbumsThatGotAnotherNameIsNotMadeAnew) {
    ASSERT_TRUE(CreateAlbumsFolder());
    std::filesystem::rename(m_folder.File("albums"), m_folder.File("family"));
    // The chosen folder is gone under its old name, and making it again would split the albums
    // between two places.
    EXPECT_FALSE(CreateAlbumsFolder());
    EXPECT_TRUE(CreateCacheFolder()) << "camera raw pictures open all the same";
    EXPECT_FALSE(IsFolder(m_folder.File("albums")));
}

// Albums in the empty folder would be hidden as soon as the disk is back.
TEST_F(AppFolders, NoAlbumsAreMadeInPlaceOfADiskThatIsAway) {
    const std::string disk = m_folder.File("disk");
    CreateFolderPath(disk + "/pictures/");
    StoreText(WritableGeneralSettings().specialAlbumFolder, disk);
    test::UseExpectedDisks({disk});
    // The expected disk's folder holds `pictures`, and that is enough to count as present.
    EXPECT_TRUE(CreateAlbumsFolder()) << "something lies there, so the disk is no other one";

    std::filesystem::remove_all(disk);
    CreateFolderPath(disk + "/");
    // Now the folder exists but is empty, like a mount point without its disk; it must also stay
    // empty.
    EXPECT_FALSE(CreateAlbumsFolder());
    EXPECT_TRUE(std::filesystem::is_empty(disk));
    // With no disk expected there, the same empty folder is accepted.
    test::UseExpectedDisks({});
    EXPECT_TRUE(CreateAlbumsFolder());
}

TEST_F(AppFolders, ANewPreferencesFolderGetsItsLookOnce) {
    const std::string folder = CreatePrefsFolder().value();
    std::ostringstream text;
    text << std::ifstream(folder + "desktop.ini").rdbuf();
    EXPECT_EQ(text.str(),
              "[.ShellClassInfo]\r\nConfirmFileOp=0\r\nIconFile=PrefsFolder.ico\r\nIconIndex=0\r\n"
              "InfoTip=Quillomere Preferences and saved Settings\r\n");
    const auto icon = ReadWholeFile(folder + "PrefsFolder.ico");
    ASSERT_TRUE(icon);
    EXPECT_EQ(ParseIconFile(*icon)->size(), 2u);

    // The folder already exists at the second call, so a `desktop.ini` that was deleted stays
    // deleted.
    std::filesystem::remove(folder + "desktop.ini");
    EXPECT_EQ(CreatePrefsFolder(), folder);
    EXPECT_FALSE(CheckPathExists(folder + "desktop.ini"));
}

TEST_F(AppFolders, CacheFindsCopiesInAlbumsToo) {
    const std::string source = m_folder.File("IMG_1.NEF");
    Write(source, 16);
    // 0x01CC6E1ED5AF2000 in steps of 100 ns since 1601.
    SetFileModifiedTime(source, 1'315'483'200'000'000'000);
    // Looking up makes no copy; it just reports that there is none.
    EXPECT_EQ(CacheSourceFile(source, CacheRequest::LookUp).result, CacheResult::NotCached);
    const std::string album = CreateCacheFolder().value() + "Trip/";
    CreateFolderPath(album);
    // The name begins with the source's size, 16 or hex 10, and goes on with the lower half of its
    // time, d5af2000. The copy holds 50 bytes, not 16, so its own size does not matter.
    Write(album + "10d5af2000_IMG_1.NEF", 50);
    const CacheAnswer answer = CacheSourceFile(source, CacheRequest::LookUp);
    EXPECT_EQ(answer.result, CacheResult::Found);
    EXPECT_EQ(answer.path, album + "10d5af2000_IMG_1.NEF");
    // Removes the copy from the album, while the source must stay.
    DeleteCachedCopy(source);
    EXPECT_FALSE(CheckPathExists(answer.path));
    EXPECT_TRUE(CheckPathExists(source));
}

TEST_F(AppFolders, AFolderOfThePersonIsNoCache) {
    // A folder that happens to be called Cache, with a person's picture in it, has to survive the
    // making of the real cache.
    const std::string own = GetAlbumBaseFolder().value() + "Cache/geocaching.jpg";
    CreateFolderPath(RemovePathFileName(own) + "/");
    Write(own, 10);
    EXPECT_TRUE(CreateCacheFolder());
    EXPECT_TRUE(CheckPathExists(own));
}

TEST_F(AppFolders, CacheDeletesOnlyAsMuchAsNeeded) {
    const std::string cache = CreateCacheFolder().value();
    for (const char* name : {"c", "b", "a"}) {  // c is the oldest
        Write(cache + name, 300);
        // Sets the file times apart, since the order of deletion depends on them.
        usleep(20'000);
    }
    // The files take 900 bytes: 99 more stay below the limit of 1000, but 100 more reach it and
    // are refused as long as nothing may be deleted.
    EXPECT_TRUE(MakeCacheRoom(cache, 99, 1000, false));
    EXPECT_FALSE(MakeCacheRoom(cache, 100, 1000, false));
    // More than the limit itself can't be had by deleting, so nothing is deleted in vain.
    EXPECT_FALSE(MakeCacheRoom(cache, 1001, 1000, true));
    // Within the limit, but more than the disk has free; again the 900 bytes must remain.
    EXPECT_FALSE(MakeCacheRoom(cache, int64_t{1} << 60, int64_t{1} << 61, true));
    EXPECT_EQ(GetFolderSize(cache, 1), 900);
    // 500 more need two deletions: without c it is 600 + 500 = 1100, still too much, and without b
    // 300 + 500 = 800. The newest file, a, stays.
    EXPECT_TRUE(MakeCacheRoom(cache, 500, 1000, true));
    EXPECT_TRUE(CheckPathExists(cache + "a"));
    EXPECT_EQ(GetFolderSize(cache, 1), 300);
}

TEST_F(AppFolders, NothingIsDeletedWithoutAYes) {
    const std::string cache = CreateCacheFolder().value();
    Write(cache + "a", 10);
    testing::internal::CaptureStderr();  // questions go there while no windows are installed
    EmptyCache();
    EmptyCacheFolder("");
    testing::internal::GetCapturedStderr();
    // Both calls came back without a yes, so the 10 bytes are still there.
    EXPECT_EQ(GetFolderSize(cache, 1), 10);
}

}  // namespace
}  // namespace qm
