// Keeps a test out of the user's own files: while it lives, the folders in which the program keeps
// settings, logs, albums and caches lie in a temporary folder.
#pragma once

#include "support/environment.h"
#include "support/temp_folder.h"

namespace qm::test {

class DataHome {
 public:
    const TempFolder& Folder() const { return m_folder; }

 private:
    TempFolder m_folder;
    Variable m_home{"HOME", m_folder.Path()};
    Variable m_data{"XDG_DATA_HOME", m_folder.Path()};
    Variable m_config{"XDG_CONFIG_HOME", m_folder.Path()};
};

}  // namespace qm::test
