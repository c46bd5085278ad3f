/*
 * Checks the life of the program's folder for temporary files: it is private, is made again when
 * it has gone, follows the chosen parent, and survives the end of a forked child. Making a private
 * folder also clears away old ones that nobody holds locked. The chosen parent and the current
 * folder belong to the whole process, so the tests share them.
 */
#include "engine/base/files/temp_files.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>

#include "engine/base/files/folders.h"
#include "support/temp_folder.h"

namespace qm {
namespace {

TEST(TempFiles, FolderIsPrivateAndComesBackWhenRemoved) {
    const std::string folder = EnsureTempFolder().value();
    struct stat facts;
    ASSERT_EQ(stat(folder.c_str(), &facts), 0);
    EXPECT_EQ(facts.st_mode & 0777, 0700u);
    EXPECT_EQ(EnsureTempFolder(), folder);
    std::filesystem::remove_all(folder);
    EXPECT_TRUE(std::filesystem::is_directory(EnsureTempFolder().value()));
}

TEST(TempFiles, FollowTheChosenFolder) {
    const test::TempFolder chosen;
    const std::string before = EnsureTempFolder().value();
    SetTempParent(chosen.Path().string() + "/");
    EXPECT_TRUE(EnsureTempFolder()->starts_with(chosen.Path().string()));
    EXPECT_TRUE(std::filesystem::is_directory(before));
    // No folder can be made in /proc, so the default parent has to step in.
    SetTempParent("/proc/");
    EXPECT_TRUE(EnsureTempFolder()->starts_with(GetDefaultTempParent()));
    // The chosen folder is removed at the end of the test, so it must not stay the parent.
    SetTempParent({});
}

TEST(TempFiles, RemoveWhatKilledProgramsHaveLeft) {
    const test::TempFolder parent;
    const auto make = [&](const std::string& name, int hours) {
        const std::string path = parent.File(name);
        std::filesystem::create_directories(path + "/inside");
        std::filesystem::permissions(path, std::filesystem::perms::owner_all);
        // The time is set last, because making the folder inside renews the time of the outer one.
        std::filesystem::last_write_time(
            path, std::filesystem::file_time_type::clock::now() - std::chrono::hours(hours));
        return path;
    };
    // Of the five only this one has the program's prefix, is an hour old and isn't locked. The
    // others lack one of these each and must stay.
    const std::string left = make("quillomere-scratch-aaaaaa", 1);
    const std::string used = make("quillomere-scratch-bbbbbb", 1);
    const std::string fresh = make("quillomere-scratch-cccccc", 0);
    const std::string other = make("pictures", 1);
    const std::string similar = make("quillomere_photos", 1);
    const FileHandle lock(open(used.c_str(), O_RDONLY | O_DIRECTORY));
    ASSERT_TRUE(LockFile(lock));
    FileHandle own;
    EXPECT_TRUE(IsFolder(MakePrivateFolder(parent.Path().string() + "/", own)));
    EXPECT_FALSE(IsFolder(left));
    EXPECT_TRUE(IsFolder(used) && IsFolder(fresh) && IsFolder(other) && IsFolder(similar));
}

TEST(TempFiles, AChildThatEndsLeavesTheFolder) {
    const std::string folder = EnsureTempFolder().value();
    const pid_t child = fork();
    // exit runs the handlers and static destructors that the child has inherited, which _exit
    // would skip. They must not take the parent's folder along.
    if (child == 0) exit(0);
    int status = 0;
    // The folder may be looked at only after the child's cleanup is over.
    waitpid(child, &status, 0);
    EXPECT_TRUE(std::filesystem::is_directory(folder));
}

}  // namespace
}  // namespace qm
