/*
 * Checks the folder tree that is shown as a flat list of rows, the helpers that normalise and
 * shorten paths, and the list of favourite folders in a resource file. FolderRows gets its content
 * from a callback that lists one folder at a given level; Rebuild reads the root, Expand inserts
 * the rows of a folder below it, and Reload reads again while keeping what is open and selected.
 * Show turns the rows into one string, so a test can compare the whole tree at once.
 */
#include "engine/lighttable/folder_rows.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>
#include <fstream>

#include "engine/base/files/system_folders.h"
#include "engine/lighttable/favorite_folders.h"
#include "engine/settings/session_stores.h"
#include "engine/source/current_image.h"
#include "support/data_home.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

namespace fs = std::filesystem;

class FolderRowsTest : public testing::Test {
 protected:
    // The content is not a picture, so names and kinds of files alone decide what is listed.
    void Write(const std::string& name) const {
        fs::create_directories(fs::path(m_temp.File(name)).parent_path());
        std::ofstream(m_temp.File(name)) << "x";
    }
    FolderRows MakeRows(FolderListing listing = {}) const {
        // The listing is captured by value because the rows keep calling this function after
        // MakeRows has returned.
        return FolderRows([listing](const std::string& folder, int level) {
            return ListFolderNodes(folder, level, listing);
        });
    }
    // "photos* /a.jpg": open rows have a "*", each level a blank, selected rows are in brackets.
    static std::string Show(const FolderRows& rows) {
        std::string text;
        for (int row = 0; row < rows.Count(); ++row) {
            const std::string name = rows[row].name + (rows[row].isExpanded ? "*" : "");
            text += std::string(static_cast<size_t>(rows[row].level), ' ') +
                    (rows.IsSelected(row) ? "[" + name + "]" : name) + "|";
        }
        return text;
    }
    std::string Root() const { return m_temp.Path().string(); }

    test::TempFolder m_temp;
};

TEST_F(FolderRowsTest, ListFoldersAndPicturesByName) {
    for (const char* name : {"b1.jpg", "A.tif", "notes.txt", ".hidden.jpg", ".git/x.jpg", "C/1.jpg",
                             "archive.zip/2.jpg", "b.zip", "\xE6\x97\xA5.jpg", "b2\xFF.jpg"}) {
        Write(name);
    }
    fs::create_directory_symlink(m_temp.File("C"), m_temp.File("to C"));
    fs::create_symlink("nowhere", m_temp.File("dangling.jpg"));
    fs::create_symlink("loop.jpg", m_temp.File("loop.jpg"));
    // Opening a pipe to read it would wait for a writer, so pipes must be left out whether or not
    // they are named like a picture.
    ASSERT_EQ(mkfifo(m_temp.File("pipe.jpg").c_str(), 0600), 0);
    ASSERT_EQ(mkfifo(m_temp.File("pipe").c_str(), 0600), 0);

    FolderRows rows = MakeRows();
    rows.Rebuild(Root());
    // Case is ignored, and folders stand among the pictures. The folder archive.zip is listed, the
    // file b.zip is not. A byte that is invalid in UTF-8 stays in its name unchanged.
    EXPECT_EQ(Show(rows), "A.tif|archive.zip|b1.jpg|b2\xFF.jpg|C|to C|\xE6\x97\xA5.jpg|");
    // Row 5 is the link "to C", and its folder path is that of the folder it leads to.
    EXPECT_EQ(rows[5].FolderPath(), ResolveShellLink(m_temp.File("C")));
    FolderRows folders = MakeRows({.foldersOnly = true});
    folders.Rebuild(Root());
    EXPECT_EQ(Show(folders), "archive.zip|C|to C|");
    FolderRows missing = MakeRows();
    missing.Rebuild(m_temp.File("gone"));
    EXPECT_EQ(missing.Count(), 0);
}

TEST_F(FolderRowsTest, ListPicturesDownToALevel) {
    for (const char* name : {"a/b/c/d.jpg", "a/b/3.jpg", "a/2.jpg", "1.jpg"}) Write(name);
    // Pictures are left out at the top level only: 1.jpg is missing, 2.jpg and 3.jpg are there.
    // With a limit of 2, the folder c, which would be at level 2, is not listed.
    FolderRows rows = MakeRows({.foldersOnly = true, .depthLimit = 2});
    rows.Rebuild(Root());
    rows.Expand(0);
    EXPECT_EQ(Show(rows), "a*| 2.jpg| b|");
    rows.Expand(2);
    EXPECT_EQ(Show(rows), "a*| 2.jpg| b*|  3.jpg|");
}

TEST_F(FolderRowsTest, KeepWhatIsOpenAndSelected) {
    for (const char* name : {"a/b/1.jpg", "a/b/2.jpg", "a/c/3.jpg", "d/4.jpg"}) Write(name);
    fs::create_directory_symlink("..", m_temp.File("a/up"));  // a way that never ends
    FolderRows rows = MakeRows();
    rows.Rebuild(Root());
    // Every Expand shifts the rows below it. The lower folders are opened first, while b is still
    // closed at row 1; opening b then puts its pictures at rows 2 and 3.
    rows.Expand(0);
    rows.Expand(3);  // "up": the root once more
    rows.Expand(4);  // and "a" inside it
    rows.Expand(1);
    rows.Select(3);
    const std::string before = "a*| b*|  1.jpg|  [2.jpg]| c| up*|  a*|   b|   c|   up|  d|d|";
    ASSERT_EQ(Show(rows), before);
    rows.Reload(Root());
    EXPECT_EQ(Show(rows), before);

    fs::remove(m_temp.File("a/b/1.jpg"));
    // The folder is shown twice, the second time by way of "up", and has to vanish from both
    // places.
    fs::remove_all(m_temp.File("a/c"));
    Write("a/b/0.jpg");
    rows.Reload(Root());
    EXPECT_EQ(Show(rows), "a*| b*|  0.jpg|  [2.jpg]| up*|  a*|   b|   up|  d|d|");
    rows.Collapse(0);
    EXPECT_EQ(Show(rows), "a|d|");
    // A selected row that is hidden by closing a folder above it does not stay selected.
    EXPECT_TRUE(rows.Selected().empty());
}

TEST_F(FolderRowsTest, LeadThroughPathsOfAnyLength) {
    std::string name;
    // Each name has 200 characters, within the usual limit of 255 for one name, while the whole
    // path gets longer than 1200.
    for (int i = 0; i < 6; ++i) name += std::string(200, 'x') + "/";
    Write(name + "1.jpg");
    FolderRows rows = MakeRows();
    rows.Rebuild(Root());
    // Each folder holds a single entry, so the next one to open is always one row further down.
    for (int row = 0; row < 6; ++row) rows.Expand(row);
    ASSERT_EQ(rows.Count(), 7);
    EXPECT_EQ(rows[6].path, m_temp.File(name + "1.jpg"));
}

TEST_F(FolderRowsTest, FollowARenamedFolder) {
    // "ab" begins with the letters of "a" but is another folder, so the change of path must not
    // touch it.
    for (const char* name : {"a/b/1.jpg", "ab/2.jpg"}) Write(name);
    FolderRows rows = MakeRows();
    rows.Rebuild(Root());
    rows.Expand(0);
    rows.Expand(1);
    fs::rename(m_temp.File("a"), m_temp.File("z"));
    // Has to come between the rename and Reload: what is open is remembered by path, and under the
    // old path the folder would come back closed.
    rows.ChangePath(m_temp.File("a"), m_temp.File("z"));
    rows.Reload(Root());
    EXPECT_EQ(Show(rows), "ab|z*| b*|  1.jpg|");
    EXPECT_EQ(rows[3].path, m_temp.File("z/b/1.jpg"));
    EXPECT_EQ(rows.ParentOf(3), 2);
    EXPECT_EQ(rows.ParentOf(1), -1);
}

TEST(FolderPaths, AreNormalised) {
    const std::pair<const char*, const char*> cases[] = {
        {"", "/"},         {"/", "/"},  {"//", "/"}, {"/a/", "/a"}, {"/a//b/./c/", "/a/b/c"},
        {"/a/../b", "/b"}, {"/..", "/"}};
    for (const auto& [path, expected] : cases) EXPECT_EQ(NormalizePath(path), expected) << path;
    EXPECT_EQ(GetParentFolder("/a/b"), "/a");
    EXPECT_EQ(GetParentFolder("/a"), "/");
    // The root is its own parent, so a loop that goes upwards has to stop there.
    EXPECT_EQ(GetParentFolder("/"), "/");
}

TEST(FolderPaths, HaveLabelsForPeople) {
    const test::DataHome home;
    fs::create_directories(home.Folder().File("Desktop/Rome"));
    // Shares its first letters with Desktop without being inside it, and therefore keeps its full
    // path as the label.
    fs::create_directories(home.Folder().File("Desktop2"));
    EXPECT_EQ(GetFolderItemLabel(home.Folder().File("Desktop/Rome")), "Desktop/Rome");
    EXPECT_EQ(GetFolderItemLabel(home.Folder().File("Desktop")), "Desktop");
    EXPECT_EQ(GetFolderItemLabel(home.Folder().File("Desktop2")), home.Folder().File("Desktop2"));
    EXPECT_EQ(GetFolderItemLabel("/gone/picture.jpg"), "picture.jpg");

    EXPECT_EQ(GetShortDisplayPath("/0123456789A", 11), "0123456789A");
    // The dots take 3 of the 10, and the 7 left are split into 3 at the front and 4 at the end.
    // With 9, it is 3 and 3.
    EXPECT_EQ(GetShortDisplayPath("/0123456789A", 10), "012...789A");
    EXPECT_EQ(GetShortDisplayPath("/0123456789A", 9), "012...89A");
    // Lengths count bytes, and a character here has 3. Of the 5 bytes beside the dots, the 2 at
    // the front would cut a character and are dropped.
    EXPECT_EQ(GetShortDisplayPath("/\xE6\x97\xA5\xE6\x97\xA5\xE6\x97\xA5", 8), "...\xE6\x97\xA5");
}

TEST(FavoriteFolders, AreKeptInTheStore) {
    const test::TempFolder folder;
    const std::string longPath = "/" + std::string(1000, 'x');
    {
        ResourceFile store;
        ASSERT_TRUE(store.Open(folder.File("store")));
        EXPECT_TRUE(AddFavoriteFolder(store, "/tmp"));
        EXPECT_TRUE(AddFavoriteFolder(store, longPath));
        // Returns true for a folder that is in the list already, without adding a second entry.
        EXPECT_TRUE(AddFavoriteFolder(store, "/tmp"));    // once is enough
        const uint8_t foreign[] = {20, 0, 31, 80, 0, 0};  // from another system
        ASSERT_TRUE(AddResource(store, kFavoriteFolderType, 300, foreign, "C:"));
    }
    // The first store has gone out of scope, so this one reads the list back from the file.
    ResourceFile store;
    ASSERT_TRUE(store.Open(folder.File("store")));
    const std::vector<FavoriteFolder> favorites = ListFavoriteFolders(store);
    ASSERT_EQ(favorites.size(), 2);
    EXPECT_EQ(favorites[0].path, "/tmp");
    EXPECT_EQ(favorites[0].name, "/tmp");
    EXPECT_EQ(favorites[1].path, longPath);
    // Only the name is cut to 63 characters; the path is kept in full.
    EXPECT_EQ(favorites[1].name.size(), 63);
}

TEST(FavoriteFolders, FollowFoldersThatAreRenamed) {
    const test::DataHome home;
    ASSERT_TRUE(OpenPreferenceFile());
    ASSERT_TRUE(AddFavoriteFolder(gPreferenceFile, "/pictures/new/may"));
    ASSERT_TRUE(AddFavoriteFolder(gPreferenceFile, "/pictures/news"));
    // The entry lies below the renamed folder, so just the front of its path changes.
    // "/pictures/news" has the same beginning but is no part of that folder.
    FollowRenamedFiles({{"/pictures/new", "/pictures/2026"}});
    const std::vector<FavoriteFolder> favorites = ListFavoriteFolders(gPreferenceFile);
    // Closed before the checks, because a failing ASSERT leaves the test at once and the global
    // file would stay open.
    gPreferenceFile.Close();
    ASSERT_EQ(favorites.size(), 2U);
    EXPECT_EQ(favorites[0].path, "/pictures/2026/may");
    EXPECT_EQ(favorites[0].name, "may");
    EXPECT_EQ(favorites[1].path, "/pictures/news");
}

}  // namespace
}  // namespace qm
