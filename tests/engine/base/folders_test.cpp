/*
 * Tests searching, measuring, copying and deleting of folders on a small tree whose files have 10,
 * 100 and 1000 bytes. A total therefore tells which files were counted or are left: 1110 means all
 * three, 110 that the deepest is gone. A link from the deepest folder back to the top would make
 * any walk that follows links run in circles or delete too much.
 */
#include "engine/base/files/folders.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "support/temp_folder.h"

namespace qm {
namespace {

void Write(const std::string& path, size_t size) { std::ofstream(path) << std::string(size, 'x'); }

// a: 10 bytes, sub/b: 100 bytes, sub/deep/c: 1000 bytes, and a link from below to the top.
class FolderTree : public testing::Test {
 protected:
    FolderTree() {
        CreateFolderPath(m_folder.File("sub/deep"));
        Write(m_folder.File("a"), 10);
        Write(m_folder.File("sub/b"), 100);
        Write(m_folder.File("sub/deep/c"), 1000);
        std::filesystem::create_directory_symlink(m_folder.Path(), m_folder.File("sub/deep/loop"));
    }
    test::TempFolder m_folder;
    // Declared after the folder because it is made from it. The slash at the end lets the tests
    // append names directly.
    const std::string m_path = m_folder.Path().string() + "/";
};

TEST_F(FolderTree, SizesCountDownToTheDepth) {
    // A depth of 1 means the folder itself, 2 one level more, and 0 no limit. The full sum of 1110
    // also shows that the link isn't followed.
    EXPECT_EQ(GetFolderSize(m_path, 1), 10);
    EXPECT_EQ(GetFolderSize(m_path, 2), 110);
    EXPECT_EQ(GetFolderSize(m_path, 0), 1110);
}

TEST_F(FolderTree, FindsNamesInAnyCase) {
    EXPECT_EQ(FindFileInTree(m_path, "C", 0), m_path + "sub/deep/c");
    // The file lies on the third level, one below the limit.
    EXPECT_EQ(FindFileInTree(m_path, "C", 2), std::nullopt);
    // "sub" exists, but as a folder, and only files are searched for.
    EXPECT_EQ(FindFileInTree(m_path, "sub", 0), std::nullopt);
    EXPECT_EQ(FindFirstSubfolder(m_path), "sub");
}

TEST_F(FolderTree, DeletesNoSubfoldersByAccident) {
    EXPECT_FALSE(DeleteFolder(m_path));
    // The refusal has to come before anything is deleted, so the files at the top are still there
    // too.
    EXPECT_EQ(GetFolderSize(m_path, 0), 1110);
    DeleteFolderFiles(m_path);
    EXPECT_EQ(GetFolderSize(m_path, 0), 1100);
}

TEST_F(FolderTree, DeletingATreeSparesWhatItsLinksLeadTo) {
    const std::string tree = m_path + "sub/deep";
    EXPECT_TRUE(DeleteFolderTree(tree + "/"));
    EXPECT_FALSE(IsFolder(tree));
    // The deleted folder held the link to the top. Had it been followed, a and sub/b would be gone
    // as well, and they are the 110 bytes.
    EXPECT_EQ(GetFolderSize(m_path, 0), 110);
    EXPECT_FALSE(DeleteFolderTree(m_path + "a"));
}

TEST_F(FolderTree, DeletingALinkSparesTheFolder) {
    const std::string link = m_path + "link";
    // With a slash at the end the system takes the path for the folder behind the link, not the
    // link, so both spellings are tried.
    for (const char* ending : {"", "/"}) {
        std::filesystem::create_directory_symlink(m_path + "sub/deep", link);
        EXPECT_TRUE(DeleteFolder(link + ending));
        EXPECT_FALSE(std::filesystem::is_symlink(link));
        EXPECT_EQ(GetFolderSize(m_path, 0), 1110);
    }
}

TEST_F(FolderTree, OnlyWhatTheSystemDoesntKnowIsMissing) {
    // The link leads to itself, so the system reports an error other than "not found". Such a path
    // must not pass for missing, as something is there.
    std::filesystem::create_symlink("itself", m_path + "itself");  // can't be followed
    EXPECT_TRUE(IsMissing(""));
    EXPECT_TRUE(IsMissing(m_path + "none/a"));
    EXPECT_TRUE(IsMissing(m_path + "a/below_a_file"));
    // No name can be this long here, so such a file can't exist.
    EXPECT_TRUE(IsMissing(m_path + std::string(300, 'x')));
    EXPECT_FALSE(IsMissing(m_path + "a"));
    EXPECT_FALSE(IsMissing(m_path + "itself"));
    EXPECT_FALSE(IsMissing(m_path + "itself/a"));
}

TEST_F(FolderTree, CopiesAndExistence) {
    CreateFolderPath(m_path + "empty");
    EXPECT_FALSE(CheckPathExists(m_path + "empty/"));
    EXPECT_TRUE(CheckPathExists(m_path + "empty"));
    EXPECT_TRUE(CopyFolderContents(m_path + "sub", m_path + "empty"));
    // Sub/b and sub/deep/c, 100 + 1000, so the copy includes subfolders.
    EXPECT_EQ(GetFolderSize(m_path + "empty", 0), 1100);
    EXPECT_FALSE(CreateFolderPath(m_path + "a/below_a_file"));
}

TEST_F(FolderTree, MovesAFileBesideAnother) {
    EXPECT_EQ(FindOldestFile(m_path, 1), m_path + "a");
    // The file "b" goes from the folder of the first path to that of the second. Only the folders
    // of both paths matter, so sub/any needn't exist.
    EXPECT_TRUE(MoveFileToFolder("b", m_path + "sub/any", m_path + "a"));
    // 10 + 100: b now lies beside a.
    EXPECT_EQ(GetFolderSize(m_path, 1), 110);
    EXPECT_TRUE(MoveFileToFolder("a", m_path + "b", m_path + "sub/any"));
    EXPECT_EQ(FindOldestFile(m_path, 1), m_path + "b");
    EXPECT_EQ(FindOldestFile(m_path + "none/", 0), std::nullopt);
}

TEST(OpenFileInFolder, LetsNobodyElseIn) {
    const test::TempFolder folder;
    // Never created: the path only tells in which folder to open the store.
    const std::string beside = folder.File("other.prf");
    FileHandle first = OpenFileInFolder("store.prf", beside);
    EXPECT_TRUE(first);
    // Opening fails while the first handle is open and works once it is closed, so the handle
    // keeps others out.
    EXPECT_FALSE(OpenExistingFile(folder.File("store.prf")));
    EXPECT_FALSE(OpenExistingFile(folder.File("missing.prf")));
    first.Close();
    EXPECT_TRUE(OpenExistingFile(folder.File("store.prf")));
}

}  // namespace
}  // namespace qm
