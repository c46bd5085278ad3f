/*
 * Tests moving and copying of files, above all that no file is lost, replaced or left half written
 * when something goes wrong. To imitate difficult disks, the program defines renameat2, rename and
 * statx itself; three global flags choose the behaviour, and with the flags off the calls go on to
 * the kernel. A test that sets a flag has to clear it again, since the flags apply to every later
 * call in the process. Other tests interfere through the progress callback, which runs in the
 * middle of a copy.
 */
#include "engine/base/files/file_moves.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <strings.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <utility>
#include <vector>

#include "engine/base/files/name_spelling.h"
#include "platform/base/files.h"
#include "support/temp_folder.h"

namespace {

// A network disk that renames a file, but whose answers to this and the next question get lost.
bool gIsFarAway = false;
// Set by rename and used up by the next statx, so exactly one question after the rename goes
// unanswered.
bool gIsSilent = false;

// A disk that doesn't tell capitals apart, as most memory cards and sticks.
bool gIgnoresCapitals = false;

// Fails in the way of a system call: the reason in errno and -1 as the result.
int Fail(int error) {
    errno = error;
    return -1;
}

// The name under which such a disk has the file.
std::string NameOnDisk(const char* path) {
    const std::filesystem::path wanted(path);
    if (!gIgnoresCapitals || !wanted.has_parent_path()) return path;
    for (const auto& entry : std::filesystem::directory_iterator(wanted.parent_path())) {
        // The first entry that differs at most in capitals is the file meant. Without one the path
        // stays as given, so new files get the spelling asked for.
        if (strcasecmp(entry.path().filename().c_str(), wanted.filename().c_str()) == 0)
            return entry.path();
    }
    return path;
}

}  // namespace

// These take the places of the system's in the whole program.
extern "C" int renameat2(int fromFolder, const char* from, int toFolder, const char* to,
                         unsigned flags) noexcept {
    // This is how a file system answers that doesn't know the flags, such as the one against
    // replacing; the caller has to manage with a plain rename.
    if (gIsFarAway && flags != 0) return Fail(EINVAL);
    // On a disk without capitals IMG.JPG and img.jpg both lead to the name on disk. Renaming one
    // directly to the other thus names the same entry twice and leaves its spelling as it was.
    const std::string known = NameOnDisk(from), taken = NameOnDisk(to);
    // The kernel is called directly because the library's function of this name is replaced by
    // this one.
    return static_cast<int>(
        syscall(SYS_renameat2, fromFolder, known.c_str(), toFolder, taken.c_str(), flags));
}

extern "C" int rename(const char* from, const char* to) noexcept {
    // The rename is really carried out before the failure is reported: the file has moved although
    // the caller is told EIO.
    const int result = renameat2(AT_FDCWD, from, AT_FDCWD, to, 0);
    gIsSilent = gIsFarAway;
    return gIsFarAway ? Fail(EIO) : result;
}

extern "C" int statx(int folder, const char* name, int flags, unsigned mask,
                     struct statx* facts) noexcept {
    // Reading the flag also clears it, so a second try gets a true answer.
    if (std::exchange(gIsSilent, false)) return Fail(EIO);
    const std::string known = NameOnDisk(name);
    return static_cast<int>(syscall(SYS_statx, folder, known.c_str(), flags, mask, facts));
}

namespace qm {
namespace {

// The stream is a temporary, so the file is flushed and closed when the statement ends and the
// tests can use it at once.
void Write(const std::string& path, const std::string& text) { std::ofstream(path) << text; }

std::string Read(const std::string& path) {
    std::ostringstream text;
    // A missing file reads as empty text, on which the test of the lost answers relies.
    text << std::ifstream(path).rdbuf();
    return text.str();
}

// /dev/shm is a file system of its own on the machines that run these tests.
bool IsOtherFileSystem(const std::string& a, const std::string& b) {
    const auto first = GetFileStatus(a);
    const auto second = GetFileStatus(b);
    // Unless both can be examined the answer is no, and the test that needs two file systems is
    // skipped.
    return first && second && first->device != second->device;
}

TEST(FileMoves, CopiesKeepTheTagsOfTheDesktop) {
    const test::TempFolder folder;
    const std::string from = folder.File("a"), copy = folder.File("b"), second = folder.File("c");
    Write(from, "picture");
    constexpr const char* kTags = "user.xdg.tags";
    // Not every file system has user attributes; without them there is nothing to keep and the
    // test is skipped.
    if (setxattr(from.c_str(), kTags, "Anna", 4, 0) != 0) GTEST_SKIP() << "no attributes here";
    ASSERT_EQ(CopyFile(from, copy), MoveResult::Done);
    ASSERT_TRUE(CopyFileReportingProgress(from, second, {}));
    for (const std::string& path : {copy, second}) {
        char value[4] = {};
        EXPECT_EQ(getxattr(path.c_str(), kTags, value, sizeof value), 4);
        // The attribute is stored without a terminating zero, so the length has to be given.
        EXPECT_EQ(std::string_view(value, 4), "Anna");
    }
}

TEST(FileMoves, NeverReplaceAFile) {
    const test::TempFolder folder;
    Write(folder.File("a"), "new");
    Write(folder.File("b"), "old");
    // Both files must survive with their own contents, which the reads below confirm.
    EXPECT_EQ(MoveFile(folder.File("a"), folder.File("b")), MoveResult::NameTaken);
    EXPECT_EQ(CopyFile(folder.File("a"), folder.File("b")), MoveResult::NameTaken);
    EXPECT_EQ(Read(folder.File("a")), "new");
    EXPECT_EQ(Read(folder.File("b")), "old");
    EXPECT_EQ(MoveFile(folder.File("a"), folder.File("c")), MoveResult::Done);
    EXPECT_FALSE(GetFileStatus(folder.File("a")));
    // The source has gone by now. That is a failure, not a taken name, so a caller wouldn't be led
    // to try other names.
    EXPECT_EQ(MoveFile(folder.File("a"), folder.File("d")), MoveResult::Failed);
}

TEST(FileMoves, ChangeTheCapitalsOfAName) {
    const test::TempFolder folder;
    const std::string capitals = folder.File("IMG.JPG"), small = folder.File("img.jpg");
    const auto names = [&] {
        std::vector<std::string> result;
        for (const FolderEntry& entry : ListFolder(folder.Path())) result.push_back(entry.name);
        return result;
    };
    Write(capitals, "picture");
    Write(folder.File("Other.jpg"), "other");
    gIgnoresCapitals = true;
    EXPECT_EQ(MoveFile(capitals, small), MoveResult::Done);
    // The disk still finds the file under both names, so the new spelling has to be looked up in
    // the folder itself.
    EXPECT_TRUE(IsOtherSpelling(capitals, small));
    // Here the name that differs only in capitals belongs to another file, so it is taken.
    EXPECT_EQ(MoveFile(small, folder.File("other.JPG")), MoveResult::NameTaken);
    gIgnoresCapitals = false;
    EXPECT_EQ(names(), (std::vector<std::string>{"Other.jpg", "img.jpg"}));

    // Two hard links are one file with one identity, just like two spellings on a disk without
    // capitals. The move has to tell these cases apart, or it would remove one of the two names.
    std::filesystem::create_hard_link(small, capitals);
    EXPECT_EQ(MoveFile(small, capitals), MoveResult::NameTaken) << "both names are the person's";
    EXPECT_EQ(names().size(), 3U);
}

TEST(FileMoves, LoseNoFileWhenTheAnswersOfADiskAreLost) {
    const test::TempFolder folder;
    Write(folder.File("a"), "picture");
    gIsFarAway = true;
    // The result is left unchecked, because with the answers lost either one may be reported; only
    // the file counts.
    MoveFile(folder.File("a"), folder.File("b"));
    // The silence is cleared too, as it would otherwise hit the next test if no statx had followed
    // the rename.
    gIsFarAway = gIsSilent = false;
    // One of the two reads is empty, so the sum is "picture" if exactly one file is left; a lost
    // file would give "" and a double one "picturepicture".
    EXPECT_EQ(Read(folder.File("a")) + Read(folder.File("b")), "picture");
}

TEST(FileMoves, DontWaitForPipes) {
    const test::TempFolder folder;
    // Opening a pipe for reading normally waits for a writer. None ever comes here, so a copy that
    // waited would hang the test.
    ASSERT_EQ(mkfifo(folder.File("pipe").c_str(), 0600), 0);
    EXPECT_EQ(CopyFile(folder.File("pipe"), folder.File("copy")), MoveResult::Failed);
    EXPECT_FALSE(CopyFileReportingProgress(folder.File("pipe"), folder.File("copy"), {}));
    EXPECT_EQ(ListFolder(folder.Path()).size(), 1u);
}

TEST(FileMoves, ReachOtherFileSystems) {
    const test::TempFolder folder;
    // mkdtemp writes the name it has chosen over the six X, so the string holds the real path
    // afterwards.
    std::string other = "/dev/shm/qm_test_XXXXXX";
    if (!mkdtemp(other.data()) || !IsOtherFileSystem(other, folder.Path())) {
        GTEST_SKIP() << "no second file system here";
    }
    const std::string text(3'000'000, 'x');
    Write(folder.File("a"), text);
    // Nanoseconds since 1970, far in the past, so that a copy which got the current time would be
    // noticed.
    SetFileModifiedTime(folder.File("a"), 1'000'000'000'000'000'000);
    EXPECT_EQ(MoveFile(folder.File("a"), other + "/a"), MoveResult::Done);
    EXPECT_FALSE(GetFileStatus(folder.File("a")));
    EXPECT_EQ(Read(other + "/a"), text);
    EXPECT_EQ(GetFileStatus(other + "/a")->modified, 1'000'000'000'000'000'000);
    // Only the moved file is there: no temporary file of the copy is left behind.
    EXPECT_EQ(ListFolder(other).size(), 1u);

    Write(folder.File("a"), "second");
    EXPECT_EQ(MoveFile(folder.File("a"), other + "/a"), MoveResult::NameTaken);
    EXPECT_EQ(Read(folder.File("a")), "second");

    // An editor that saves meanwhile puts a new file in the old one's place.
    const auto save = [&](int64_t, int64_t) {
        Write(folder.File("new"), "third one");
        // The rename puts another file under the name while the copy is still reading the old one.
        // A move that then deleted its source by name would destroy what was just saved.
        std::filesystem::rename(folder.File("new"), folder.File("a"));
        return true;
    };
    EXPECT_EQ(MoveFile(folder.File("a"), other + "/b", save), MoveResult::Failed);
    EXPECT_EQ(Read(folder.File("a")), "third one");
    EXPECT_EQ(ListFolder(other).size(), 1u);
    // This folder lies outside the TempFolder and has to be removed here.
    std::filesystem::remove_all(other);
}

TEST(FileMoves, ACopyThatIsGivenUpLeavesNothing) {
    const test::TempFolder folder;
    Write(folder.File("a"), std::string(3'000'000, 'x'));
    int64_t last = 0;
    const auto giveUp = [&](int64_t done, int64_t size) {
        last = done;
        EXPECT_EQ(size, 3'000'000);
        // Refuses at the first report of 2,000,000 bytes or more. As the last report stays below
        // the full size, the copy must report along the way and stop when told to.
        return done < 2'000'000;
    };
    EXPECT_EQ(CopyFile(folder.File("a"), folder.File("b"), giveUp), MoveResult::Failed);
    EXPECT_LT(last, 3'000'000);
    EXPECT_EQ(ListFolder(folder.Path()).size(), 1u);
}

// What a camera or another program is still writing would lose its end.
TEST(FileMoves, RefuseAFileThatChangesMeanwhile) {
    const test::TempFolder folder;
    Write(folder.File("a"), std::string(3'000'000, 'x'));
    const auto write = [&](int64_t, int64_t) {
        // Each report makes the source four bytes longer, so it no longer has the size it had at
        // the start.
        std::ofstream(folder.File("a"), std::ios::app) << "more";
        return true;
    };
    EXPECT_EQ(CopyFile(folder.File("a"), folder.File("b"), write), MoveResult::Failed);
    EXPECT_FALSE(CopyFileReportingProgress(folder.File("a"), folder.File("b"), write));
    EXPECT_EQ(ListFolder(folder.Path()).size(), 1u);
}

TEST(FileMoves, AReplacedFileStaysWholeUntilTheCopyIsComplete) {
    const test::TempFolder folder;
    Write(folder.File("a"), std::string(3'000'000, 'x'));
    Write(folder.File("b"), "old");
    const auto giveUp = [](int64_t, int64_t) { return false; };
    EXPECT_FALSE(CopyFileReportingProgress(folder.File("a"), folder.File("b"), giveUp));
    // The old contents are still there after the copy was given up, so the target can't have been
    // emptied at the start.
    EXPECT_EQ(Read(folder.File("b")), "old");
    EXPECT_TRUE(CopyFileReportingProgress(folder.File("a"), folder.File("b"), {}));
    EXPECT_EQ(Read(folder.File("b")).size(), 3'000'000u);
    // Copying a file onto itself is refused, and the contents have to be intact afterwards.
    EXPECT_FALSE(CopyFileReportingProgress(folder.File("a"), folder.File("a"), {}));
    EXPECT_EQ(Read(folder.File("a")).size(), 3'000'000u);
    EXPECT_EQ(ListFolder(folder.Path()).size(), 2u);
}

}  // namespace
}  // namespace qm
