// Disks, cards and network connections fail now and then. Linking this file's functions lets a test
// choose the call that fails.
#pragma once

#include <string>

namespace qm::test {

enum class FileCall { kRead, kOpen };

// While it lives, one `pread` from the file at `path` fails, or one `open` of it: the one with this
// number, from 0 on.
class FailingRead {
 public:
    FailingRead(const std::string& path, int number, FileCall call = FileCall::kRead);
    ~FailingRead();
    FailingRead(const FailingRead&) = delete;
    FailingRead& operator=(const FailingRead&) = delete;

    // False when there weren't as many.
    bool HasHappened() const;
};

}  // namespace qm::test
