/*
 * Checks that a look begun with an earlier listing of a folder gives a new one when the contents
 * differ, even if the folder's time is the same.
 */
#include "windows/lighttable/folder_look.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "platform/base/files.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

TEST(FolderLookTest, SeesWhatArrivesOnAMemoryStickWithinOneStepOfItsClock) {
    const test::TempFolder folder;
    const std::string path = folder.Path().string();
    std::ofstream(folder.File("a.jpg"));
    const int64_t time = GetFileStatus(path)->modified;
    const PictureListing before = ListPictures(path);
    std::ofstream(folder.File("b.jpg"));
    // Adding b.jpg may have moved the folder's time; put back, it equals the time of the first
    // listing, and only the contents differ.
    SetFileModifiedTime(path, time);
    FolderLook look;
    look.Begin(path, before);
    const std::optional<PictureListing> now = look.Take();
    ASSERT_TRUE(now);
    EXPECT_EQ(now->files.size(), 2u);
}

TEST(FolderLookTest, SeesThatAFolderWasDeleted) {
    const test::TempFolder folder;
    const std::string path = folder.File("pictures");
    std::filesystem::create_directory(path);
    std::ofstream(path + "/a.jpg");
    FolderLook look;
    const PictureListing before = ListPictures(path);
    // The earlier listing still has a.jpg. A missing folder has to give an empty listing, not
    // none.
    std::filesystem::remove_all(path);
    look.Begin(path, before);
    const std::optional<PictureListing> now = look.Take();
    ASSERT_TRUE(now);
    EXPECT_TRUE(now->files.empty());
}

}  // namespace
}  // namespace qm
