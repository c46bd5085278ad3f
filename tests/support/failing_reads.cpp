#include "support/failing_reads.h"

#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>

namespace {

std::atomic<ino_t> gFile = 0;  // 0: none fails
std::atomic<int> gReadsBefore = 0;

}  // namespace

// Takes the place of the system's in the whole program.
extern "C" ssize_t pread(int file, void* buffer, size_t count, off_t offset) {
    struct stat status;
    if (gFile != 0 && fstat(file, &status) == 0 && status.st_ino == gFile && gReadsBefore-- == 0) {
        errno = EIO;
        return -1;
    }
    return syscall(SYS_pread64, file, buffer, count, offset);
}

namespace qm::test {

FailingRead::FailingRead(const std::string& path, int number) {
    struct stat status = {};
    stat(path.c_str(), &status);
    gReadsBefore = number;
    gFile = status.st_ino;
}

FailingRead::~FailingRead() { gFile = 0; }

bool FailingRead::HasHappened() const { return gReadsBefore < 0; }

}  // namespace qm::test
