/*
 * Lets one chosen `pread` or `open` of one file fail with EIO and hands the other calls on to the
 * kernel. A `FailingRead` puts the file's inode, the kind of call and a countdown into globals,
 * which the two replaced functions consult. Its destructor clears the inode, which ends the watch.
 */
#include "support/failing_reads.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <cstdarg>

namespace {

std::atomic<ino_t> gFile = 0;  // 0: none fails
std::atomic<int> gCallsBefore = 0;
std::atomic<qm::test::FileCall> gCall;

bool Fails(const struct stat& status) {
    // The countdown moves only for the watched file. With number 2 it goes 2, 1, 0, and the third
    // call fails and leaves -1, which `HasHappened` looks for.
    if (status.st_ino != gFile || gCallsBefore-- != 0) return false;
    errno = EIO;
    return true;
}

}  // namespace

// These take the place of the system's in the whole program.
extern "C" ssize_t pread(int file, void* buffer, size_t count, off_t offset) {
    struct stat status;
    const bool isWatched = gFile != 0 && gCall == qm::test::FileCall::kRead;
    if (isWatched && fstat(file, &status) == 0 && Fails(status)) return -1;
    return syscall(SYS_pread64, file, buffer, count, offset);
}

extern "C" int open(const char* path, int flags, ...) {
    struct stat status;
    const bool isWatched = gFile != 0 && gCall == qm::test::FileCall::kOpen;
    if (isWatched && stat(path, &status) == 0 && Fails(status)) return -1;
    va_list arguments;
    va_start(arguments, flags);
    // O_TMPFILE has several bits, one of them shared with O_DIRECTORY, so all must match.
    const bool hasMode = (flags & O_CREAT) != 0 || (flags & O_TMPFILE) == O_TMPFILE;
    const mode_t mode = hasMode ? va_arg(arguments, mode_t) : 0;
    va_end(arguments);
    return static_cast<int>(syscall(SYS_openat, AT_FDCWD, path, flags, mode));
}

namespace qm::test {

FailingRead::FailingRead(const std::string& path, int number, FileCall call) {
    struct stat status = {};
    stat(path.c_str(), &status);
    gCallsBefore = number;
    gCall = call;
    // This comes last because a nonzero inode starts the watch.
    gFile = status.st_ino;
}

FailingRead::~FailingRead() { gFile = 0; }

bool FailingRead::HasHappened() const { return gCallsBefore < 0; }

}  // namespace qm::test
