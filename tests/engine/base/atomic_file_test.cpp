/*
 * Checks that a file is replaced as a whole or not at all. New content is gathered apart from the
 * old file and takes its place on `Commit`; an `AtomicFile` that goes away before that changes
 * nothing. `SaveFileAtomically` does it in one call. Most tests also count the entries of the
 * folder, since a temporary file left behind would show there. The others cover links, permissions
 * and paths that can't be written.
 */
#include "engine/base/files/atomic_file.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "support/small_files.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

std::string Content(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

int FilesIn(const std::filesystem::path& folder) {
    // A default iterator marks the end; folders and links are counted as well as files.
    return static_cast<int>(std::distance(std::filesystem::directory_iterator(folder), {}));
}

TEST(AtomicFile, ReplacesOnlyOnCommit) {
    const test::TempFolder folder;
    const std::string path = folder.File("kept.txt");
    ASSERT_TRUE(SaveFileAtomically(path, "old"));
    // Permissions unlike the usual ones, to see at the end that the new file takes them over.
    chmod(path.c_str(), 0640);
    {
        AtomicFile file(path);
        EXPECT_TRUE(file.Write("half of the new"));
        // Before the commit, readers still find the old content.
        EXPECT_EQ(Content(path), "old");
    }
    EXPECT_EQ(Content(path), "old");
    EXPECT_EQ(FilesIn(folder.Path()), 1);

    AtomicFile file(path);
    EXPECT_TRUE(file.Write("....new"));
    const uint8_t head[] = {'h', 'e', 'a', 'd'};
    // Overwrites the four dots without moving the place for further writing: "....new" becomes
    // "headnew", and "er" then goes to the end.
    EXPECT_TRUE(file.WriteAt(0, head));
    EXPECT_TRUE(file.Write("er"));
    EXPECT_TRUE(file.Commit());
    EXPECT_EQ(Content(path), "headnewer");
    EXPECT_EQ(FilesIn(folder.Path()), 1);
    struct stat status;
    stat(path.c_str(), &status);
    EXPECT_EQ(status.st_mode & 0777, 0640u);
}

TEST(AtomicFile, SparesWhatHasComeMeanwhile) {
    const test::TempFolder folder;
    const std::string path = folder.File("new.txt");
    for (const std::string before : {"", "old"}) {
        if (!before.empty()) {
            ASSERT_TRUE(SaveFileAtomically(path, before));
        }
        AtomicFile file(path);
        ASSERT_TRUE(file.Write("ours"));
        // Saved between opening and commit, as another program might do.
        ASSERT_TRUE(SaveFileAtomically(path, "another program's"));
        // With `true`, a file that was not there at opening is spared and the commit fails. One
        // that was there is replaced, even though its content has changed since.
        EXPECT_EQ(file.Commit(true), !before.empty());
        EXPECT_EQ(Content(path), before.empty() ? "another program's" : "ours");
    }
    EXPECT_EQ(FilesIn(folder.Path()), 1);
}

TEST(AtomicFile, FullDiskLeavesOldFile) {
    const test::TempFolder folder;
    const std::string path = folder.File("kept.txt");
    ASSERT_TRUE(SaveFileAtomically(path, "old"));
    {
        // Limits files to 1000 bytes, so writing 5000 fails midway; the limit ends with the block,
        // before the checks.
        const test::SmallFiles disk(1000);
        EXPECT_FALSE(SaveFileAtomically(path, std::string(5000, 'x')));
    }
    EXPECT_EQ(Content(path), "old");
    EXPECT_EQ(FilesIn(folder.Path()), 1);
}

TEST(AtomicFile, KeepsLinkAndReplacesItsTarget) {
    const test::TempFolder folder;
    std::filesystem::create_directory(folder.Path() / "elsewhere");
    const std::string target = folder.File("elsewhere/target.txt");
    const std::string link = folder.File("link.txt");
    ASSERT_TRUE(SaveFileAtomically(target, "old"));
    // The target is relative to the folder of the link, not to the working directory.
    std::filesystem::create_symlink("elsewhere/target.txt", link);
    EXPECT_TRUE(SaveFileAtomically(link, "new"));
    EXPECT_TRUE(std::filesystem::is_symlink(link));
    EXPECT_EQ(Content(target), "new");
}

// Who may write into a shared folder would choose there which file is replaced.
TEST(AtomicFile, FollowsNoLinksOfOtherPeople) {
    constexpr uid_t kSomebody = 1;
    if (geteuid() != 0) GTEST_SKIP() << "only root can make other people's links";
    const test::TempFolder folder;
    const std::string target = folder.File("diary.txt"), link = folder.File("result.tif");
    const std::string own = folder.File("own.tif");
    ASSERT_TRUE(SaveFileAtomically(target, "old"));
    std::filesystem::create_symlink("diary.txt", link);
    // A chain: own.tif leads to result.tif and that to diary.txt. The first link is the caller's
    // own, so the owner must be checked at each step, not just at the first.
    std::filesystem::create_symlink("result.tif", own);
    // `lchown` changes the owner of the link itself; `chown` would change that of diary.txt.
    ASSERT_EQ(lchown(link.c_str(), kSomebody, kSomebody), 0);
    EXPECT_FALSE(SaveFileAtomically(link, "new"));
    EXPECT_FALSE(SaveFileAtomically(own, "new"));
    EXPECT_EQ(Content(target), "old");
    EXPECT_TRUE(std::filesystem::is_symlink(link));
}

TEST(AtomicFile, RunsForNobodyElse) {
    const test::TempFolder folder;
    const std::string path = folder.File("tool");
    ASSERT_TRUE(SaveFileAtomically(path, "old"));
    // 06000 are the set-user-ID and set-group-ID bits. They must not pass to new content, which
    // would then run with the owner's rights; the plain 0755 is kept.
    ASSERT_EQ(chmod(path.c_str(), 06755), 0);
    ASSERT_TRUE(SaveFileAtomically(path, "new"));
    struct stat status;
    stat(path.c_str(), &status);
    EXPECT_EQ(status.st_mode & 07777, 0755u);
}

TEST(AtomicFile, RefusesWhatIsNoFile) {
    const test::TempFolder folder;
    EXPECT_FALSE(SaveFileAtomically(folder.Path().string(), "text"));
    // A missing parent folder is not created.
    EXPECT_FALSE(SaveFileAtomically(folder.File("missing/file.txt"), "text"));
    EXPECT_EQ(FilesIn(folder.Path()), 0);
}

}  // namespace
}  // namespace qm
