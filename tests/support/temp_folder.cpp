#include "support/temp_folder.h"

#include <stdlib.h>

#include <stdexcept>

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
