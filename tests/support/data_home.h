// Keeps a test out of the user's own files: while it lives, the folders in which the program keeps
// settings, logs, albums and caches lie in a temporary folder.
#pragma once

#include <cstdlib>
#include <optional>
#include <string>

#include "support/temp_folder.h"

namespace qm::test {

class DataHome {
 public:
    DataHome() {
        for (size_t i = 0; i < std::size(kVariables); ++i) {
            const char* old = std::getenv(kVariables[i]);
            if (old) m_old[i] = old;
            setenv(kVariables[i], m_folder.Path().c_str(), 1);
        }
    }
    ~DataHome() {
        for (size_t i = 0; i < std::size(kVariables); ++i) {
            if (m_old[i]) {
                setenv(kVariables[i], m_old[i]->c_str(), 1);
            } else {
                unsetenv(kVariables[i]);
            }
        }
    }
    DataHome(const DataHome&) = delete;
    DataHome& operator=(const DataHome&) = delete;

    const TempFolder& Folder() const { return m_folder; }

 private:
    static constexpr const char* kVariables[] = {"HOME", "XDG_DATA_HOME", "XDG_CONFIG_HOME"};
    TempFolder m_folder;
    std::optional<std::string> m_old[std::size(kVariables)];
};

}  // namespace qm::test
