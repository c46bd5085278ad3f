/*
 * Checks the life of the session's temporary folder: its permissions, its return after removal,
 * its move to another parent, and its survival when a forked child ends.
 */
#include "base/temp_files.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>

#include "support/temp_folder.h"

namespace qm {
namespace {

TEST(TempFiles, FolderIsPrivateAndComesBackWhenRemoved) {
    const std::string folder = SessionTempFolder().value();
    struct stat facts;
    ASSERT_EQ(stat(folder.c_str(), &facts), 0);
    EXPECT_EQ(facts.st_mode & 0777, 0700u);
    EXPECT_EQ(SessionTempFolder(), folder);
    std::filesystem::remove_all(folder);
    EXPECT_TRUE(std::filesystem::is_directory(SessionTempFolder().value()));
    EXPECT_NE(MakeTempFilePath(".tif"), MakeTempFilePath(".tif"));
}

TEST(TempFiles, FollowTheChosenFolder) {
    const test::TempFolder chosen;
    const std::string before = MakeTempFilePath().value();
    SetTempParent(chosen.Path().string() + "/");
    EXPECT_TRUE(SessionTempFolder()->starts_with(chosen.Path().string()));
    // Moving to the new parent must leave the earlier folder in place.
    EXPECT_TRUE(std::filesystem::is_directory(std::filesystem::path(before).parent_path()));
    // No folder can be made in /proc, so the default parent has to step in.
    SetTempParent("/proc/");
    EXPECT_TRUE(SessionTempFolder()->starts_with(GetDefaultTempParent()));
    // The parent outlives the test, so it is reset for the tests that follow.
    SetTempParent({});
}

TEST(TempFiles, AChildThatEndsLeavesTheFolder) {
    const std::string folder = SessionTempFolder().value();
    const pid_t child = fork();
    // `exit` rather than `_exit`, so the exit handlers inherited from the parent process run in
    // the child too.
    if (child == 0) exit(0);
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_TRUE(std::filesystem::is_directory(folder));
}

}  // namespace
}  // namespace qm
