// Tells views what other programs do to the files and folders that they show.
#pragma once

#include <chrono>
#include <future>
#include <map>
#include <string>

#include "engine/base/files/seen_files.h"

namespace qm {

class FileWatch {
 public:
    // To be asked again and again, on a timer: whether any of them isn't as it was. A network disk
    // may not answer for a while, so a thread looks, once a second. Folders change when names in
    // them come and go.
    bool HaveChanged(const std::map<std::string, FileMark>& seen);

 private:
    std::future<bool> m_look;
    std::chrono::steady_clock::time_point m_nextLook;
};

}  // namespace qm
