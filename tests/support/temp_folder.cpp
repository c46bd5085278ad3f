#include "support/temp_folder.h"

#include <fcntl.h>
#include <stdlib.h>
#include <unistd.h>

#include <stdexcept>

// In place of the system's, in each program that has temporary folders. No test takes the power
// away, so none has to wait until the disk has everything. One that needs a slow disk has its own.
extern "C" __attribute__((weak)) int fsync(int file) { return fcntl(file, F_GETFD) < 0 ? -1 : 0; }

namespace qm::test {

TempFolder::TempFolder() {
    std::string name = (std::filesystem::temp_directory_path() / "qm_test_XXXXXX").string();
    if (!mkdtemp(name.data())) throw std::runtime_error("no temporary folder for the test");
    m_path = name;
}

TempFolder::~TempFolder() {
    std::error_code ignored;
    std::filesystem::remove_all(m_path, ignored);
}

}  // namespace qm::test
