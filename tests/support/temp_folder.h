// A folder of one test's own that is gone after the test.
#pragma once

#include <filesystem>
#include <string>

namespace qm::test {

class TempFolder {
 public:
    TempFolder();
    ~TempFolder();
    TempFolder(const TempFolder&) = delete;
    TempFolder& operator=(const TempFolder&) = delete;

    const std::filesystem::path& Path() const { return m_path; }
    std::string File(const std::string& name) const { return (m_path / name).string(); }

 private:
    std::filesystem::path m_path;
};

}  // namespace qm::test
